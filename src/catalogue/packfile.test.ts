import { expect, test } from "vitest";
import { MAX_PACK_FILE, PACK_TYPES, packFile, parsePackFile, validateEntries } from "./packfile";
import type { ContentPack, PackTypeKey } from "./rows";

const parsed = (file: object | string, name?: string): ContentPack => {
  const read = parsePackFile(typeof file === "string" ? file : JSON.stringify(file), { name });
  expect(read.error).toBeNull();
  return read.data as ContentPack;
};
const refusal = (file: unknown) => {
  const { ok, code, status, error } = parsePackFile(typeof file === "string" ? file : JSON.stringify(file));
  expect([ok, code, status]).toEqual([false, "invalid", 0]);
  return error;
};
const rows = (count: number) => Array.from({ length: count }, () => ({ name: "a" }));

test("a pack keeps its rows, name and date through export and import", () => {
  const file = {
    name: "Dragon Lore!",
    generated: "2026-01-01",
    license: "x",
    feats: [],
    spells: [{ name: "Ash", 3: 1, level: 2 }],
  };
  const pack = parsed(file, "other.json");
  expect(pack).toMatchObject({
    id: "Dragon_Lore",
    name: "Dragon Lore",
    generated: "2026-01-01",
    bytes: JSON.stringify(file).length,
    counts: { spells: 1, feats: 0 },
    entries: { spells: file.spells, feats: [] },
  });
  const exported = packFile(pack);
  expect(exported.name).toBe("Dragon_Lore.json");
  expect(JSON.parse(exported.text)).toEqual({
    generated: "2026-01-01",
    name: "Dragon Lore",
    count: 1,
    spells: file.spells,
  });
  expect(parsed(exported.text)).toMatchObject({ id: pack.id, name: pack.name, entries: { spells: file.spells } });
  expect(packFile({ ...pack, generated: null }).text).toMatch(/"generated": "\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\+00:00"/);
});

test.each([
  [{}, "my-spells.JSON", "my-spells", "my-spells"],
  [{}, "Monsters.xml", "Monsters xml", "Monsters_xml"],
  [{ name: "é", pack: "srd" }, "ü.json", "srd", "srd"],
  [{ name: 7, pack: "…" }, undefined, "content pack", "content_pack"],
  [{ name: `${"x".repeat(63)} y` }, undefined, "x".repeat(63), "x".repeat(63)],
])("%j from %s is called %s", (file, fileName, name, id) => {
  expect(parsed({ ...file, spells: rows(1) }, fileName)).toMatchObject({ name, id });
});

test("unsafe names go from rows, and so does the mark of another pack", () => {
  const pack = parsed('{"spells": [{"name": "A", "x": {"__proto__": {"y": 1}}, "__pack": {"id": "p"}}]}');
  expect(JSON.stringify(pack.entries)).toBe('{"spells":[{"name":"A","x":{}}]}');
});

test.each([
  [" \n", "that file is empty."],
  ["[1]", "a content pack holds one JSON object; this file holds a list."],
  ["null", "a content pack holds one JSON object; this file holds null."],
  [{ spells: {} }, "that file's `spells` should be a list of spells, but it holds object."],
  [
    { spells: null, b: 1 },
    "that file holds nothing Kestrelon can read. A content pack carries one or more of `spells`, `items`, `monsters`, `classes`, `races`, `backgrounds`, `feats`; this file has: spells, b.",
  ],
  [{ spells: [], items: [] }, "that file has `spells` and `items`, but the list is empty, so there is nothing to add."],
  [
    { feats: rows(50_001) },
    "that file's `feats` holds 50,001 entries, which is more than one content pack may carry (the limit is 50,000).",
  ],
  [
    { feats: rows(50_000), items: rows(50_000), races: rows(1) },
    "that file holds 100,001 entries in total, which is more than one content pack may carry (the limit is 100,000).",
  ],
])("refuses a file", (file, sentence) => {
  expect(refusal(file)).toBe(sentence);
});

test("a file that is too long is not even parsed", () => {
  expect(refusal(`${" ".repeat(MAX_PACK_FILE - 1)}{`)).toMatch(/^that file is not valid JSON: /);
  expect(refusal(`${" ".repeat(MAX_PACK_FILE)}{`)).toBe(
    "that file is 24.0 MB, which is larger than a content pack may be (the limit is 24.0 MB). It is probably not a content file.",
  );
});

const check = (key: PackTypeKey, ...list: unknown[]) =>
  validateEntries(PACK_TYPES.find((type) => type.key === key)!, list)?.error ?? null;

test("rows that the readers can use pass", () => {
  expect(check("spells", { name: "A" }, { name: "B", level: null, unknown: [null] })).toBeNull();
  expect(check("items", { name: "A", charges: "1d4" }, { name: "B", charges: 3, properties: [] })).toBeNull();
  expect(check("monsters", { name: "A", attacks: [{}, "bite", { dmg: [{}] }] })).toBeNull();
  expect(
    check("classes", {
      name: "A",
      primary_ability: [["str"], ["dex", "wis"]],
      multiclass_profs: { skills: null },
      table: { columns: [{ label: "x", values: [] }], spell_slots: [[1, null]] },
      spellcasting: { cantrips_known: [1, "2", null] },
      features: [{}],
      subclasses: [{ features: [{ level: null }] }],
    }),
  ).toBeNull();
});

