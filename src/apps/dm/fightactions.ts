// What the DM does to the creatures of a fight.
import { fmtMod } from "../../catalogue/data";
import { button, h } from "../../core/elements";
import { type Choices, labelled, oneOf, textArea } from "../../core/fields";
import { beginAt, openSheet, toast } from "../shared/shell";
import { monster, monsters } from "./data";
import { rollAndShow } from "./dice";
import {
  byId,
  current,
  damage,
  deathSave,
  giveTemp,
  heal,
  order,
  remove,
  setConc,
  setDead,
  setInit,
  setNotes,
} from "./fight";
import { conditionSheet } from "./fightactions/conditions";
import { commit, desk, ensure, fighter, followed } from "./fightdesk";
import { rolled, vitals } from "./fightui/vitals";
import { NOT_THERE, statblock } from "./statblock";
import { S } from "./store";
import type { Combatant } from "./types";
import { menu, numpad } from "./ui";

/** The creature as it is now: Undo brings back a copy. Null when it has left. */
const now = (id: string) => S.fight && byId(S.fight, id);

const isDown = ({ kind, hp, dead }: Combatant) => kind === "hero" && !hp.cur && !dead;

/** Opens a creature's menu; nothing when it has left the fight. */
export function rowMenu(id: string): void {
  const c = now(id);
  if (!c) return;
  const { name, kind, conc, conds, dead, stable, init, notes } = c;
  const isHero = kind === "hero";
  const back = isHero ? "Bring back (1 hit point)" : "Restore to the fight";
  const off = isHero ? "Mark dead" : "Mark defeated";
  menu(
    name,
    [
      { label: "Damage", run: () => amount("damage", [id]), rank: "primary" },
      { label: "Heal", run: () => amount("heal", [id]) },
      { label: "Temporary hit points", run: () => amount("temp", [id]) },
      { label: "Conditions", hint: conds.map((cond) => cond.name).join(", "), run: () => conditionSheet(id) },
      {
        label: conc ? "Stop concentrating" : "Concentrating on a spell",
        run: () => commit(setConc(ensure(), id, !conc)),
      },
      isDown(c) && !stable && { label: "Death save", run: () => deathSaveMenu(id) },
      { label: "Initiative", hint: `${init ?? "not set"}`, run: () => askInit(c) },
      { label: "Notes", hint: notes, run: () => editNotes(id) },
      !isHero && { label: "Stat block", run: () => void openMonster(c) },
      { label: dead ? back : off, run: () => commit(setDead(ensure(), id, !dead)) },
      { label: "Remove from the fight", run: () => commit(remove(ensure(), id)), rank: "danger" },
    ],
    vitals("dm-life", c, ...rolled(c)),
  );
}

// ---------------------------------------------------------------- numbers

const AMOUNTS = {
  damage: { title: "Damage", ok: "Apply damage" },
  heal: { title: "Heal", ok: "Heal" },
  temp: { title: "Temporary hit points", ok: "Give" },
} as const;

const HALVES: Choices<boolean> = [
  [false, "Full damage"],
  [true, "Half (a save)"],
];
const CRITS: Choices<boolean> = [
  [false, "Normal hit"],
  [true, "Critical hit"],
];

/** Asks for a number and deals, heals or gives it to all these creatures in one step. */
export function amount(kind: "damage" | "heal" | "temp", ids: readonly string[]): void {
  const { title, ok } = AMOUNTS[kind];
  const creatures = ids.map(now).filter((c) => c !== null);
  const names = creatures.map(({ name }) => name);
  if (!names.length) return;
  let half = false;
  let crit = false;
  const halves = oneOf("Full or half", HALVES, half, (pick) => {
    half = pick;
  });
  const crits = oneOf("Critical", CRITS, crit, (pick) => {
    crit = pick;
  });
  const apply = (n: number) => {
    const f = ensure();
    const told =
      kind === "damage" ? damage(f, ids, n, { half, crit }) : kind === "heal" ? heal(f, ids, n) : giveTemp(f, ids, n);
    desk.sel = null;
    commit(told);
  };
  const isOne = names.length === 1;
  const first = kind === "damage" ? "Temporary hit points go first." : "";
  numpad({
    title: isOne ? `${title}: ${names[0]}` : `${title} (${names.length})`,
    lead: isOne ? first : `${names.join(", ")}.`,
    label: title,
    ok,
    more: kind === "damage" ? [halves, ...(creatures.some(isDown) ? [crits] : [])] : [],
    onDone: apply,
  });
}

