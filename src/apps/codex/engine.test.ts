import { existsSync, readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import type { KindId } from "../../reading/links";
import { FILES } from "./client";
import type { SearchOptions } from "./corpus";
import { type CorpusEngine, createEngine } from "./engine";
import { WANTED } from "./engine.fixture";

const spell = (name: string, source = "SRD52", more: object = {}) => ({
  name,
  source,
  level: 1,
  school: "Evocation",
  ...more,
});

function small(): CorpusEngine {
  const engine = createEngine();
  engine.add("spells", {
    spells: [
      spell("Acid Splash", "SRD51", { level: 0, school: "Conjuration", range: "60 feet", components: "V, S" }),
      spell("Fire Bolt"),
      spell("Fireball", "SRD52", { level: 3, casting_time: "1 action", range: "150 feet", components: "V, S, M" }),
      spell("Delayed Blast Fireball", "SRD51", { level: 7, description: "Creatures make a Dexterity saving throw." }),
      spell("Wall of Fire", "SRD52", { description: "It deals 5d8 Fire damage. Abilities don't help." }),
      spell("Acid Splash", "SRD52", { level: 0, classes: ["Sorcerer", "Wizard"], cast: { save: "DEX" } }),
      ...[
        null,
        7,
        { name: "" },
        spell("Outsider", "", { srd: false }),
        spell("Draft", "", { ua: true }),
        spell("+1 X (*) "),
      ],
    ],
  });
  engine.add("rules", {
    variant_rules: [{ name: "Cone [Area of Effect]", source: "SRD52", text: "A cone." }],
    reference: 3,
  });
  engine.add("items", {
    items: [
      { name: "Healer's Kit", type: "Adventuring Gear", value_gp: 5, weight: 3, rarity: "none" },
      { name: "Rope", type: "Adventuring Gear" },
      { name: "+1 Arrow", tags: ["variant", "weapon"], magic: true, value_gp: 25 },
      { name: "Ring of Kites", type: "Ring", magic: true, rarity: "rare", attunement: true, text: "A healer made it." },
    ],
  });
  engine.add("monsters", {
    monsters: [
      { name: "Cultist", cr: 0.125, size: "Medium or Small", type: "Humanoid (any race)", alignment: "any non-good" },
      { name: "Shade", cr: null, alignment: "neutral good 50%", attacks: [{ name: "Legendary: Drain" }] },
    ],
  });
  return engine;
}

/** The entries found, each with its tier. */
const found = (engine: CorpusEngine, q: string, opts?: SearchOptions) =>
  engine.search(q, opts).groups.flatMap(({ rows }) => rows.map(({ name, tier }) => `${name} ${tier}`));
const names = (engine: CorpusEngine, ...args: Parameters<CorpusEngine["list"]>) =>
  engine.list(...args).rows.map((row) => row.name);

describe("entries", () => {
  const engine = small();

  test("both printings of a name are one entry, and the newer one leads", () => {
    const view = engine.get(engine.find("spell", "ACID SPLASH!"));
    expect(view).toMatchObject({ printings: ["SRD52", "SRD51"], meta: "Evocation cantrip · Sorcerer, Wizard" });
    expect(engine.get(view!.id, "classic")).toMatchObject({ record: { school: "Conjuration" }, meta: view?.meta });
    expect(engine.get(view!.id, "SRD51")?.record.school).toBe("Conjuration");
    expect(engine.get(engine.find("spell", "Fireball"), "SRD51")?.record.source).toBe("SRD52");
    expect(engine.counts()).toEqual({ spell: 5, rule: 1, item: 4, monster: 2 });
    expect([engine.size(), engine.loaded()]).toEqual([12, { spell: true, rule: true, item: true, monster: true }]);
  });

  test("a class's features come once with all their levels, and keep to their class", () => {
    const extra = { name: "Extra Attack", text: "Attack twice." };
    const champion = {
      name: "Champion",
      source: "SRD52",
      features: [{ name: "Champion" }, { name: "Adept", level: 3 }],
    };
    const one = createEngine();
    const kinds = one.add("classes", {
      classes: [
        {
          name: "Barbarian",
          source: "SRD52",
          features: [
            { ...extra, level: 5 },
            { name: "Barbarian Subclass", level: 3 },
          ],
        },
        {
          name: "Fighter",
          source: "SRD52",
          features: [
            { ...extra, level: 11 },
            { ...extra, level: 5 },
            { name: "Epic Boon", level: 19 },
          ],
          subclasses: [champion],
        },
        { name: "Fighter", source: "SRD51", features: [{ ...extra, level: 20 }] },
      ],
    });
    expect([kinds, one.counts()]).toEqual([["class", "feature", "subclass"], { class: 2, feature: 3, subclass: 1 }]);
    const fighters = one.find("feature", "Extra Attack", "Fighter");
    expect(one.get(fighters)).toMatchObject({
      meta: "Fighter feature · level 5, 11, 20",
      record: { __class: "Fighter", __levels: [11, 5], source: "SRD52" },
      extra: { classId: one.find("class", "Fighter") },
    });
    expect(one.find("feature", "extra attack")).toBe(one.find("feature", "Extra Attack", "Barbarian"));
    expect(one.find("feature", "Extra Attack", "Wizard")).toBe(-1);
    expect(one.get(one.find("feature", "Adept", "Fighter Champion"))?.meta).toBe(
      "Champion (Fighter) feature · level 3",
    );
    const subclasses = [{ id: one.find("subclass", "Champion"), name: "Champion", src: "SRD52" }];
    expect(one.get(one.find("class", "Fighter"))?.extra).toEqual({ subclasses });
    expect(one.get(one.find("class", "Fighter"), "classic")?.extra).toEqual({ subclasses: [] });
    const rows = one.lookup([
      { kind: "feature", name: "Extra Attack", group: "Fighter" },
      "x",
      { kind: "feat", name: "" },
    ] as never);
    expect(rows.map((row) => row?.id)).toEqual([fighters, undefined, undefined]);
  });

  test("strange documents and questions do no harm", () => {
    for (const document of [null, 3, "x", [], { spells: "x" }, { spells: { length: 3 } }])
      expect(engine.add("spells", document)).toEqual([]);
    expect(engine.add("homebrew", { spells: [spell("X")] })).toEqual([]);
    const odd = "constructor" as KindId;
    expect([engine.list(odd).count, engine.facets(odd), engine.random(odd), engine.find(odd, odd)]).toEqual([
      0,
      {},
      -1,
      -1,
    ]);
    expect([engine.get(99999), engine.get(-1), engine.get("length" as never), engine.lookup({} as never)]).toEqual([
      null,
      null,
      null,
      [],
    ]);
    const broken = { name: { toString: null }, description: [], classes: 3, cast: [], components: {}, casting_time: 1 };
    expect(createEngine().add("spells", { spells: [broken, { ...broken, name: "__proto__" }] })).toEqual(["spell"]);
  });
});

describe("search", () => {
  const engine = small();

  test.each([
    ["fire", ["Fire Bolt 1", "Fireball 1", "Wall of Fire 2", "Delayed Blast Fireball 2"]],
    ["bolt fire", ["Fire Bolt 2"]],
    ["ball", ["Fireball 3", "Delayed Blast Fireball 3", "Wall of Fire 4"]],
    ["fireboll", ["Fireball 4", "Delayed Blast Fireball 4"]],
    ["firebl", ["Fireball 4", "Delayed Blast Fireball 4"]],
    ["fierball", ["Fireball 4", "Delayed Blast Fireball 4"]],
    ["dalayid", ["Delayed Blast Fireball 4"]],
    ["HEALERS KIT!", ["Healer's Kit 0", "Ring of Kites 5"]],
    ["héaler's", ["Healer's Kit 1", "Ring of Kites 5"]],
    ["cone", ["Cone [Area of Effect] 0"]],
    ["ability", ["Wall of Fire 5"]],
    ["fyr", []],
    ["zzzz", []],
    ["…", []],
  ])("%s", (q, expected) => expect(found(engine, q)).toEqual(expected));

  test("kinds with a better fit come first, each with its count and a few rows", () => {
    const result = engine.search("r", { per: 1 });
    expect(result.groups.map(({ kind, count, best, rows }) => [kind, count, best, rows.length])).toEqual([
      ["item", 4, 1, 1],
      ["spell", 5, 3, 1],
      ["rule", 1, 3, 1],
      ["monster", 2, 5, 1],
    ]);
    expect([result.q, result.total]).toEqual(["r", 12]);
    expect(engine.search("fire", { kind: "spell", limit: 3 })).toMatchObject({ total: 4, groups: [{ count: 4 }] });
    expect(found(engine, "fire", { kind: "item" })).toEqual([]);
  });

  test("what a file adds is found at once", () => {
    expect(found(engine, "firework")).toEqual([]);
    engine.add("feats", { feats: [{ name: "Fireworks" }] });
    expect(found(engine, "firework")).toEqual(["Fireworks 0"]);
  });
});

describe("lists", () => {
  const engine = small();

  test.each([
    ["item", undefined, "cost", ["Healer's Kit", "+1 Arrow", "Ring of Kites", "Rope"]],
    ["item", {}, "rarity", ["Healer's Kit", "Rope", "Ring of Kites"]],
    ["item", { variants: true, cat: ["weapon"] }, "name", ["+1 Arrow"]],
    ["item", { cat: ["gear"], costMax: 10 }, "name", ["Healer's Kit"]],
    ["item", { attune: "yes" }, "name", ["Ring of Kites"]],
    ["monster", null, "cr", ["Cultist", "Shade"]],
    ["monster", { crMin: 0 }, "name", ["Cultist"]],
    [
      "monster",
      { size: ["Small"], align: ["Any alignment"], type: ["Humanoid"], legendary: "no" },
      "name",
      ["Cultist"],
    ],
    ["monster", { legendary: "yes", align: ["Varies"] }, "name", ["Shade"]],
    ["spell", { name: "ball" }, "level", ["Fireball", "Delayed Blast Fireball"]],
    ["spell", { comp: ["V", "M"], range: ["far"], cast: ["action"] }, "name", ["Fireball"]],
    ["spell", { save: ["DEX"], conc: "no" }, "name", ["Acid Splash", "Delayed Blast Fireball"]],
    ["spell", { dmg: ["fire"], level: [], school: "x" }, "name", ["Wall of Fire"]],
    ["spell", { cls: ["Wizard"], crMin: 3 }, "name", ["Acid Splash"]],
  ] as [...Parameters<CorpusEngine["list"]>, string[]][])("%s %j by %s", (kind, filters, sort, expected) =>
    expect(names(engine, kind, filters, sort)).toEqual(expected),
  );

  test("a random entry is one of the list", () => {
    const pick = (r: number) => engine.get(engine.random("spell", { name: "fire" }, r))?.name;
    expect([pick(0), pick(0.9999), engine.random("spell", { level: [9] })]).toEqual([
      "Delayed Blast Fireball",
      "Wall of Fire",
      -1,
    ]);
    expect(engine.facets("item")).toEqual({ cat: ["gear", "ring", "weapon"], rarity: ["none", "rare", "varies"] });
  });
});

// ---------------------------------------------------------------- the rules that ship

const DATA = new URL("../../../data/", import.meta.url);

describe.skipIf(!existsSync(new URL("spells.json", DATA)))("the whole SRD", () => {
  const engine = createEngine();
  for (const file of FILES) engine.add(file, JSON.parse(readFileSync(new URL(`${file}.json`, DATA), "utf8")));

  test("what players type finds what they mean", () => {
    expect(found(engine, "fireboll").slice(0, 2)).toEqual(["Fireball 4", "Delayed Blast Fireball 4"]);
    expect(found(engine, "healers kit")[0]).toBe("Healer's Kit 0");
    expect(found(engine, "zzzz")).toEqual([]);
  });

  test.each([
    ["ac of goblin", "Goblin 5"],
    ["what does restrained do", "Restrained 0"],
    ["how does grappling work", "Grappled 1"],
    ["dodge action", "Dodge 5"],
    ["healing potion price", "Potion of Healing 5"],
    ["wizard spells level 3", "Fly 5"],
    ["cr 5 dragon", "Half-Dragon 5"],
    ["temp hp", "Temporary Hit Points 0"],
    ["wildshape", "Wild Shape 4"],
    ["animate ded", "Animate Dead 4"],
  ])("a question at the table: %s", (q, first) => expect(found(engine, q)[0]).toBe(first));

  test("a kind in a query is the kind that is wanted", () => {
    expect(engine.search("poison immune monsters").groups[0]?.kind).toBe("monster");
    expect(found(engine, "fire spells")[0]).toBe("Fireball 5");
  });

  test.each([
    ["feats", "feat"],
    ["classes", "class"],
    ["races", "species"],
  ])("%s asks for their list", (q, kind) => {
    const { groups } = engine.search(q);
    expect(groups[0]).toMatchObject({ kind, count: engine.counts()[kind as KindId] });
  });

  test("every entry has a line, a record and its place", () => {
    const odd = Array.from({ length: engine.size() }, (_, id) => engine.get(id)!).filter(
      ({ meta, record, printings, extra }) =>
        !record.name ||
        !printings.every(Boolean) ||
        /^$|undefined|null|NaN/.test(meta) ||
        (extra && "classId" in extra && extra.classId < 0),
    );
    expect(odd.map(({ kind, name, meta }) => `${kind} ${name}: ${meta}`)).toEqual([]);
  });

  test("the wanted entry comes first", () => {
    const first = Object.keys(WANTED).map((query) => [query, engine.search(query).groups[0]?.rows[0]?.name]);
    expect(Object.fromEntries(first)).toEqual(WANTED);
  });
});
