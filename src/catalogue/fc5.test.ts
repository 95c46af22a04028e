import { expect, test } from "vitest";
import { looksLikeCompendium, parseCompendium } from "./fc5";
import { parsePackFile } from "./packfile";
import type { ContentPackFile } from "./rows";

const read = (records: string, name?: string): ContentPackFile => {
  const converted = parseCompendium(`<?xml version="1.0"?>\n<compendium version="5">${records}</compendium>`, { name });
  if (!converted.ok) throw new Error(converted.error);
  return converted.pack;
};

test("a monster keeps its figures, resistances and actions", () => {
  const pack = read(`<monster><name>Wolf &amp; Co</name><size>L</size><type>beast</type><ac>15 (natural armor)</ac>
    <hp>45 (7d8+14)</hp><speed>40 ft.</speed><str>18</str><cr>1/2</cr><resist>cold</resist><immune/>
    <conditionImmune>prone</conditionImmune><environment>forest</environment>
    <trait><name>Keen</name><text>Smells.</text><text/><text>Hears.</text><text> </text></trait>
    <action><name>Bite</name><text><![CDATA[1 < 2]]></text></action>
    <legendary><name>Howl</name></legendary><reaction><text>Parry.</text></reaction></monster><monster><hp>3</hp></monster>`);
  expect(pack).toEqual({
    name: "Imported compendium",
    monsters: [
      expect.objectContaining({
        name: "Wolf & Co",
        size: "Large",
        ac: 15,
        ac_text: "15 (natural armor)",
        hp: 45,
        hp_formula: "7d8+14",
        str: 18,
        dex: 10,
        cr: 0.5,
        wri: "Resistances: cold; Condition Immunities: prone",
        traits: "Keen. Smells.\n\n\n\nHears.",
        actions: "Bite. 1 < 2\n\nReaction. Parry.\n\nLegendary. Howl",
        notes: "Environment: forest",
        source: "FC5 import",
        edition: "classic",
      }),
    ],
  });
});

test("items, spells, species, classes, backgrounds and feats", () => {
  const pack = read(
    `<item><name>Bow</name><type>r</type><property>A,2H,M,X</property><weight>.25</weight><value>2.5</value><dmgType>P</dmgType>
       <detail>rare (Requires attunement by a wizard)</detail></item>
     <item><name>Odd</name><type>toy</type><detail>common (small)</detail></item>
     <spell><name>Zap</name><level>2</level><school>EV</school><classes>Wizard, Bard,</classes><ritual>YES</ritual>
       <duration>Concentration, up to 1 minute</duration><source>Tome</source></spell>
     <race><name>Elf</name><ability>Str 2, Charisma 1</ability><speed>35</speed><trait><name>Sly</name><text>a</text></trait></race>
     <class><name>Seer</name><hd>6</hd><autolevel level="3"><feature><name>Eye</name><text>b</text></feature><slots>1</slots></autolevel></class>
     <background><name>Cook</name><proficiency>Insight, Nature</proficiency><trait><name>Stew</name><text>c</text></trait></background>
     <feat><name>Tough</name><prerequisite>STR 13</prerequisite><text>d</text></feat><group><feat><name>Deeper</name></feat></group>`,
    "Mine",
  );
  expect(pack).toMatchObject({
    name: "Mine",
    items: [
      {
        type: "Ranged Weapon",
        type_code: "R",
        weapon_category: "martial",
        properties: ["Ammunition", "Two-Handed", "X"],
        weight: 0.25,
        value_gp: 2.5,
        ac: null,
        dmg_type: "piercing",
        rarity: "rare",
        attunement: true,
        attunement_note: "Requires attunement by a wizard",
      },
      { type: "toy", type_code: "", rarity: "common (small)", attunement: false },
    ],
    spells: [
      { level: 2, school: "Evocation", classes: ["Wizard", "Bard"], ritual: true, concentration: true, source: "Tome" },
    ],
    races: [{ ability: "+2 STR; +1 CHA", speed: { walk: 35 }, traits: [{ name: "Sly", text: "a" }] }],
    classes: [{ hit_die: "d6", features: [{ level: 3, name: "Eye", text: "b" }] }],
    backgrounds: [{ skills: ["insight", "nature"], text: "Stew. c" }],
    feats: [{ prerequisite: "STR 13", text: "d" }],
  });
  expect(Object.keys(pack)).toEqual(
    ["name", "spells", "items", "races", "classes", "backgrounds", "feats"].sort(() => 0),
  );
  expect(pack.feats).toHaveLength(1);
  const races = read(
    "<race><name>A</name><ability>+2 Str</ability></race><race><name>B</name><ability>any</ability></race>",
  );
  expect(races.races?.map((race) => race.ability)).toEqual(["+2 Str", "any"]);
});

test.each([
  ["<compendium><spell></compendium>", /^that XML is malformed and was not imported: line 1: <spell> is not closed$/],
  ["<compendium>\n<spell a=1/></compendium>", /: line 2: the tag <spell> is malformed$/],
  ["<compendium/><a/>", /second root/],
  [
    "<collection><spell/></collection>",
    /^that XML is not a compendium: its root element is <collection>, not <compendium>\.$/,
  ],
  ["<?xml version='1.0'?>", /its root element is <nothing>,/],
  [
    "<COMPENDIUM><Spell><name>A</name></Spell><spell/></COMPENDIUM>",
    /^that compendium has no entries this app can read\. It looked for <monster>, <spell>, <item>, <race>, <class>, <background>, <feat>\.$/,
  ],
  [`<compendium>${"<a>".repeat(100_000)}`, /nested too deeply/],
])("%.60s", (text, why) => {
  const converted = parseCompendium(text);
  expect(converted.ok ? "" : converted.error).toMatch(why);
});

test("entities of a document's own are not expanded", () => {
  const bomb = `<!DOCTYPE c [<!ENTITY a "aaaa"><!ENTITY b SYSTEM "file:///etc/passwd">]>
    <compendium><feat><name>&a;&b;&#x41;&#65;</name></feat></compendium>`;
  expect(parseCompendium(bomb)).toMatchObject({ ok: true, pack: { feats: [{ name: "&a;&b;AA" }] } });
});

test("JSON stays JSON, whatever it mentions", () => {
  expect(looksLikeCompendium(' {"note": "<compendium >"}')).toBe(false);
  expect(
    [" \uFEFF<?XML", "<Compendium/>", "<!-- x --><compendium version='5'>", "hello", ""].map(looksLikeCompendium),
  ).toEqual([true, true, true, false, false]);
  const pack = parsePackFile("<compendium><feat><name>A</name></feat></compendium>", { name: "Feats.xml" });
  expect(pack.data).toMatchObject({ name: "Feats xml", counts: { feats: 1 } });
});
