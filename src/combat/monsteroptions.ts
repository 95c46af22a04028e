// What a monster can do, read from its stat block in either printing.

import type { AbilityKey, MonsterAttackRow, MonsterRow, TraitRow } from "../catalogue/rows";
import type { DamageDice } from "../core/dice/upcast";
import { asText, isRecord } from "../core/read";
import { usesPerDay } from "./creature";
import { effectsFor, splitDamage } from "./effects";
import { savedRiders } from "./effects/hitsave";
import { FEATURES, scriptKey } from "./features";
import { withLaterDeeds } from "./laterdeeds";
import { parseAdvIf } from "./modes";
import { healingParts, legendaryParts } from "./monsteroptions/borrowed";
import { multiattackCount, proseMultiattack } from "./monsteroptions/multiattack";
import { reachOf } from "./monsteroptions/reach";
import { castingOf } from "./monsteroptions/spells";
import { addTraits } from "./monsteroptions/traits";
import { classifyFeature, damageGroups, listOf, type Option, type OptionSlot, plainName, slug } from "./options";
import { parseRange } from "./range";
import { addChoice, type SpellContext } from "./spelloptions";
import { uniqueIds, withStandard } from "./standard";

export { legendaryParts, multiattackCount, proseMultiattack };

/** What an action's name begins with when it is no plain action. */
const PREFIXES: readonly (readonly [string, OptionSlot])[] = [
  ["Bonus Action: ", "bonus"],
  ["Reaction: ", "reaction"],
  ["Legendary: ", "legendary"],
  ["Mythic: ", "legendary"],
];

const sameText = (a: string | null | undefined, b: string | null | undefined) =>
  asText(a).trim().toLowerCase() === asText(b).trim().toLowerCase();

/**
 * A monster's own options, then the standard ones. The same row and spells always give the same ids. What cannot be read is
 * left out.
 */
export function monsterOptions(monster: MonsterRow | null | undefined, ctx?: SpellContext | null): Option[] {
  if (!isRecord(monster)) return withStandard([], []);
  const grants: string[] = [];
  const actions = recordsOf(monster.attacks).map((row) => actionOption(row, grants));
  const traits = recordsOf(monster.traits_list).flatMap((trait) => traitOption(trait, grants));
  const spells = castingOf(monster, ctx);
  const list = [...actions, ...traits, ...spells.own];
  addTraits(list, recordsOf(monster.traits_list));
  legendaryParts(list, spells.cast);
  shareBreaths(list);
  const all = list.flatMap((opt) => withLaterDeeds(opt, spells.of(opt), []));
  return withStandard(uniqueIds(withMultiattack(all, monster.actions)), grants);
}

const recordsOf = <Row>(rows: readonly Row[] | null | undefined): Row[] => listOf(rows).filter(isRecord);

// ---------------------------------------------------------------- actions

function actionOption(row: MonsterAttackRow, grants: string[]): Option {
  const full = asText(row.name);
  const [prefix, prefixSlot] = PREFIXES.find(([start]) => full.startsWith(start)) ?? ["", "action" as const];
  const name = full.slice(prefix.length);
  const plain = plainName(name);
  const text = asText(row.text);
  const opt: Option = {
    id: `m:${slug(plain) || "action"}`,
    name,
    slot: slotByName(name, prefixSlot),
    kind: row.kind === "attack" || row.kind === "save" ? row.kind : "effect",
    range: null,
    dmg: damageGroups(row.dmg),
    text,
  };
  Object.assign(opt, opt.kind === "attack" ? { range: parseRange(text) } : reachOf(text));
  if (typeof row.hit === "number") opt.hit = row.hit;
  const dc = isRecord(row.dc) ? row.dc : { val: row.dc, abil: null };
  if (typeof dc.val === "number") opt.dc = dc.val;
  if (dc.abil) opt.ability = asText(dc.abil).toLowerCase() as AbilityKey;
  if (opt.kind === "save") opt.halfOnSave = row.halfOnSave === true;
  splitAttack(opt);
  const advIf = parseAdvIf(text);
  if (advIf) opt.advIf = advIf;
  healingParts(opt);
  addChoice(opt, text);
  monsterGrants(opt, grants);
  Object.assign(opt, effectsFor(opt));
  addLimits(opt, full, plain);
  if (prefix === "Mythic: ") opt.mythic = true;
  if (sameText(plain, "Multiattack")) {
    opt.scripted = "multiattack";
    opt.n = multiattackCount(text);
  }
  return opt;
}

/** What happens when the creature dies is never chosen. */
function slotByName(name: string, slot: OptionSlot): OptionSlot {
  if (/\((?:on death|when (?:it )?dies)\)/i.test(name)) return "passive";
  return slot === "action" && /\(reaction\)/i.test(name) ? "reaction" : slot;
}

