// What the screens of a fight share: what is picked and told, what follows each change, and how creatures come in.
import type { MonsterRow } from "../../catalogue/rows";
import { type Drawn, painted, type Repaint } from "../../core/repaint";
import { counted } from "../../core/words";
import { shell, toast } from "../shared/shell";
import { monster, monsters } from "./data";
import { addHeroes, addMonster, newFight, rollMonsters, spendRecharge, useLegend } from "./fight";
import type { Fighter } from "./statblock";
import { on, onNews, S, save } from "./store";
import type { Combatant, FightRecord, SavedEncounter } from "./types";

/** Lasts as long as the page, and begins anew with every change of campaigns. */
export interface FightDesk {
  sel: string[] | null; // ids picked for one change, in that order; null: not picking
  orderMode: boolean; // rows are being moved; never together with `sel`
  focusId: string | null; // creature in the second column; null: whose turn it is
  notes: string[]; // what the DM reads above the list, at most 4 sentences
}

const begin = (): FightDesk => ({ sel: null, orderMode: false, focusId: null, notes: [] });

/** The one record of what the fight's screens share. */
export const desk: FightDesk = begin();

on("campaign", () => Object.assign(desk, begin()));

/** The campaign's fight, made when there is none. */
export function ensure(): FightRecord {
  S.fight ??= newFight();
  return S.fight;
}

// ---------------------------------------------------------------- after a change

/** What the DM must not miss, even with the eyes on the table. */
const WEIGHTY = /Constitution save|ends on|defeated|drops to 0|dies|recharges|death save|stable/;
const WARNING = /Constitution save/;
const NOTES_MAX = 4;

/** Sheets over the fight that show it. */
const following = new Map<HTMLElement, Repaint>();

/** Fills a sheet, and again after every `commit` while it is open. */
export function followed(body: HTMLElement, draw: () => Drawn): void {
  following.set(body, painted(body, draw));
}

/** Keeps the fight and draws it again, with these sentences above the list if there are any. */
function refresh(told: readonly string[]): void {
  if (told.length) desk.notes = told.slice(-NOTES_MAX);
  save("fight");
  shell()?.rerender("fight");
  repaintSheets();
}

function repaintSheets(): void {
  for (const [body, repaint] of following) {
    if (body.isConnected) repaint();
    else following.delete(body);
  }
}

onNews(repaintSheets);

/** To be called after each change, with its sentences: notes them, saves, draws, and shows the weighty ones as a toast. */
export function commit(told: string | readonly string[] | null = null): void {
  const sentences = typeof told === "string" ? [told] : (told ?? []);
  refresh(sentences);
  const weighty = sentences.filter((sentence) => WEIGHTY.test(sentence));
  const kind = weighty.some((sentence) => WARNING.test(sentence)) ? "warn" : "ok";
  if (weighty.length) toast(weighty.join(" "), { kind });
}

/** Ends the campaign's fight for good. */
export function clearFight(): void {
  S.fight = null;
  Object.assign(desk, begin());
  refresh([]);
}

/** A creature for its stat block. Its changes are told above the list, without a toast. */
export function fighter(c: Combatant): Fighter {
  const note = (sentence: string | null) => refresh(sentence ? [sentence] : []);
  return {
    c,
    onLegend: (which, delta) => note(useLegend(ensure(), c.id, which, delta)),
    onRecharge: (name, ready) => note(spendRecharge(ensure(), c.id, name, ready)),
  };
}

// ---------------------------------------------------------------- who comes in

/** Adds the whole party; with an empty one it says so and shows the Party tab. */
export function addParty(): void {
  if (!S.party.length) {
    toast("The party is empty. Add heroes on the Party tab first.", { kind: "warn" });
    shell()?.go("party");
    return;
  }
  const joined = addHeroes(ensure(), S.party);
  commit(joined ? `${counted(joined, "hero", "heroes")} joined.` : "The whole party is already in the fight.");
}

/** Monsters that join a fight under way roll their initiative at once. */
function rollLate(f: FightRecord): void {
  if (f.running) rollMonsters(f, false, true);
}

/** Adds so many of a monster, with its initiative rolled if the fight runs; answers the sentence to show. */
export function addToFight(m: MonsterRow, count: number): string {
  const fight = ensure();
  const sentence = `Added ${addMonster(fight, m, count).join(", ")}.`;
  rollLate(fight);
  commit(sentence);
  return sentence;
}

let isRunning = false;

/** Adds an encounter's monsters and the party, and shows the Fight tab. A second call while one is under way does nothing. */
export async function runEncounter(enc: Pick<SavedEncounter, "name" | "monsters" | "exit">): Promise<void> {
  if (isRunning) return;
  isRunning = true;
  const { active } = S;
  await monsters();
  isRunning = false;
  if (S.active !== active) return;

  const fight = ensure();
  const missing = enc.monsters.filter(({ name }) => !monster(name)).map(({ name }) => name);
  let joined = 0;
  for (const { name, count } of enc.monsters) {
    const row = monster(name);
    if (row) joined += addMonster(fight, row, count).length;
  }
  addHeroes(fight, S.party);
  rollLate(fight);
  const party = S.party.length ? " and the party" : "";
  commit([
    `"${enc.name}" is in the fight: ${counted(joined, "monster")}${party}.`,
    ...(missing.length ? [`Not in the bestiary on this device: ${missing.join(", ")}.`] : []),
    ...(enc.exit ? [`Exit: ${enc.exit}`] : []),
  ]);
  shell()?.go("fight");
}
