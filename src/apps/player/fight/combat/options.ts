// What a character can do, from its sheet: worked out once an edit, for the Fight tab and the reaction card.
import { loadSpells } from "../../../../catalogue/data";
import type { SpellRow } from "../../../../catalogue/rows";
import type { CharacterRecord } from "../../../../character/types";
import type { Option } from "../../../../combat/options";
import { sheetOptions } from "../../../../combat/sheetoptions";
import { editionOfCaster, spellIndex } from "../../../../combat/spellpick";
import { isPotion } from "../../../../gear/inventory";
import { computeAttack, featureDice } from "../../../../rules/attack";
import { loadSheet } from "../../../../rules/sheet";
import { itemHealDice } from "../../../../rules/tables/items";
import type { Sheet } from "../../../../rules/types";
import { onChar } from "../../app/app";

/** A character with what it can do. */
export interface CharacterOptions {
  sheet: Sheet | null; // null when it could not be read
  options: Option[]; // without those that are never chosen by hand
}

/** A weapon's row is the attack, and the reaction card the opportunity attack. */
const HIDDEN: readonly string[] = ["std:attack", "std:opportunity-attack"];

/** Actions that the 2014 rules do not have, and the name that they have for one. */
const NEW_IN_2024: readonly (string | undefined)[] = ["influence", "magic", "study"];
const asIn2014 = (opt: Option): Option[] =>
  NEW_IN_2024.includes(opt.std) ? [] : [opt.std === "utilize" ? { ...opt, name: "Use an Object" } : opt];

const NOTHING: CharacterOptions = { sheet: null, options: [] };

/** One working-out. Its ticket says which edit it began after: what an edit overtook is nobody's any more. */
interface Build {
  charId: string;
  ticket: number;
  coming: Promise<CharacterOptions>;
  made: CharacterOptions | null; // once it is there
}

let edits = 0;
let build: Build | null = null; // the newest
let last: { charId: string; made: CharacterOptions } | null = null; // what came last, for the time until the next

onChar(() => {
  edits++;
});

let spells: { rows: readonly SpellRow[]; find: ReturnType<typeof spellIndex> } | null = null;

/** A spell in the printing of its caster, once the list was read. */
export function spellOf(name: string, ch: CharacterRecord): SpellRow | null {
  return spells?.find(name, editionOfCaster(ch)) ?? null;
}

async function readSpells(): Promise<void> {
  const rows = await loadSpells();
  if (spells?.rows !== rows) spells = { rows, find: spellIndex(rows) };
}

/** The option to use a potion, by the name of the only kind that the character carries; none without any. */
function potionsOf({ inventory }: CharacterRecord, opt: Option): Option[] {
  const [first, ...others] = inventory.filter(isPotion);
  if (!first) return [];
  const heals = others.length ? "" : itemHealDice(first.item);
  return [
    { ...opt, name: others.length ? "Potions" : first.name, dmg: heals ? [{ dice: heals, type: "healing" }] : [] },
  ];
}

async function work(ch: CharacterRecord): Promise<CharacterOptions> {
  let sheet: Sheet;
  try {
    [sheet] = await Promise.all([loadSheet(ch), readSpells()]);
  } catch (failure) {
    console.error("[combat] the sheet could not be read", failure);
    return NOTHING;
  }
  try {
    const spellLookup = (name: string) => spellOf(name, ch);
    const options = sheetOptions(sheet, ch, { spellLookup, computeAttack, featureDice });
    const shown = options.filter(({ id }) => !HIDDEN.includes(id));
    const offered = ch.edition === "classic" ? shown.flatMap(asIn2014) : shown;
    return { sheet, options: offered.flatMap((opt) => (opt.std === "potion" ? potionsOf(ch, opt) : opt)) };
  } catch (failure) {
    console.error("[combat] the options could not be built", failure);
    return { sheet, options: [] };
  }
}

/** The options of a character, built once an edit and shared until then. Never rejects, and never gives another character's. */
export function optionsOf(ch: CharacterRecord | null): Promise<CharacterOptions> {
  if (!ch) return Promise.resolve(NOTHING);
  if (build?.charId === ch.id && build.ticket === edits) return build.coming;
  const own: Build = { charId: ch.id, ticket: edits, coming: work(ch), made: null };
  build = own;
  void own.coming.then((made) => {
    if (build !== own) return;
    if (made.sheet) last = { charId: own.charId, made };
    own.made = made;
    if (!made.sheet) build = null; // the next one asks again
  });
  return own.coming;
}

/** What is known of a character's options now; `isFresh` until the next edit. */
export function optionsNow(ch: CharacterRecord): CharacterOptions & { isFresh: boolean } {
  const isFresh = build?.charId === ch.id && build.ticket === edits && build.made !== null;
  return { ...(last?.charId === ch.id ? last.made : NOTHING), isFresh };
}
