// Taking spells off a character's lists.
import { bareSpellName } from "../../../catalogue/data";
import { syncFlatFromBuckets } from "../../../character/spellstore";
import type { CharacterRecord, SpellListName } from "../../../character/types";
import type { CastingClass, Sheet } from "../../../rules/types";
import { edit } from "../app/edit";
import { toast } from "../app/sheets";
import { namesOf, type SpellList } from "../guide/spelllists";
import { showUndoBar } from "../pack/undobar";

/** Takes a name off a list of the open character, and offers to undo that. */
export function removeFrom(s: Sheet, { list, owner }: Pick<SpellList, "list" | "owner">, name: string): void {
  const touched = list === "book" ? (["book", "prepared"] as const) : [list];
  const gone: { from: SpellListName; at: number; name: string }[] = [];
  const done = edit((c) => {
    const before = touched.map((from) => [...namesOf(c, from, owner)]);
    const names = namesOf(c, list, owner);
    const at = names.indexOf(name);
    if (at >= 0) names.splice(at, 1);
    if (owner) syncFlatFromBuckets(c.spells, list, s.spellClassKeys);
    if (list === "book") unprepare(s, owner);
    for (const [i, from] of touched.entries()) {
      const left = namesOf(c, from, owner);
      for (const [at, name] of before[i]!.entries()) if (!left.includes(name)) gone.push({ from, at, name });
    }
  }, s);
  const bringBack = (c: CharacterRecord) => {
    for (const { from, at, name } of gone) {
      const names = namesOf(c, from, owner);
      if (!names.includes(name)) names.splice(at, 0, name);
      if (owner) syncFlatFromBuckets(c.spells, from, s.spellClassKeys);
    }
  };
  if (done) showUndoBar(`removed ${name}`, () => edit(bringBack, s));
}

/** Who prepares from a spellbook has prepared nothing that is no longer in it. */
export function unprepare(s: Sheet, owner: CastingClass | null): void {
  const prepares = owner ? owner.prepares : s.casting?.prepares;
  if (!prepares) return;
  edit((c) => {
    const book = new Set(namesOf(c, "book", owner).map(bareSpellName));
    const prepared = namesOf(c, "prepared", owner);
    const gone = prepared.filter((name) => !book.has(bareSpellName(name)));
    if (!gone.length) return false;
    prepared.splice(0, prepared.length, ...prepared.filter((name) => !gone.includes(name)));
    if (owner) syncFlatFromBuckets(c.spells, "prepared", s.spellClassKeys);
    toast(`no longer in your spellbook, so unprepared: ${gone.join(", ")}`);
  }, s);
}