/** Asks for one creature's initiative, or rolls a monster's. */
export function askInit({ id, name, kind, init, initBonus = 0 }: Combatant): void {
  const bonus = fmtMod(initBonus);
  const set = (total: number, sentence: string) => {
    const f = ensure();
    setInit(f, id, total);
    if (!f.running) f.combatants = order(f.combatants);
    commit(sentence);
  };
  const roll = () => {
    pad.close(); // the card then lies on the page, clear of the bar
    const res = rollAndShow(`1d20${bonus}`, `${name} initiative`, "initiative");
    if (res) set(res.total, `${name} rolls ${res.total} for initiative.`);
  };
  const pad = numpad({
    title: `${name}: initiative`,
    lead: `The total, bonus included (${bonus}).`,
    label: "Initiative",
    value: init,
    sign: true,
    more: kind === "monster" ? [button(`Roll it: d20 ${bonus}`, roll, "rolls")] : [],
    onDone: (n) => set(n, `${name}: initiative ${n}.`),
  });
}

// ---------------------------------------------------------------- death saves

/** Offers to roll a hero's death save or to enter the player's. */
export function deathSaveMenu(id: string): void {
  const c = now(id);
  if (!c) return;
  const { name, saves } = c;
  const count = (face: number) => commit(deathSave(ensure(), id, face));
  const roll = () => {
    const res = rollAndShow("1d20", `${name} death save`, "death save");
    if (res) count(res.total);
  };
  const enter = () =>
    numpad({
      title: `${name}: death save`,
      label: "The d20",
      lead: "The number on the die (1 to 20).",
      onDone: (n) => {
        if (n >= 1 && n <= 20) count(n);
        else toast("A d20 shows 1 to 20.", { kind: "warn" });
      },
    });
  menu(
    `Death save: ${name}`,
    [
      { label: "Roll it here", run: roll, rank: "primary" },
      { label: "Enter the player's roll", run: enter },
    ],
    `Saves ${saves.s} · Fails ${saves.f}. 10 or more succeeds; a 1 counts twice; a 20 brings them back with 1 hit point.`,
  );
}

// ---------------------------------------------------------------- sheets

function editNotes(id: string): void {
  const c = now(id);
  if (!c) return;
  openSheet(`Notes: ${c.name}`, (body, close) => {
    const field = textArea("A note on this creature (what it wants, a grudge, a mark)", c.notes, null, {
      rows: 3,
      maxlength: 500,
    });
    const keep = () => {
      setNotes(ensure(), id, field.value.trim());
      close();
      commit();
    };
    body.classList.add("jw-stack");
    body.append(
      labelled(field),
      h("div", { class: "jw-row jw-row-end" }, [button("Cancel", close), button("Save", keep, "primary")]),
    );
  });
}

/** Opens a monster's stat block with its counters. */
export async function openMonster(c: Combatant): Promise<void> {
  await monsters();
  const row = monster(c.ref);
  if (!row) {
    toast(NOT_THERE, { kind: "warn" });
    return;
  }
  let last = c; // what has left the fight is shown as it was
  const draw = () => {
    last = now(c.id) ?? last;
    const conditions = last.conds.map(({ name }) => name).join(", ");
    return [vitals("dm-life", last, conditions && ` · ${conditions}`), statblock(row, fighter(last))];
  };
  const isTurn = () => S.fight && current(S.fight)?.id === c.id;
  const fill = (body: HTMLElement) => {
    body.classList.add("jw-stack");
    followed(body, draw);
    // Whose turn it is wants to know what to do.
    if (isTurn()) body.querySelector(".dm-does")?.scrollIntoView();
  };
  const { body } = openSheet(c.name, fill, { wide: true });
  if (isTurn()) beginAt(body.querySelector<HTMLElement>(".dm-does button"));
}
