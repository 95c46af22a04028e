// Every spell that a hero can cast, chosen or granted, with what the sheet makes of it.
import { spellLookup } from "../../../catalogue/data";
import type { SpellRow } from "../../../catalogue/rows";
import type { CharacterRecord } from "../../../character/types";
import { shortRestCasts } from "../../../combat/freecasts";
import { keyOf, type Option, plainName } from "../../../combat/options";
import { spellOptions } from "../../../combat/sheetoptions/spells";
import { plus } from "../../../combat/spelloptions/amounts";
import type { Sheet } from "../../../rules/types";
import { type SpellShape, spellShape } from "./spells";

/** More casts than any adventure asks for. */
const ENDLESS = 99;

/**
 * The hero's spells as a fight sees them, those of the character's lists first. Their dice, and the numbers of whoever gives
 * them, are those that the Player shows.
 */
export function heldSpells(s: Sheet, character: CharacterRecord, rows: ReadonlyMap<string, SpellRow>): SpellShape[] {
  const { cantrips = [], prepared = [], known = [], book = [] } = character.spells ?? {};
  // A spellbook counts only while nothing of it is prepared.
  const spells = { ...character.spells, prepared: prepared.length ? prepared : book };
  const rowOf = (name: string) => spellLookup(rows, name.toLowerCase());
  const { options } = spellOptions(s, { ...character, spells }, { spellLookup: rowOf });
  const byId = new Map(options.map((option) => [option.id, option]));
  const atShortRest = new Set(shortRestCasts(s));

  const names = [...cantrips, ...prepared, ...known, ...(prepared.length ? [] : book), ...grantedNames(s)];
  // Some invocations name their spell only in their text.
  for (const { id, name } of options) if (id.endsWith(FREE)) names.push(plainName(name));
  const found = new Map(names.flatMap((name) => (name && rowOf(name) ? [[keyOf(name), rowOf(name)]] : [])));
  return [...found].flatMap(([key, row]) => {
    const shape = spellShape(row, s.level);
    if (!row || !shape || shape.kind === "other") return shape ?? [];
    const free = byId.get(`s:${key}${FREE}`);
    const option = byId.get(`s:${key}`) ?? free;
    if (option) strengthen(shape, option, row, s);
    if (free) {
      const cost = free.cost && "res" in free.cost ? free.cost : null;
      shape.free = { max: cost?.max ?? ENDLESS, per: cost && atShortRest.has(cost.res) ? "short" : "long" };
    }
    return shape;
  });
}

/** The tail of the id of a cast that takes no slot. */
const FREE = ":free";

/** What classes, feats, species and books give beside the character's own lists. */
function grantedNames({ casting, featCasting, grantCasting, bonusSpells }: Sheet): string[] {
  return [
    ...(casting?.grantedNames ?? []),
    ...(featCasting ? [...featCasting.cantrips, ...featCasting.spells] : []),
    ...grantCasting.flatMap(({ cantrips, spells }) => [...cantrips, ...spells.map(({ name }) => name)]),
    ...(bonusSpells ?? []).map(({ name }) => name),
  ];
}

/** The number behind dice: 3 of "2d8+3". */
const flatOf = (dice: string | null | undefined): number =>
  Number(/[-+]\d+$/.exec(dice?.replace(/\s/g, "") ?? "") ?? 0);

/** Adds what features give, and the numbers of a giver that are not the hero's own. */
function strengthen(shape: Exclude<SpellShape, { kind: "other" }>, option: Option, row: SpellRow, s: Sheet): void {
  const own = s.casting ?? s.pactMagic;
  const [first] = option.dmg;
  if (shape.kind === "heal") {
    const more = flatOf(first?.dice) - flatOf(shape.dice);
    if (!shape.addMod) shape.dice = plus(shape.dice, more);
    else if (more !== own?.abilMod) shape.mod = more;
    return;
  }
  const printed = row.cast?.dmg?.[0];
  if (first && (first.type ?? null) === (printed?.type ?? null)) {
    const more = flatOf(first.dice) - flatOf(printed?.dice);
    if (more) shape.dice = plus(shape.dice, more);
  }
  if (shape.kind === "attack" && option.hit !== undefined && option.hit !== own?.atk) shape.atk = option.hit;
  if (shape.kind !== "save") return;
  if (option.dc !== undefined && option.dc !== own?.dc) shape.dc = option.dc;
  if (option.halfOnSave) shape.half = true;
}
