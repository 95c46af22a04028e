// Files from strangers, made up at random. Whatever they hold, a reader answers, and what it accepts can be used.
// FUZZ_SECONDS=60 looks for that long; a failure prints its seed.
import fc from "fast-check";
import { expect, test, vi } from "vitest";
import { effortOf } from "../../tests/effort";
import { addClassLevel, classLevels, classLevelsLabel, totalLevel, unwindClassLevel } from "../character/charmodel";
import { characterFile, characterSummary, parseCharacterFile } from "../character/file";
import { blankCharacter, isDead, migrate } from "../character/record";
import { classKeyOf, countOf, materialize, SPELL_LISTS, syncFlatFromBuckets } from "../character/spellstore";
import {
  catalogue,
  correctKit,
  featEligible,
  findEntry,
  foldSearch,
  parseAbilityString,
  parseSkillChoice,
  parseSpellTableGroups,
  searchText,
  spellLookup,
  spellOnClassList,
  spellRangeText,
  spellSearchText,
  spellsByName,
} from "./data";
import { parseCompendium } from "./fc5";
import { packFile, parsePackFile } from "./packfile";
import { packMark } from "./packs/marks";

const seconds = Number(process.env.FUZZ_SECONDS ?? 0);
const effort = seconds
  ? { numRuns: Number.MAX_SAFE_INTEGER, interruptAfterTimeLimit: seconds * 1000 }
  : { numRuns: 400 };
const patience = (seconds + 20) * 1000;

const NAMES = [
  "__proto__",
  "constructor",
  "prototype",
  "toString",
  "name",
  "id",
  "level",
  "cls",
  "features",
  "dmg",
  "0",
];
const TEXTS = ["", " ", "Wizard", "wizard (x)", "constructor", "__proto__", "3", "\ud800", "(", "| level |", "any 9"];

/** JSON as text, so that it may hold names that no literal can. */
const { json } = fc.letrec<{ json: string }>((tie) => ({
  json: fc.oneof(
    { depthSize: "small", withCrossShrink: true },
    fc.constantFrom(
      "null",
      "true",
      "0",
      "-1",
      "2.5",
      "[]",
      "{}",
      '{"toString":1}',
      ...TEXTS.map((t) => JSON.stringify(t)),
    ),
    fc.string().map((text) => JSON.stringify(text)),
    fc.array(tie("json"), { maxLength: 4 }).map((items) => `[${items.join()}]`),
    fc
      .array(fc.tuple(fc.constantFrom(...NAMES), tie("json")), { maxLength: 4 })
      .map((members) => `{${members.map(([name, value]) => `"${name}":${value}`).join()}}`),
  ),
}));

/** A record's text with some members replaced or added, and perhaps cut off. */
const damaged = (members: readonly string[], sound: Record<string, unknown>) =>
  fc
    .tuple(
      fc.dictionary(fc.constantFrom(...members, ...NAMES.slice(1, 5)), json, { maxKeys: 4 }),
      fc.integer({ min: 0, max: 60 }),
    )
    .map(([changes, cut]) => {
      const kept = Object.entries(sound).filter(([name]) => !Object.hasOwn(changes, name));
      const all = [...kept.map(([name, value]) => [name, JSON.stringify(value)]), ...Object.entries(changes)];
      const text = `{${all.map(([name, value]) => `"${name}":${value}`).join()}}`;
      return cut === 1 ? text.slice(0, text.length / 2) : text;
    });

test(
  "characters",
  () => {
    vi.spyOn(console, "warn").mockReturnValue();
    const sound = {
      ...blankCharacter("Vex"),
      classes: [
        { cls: "Bard", level: 2 },
        { cls: "Wizard", level: 1 },
      ],
      portrait: "x",
    };
    const optional = ["levelLog", "pactSlots", "featSpells", "exhaustion", "_rev", "data"];
    fc.assert(
      fc.property(damaged([...Object.keys(sound), ...optional], sound), (text) => {
        const read = parseCharacterFile(text);
        if (!read.ok) return void expect(read.error).toMatch(/^That /);
        const c = migrate(read.data);
        const file = characterFile(c);
        const again = parseCharacterFile(file.text);
        if (again.ok) expect(characterFile(migrate(again.data)).text).toBe(file.text);
        const keys = c.classes.map((entry) => classKeyOf(entry.cls));
        materialize(c.spells, keys, keys[0]!);
        expect(materialize(c.spells, keys, keys[0]!).changed).toBe(false);
        for (const list of SPELL_LISTS)
          countOf(c.spells, list, keys[0]!, keys, "") + +syncFlatFromBuckets(c.spells, list, keys);
        const levels = Number(totalLevel(addClassLevel(c, "Cleric") && c));
        expect(levels).toBeGreaterThan(1);
        unwindClassLevel(c, "");
        expect([characterSummary(c), classLevelsLabel(classLevels(c) ?? []), isDead(c)]).not.toContain(undefined);
        expect(Object.getPrototypeOf(c)).toBe(Object.prototype);
      }),
      effort,
    );
  },
  patience,
);

