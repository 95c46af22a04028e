// For tests of what the book says: heroes, weapons and rolls that several rulings need.
import type { CharacterRecord } from "../../character/types";
import { scores } from "../../rules/sheet.fixture";
import { type libraryOf, type Table, total, weapon } from "./table.fixture";

/** Makes casters with the spells that a case is about. */
export const casterOf =
  (hero: ReturnType<typeof libraryOf>["hero"]) =>
  (id: string, cls: string, level: number, spells: readonly string[], more: Partial<CharacterRecord> = {}) =>
    hero(id, cls, level, {
      base: scores(10, 14, 14, 16, 16, 16),
      spells: { cantrips: [], prepared: spells, known: [] } as never,
      ...more,
    });

export const staff = weapon("Quarterstaff", "1d6", "bludgeoning", { cat: "simple", props: ["Versatile"], dmg2: "1d8" });

export const classic = { edition: "classic" } as const;

export const axe = weapon("Handaxe", "1d6", "slashing", { cat: "simple", props: ["Light", "Thrown"], range: "20/60" });

export const rolled = (n: number, ...faces: number[]) => ({
  roll: { atk: [], dmg: [total(n, ...faces)], src: "phys" as const },
});
export const at = (gx: number, gy: number) => ({ area: { gx, gy, rot: 0 } });

/** Whom an act in hand takes. */
export const taken = (t: Table) =>
  [...t.acts.values()].flatMap(({ targets }) => targets.flatMap(({ id, out }) => (out ? [] : id))).sort();

/** A ruling, how it is played, and what the book says. */
export type Row = [ruling: string, played: () => unknown, expected: unknown];

/** What players were told of their hit points. */
export const notes = (t: Table) =>
  t.prompts.flatMap(({ msg }) => (msg.t === "hit:note" ? [`${msg.charId} ${msg.kind} ${msg.n}`] : []));
