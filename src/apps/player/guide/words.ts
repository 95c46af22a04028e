// What the catalogue writes in codes and short forms, as a reader says it. Pure. A skill's name comes from the `skillName`
// of rules/grants.
import { SPELL_ORD } from "../../../catalogue/data";
import type { ClassRow, GrantEntry, SpeedModes } from "../../../catalogue/rows";
import { titleWords } from "../../../rules/grants";
import { FEAT_CATEGORIES } from "../../../rules/skillgrants";
import type { Sheet } from "../../../rules/types";

/** Feat categories that no grant names; the others are in `FEAT_CATEGORIES`. */
const MORE_CATEGORIES: ReadonlyMap<string, string> = new Map([
  ["FS:P", "Fighting Style (Paladin)"],
  ["FS:R", "Fighting Style (Ranger)"],
  ["D", "Dragonmark"],
]);

/** A feat's category: "Origin" for "O". An unknown code reads as itself. */
export function featCategoryWords(code: string | null | undefined): string {
  if (!code) return "";
  const word = [...FEAT_CATEGORIES].find(([, known]) => known === code)?.[0];
  return word ? titleWords(word) : (MORE_CATEGORIES.get(code) ?? code);
}

/** A feat as granted, with its list in brackets: "Magic Initiate (Cleric)". */
export function featLabel(text: string | null | undefined): string {
  const granted = text ?? "";
  const at = granted.indexOf(";");
  return at < 0 ? granted : `${granted.slice(0, at).trim()} (${granted.slice(at + 1).trim()})`;
}

/** A feat's increase without the marks that only the rules read: "+1 to 1 of STR, DEX; to 30 at most". */
export function increaseWords(text: string | null | undefined): string {
  const parts = (text ?? "").split(";").map((part) => part.trim());
  return parts
    .filter((part) => !part.endsWith("HID"))
    .map((part) => part.replace(/^\+\s*(\d+)\s*MAX$/, "to $1 at most"))
    .join("; ");
}

/** "walk 30 ft, swim 30 ft"; "" for none. */
export function speedText(speed: SpeedModes | null | undefined): string {
  const modes = Object.entries(speed ?? {}).filter(([, feet]) => feet);
  return modes.map(([mode, feet]) => `${mode} ${feet} ft`).join(", ");
}

/** A tool grant: "any musical instrument" for the code that stands for it. */
export function toolGrantWords(code: string | null | undefined): string {
  return (code ?? "")
    .replace(/\banyArtisansTools?\b/g, "any artisan’s tools")
    .replace(
      /\bany((?:[A-Z][a-z]+){1,2})\b/g,
      (_, words: string) => `any${words.replace(/[A-Z]/g, " $&").toLowerCase()}`,
    );
}

/** What a class calls the subclass it chooses at that level, such as "Divine Domain"; "Subclass" when it does not tell. */
export function slotNameOf(cls: ClassRow | null | undefined, atLevel: number): string {
  const slot = cls?.features?.find(({ subclass_feature, level }) => subclass_feature && level === atLevel);
  return slot?.name || "Subclass";
}

/** How a granted spell is used: "1/long rest", "always prepared, cast as 2nd level"; may be "". */
export function grantUseWords(it: Pick<GrantEntry, "cantrip" | "use" | "per" | "how" | "castAt">): string {
  const castAs = it.castAt ? `cast as ${SPELL_ORD[it.castAt] ?? `${it.castAt}th`} level` : "";
  return [useWords(it), castAs].filter(Boolean).join(", ");
}

function useWords({ cantrip, use, per, how }: Parameters<typeof grantUseWords>[0]): string {
  if (cantrip) return "cantrip";
  if (use === "will") return "at will";
  if (use === "ritual") return "as a ritual";
  if (use === "daily") return `${per === "pb" ? "proficiency bonus" : per || 1}/long rest`;
  if (use === "rest") return `${per === "pb" ? "proficiency bonus" : per || 1}/short rest`;
  if (how === "known" || how === "prepared") return "always prepared";
  return how === "innate" ? "free cast" : "";
}

/** When a class's spells begin: "starts at Ranger level 2". */
export function laterWords(L: Sheet["castingLater"]): string {
  return L?.level ? `starts at ${L.className} level ${L.level}` : `starts at a later ${L?.className || "class"} level`;
}

/** Shorter beginnings of a spell's text tell nothing: "Touch a creature." */
const TELLING = 60;

/** The first sentences of a spell's text, up to where they say what it does. */
export function gistOf(description = ""): string {
  let gist = "";
  for (const sentence of description.split(/(?<=[.:])\s+/)) {
    gist = `${gist} ${sentence}`.trim();
    if (gist.length >= TELLING && !gist.endsWith(":")) break;
  }
  return gist;
}
