// What each class of a mix brings to its spellcasting, in sentences: the Sheet tab and the build say the same.
import { fmtMod, SPELL_ORD } from "../../../catalogue/data";
import { counted } from "../../../core/words";
import type { Sheet } from "../../../rules/types";

/** What each class of a mix brings, the slots they share, and how many of its spells are chosen. Only for a sheet with `casting`. */
export function multiclassCastingLines({ casting, pactMagic }: Pick<Sheet, "casting" | "pactMagic">): string[] {
  if (!casting) return [];
  const { perClass, casterLevel, attributed, className } = casting;
  const brings = perClass.map((one) => {
    const upTo = one.maxLevel ? `${SPELL_ORD[one.maxLevel]} level` : "no level yet";
    const slots = one.pact
      ? " · pact magic, its own slots"
      : `, ${one.progression} caster adding ${counted(one.adds, "caster level")}`;
    const spells = `${counted(one.cantripsMax, "cantrip")}, ${one.max} ${one.prepares ? "prepared" : "known"}`;
    return `${one.name} ${one.level}: ${spells}, up to ${upTo} · DC ${one.dc}, attack ${fmtMod(one.atk)}${slots}`;
  });
  const pact = pactMagic
    ? `, plus ${counted(pactMagic.count ?? 0, "pact slot")} of ${SPELL_ORD[pactMagic.slotLevel || 1]} level kept separate (back on a short rest)`
    : "";
  const shared = `Combined caster level ${casterLevel} — one shared pool of spell slots off the multiclass spellcaster table${pact}.`;
  const chosen = perClass.map((one) => {
    const { cantrips = 0, book = 0, [one.listKey]: listed = 0 } = one.picked ?? {};
    const spells = `${listed} of ${counted(one.max, one.prepares ? "prepared spell" : "spell")}`;
    const inBook = one.book ? `, with ${book} of ${one.bookMax} in its spellbook` : "";
    return `${one.name} has chosen ${cantrips} of ${counted(one.cantripsMax, "cantrip")} and ${spells}${inBook}.`;
  });
  const first = perClass[0]?.name ?? className;
  const guessed = `Recorded before this app tracked which class each pick belongs to, so they have all been attributed to ${first}. Move anything that belongs to another class by removing it in the ${first} block and choosing it in that class’s own block.`;
  return [...brings, shared, ...chosen, ...(attributed === "migrated" ? [guessed] : [])];
}
