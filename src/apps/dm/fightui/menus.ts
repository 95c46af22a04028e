// What the Fight tab offers beyond the turn: who joins, initiative, several at once, the log and the end.
import { fmtMod } from "../../../catalogue/data";
import { el, h } from "../../../core/elements";
import { counted } from "../../../core/words";
import { confirmSheet, openSheet, shell, toast } from "../../shared/shell";
import { openBestiary } from "../bestiary";
import { order, rollMonsters, setInit, undo } from "../fight";
import { endFight } from "../fightactions/end";
import { addParty, addToFight, clearFight, commit, desk, ensure, runEncounter } from "../fightdesk";
import { S } from "../store";
import type { Combatant, FightRecord } from "../types";
import { menu, numpad } from "../ui";

/** Opens the bestiary to add from. */
export const addMonsters = (): void => openBestiary("Add monsters to the fight", "Add", addToFight);

/** Takes the last change back. */
export function takeBack(): void {
  const label = S.fight && undo(S.fight);
  if (label) commit(`Undone: ${label}.`);
}

/** Offers what is there beside the turn. */
export function moreMenu(): void {
  const last = S.fight?.undo.at(-1);
  const mode = (changes: Partial<typeof desk>) => () => {
    Object.assign(desk, { sel: null, orderMode: false }, changes);
    shell()?.rerender("fight");
  };
  menu("The fight", [
    last !== undefined && { label: `Undo: ${last.label}`, run: takeBack },
    { label: "Select several (damage or heal many at once)", run: mode({ sel: [] }) },
    { label: "Re-order the turns", run: mode({ orderMode: true }) },
    { label: "Add the party", run: addParty },
    { label: "Add monsters", run: addMonsters },
    { label: "Add from a saved encounter", run: encounterMenu },
    { label: "Roll initiative", run: initiativeMenu },
    { label: "The fight log", run: logSheet },
    S.fight?.running === true && { label: "End the fight", run: endFight, rank: "primary" },
    { label: "Clear the fight", run: () => void askToClear(), rank: "danger" },
  ]);
}

async function askToClear(): Promise<void> {
  const isSure = await confirmSheet(
    "Clear this fight?",
    "Every creature, the round and the log go. Saved encounters and the party are not touched.",
    { yes: "Clear", danger: true },
  );
  if (isSure) clearFight();
}

/** Offers the campaign's saved encounters. */
export function encounterMenu(): void {
  const { encounters } = S;
  if (!encounters.length) {
    toast("No saved encounters yet. Build one on the Build tab.", { kind: "warn" });
    return;
  }
  const items = encounters.map((enc) => {
    const total = enc.monsters.reduce((sum, { count }) => sum + count, 0);
    const rows = enc.monsters.map(({ count, name }) => `${count} ${name}`).join(", ");
    return { label: enc.name, hint: `${counted(total, "monster")}: ${rows}`, run: () => void runEncounter(enc) };
  });
  menu("Add from a saved encounter", items);
}

function logSheet(): void {
  openSheet(
    "The fight log",
    (body) => {
      const lines = [...(S.fight?.log ?? [])].reverse();
      const lineOf = ({ r, text }: (typeof lines)[number]) =>
        h("li", null, [el("span", "num", `R${r || "-"}`), " ", text]);
      body.append(
        lines.length
          ? h("ol", { class: "jw-list dm-log" }, lines.map(lineOf))
          : el("p", null, "Nothing has happened yet."),
      );
    },
    { wide: true },
  );
}

// ---------------------------------------------------------------- initiative

/** Offers to roll for the monsters and to enter what the players rolled. */
export function initiativeMenu(): void {
  const f = ensure();
  const heroes = f.combatants.filter(({ kind }) => kind === "hero");
  const hasMonsters = heroes.length < f.combatants.length;
  menu(
    "Roll initiative",
    [
      hasMonsters && {
        label: "Roll for each monster",
        hint: "d20 + its initiative bonus, one roll each",
        run: () => rollAll(f, false),
      },
      hasMonsters && {
        label: "Roll for the monsters by group",
        hint: "one roll for each kind (all the goblins together)",
        run: () => rollAll(f, true),
      },
      heroes.length > 0 && {
        label: "Enter the heroes' rolls",
        hint: "each player rolls; type their total",
        run: () => enter(f, heroes, 0),
      },
    ],
    f.combatants.length
      ? "Ties go to the higher initiative bonus, then Dexterity, then a hidden roll."
      : "Add creatures first.",
  );
}

/** A fight that runs keeps its own order. */
function settle(f: FightRecord): void {
  if (!f.running) f.combatants = order(f.combatants);
}

function rollAll(f: FightRecord, group: boolean): void {
  const rolled = rollMonsters(f, group);
  settle(f);
  commit(rolled.length ? `Rolled: ${rolled.map(({ name, total }) => `${name} ${total}`).join(", ")}.` : null);
}

/** One number pad after another. Whoever stops keeps what was entered. */
function enter(f: FightRecord, heroes: readonly Combatant[], at: number): void {
  const { id, name, initBonus = 0, init } = heroes[at]!;
  const isLast = at === heroes.length - 1;
  const place = heroes.length > 1 ? ` Hero ${at + 1} of ${heroes.length}.` : "";
  numpad({
    title: `${name}: initiative`,
    lead: `Their roll with the bonus added (${fmtMod(initBonus)}).${place}`,
    label: "Initiative",
    value: init,
    sign: true,
    ok: isLast ? "Done" : "Next hero",
    onDone: (n) => {
      setInit(f, id, n);
      if (isLast) {
        settle(f);
        commit(`Initiative entered for ${heroes.map((hero) => hero.name).join(", ")}.`);
      } else {
        commit();
        setTimeout(() => enter(f, heroes, at + 1)); // the sheet gives the focus back first
      }
    },
  });
}
