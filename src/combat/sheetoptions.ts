// What a character can do, read from its sheet: weapons, spells, features, and what each costs.

import type { CharacterRecord } from "../character/types";
import type { Sheet } from "../rules/types";
import type { AttackMaths } from "./attack";
import { hasFeature, listOf, type Option } from "./options";
import { featureOptions } from "./sheetoptions/features";
import { spellOptions } from "./sheetoptions/spells";
import { weaponOptions } from "./sheetoptions/weapons";
import { weaponSpells } from "./sheetoptions/weaponspells";
import type { SpellContext } from "./spelloptions";
import { uniqueIds, withStandard } from "./standard";

/** What the caller lends. Without a function its answers count as none. */
export interface SheetContext extends SpellContext, Partial<Pick<AttackMaths, "computeAttack" | "featureDice">> {}

/**
 * A character's own options and then the standard ones. Weapon ids count every stored row, nameless ones too. `ch` is the
 * sheet's own character when it is left out.
 */
export function sheetOptions(s: Sheet, ch?: CharacterRecord | null, lent?: SheetContext | null): Option[] {
  const character = ch ?? s.char;
  const ctx = lent ?? {};
  const { options: spells, onHits, armed } = spellOptions(s, character, ctx);
  const weapons = weaponOptions(s, character, ctx, onHits);
  const through = weaponSpells(s, character, ctx, armed, onHits);
  if (hasFeature(s, "Precise Hunter")) {
    for (const opt of [...weapons, ...through, ...spells]) if (opt.hit !== undefined) opt.advOn = "Hunter's Mark";
  }
  const { options: features, grants } = featureOptions(s, weapons, ctx);
  return withStandard(
    uniqueIds([
      ...weapons,
      ...through,
      ...stabiliseOptions(character),
      potionOption(character),
      ...spells,
      ...features,
    ]),
    grants,
  );
}

/**
 * What a potion takes of the turn. It stands there with an empty pack, too: the last one may be gone before the DM's window hears
 * of it. The phone drinks it, and heals.
 */
const potionOption = ({ edition }: CharacterRecord): Option => ({
  id: "std:potion",
  name: "Potion",
  slot: edition === "classic" ? "action" : "bonus",
  kind: "standard",
  range: { self: true },
  dmg: [],
  text: "Drink a potion, or feed it to somebody within 5 ft",
  std: "potion",
});

// ---------------------------------------------------------------- stabilising

function stabiliseOptions(ch: CharacterRecord): Option[] {
  const check = (std: "stabilize" | "healers-kit", name: string, text: string): Option => ({
    id: `std:${std}`,
    name,
    slot: "action",
    kind: "check",
    range: { reach: 5 },
    dmg: [],
    text,
    std,
    targets: 1,
  });
  const byHand = "Wisdom (Medicine) check DC 10 - a dying creature within 5 ft becomes stable";
  return [
    check("stabilize", "Stabilize", byHand),
    ...(hasKit(ch) ? [check("healers-kit", "Healer's Kit", "stabilize a dying creature within 5 ft - no check")] : []),
  ];
}

function hasKit(ch: CharacterRecord): boolean {
  // Records from other programs may list plain names, or keep them under "items".
  const items = (ch as { items?: unknown } | null)?.items;
  const entries: unknown[] = [...(Array.isArray(items) ? items : []), ...listOf(ch?.inventory)];
  return entries.some((entry) => {
    const { name, qty } = (typeof entry === "string" ? { name: entry } : (entry ?? {})) as {
      name?: unknown;
      qty?: unknown;
    };
    return qty !== 0 && /^healer'?s kit\b/i.test(String(name ?? "").replace(/’/g, "'"));
  });
}