test(
  "packs",
  () => {
    const fields = [
      "source",
      "edition",
      "classes",
      "traits",
      "skills",
      "proficiencies",
      "equipment",
      "prerequisite",
      "ability",
      "range",
      "description",
      "text",
      "subclasses",
      "subraces",
      "ua",
      "__pack",
    ];
    const types = fc.constantFrom("spells", "items", "monsters", "classes", "races", "backgrounds", "feats");
    fc.assert(
      fc.property(types, fc.array(damaged(fields, { name: "Odd" }), { maxLength: 3 }), (type, rows) => {
        const read = parsePackFile(`{"${type}": [${rows.join()}], "name": "x"}`);
        if (!read.ok) return void expect(read.error).toBeTruthy();
        const pack = read.data;
        expect(parsePackFile(packFile(pack).text).data).toMatchObject({ id: pack.id, counts: pack.counts });
        const list = (pack.entries[type] ?? []) as never[];
        const byName = type === "spells" ? spellsByName(list, "one") : null;
        for (const row of catalogue(list, { ua: true }) as Record<string, never>[]) {
          expect([findEntry(list, row.name) === null, packMark(row)]).toEqual([false, null]);
          if (byName) {
            expect(spellLookup(byName, row.name)).toBeTruthy();
            expect(typeof spellOnClassList(row as never, "Wizard")).toBe("boolean");
            expect(typeof (spellSearchText(row as never) + spellRangeText(row as never))).toBe("string");
            continue;
          }
          expect(searchText(row as never)).toContain(foldSearch(row.name));
          expect(featEligible(row as never, { ok: true, level: 1, scores: {} })).toHaveProperty("why");
          expect(parseSkillChoice(row.skills).n).toBeLessThan(19);
          expect([parseAbilityString(row.ability), parseSpellTableGroups(row.text)]).toHaveLength(2);
          correctKit(row as never, row.equipment);
        }
      }),
      effort,
    );
  },
  patience,
);

test(
  "compendiums",
  () => {
    const pieces = [
      "<feat>",
      "</feat>",
      "<name>",
      "</name>",
      "A",
      "<text/>",
      "<![CDATA[",
      "]]>",
      "<!--",
      "-->",
      "&#x110000;",
      "&amp;",
      "<item a='1'>",
      "</item>",
      "<?",
      "?>",
      "<!DOCTYPE [",
      "]>",
      "<",
      ">",
      "<detail>",
      "(requires attunement",
      "</detail>",
    ];
    fc.assert(
      fc.property(fc.array(fc.constantFrom(...pieces), { maxLength: 30 }), (parts) => {
        const converted = parseCompendium(`<compendium>${parts.join("")}</compendium>`);
        if (!converted.ok) return void expect(converted.error).toMatch(/^that /);
        expect(parsePackFile(JSON.stringify(converted.pack)).error).toBeNull();
      }),
      effort,
    );
  },
  patience,
);

/** Texts made to send a careless reader over the same ground again and again. */
test("long texts take no longer than they must", () => {
  const long = (piece: string) => piece.repeat(200_000 / piece.length);
  const effort = effortOf(() => {
    for (const text of [
      " ",
      "(",
      "*",
      "a ",
      "(requires attunement",
      "level 1 ",
      "1d6 ",
      "+1",
      "choose 1 from ",
      "&a",
      "any ",
      "| ",
    ].map(long)) {
      const row = { name: text, text, prerequisite: text, description: text, equipment: null };
      classKeyOf(`${text})`);
      searchText(row);
      spellLookup(new Map(), `${text})`);
      parseSkillChoice([text]);
      parseAbilityString(text);
      parseSpellTableGroups(`${text}|x\n${text}`);
      featEligible(row, { ok: true, level: 1, scores: {} });
      parseCompendium(
        `<compendium><item><name>a</name><detail>${text}</detail><hp>${text}</hp><ability>${text}</ability></item></compendium>`,
      );
    }
  });
  expect(effort).toBeLessThan(5000);
});
