// A character's attacks with weapons: in melee, thrown, and with a second light weapon.

import type { CharacterRecord, WeaponRow } from "../../character/types";
import type { DamageDice } from "../../core/dice/upcast";
import { asText } from "../../core/read";
import type { Sheet } from "../../rules/types";
import { type AttackNumbers, baseName, unarmedWeapon } from "../attack";
import type { DamageRider } from "../effects";
import { damageGroups, hasFeature, listOf, type Option, signed } from "../options";
import type { RangeSpec } from "../range";
import type { SheetContext } from "../sheetoptions";
import { cleavingBlow, masteryParts } from "./masteries";

/** A stored row with its place and what it comes to. */
export interface Held {
  row: WeaponRow;
  id: string;
  numbers: AttackNumbers | undefined;
}

/** The attacks. `onHits` is what the character's spells add to a hit. */
export function weaponOptions(
  s: Sheet,
  ch: CharacterRecord,
  ctx: SheetContext,
  onHits: readonly DamageRider[],
): Option[] {
  const stored = listOf(ch?.weapons);
  const rows = stored.some((row) => row?.unarmed) ? stored : [...stored, unarmedWeapon()];
  const held = rows.flatMap((row, i): Held[] =>
    row?.name ? [{ row, id: row.unarmed ? "w:unarmed" : `w:${i}`, numbers: ctx.computeAttack?.(s, row) }] : [],
  );
  const attacks = held.flatMap((one) => attacksWith(s, one, ctx, onHits));
  return [...attacks, ...secondAttacks(s, ch, held, attacks)];
}

/** The attacks with one weapon: a second one where a throw differs from a blow. */
export function attacksWith(s: Sheet, held: Held, ctx: SheetContext, onHits: readonly DamageRider[]): Option[] {
  const { row, id, numbers } = held;
  const type = numbers?.dmgType || row.dmgType || null;
  const opt: Option = {
    id,
    name: row.name,
    slot: "action",
    kind: "attack",
    range: weaponRange(row, numbers?.range || row.range),
    dmg: [...damageGroups([{ dice: numbers ? numbers.dmgExpr : `${row.dmg1 ?? ""}`, type }]), ...besides(s, row)],
    text: listOf(row.props).join(", "),
  };
  if (numbers) {
    opt.hit = numbers.atk;
    if (s.critMin && s.critMin < 20) opt.critMin = s.critMin;
    if (numbers.abil) opt.ability = numbers.abil;
  }
  if (hasProperty(row, "light")) opt.light = true;
  const empowered = row.unarmed && hasFeature(s, "Ki-Empowered Strikes");
  opt.magic = row.magic === true || empowered || (!row.unarmed && !row.ranged && hasFeature(s, "Pact of the Blade"));
  if (row.unarmed && hasFeature(s, "Empowered Strikes") && type) opt.types = [type, "force"];
  if (numbers) {
    const who = { mod: numbers.abilMod, prof: s.prof };
    Object.assign(
      opt,
      masteryParts((mastery) => masters(s, row, mastery), who),
    );
  }
  const critDice = row.ranged || !opt.range?.reach ? 0 : savagery(s, row);
  if (critDice) opt.critDice = critDice;
  const riders = ridersOf(s, held, ctx, onHits);
  if (riders.length) opt.riders = riders;

  // A fighting style may tell a throw from a blow: then each is an attack of its own.
  const { reach, normal, long } = opt.range ?? {};
  if (opt.cleaves && numbers) {
    const mod = numbers.dmgMod - Math.max(0, numbers.abilMod);
    const own = damageGroups([{ dice: `${numbers.dice}${signed(mod)}`, type }]);
    return [opt, cleavingBlow(opt, [...own, ...besides(s, row)])];
  }
  if (!numbers?.thrownExpr || !reach || !normal) return [opt];
  const thrown: Option = {
    ...opt,
    id: `${id}:thrown`,
    name: `${row.name} (thrown)`,
    range: { normal, long: long ?? normal },
    dmg: [...damageGroups([{ dice: numbers.thrownExpr, type }]), ...besides(s, row)],
  };
  return [{ ...opt, range: { reach } }, thrown];
}

/** 2014: weapon dice that a critical hit in melee rolls besides, by a barbarian's class and by a half-orc's blood. */
function savagery(s: Sheet, row: WeaponRow): number {
  const brutal = ["Brutal Critical", "Brutal Critical (2 Dice)", "Brutal Critical (3 Dice)"];
  return brutal.filter((name) => hasFeature(s, name)).length + Number(!row.unarmed && hasFeature(s, "Savage Attacks"));
}