test.each<[PackTypeKey, unknown, string]>([
  ["spells", 3, "entry 1 in `spells` holds number, not a spell."],
  ["items", { level: 1, b: 2 }, "entry 1 in `items` has no `name`, so nothing could list it. It has: level, b."],
  ["items", { name: [] }, "entry 1 in `items`: `name` should be a name, but it holds array."],
  ["items", { name: " " }, "entry 1 in `items` has an empty `name`, so nothing could list it."],
  ["spells", { name: "A ", level: "3" }, 'the spell "A ": `level` should be a spell level, but it holds string.'],
  [
    "items",
    { name: "A", charges: true },
    'the item "A": `charges` should be a number of charges, but it holds boolean.',
  ],
  [
    "races",
    { name: "A", subraces: [{}, null] },
    'the race "A": item 2 of `subraces` is null, not an object with a name.',
  ],
  ["backgrounds", { name: "A", skills: [null] }, 'the background "A": item 1 of `skills` is null.'],
  [
    "monsters",
    { name: "A", attacks: [{}, { dmg: [{}, null] }] },
    'the monster "A": damage 2 of attack 2 is null, not an object with dice.',
  ],
  [
    "classes",
    { name: "A", proficiencies: { armor: "all" } },
    'the class "A"\'s `proficiencies`: `armor` should be a list, but it holds string.',
  ],
  ["spells", { name: "A", cast: { dmg: {} } }, 'the spell "A"\'s `cast`: `dmg` should be a list, but it holds object.'],
  [
    "spells",
    { name: "A", cast: { dmg: [3] } },
    'the spell "A": damage 1 of its casting detail is number, not an object with dice.',
  ],
  [
    "classes",
    { name: "A", table: { columns: 1 } },
    'the class "A"\'s `table`: `columns` should be a list, but it holds number.',
  ],
  [
    "classes",
    { name: "A", table: { columns: [null] } },
    'the class "A": column 1 of `table.columns` must be an object with a `label` and a list of `values`.',
  ],
  [
    "classes",
    { name: "A", table: { spell_slots: [[1], ["2"]] } },
    'the class "A": row 2 of `table.spell_slots` must be a list of numbers.',
  ],
  [
    "classes",
    { name: "A", spellcasting: { spells_known: 3 } },
    'the class "A": `spellcasting.spells_known` must be a list of numbers.',
  ],
  [
    "classes",
    { name: "A", subclasses: [{}, { features: [{ level: "3" }] }] },
    'the class "A": a feature in `subclasses[1].features` has a `level` that is not a number.',
  ],
  [
    "classes",
    { name: "A", primary_ability: [{}] },
    'the class "A": group 1 of `primary_ability` is object, not a list of abilities such as ["dex", "wis"] (DEX and WIS; [["str"], ["dex"]] is STR or DEX).',
  ],
  [
    "classes",
    { name: "A", primary_ability: [["str"], []] },
    'the class "A": group 2 of `primary_ability` is empty; a group lists the abilities it needs, such as ["dex", "wis"].',
  ],
  [
    "classes",
    { name: "A", primary_ability: [["STR"]] },
    'the class "A": group 1 of `primary_ability` holds "STR", which is not one of str, dex, con, int, wis, cha.',
  ],
  [
    "classes",
    { name: "A", multiclass_profs: { tools: {} } },
    'the class "A"\'s `multiclass_profs`: `tools` should be a list of names, but it holds object.',
  ],
  [
    "classes",
    { name: "A", multiclass_profs: { tools: [{}] } },
    'the class "A": item 1 of `multiclass_profs.tools` is object, not a name.',
  ],
  [
    "classes",
    { name: "A", multiclass_profs: { skills: [] } },
    'the class "A"\'s `multiclass_profs`: `skills` should be a skill choice such as {"count": 1, "from": ["stealth"]}, but it holds array.',
  ],
  [
    "classes",
    { name: "A", multiclass_profs: { skills: { from: [] } } },
    'the class "A"\'s `multiclass_profs.skills`: `count` is missing; it should be a number of skills.',
  ],
  [
    "classes",
    { name: "A", multiclass_profs: { skills: { count: 1, from: [2] } } },
    'the class "A": item 1 of `multiclass_profs.skills.from` is number, not a skill.',
  ],
  [
    "classes",
    { name: "A", multiclass_profs: { instruments: "1" } },
    'the class "A"\'s `multiclass_profs`: `instruments` should be a number of instruments, but it holds string.',
  ],
])("a faulty row of %s", (key, row, sentence) => {
  expect(check(key, row, null)).toBe(sentence);
});
