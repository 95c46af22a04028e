// Species traits that strike others: a dragonborn's breath, a goliath's gifts.

import type { AbilityKey } from "../../catalogue/rows";
import { asText } from "../../core/read";
import type { Sheet } from "../../rules/types";
import { effectOf } from "../effects";
import { type FeatureHolder, featureRule } from "../features";
import { listOf, type Option } from "../options";
import type { AreaSpec } from "../range";

/** "Green | Poison | 15 ft. cone (Constitution save)": what a dragon's kind tells of the breath. */
function ancestryOf(s: Sheet): { type: string; area: AreaSpec | null; ability: AbilityKey } {
  const kind = /^\w+/.exec(asText(s.subrace?.name))?.[0] ?? "";
  const table = listOf(s.features).find((f) => /^draconic ancestry$/i.test(f.name))?.text ?? "";
  const row = kind && new RegExp(`(?:^|\\s)${kind}\\s*\\|\\s*([a-z]+)([^\\n]*)`, "i").exec(table);
  const [, type = "", rest = ""] = row || [];
  const [, line, cone] = /5 by (\d+) ft|(\d+) ft\. cone/i.exec(rest) ?? [];
  const ability = /\((str|dex|con)/i.exec(rest)?.[1]?.toLowerCase() ?? "dex";
  return {
    type: type.toLowerCase(),
    area: line ? { shape: "line", ft: Number(line) } : cone ? { shape: "cone", ft: Number(cone) } : null,
    ability: ability as AbilityKey,
  };
}

/** The breath weapon. The 2024 one takes the place of one attack, and a shape each time: that makes two options. */
export function breathOptions(s: Sheet, opt: Option, who: FeatureHolder): Option[] {
  const { type, area, ability } = ancestryOf(s);
  const breath = (shape: AreaSpec): Option => ({
    ...opt,
    range: { self: true, area: shape },
    area: shape,
    ability,
    dc: 8 + s.prof + (s.mods.con ?? 0),
    halfOnSave: true,
    dmg: [{ dice: featureRule("Breath Weapon")?.hurts?.(who) ?? "", type: type || null }],
  });
  if (who.ed !== "one") return [breath(area ?? { shape: "cone", ft: 15 })];
  const shaped = (shape: AreaSpec): Option => ({
    ...breath(shape),
    id: `${opt.id}:${shape.shape}`,
    name: `${opt.name} (${shape.shape})`,
    inMulti: true,
  });
  return [shaped({ shape: "cone", ft: 15 }), shaped({ shape: "line", ft: 30 })];
}

/** "When you hit a target …, you can deal 1d10 fire damage to it": the trait's dice or fall for whoever was hit, or hit back. */
const STRIKES = /\b(?:you can|your reaction to) (?:deal (\d+d\d+) ([a-z]+) damage|knock it prone)\b/i;

/** What a trait's own words make of its option: a teleport, the Dash action, or a blow for whoever was hit or hit its bearer. */
export function speciesOption(opt: Option): Option {
  const leap = /\byou teleport up to (\d+) feet\b/i.exec(opt.text)?.[1];
  if (leap) return { ...opt, scripted: "misty-step", ft: Number(leap) };
  if (/\bcan take the dash action as a bonus action\b/i.test(opt.text)) return { ...opt, kind: "move", std: "dash" };
  return strikeBack(opt);
}

/** A trait that hurts or fells whoever was hit, or whoever struck its bearer. Any other stays as it is. */
function strikeBack(opt: Option): Option {
  const found = STRIKES.exec(opt.text.replace(/\s+/g, " "));
  if (!found || !/^when (?:you hit|a creature)\b/i.test(opt.text.trim())) return opt;
  const [, dice, type] = found;
  const far = Number(/^when a creature within (\d+) feet/i.exec(opt.text.trim())?.[1] ?? 0);
  return {
    ...opt,
    slot: opt.slot === "passive" ? "free" : opt.slot,
    kind: "attack",
    autoHit: true,
    targets: 1,
    darts: 1,
    ...(!far && { adds: true as const }),
    range: far ? { normal: far, long: far } : null,
    dmg: dice ? [{ dice, type: type!.toLowerCase() }] : [],
    ...(!dice && { onHit: effectOf({ conds: ["prone"] }) }),
  };
}
