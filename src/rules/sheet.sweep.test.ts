// Every class, subclass, species and background of the shipped rules, at every level, and mixes of them.
import { existsSync, readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { editionOf } from "../catalogue/data";
import type { ClassRow, Edition, ItemRow, SubclassRow } from "../catalogue/rows";
import { classLevelsLabel } from "../character/charmodel";
import type { CharacterRecord, InventoryEntry } from "../character/types";
import { mulberry } from "../core/chance";
import { buildSheet } from "./sheet";
import { type Someone, someone } from "./sheet.fixture";
import type { UNREAD } from "./sheetkey";
import { itemEffectText } from "./tables";
import type { RulesRefs, Sheet } from "./types";

const DATA = new URL("../../data/", import.meta.url);
const built = existsSync(new URL("classes.json", DATA));
const rows = (file: string, list: string) => (built ? JSON.parse(readFileSync(new URL(file, DATA), "utf8"))[list] : []);

const refs: RulesRefs = {
  classes: rows("classes.json", "classes"),
  races: rows("races.json", "races"),
  feats: rows("feats.json", "feats"),
  backgrounds: rows("backgrounds.json", "backgrounds"),
  optfeatures: rows("optionalfeatures.json", "features"),
};

const LEVELS = Array.from({ length: 20 }, (_, i) => i + 1);
const stamp = (row: { edition?: Edition | null; source?: string | null }) => ({
  ed: editionOf(row),
  source: row.source ?? "",
});

function classed(def: ClassRow, level: number, subclass: SubclassRow | null, more: Partial<CharacterRecord> = {}) {
  const pickEd = { cls: stamp(def), ...(subclass && { subclass: stamp(subclass) }) };
  return someone({ edition: editionOf(def), classes: [[def.name, level, subclass?.name]], pickEd, ...more } as never);
}

/** Everything on a sheet that no reader could show: numbers that are none, and nameless things. */
function faults(s: Sheet): string[] {
  const found: string[] = [];
  const catalogue = new Set<unknown>([s.char, s.cls, s.race, s.bg, s.subrace, s.subclass, s.saveClass]);
  for (const list of [s.featCatalogue, s.classCatalogue, s.optFeatureCatalogue]) catalogue.add(list);
  const walk = (value: unknown, path: string) => {
    if (typeof value === "number" && !Number.isFinite(value)) found.push(`${path} is ${value}`);
    if (!value || typeof value !== "object" || catalogue.has(value)) return;
    for (const [key, part] of Object.entries(value)) {
      if (key === "def" || key === "char") continue;
      if (key === "name" && part === "") found.push(`${path}.name is empty`);
      walk(part, `${path}.${key}`);
    }
  };
  walk(s, "sheet");
  return found;
}

const column = (def: ClassRow, label: RegExp, level: number) =>
  Number.parseInt(String(def.table?.columns?.find((c) => label.test(c.label))?.values[level - 1]), 10);

describe.skipIf(!built)("the shipped rules (made by `npm run data`)", () => {
  test.each(refs.classes.map((def) => [`${def.name} ${editionOf(def)}`, def] as const))("%s", (_, def) => {
    for (const subclass of [null, ...(def.subclasses ?? [])])
      for (const level of LEVELS) {
        const s = buildSheet(classed(def, level, subclass), refs);
        const at = `level ${level} ${subclass?.name ?? ""}`;
        expect(faults(s), at).toEqual([]);
        expect([s.cls, s.subclass, s.prof], at).toEqual([def, subclass, Math.ceil(level / 4) + 1]);

        const die = Number(def.hit_die?.slice(1));
        const tough = subclass?.features?.some((f) => f.name === "Draconic Resilience" && f.level! <= level)
          ? level
          : 0;
        const champion = def.name === "Barbarian" && level === 20 ? 2 * level : 0; // 4 more Constitution
        expect(s.hpMax, at).toBe(die + (level - 1) * (die / 2 + 1) + tough + champion);

        const held = s.features.filter((f) => f.kind === "class" && !f.picked).map((f) => f.name);
        const due = (def.features ?? []).filter((f) => f.level! <= level && !f.subclass_feature).map((f) => f.name);
        const options = s.pendingChoices.filter((c) => c.kind === "featureOption").flatMap((c) => c.pool ?? []);
        expect(new Set(held.filter((name) => due.includes(name))), at).toEqual(
          new Set(due.filter((name) => !options.includes(name))),
        );

        if (!def.spellcasting?.ability) continue;
        const pact = column(def, /^slot level$/i, level);
        const slots = pact
          ? { [pact]: column(def, /^spell slots$/i, level) }
          : { ...["", ...def.table!.spell_slots![level - 1]!] };
        const [own] = s.castingClasses;
        for (const spellLevel of [1, 2, 3, 4, 5, 6, 7, 8, 9])
          expect(own?.ownSlots[spellLevel - 1] ?? 0, `${at}, slots of level ${spellLevel}`).toBe(
            slots[spellLevel] ?? 0,
          );
        const bonus = subclass?.features?.some((f) => f.name === "Bonus Cantrip" && f.level! <= level) ? 1 : 0;
        if (def.spellcasting.cantrips_known)
          expect(own?.cantripsMax, at).toBe(column(def, /^cantrips/i, level) + bonus);
        const listed = column(def, /^(?:spells known|prepared spells)$/i, level);
        if (listed) expect(own && own.max - own.secrets.more, at).toBe(listed);
      }
  });

  test("no rule reads what play changes at every turn", () => {
    const played: Pick<CharacterRecord, (typeof UNREAD)[number]> = {
      inspiration: true,
      res: { rage: 2, ki: 3 },
      slots: [1, 2, 1, 0, 0, 0, 0, 0, 0],
      pactSlots: [1, 0, 0, 0, 0, 0, 0, 0, 0],
      conds: ["poisoned", "unconscious"],
      concentration: "Bless",
      notes: "the key",
      story: { personality: "a", ideals: "b", bonds: "c", flaws: "d", backstory: "e" },
      portrait: "data:,",
      _rev: 7,
      _writes: ["x"],
      _grants: ["y"],
    };
    for (const def of refs.classes)
      for (const subclass of def.subclasses ?? [])
        for (const level of [1, 7, 20]) {
          const { char: _, ...before } = buildSheet(classed(def, level, subclass), refs);
          const { char: __, ...after } = buildSheet(classed(def, level, subclass, played), refs);
          expect(after, `${def.name} ${level}`).toEqual(before);
        }
  });

  test("every species with every subrace, and every background", () => {
    for (const race of refs.races)
      for (const subrace of [null, ...(race.subraces ?? [])])
        for (const level of [1, 5, 20]) {
          const pickEd = { race: stamp(race), ...(subrace && { subrace: stamp(subrace) }) };
          const who = { edition: editionOf(race), race: race.name, subrace: subrace?.name ?? "", pickEd };
          const s = buildSheet(someone({ ...who, classes: [["Fighter", level]] }), refs);
          expect([s.race, s.subrace]).toEqual([race, subrace]);
          expect(faults(s), `${race.name} ${subrace?.name}`).toEqual([]);
          expect(s.speed).toBeGreaterThanOrEqual(25);
        }
    for (const bg of refs.backgrounds) {
      const s = buildSheet(
        someone({ edition: editionOf(bg), background: bg.name, pickEd: { background: stamp(bg) } }),
        refs,
      );
      expect(s.bg).toBe(bg);
      expect(faults(s), bg.name).toEqual([]);
      expect(Object.keys(s.skillProf).length, bg.name).toBeGreaterThanOrEqual(2);
    }
  });

  /** Up to three classes at random levels, with an origin of the same printing. */
  function anyone(random: () => number): CharacterRecord {
    const edition: Edition = random() < 0.5 ? "classic" : "one";
    const some = <Row extends { edition?: Edition | null }>(list: readonly Row[], n = 1) =>
      list
        .filter((row) => editionOf(row) === edition)
        .map((row) => ({ row, place: random() }))
        .sort((a, b) => a.place - b.place)
        .slice(0, n)
        .map(({ row }) => row);
    const mix = some(refs.classes, 1 + Math.floor(random() * 3));
    return someone({
      edition,
      classes: mix.map((def) => [def.name, 1 + Math.floor(random() * Math.floor(20 / mix.length))]),
      race: some(refs.races)[0]!.name,
      background: some(refs.backgrounds)[0]!.name,
    });
  }

  test("mixes of classes add up", () => {
    const sum = (numbers: number[]) => numbers.reduce((a, b) => a + b, 0);
    for (let seed = 1; seed <= 400; seed++) {
      const ch = anyone(mulberry(seed));
      const s = buildSheet(ch, refs);
      const at = `seed ${seed}: ${ch.edition} ${ch.race} ${classLevelsLabel(ch.classes)}`;
      expect([faults(s), s.warnings], at).toEqual([[], []]);
      expect([s.level, sum(s.hitDicePool.map((pool) => pool.count))], at).toEqual([ch.level, ch.level]);
      expect(s.casterLevel, at).toBe(sum(s.castingClasses.map((one) => one.adds)));
      for (const one of s.castingClasses) {
        const [alone] = buildSheet(classed(one.def, one.level, null), refs).castingClasses;
        expect([one.maxLevel, one.ownSlots], at).toEqual([alone?.maxLevel, alone?.ownSlots]);
      }
    }
  });
});

// ---------------------------------------------------------------- what only a text tells

/** Tests a text of the shipped rules, once it is written: a table alone is none. */
function written(name: string, text: string | null | undefined, check: () => void): void {
  const ready = text?.includes(".");
  test.skipIf(!ready)(`the text of ${name}${ready ? "" : ": not written yet"}`, check);
}

const items: ItemRow[] = rows("items.json", "items");

for (const [name, does] of [
  ["Ring of Protection", "+1 AC and saving throws while attuned"],
  ["Cloak of Protection", "+1 AC and saving throws while attuned"],
  ["Stone of Good Luck (Luckstone)", "+1 ability checks and saving throws while attuned"],
  ["Bracers of Defense", "+2 AC with no armor or shield while attuned"],
  ["Amulet of Health", "Constitution 19 (when yours is lower) while attuned"],
  ["Gauntlets of Ogre Power", "Strength 19 (when yours is lower) while attuned"],
  ["Headband of Intellect", "Intelligence 19 (when yours is lower) while attuned"],
  ["+1 Wand of the War Mage", "+1 spell attack while attuned"],
  ["+1 Shield", "+1 AC while equipped"],
] as const)
  for (const item of items.filter((row) => row.name === name))
    written(`${name} (${editionOf(item)})`, item.text, () =>
      expect(itemEffectText({ name, item } as InventoryEntry)).toBe(does),
    );

const resists = (s: Sheet) => s.resistances.map((one) => one.type).join();
const uses = (name: string) => (s: Sheet) => {
  const pool = s.resources.find((one) => one.name === name);
  return `${pool?.max} ${pool?.rest}`;
};
const prepared = (s: Sheet) => s.casting?.granted.filter((spell) => !spell.counts).length;
const free = (s: Sheet) => s.classFreeCasts.map((cast) => `${cast.spell} ${cast.max}`).join();

const saves = (s: Sheet) =>
  Object.keys(s.saveProf)
    .filter((key) => s.saveProf[key as keyof Sheet["saveProf"]])
    .join();
const owes = (id: string) => (s: Sheet) => s.pendingChoices.find((choice) => choice.id === id)?.missing;

const TOLD: [Edition, Someone, feature: string, read: (s: Sheet) => unknown, want: unknown][] = [
  ["classic", { race: "Dwarf" }, "Dwarven Resilience", resists, "poison"],
  ["one", { race: "Dwarf" }, "Dwarven Resilience", resists, "poison"],
  ["classic", { race: "Tiefling" }, "Hellish Resistance", resists, "fire"],
  ["classic", { race: "Dragonborn", subrace: "Silver" }, "Damage Resistance", resists, "cold"],
  ["one", { race: "Dragonborn", subrace: "Silver Ancestry" }, "Damage Resistance", resists, "cold"],
  ["one", { race: "Tiefling", subrace: "Infernal Legacy" }, "Fiendish Legacy (Infernal)", resists, "fire"],
  ["classic", { race: "Dragonborn" }, "Breath Weapon", uses("Breath Weapon"), "1 short"],
  ["one", { race: "Dragonborn" }, "Breath Weapon", uses("Breath Weapon"), "2 long"],
  ["one", { race: "Dwarf" }, "Stonecunning", uses("Stonecunning"), "2 long"],
  ["classic", { race: "Half-Orc" }, "Relentless Endurance", uses("Relentless Endurance"), "1 long"],
  ["one", { race: "Orc" }, "Relentless Endurance", uses("Relentless Endurance"), "1 long"],
  ["one", { race: "Orc" }, "Adrenaline Rush", uses("Adrenaline Rush"), "2 short"],
  ["one", { race: "Human" }, "Versatile", (s) => s.raceFeatDue, true],
  ["classic", { classes: [["Cleric", 3, "Life Domain"]] }, "Domain Spells", prepared, 4],
  ["one", { classes: [["Cleric", 3, "Life Domain"]] }, "Life Domain Spells", prepared, 4],
  ["one", { classes: [["Paladin", 5]] }, "Paladin's Smite", free, "Divine Smite 1,Find Steed 1"],
  ["one", { classes: [["Ranger", 5]] }, "Favored Enemy", free, "Hunter's Mark 3"],
  ["classic", { classes: [["Barbarian", 20]] }, "Primal Champion", (s) => [s.scores.str, s.scores.con], [14, 14]],
  ["one", { classes: [["Barbarian", 3]] }, "Primal Knowledge", owes("class:skill:barbarian:primal knowledge"), 1],
  [
    "classic",
    { classes: [["Cleric", 1, "Life Domain"]] },
    "Bonus Proficiency",
    (s) => s.armorProf.includes("heavy"),
    true,
  ],
  ["classic", { classes: [["Monk", 14]] }, "Diamond Soul", saves, "str,dex,con,int,wis,cha"],
  ["one", { classes: [["Monk", 14]] }, "Disciplined Survivor", saves, "str,dex,con,int,wis,cha"],
  ["one", { classes: [["Monk", 20]] }, "Body and Mind", (s) => [s.scores.dex, s.scores.wis], [14, 14]],
  ["one", { classes: [["Ranger", 2]] }, "Deft Explorer", owes("class:language:ranger:deft explorer"), 2],
  ["one", { classes: [["Ranger", 6]] }, "Roving", (s) => s.speed, 40],
  ["classic", { classes: [["Rogue", 15]] }, "Slippery Mind", saves, "dex,int,wis"],
  ["one", { classes: [["Rogue", 15]] }, "Slippery Mind", saves, "dex,int,wis,cha"],
  ["one", { classes: [["Fighter", 3, "Champion"]] }, "Remarkable Athlete", (s) => s.rollTraits.remarkableOne, true],
];
for (const [edition, who, feature, read, want] of built ? TOLD : []) {
  const s = buildSheet(someone({ edition, ...who }), refs);
  const text = s.features.find((one) => one.name === feature)?.text;
  written(`${feature}, ${who.race ?? who.classes?.[0]?.[0]} (${edition})`, text, () => expect(read(s)).toEqual(want));
}