/** What every hit in melee deals besides, by a paladin's light or a 2014 warlock's thirst. */
function besides(s: Sheet, row: WeaponRow): DamageDice[] {
  const thirst = listOf(s.classEntries).some(({ def }) => def?.name === "Warlock" && def.edition !== "one");
  const drinks = thirst && !row.ranged && !row.unarmed && hasFeature(s, "Lifedrinker");
  return [...radiance(s, row), ...(drinks ? [{ dice: `${Math.max(1, s.mods.cha ?? 0)}`, type: "necrotic" }] : [])];
}

/** What a paladin's melee weapons deal from 11th level on. In 2024 an unarmed strike does, too. */
function radiance(s: Sheet, row: WeaponRow): DamageDice[] {
  const shines = listOf(s.features).some((f) =>
    row.unarmed ? /^radiant strikes$/i.test(f?.name) : /^(?:radiant strikes|improved divine smite)$/i.test(f?.name),
  );
  return shines && !row.ranged ? [{ dice: "1d8", type: "radiant" }] : [];
}

/** What adds to the damage when its time has come. */
function ridersOf(s: Sheet, { row, numbers }: Held, ctx: SheetContext, onHits: readonly DamageRider[]): DamageRider[] {
  const type = row.dmgType || null;
  const isClassic = listOf(s.classEntries).some(({ name, def }) => name === "Barbarian" && def?.edition === "classic");
  const sneaky = !row.unarmed && (row.ranged || hasProperty(row, "finesse"));
  const sneak = sneaky ? ctx.featureDice?.(s, "Sneak Attack") : null;
  return [
    ...(sneak ? [{ label: "Sneak Attack", when: "sneak" as const, dice: sneak, type }] : []),
    ...(numbers?.rage
      ? [
          {
            ...{ label: "while raging", when: "self:mark:Rage" as const, dice: `${numbers.rage}`, type },
            ...(isClassic && { melee: true as const }), // 2024 counts a throw, too
          },
        ]
      : []),
    ...onHits.map((rider) => ({ ...rider, type: rider.type ?? type })),
  ];
}

/** Whether a weapon has a property, which the data may follow with a value: "Thrown (range 20/60)". */
const hasProperty = (row: WeaponRow, name: string) =>
  listOf(row.props).some(
    (property) =>
      asText(property)
        .trim()
        .split(/[\s|(]/, 1)[0]!
        .toLowerCase() === name,
  );

function weaponRange(row: WeaponRow, text: string): RangeSpec {
  const [, normal, long] = /^\s*(\d+)\s*\/\s*(\d+)/.exec(text ?? "") ?? [];
  return {
    ...(!row.ranged && { reach: hasProperty(row, "reach") ? 10 : 5 }),
    ...(normal && { normal: Number(normal), long: Number(long) }),
  };
}

// ---------------------------------------------------------------- two light weapons

/**
 * The extra attack with another light weapon, as a bonus action. Its damage leaves out the ability modifier, unless that is
 * negative or a fighting style adds it.
 */
function secondAttacks(s: Sheet, ch: CharacterRecord, held: readonly Held[], attacks: readonly Option[]): Option[] {
  const one = s.editionRef === "one";
  const light = held.filter(({ row }) => hasProperty(row, "light") && (one || !row.ranged));
  const styled = listOf(s.fightingStyles).some(({ name }) => /two[- ]weapon/i.test(name));
  return light.flatMap(({ row, id, numbers }) => {
    const isPair = listOf(ch.inventory).some((e) => e?.qty > 1 && baseName(e) === baseName(row));
    const first = attacks.find((opt) => opt.id === id);
    if (!first || !numbers || (light.length < 2 && !isPair)) return [];
    const mod = numbers.dmgMod - (styled ? 0 : Math.max(0, numbers.abilMod));
    const second: Option = {
      ...first,
      id: `${id}:second`,
      name: `${row.name} (second weapon)`,
      slot: one && masters(s, row, "Nick") ? "free" : "bonus", // Nick makes it a part of the Attack action
      dmg: [
        ...damageGroups([{ dice: `${numbers.dice}${signed(mod)}`, type: first.dmg[0]?.type ?? null }]),
        ...besides(s, row),
      ],
      secondOf: isPair ? "" : id,
    };
    return [second];
  });
}

/** 2024: whether the character may use that mastery property of the weapon, as its feature lists them: "Dagger (Nick)". */
function masters(s: Sheet, row: WeaponRow, mastery: string): boolean {
  const wanted = `${baseName(row)} (${mastery.toLowerCase()})`;
  return listOf(s.features).some((f) => /^weapon mastery:/i.test(f?.name) && f.name.toLowerCase().includes(wanted));
}
