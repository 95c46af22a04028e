// Every class, subclass, species and background of the shipped rules, at every level, and mixes of them.
import { existsSync, readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { mulberry } from "../../core/geo";
import type { CharacterRecord } from "../character/types";
import { editionOf } from "../data/data";
import type { ClassRow, Edition, SpellRow, SubclassRow } from "../data/rows";
import { settle, some } from "./settle.fixture";
import { buildSheet } from "./sheet";
import { someone } from "./sheet.fixture";
import type { RulesRefs, Sheet } from "./types";

const DATA = new URL("../../../data/", import.meta.url);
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
        expect(s.hpMax, at).toBe(die + (level - 1) * (die / 2 + 1) + tough);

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
        if (def.spellcasting.cantrips_known) expect(own?.cantripsMax, at).toBe(column(def, /^cantrips/i, level));
        const listed = column(def, /^(?:spells known|prepared spells)$/i, level);
        if (listed) expect(own?.max, at).toBe(listed);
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
  function anyone(random: () => number) {
    const edition: Edition = random() < 0.5 ? "classic" : "one";
    const ofPrinting = <Row extends { edition?: Edition | null }>(list: readonly Row[]) =>
      list.filter((row) => editionOf(row) === edition);
    const mix = some(random, ofPrinting(refs.classes), 1 + Math.floor(random() * 3));
    const ch = someone({
      edition,
      classes: mix.map((def) => [def.name, 1 + Math.floor(random() * (20 / mix.length))]),
      race: some(random, ofPrinting(refs.races), 1)[0]!.name,
      background: some(random, ofPrinting(refs.backgrounds), 1)[0]!.name,
      scoreMode: "manual",
      base: { str: 14, dex: 14, con: 14, int: 14, wis: 14, cha: 14 },
      gearChosen: true,
    });
    const classes = ch.classes.map((entry) => `${entry.cls} ${entry.level}`).join(" / ");
    return { ch, ofPrinting, label: `${edition} ${ch.race} ${classes}` };
  }

  test("mixes of classes add up", () => {
    const sum = (numbers: number[]) => numbers.reduce((a, b) => a + b, 0);
    for (let seed = 1; seed <= 400; seed++) {
      const { ch, label } = anyone(mulberry(seed));
      const s = buildSheet(ch, refs);
      const at = `seed ${seed}: ${label}`;
      expect([faults(s), s.warnings], at).toEqual([[], []]);
      expect([s.level, sum(s.hitDicePool.map((pool) => pool.count))], at).toEqual([ch.level, ch.level]);
      expect(s.casterLevel, at).toBe(sum(s.castingClasses.map((one) => one.adds)));
      for (const one of s.castingClasses) {
        const [alone] = buildSheet(classed(one.def, one.level, null), refs).castingClasses;
        expect([one.maxLevel, one.ownSlots], at).toEqual([alone?.maxLevel, alone?.ownSlots]);
      }
    }
  });

  test("whatever the player answers, in the end nothing is owed", () => {
    const spells: SpellRow[] = rows("spells.json", "spells");
    for (let seed = 1; seed <= 60; seed++) {
      const random = mulberry(seed);
      const { ch, ofPrinting, label } = anyone(random);
      const s = settle(ch, { refs, spells: ofPrinting(spells), random });
      expect([...s.issues.map((issue) => issue.msg), ...s.warnings, ...faults(s)], `seed ${seed}: ${label}`).toEqual(
        [],
      );
    }
  }, 60_000);
});
