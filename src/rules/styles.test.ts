import { expect, test } from "vitest";
import type { ClassRow, FeatRow } from "../catalogue/rows";
import { owedBy, type Someone } from "./grants.fixture";
import {
  classFeatureChoices,
  featFightingStyles,
  isStyleFeat,
  multiclassFightingStyles,
  styleKey,
  subclassFightingStyles,
} from "./styles";

const printing = (...styles: string[]) =>
  ["You adopt a style of fighting.", ...styles.map((style) => `${style}. You fight better.`)].join("\n\n");

const martial = (name: string, level: number, ...styles: string[]): ClassRow => ({
  name,
  features: [{ name: "Fighting Style", level, text: printing(...styles) }],
});

const fighter: ClassRow = {
  ...martial("Fighter", 1, "Archery", "Defense", "Dueling", "Two-Weapon Fighting"),
  subclasses: [{ name: "Champion", features: [{ name: "Additional Fighting Style", level: 10 }] }],
};
const paladin = martial("Paladin", 2, "Defense", "Dueling", "Great Weapon Fighting", "Protection");
const wizard: ClassRow = { name: "Wizard" };

const all = (who: Someone) => ({
  ...owedBy(classFeatureChoices, who),
  ...owedBy(multiclassFightingStyles, who),
  ...owedBy(subclassFightingStyles, who),
  ...owedBy(featFightingStyles, who),
});

const pools = (who: Someone) => Object.fromEntries(Object.values(all(who)).map(({ id, pool }) => [id, pool]));

test("each class offers its own styles at its own level, less what another class took", () => {
  const choices = { "class:fightingStyle:0": ["Defense"] };
  expect(
    pools({
      ch: { choices },
      classes: [
        [fighter, 1],
        [paladin, 2],
      ],
    }),
  ).toEqual({
    "class:fightingStyle:0": ["Archery", "Defense", "Dueling", "Two-Weapon Fighting"],
    "multiclass:paladin:fightingStyle:0": ["Dueling", "Great Weapon Fighting", "Protection"],
  });
  expect(
    pools({
      classes: [
        [paladin, 1],
        [wizard, 1],
      ],
    }),
  ).toEqual({});
  expect(
    pools({
      classes: [
        [wizard, 1],
        [paladin, 1],
      ],
    }),
  ).toEqual({});
});

test("a Champion chooses another style at Fighter level 10, whatever the total", () => {
  const choices = { "class:fightingStyle:0": ["Archery"] };
  expect(
    Object.keys(
      pools({
        classes: [
          [fighter, 9, "Champion"],
          [wizard, 1],
        ],
      }),
    ),
  ).toHaveLength(1);
  const champion = all({ ch: { choices }, classes: [[fighter, 10, "Champion"]] })["subclass:fighter:fightingStyle:0"];
  expect(champion?.pool).toEqual(["Defense", "Dueling", "Two-Weapon Fighting"]);
  expect(champion?.label).toBe("Champion: another fighting style of your choice");
});

test("2024 styles are feats, which a Paladin chooses from with its own", () => {
  const feat = (name: string, category: string, ua = false): FeatRow => ({ name, category, ua, edition: "one" });
  const catalogue = [feat("Alert", "O"), feat("Archery", "FS"), feat("Blessed", "FS:P"), feat("Odd", "FS", true)];
  const modern: ClassRow = { ...martial("Paladin", 2), edition: "one" };
  expect(pools({ classes: [[modern, 2]], catalogue })).toEqual({ "class:fightingStyle:0": ["Archery", "Blessed"] });
  expect(pools({ classes: [[modern, 2]] })).toEqual({});
  const told = { classes: [[modern, 2]], catalogue: [{ ...feat("Archery", "FS"), text: "You aim well." }] } as Someone;
  expect(all(told)["class:fightingStyle:0"]?.details).toEqual({ Archery: "You aim well." });
  // The feat itself gives the style, so that a subclass does not offer it again.
  const champion: ClassRow = { ...fighter, features: [{ name: "Fighting Style", level: 1 }] };
  const who: Someone = { classes: [[champion, 10, "Champion"]], feats: [feat("Archery", "FS")], catalogue };
  expect(pools(who)).toEqual({ "class:fightingStyle:0": ["Archery"] });
});

test("a style that two grants picked belongs to the earlier one", () => {
  const text = "You learn one Fighting Style option of your choice from the fighter class.";
  const choices = {
    "subclass:fighter:fightingStyle:0": ["Dueling"],
    "feat:Fighting Initiate:fightingStyle:0": ["Dueling"],
  };
  const owed = all({
    ch: { choices },
    classes: [[fighter, 10, "Champion"]],
    feats: [{ name: "Fighting Initiate", text }],
  });
  expect(owed["subclass:fighter:fightingStyle:0"]?.pool).toContain("Dueling");
  expect(owed["feat:Fighting Initiate:fightingStyle:0"]?.pool).toEqual(["Archery", "Defense", "Two-Weapon Fighting"]);
  expect(owed["feat:Fighting Initiate:fightingStyle:0"]?.origin?.label).toBe("Fighting Initiate feat");
});

test("a style is known by any spelling", () => {
  expect(["Fighting Style: Defense", " defense", "DEFENSE"].map(styleKey)).toEqual(["defense", "defense", "defense"]);
  expect(isStyleFeat({ name: "Fighting Style: Archery" })).toBe(true);
  expect(isStyleFeat({ name: "Archery Master", category: "G" })).toBe(false);
});