/** How often an action can be used: legendary actions, a recharge or uses a day. */
function addLimits(opt: Option, full: string, plain: string): void {
  if (opt.slot === "legendary") {
    const costs = /\bcosts? (\d+) actions?\b/i;
    opt.cost = { la: Math.max(1, Number((costs.exec(full) ?? costs.exec(opt.text))?.[1] ?? 1)) };
    opt.name = opt.name.replace(/\s*\(costs? \d+ actions?\)/i, "").trim();
  }
  const recharge = /\brecharge (\d)/i.exec(full.includes("(") ? full : opt.text)?.[1];
  if (recharge) {
    const base = opt.name.replace(/\s*\(recharge[^)]*\)/i, "").trim() || opt.name;
    opt.recharge = Number(recharge);
    opt.rechargeKey = `${base.replace(/\|/g, "/").slice(0, 60)}|${recharge}`;
  }
  // What only a rest brings back counts as one use a day.
  const max = usesPerDay(full) || (/\(recharges? after\b/i.test(full) ? 1 : 0);
  if (max && !opt.cost) opt.cost = { day: plain, max };
}

/** Parts an attack's damage into what every hit deals, alternatives and riders. A save deals all of its groups. */
function splitAttack(opt: Option): void {
  if (opt.kind !== "attack") return;
  const saved = savedRiders(opt.text.split(/Hit:\s*/i).at(-1)!);
  const isSaved = (group: DamageDice) => saved.some(({ dice, type }) => dice === group.dice && type === group.type);
  const dealt = opt.dmg.filter((group, i) => i === 0 || !isSaved(group));
  const { dmg, alts, riders } = splitDamage(opt.text, dealt);
  opt.dmg = dmg;
  if (alts.length) opt.alts = alts.map(({ src: _, ...alt }) => alt);
  if (riders.length || saved.length) opt.riders = [...riders.map(({ src: _, ...rider }) => rider), ...saved];
}

const TAKES =
  /\btakes? (?:the )?((?:dash|disengage|hide)(?:(?:, or |, | or )(?:the )?(?:dash|disengage|hide))*) action/i;

/** Collects the standard actions that an option allows as bonus actions. The option itself is then only listed. */
function monsterGrants(opt: Option, grants: string[]): void {
  const key = scriptKey(plainName(opt.name));
  const byText = opt.slot === "bonus" && opt.kind === "effect" ? TAKES.exec(opt.text)?.[1] : undefined;
  const granted = (key && FEATURES[key].grants) || byText?.toLowerCase().match(/dash|disengage|hide/g);
  if (!granted) return;
  grants.push(...granted);
  opt.slot = "passive";
  if (key) opt.scripted = key;
}

// ---------------------------------------------------------------- traits

function traitOption(trait: TraitRow, grants: string[]): Option[] {
  if (!trait.name) return [];
  const text = asText(trait.text);
  const key = scriptKey(plainName(trait.name));
  const script = key ? FEATURES[key] : null;
  grants.push(...(script?.grants ?? []));
  const slot = script?.slot ?? classifyFeature(text);
  if (slot === "passive" && !key) return [];
  const id = `f:${slug(plainName(trait.name))}`;
  const opt: Option = { id, name: asText(trait.name), slot, kind: "effect", ...reachOf(text), dmg: [], text };
  return [key ? { ...opt, scripted: key } : opt];
}

// ---------------------------------------------------------------- several at once

/** A dragon with two breath weapons recharges them together: after either it can use neither. */
function shareBreaths(list: readonly Option[]): void {
  const breaths = list.filter((opt) => opt.rechargeKey && / breath$/i.test(plainName(opt.name)));
  for (const opt of breaths) {
    const others = breaths.filter((other) => other !== opt && other.recharge === opt.recharge);
    if (others.length) opt.rechargesWith = others.map((other) => other.rechargeKey!);
  }
}

// ---------------------------------------------------------------- the Multiattack

/** The list with the Multiattack's count on every action that it names. One that stands only in the prose comes first. */
function withMultiattack(list: readonly Option[], prose: string | null | undefined): Option[] {
  const own = list.find((opt) => opt.scripted === "multiattack");
  const multi = own ?? proseOption(prose);
  if (!multi) return [...list];
  const text = multi.text.toLowerCase();
  const marked = list.map((opt): Option => {
    if (opt === multi || opt.slot !== "action" || !names(text, opt)) return opt;
    const part: Option = { ...opt, inMulti: true, multiN: multi.n ?? 1 };
    return comesBefore(multi.text, opt) ? { ...part, leads: true } : part;
  });
  return own ? marked : [multi, ...marked];
}

/** "The dragon can use its Frightful Presence. It then makes three attacks": that use costs none of the attacks. */
const comesBefore = (text: string, opt: Option): boolean =>
  /\bcan use its ([^.]+)\. It then\b/.exec(text)?.[1]?.toLowerCase() === plainName(opt.name).toLowerCase();

/** Whether a Multiattack's text, in lower case, names an option, or all attacks of its kind: "makes two melee attacks". */
function names(text: string, opt: Option): boolean {
  const name = plainName(opt.name).toLowerCase();
  if (name !== "" && text.includes(name)) return true;
  if (opt.kind !== "attack" || !opt.id.startsWith("m:")) return false;
  return (
    (text.includes("melee attacks") && Boolean(opt.range?.reach)) ||
    (text.includes("ranged attacks") && Boolean(opt.range?.normal))
  );
}

function proseOption(prose: string | null | undefined): Option | null {
  const found = proseMultiattack(prose);
  if (!found) return null;
  return {
    id: "m:multiattack",
    name: "Multiattack",
    slot: "action",
    kind: "effect",
    range: null,
    dmg: [],
    text: found.text,
    scripted: "multiattack",
    n: found.n,
  };
}
