// What the Build tab is at: the encounter being built, whom it is for, and what becomes of saved ones.
import type { MonsterRow } from "../../../catalogue/rows";
import { clamp } from "../../../core/geo";
import { counted } from "../../../core/words";
import { rowList } from "../../shared/encounter";
import { toast } from "../../shared/shell";
import { monster } from "../data";
import { DANGERS, type EncounterRating, rate } from "../encmath";
import { cleanEncounter, freshId } from "../records";
import { S, save } from "../store";
import type { SavedEncounter } from "../types";

/** The most of one monster. */
export const MONSTERS_MAX = 30;

/** The encounter being built; without an id until it is saved. */
export type Draft = Omit<SavedEncounter, "id"> & { id: string | null };

/** Lasts as long as the page; the draft, until another campaign opens. */
interface BuildDesk {
  draft: Draft;
  assumed: { heroes: number; level: number }; // who fights in a campaign without heroes
  wish: { danger: number; type: string }; // what was last asked of "Suggest"; "" for any type
  redraw: (what: "draft" | "all") => void; // after a change
}

export const emptyDraft = (): Draft => ({ id: null, name: "", monsters: [], notes: "", exit: "" });

export const desk: BuildDesk = {
  draft: emptyDraft(),
  assumed: { heroes: 4, level: 3 },
  wish: { danger: 2, type: "" },
  redraw: () => {},
};

/** The levels that an encounter is rated against. */
export function partyLevels(): number[] {
  const { heroes, level } = desk.assumed;
  return S.party.length ? S.party.map((hero) => hero.level) : Array<number>(heroes).fill(level);
}

export function rateEncounter({ monsters }: Pick<SavedEncounter, "monsters">): EncounterRating {
  const rows = monsters.map(({ name, count }) => ({ cr: monster(name)?.cr ?? null, count }));
  return rate(rows, partyLevels());
}

export const dangerOf = (encounter: Pick<SavedEncounter, "monsters">) => DANGERS[rateEncounter(encounter).idx] ?? "";

export const grouped = (n: number) => n.toLocaleString("en-US");

export const heroCount = (n: number) => counted(n, "hero", "heroes");

/** Adds so many of a monster to the encounter being built; answers the sentence to show. */
export function addToDraft(m: MonsterRow, count: number): string {
  const { monsters } = desk.draft;
  const there = monsters.find(({ name }) => name === m.name);
  if (there) there.count = clamp(there.count + count, 1, MONSTERS_MAX);
  else monsters.push({ name: m.name, count });
  desk.redraw("draft");
  return `${count > 1 ? `${count} ` : ""}${m.name} added to the encounter.`;
}

// ---------------------------------------------------------------- saved encounters

const LIST_MAX = 80;

/** Saves the draft, over the encounter that it was opened from. */
export function saveDraft(): void {
  const { draft } = desk;
  const name = draft.name.trim() || `${rowList(draft.monsters).slice(0, LIST_MAX)} (${dangerOf(draft).toLowerCase()})`;
  const saved = cleanEncounter({ ...draft, name, id: draft.id ?? freshId("e") });
  if (!saved) return;
  const at = S.encounters.findIndex(({ id }) => id === saved.id);
  if (at < 0) S.encounters.push(saved);
  else S.encounters[at] = saved;
  save("encounters");
  edit(saved);
  toast(`Saved "${saved.name}".`, { kind: "ok" });
}

/** Opens a saved encounter in the builder. */
export function edit(encounter: SavedEncounter): void {
  desk.draft = structuredClone(encounter);
  desk.redraw("all");
}

export function rename(encounter: SavedEncounter, name: string): void {
  encounter.name = name;
  if (desk.draft.id === encounter.id) desk.draft.name = name; // or "Save changes" would undo it
  save("encounters");
  desk.redraw("all");
  toast("Renamed.", { kind: "ok" });
}

const COPY = " (copy)";
const NAME_MAX = 120;

export function duplicate(encounter: SavedEncounter): void {
  const name = encounter.name.slice(0, NAME_MAX - COPY.length) + COPY;
  const copy = { ...structuredClone(encounter), id: freshId("e"), name };
  S.encounters.splice(S.encounters.indexOf(encounter) + 1, 0, copy);
  save("encounters");
  desk.redraw("all");
  toast(`Duplicated as "${name}".`, { kind: "ok" });
}

export function remove({ id, name }: SavedEncounter): void {
  S.encounters = S.encounters.filter((one) => one.id !== id);
  if (desk.draft.id === id) desk.draft = emptyDraft();
  save("encounters");
  desk.redraw("all");
  toast(`Deleted "${name}".`, { kind: "ok" });
}
