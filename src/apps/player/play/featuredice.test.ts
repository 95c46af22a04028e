import { existsSync, readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { effortOf } from "../../../../tests/effort";
import type { ClassRow } from "../../../catalogue/rows";
import { refs, type Someone, scores, sheetOf } from "../../../rules/sheet.fixture";
import type { Sheet, SheetFeature } from "../../../rules/types";
import { channelDivinityOf, featureRolls } from "./featuredice";

type Kind = Pick<SheetFeature, "src" | "kind">;
const TRAIT: Kind = { src: "Elf", kind: "race" };
const of = (cls: string): Kind => ({ src: cls, kind: "class" });

/** What a feature offers, in one line: "2d10, DC 13 (DEX save)". */
function read(s: Sheet, name: string, text: string, from: Kind = TRAIT): string {
  const { rolls, badges } = featureRolls({ name, text, level: 0, ...from }, s);
  const shown = rolls.map(({ expr, label }) => (label === name ? expr : `${expr} ${label.replace(name, "").trim()}`));
  return [...shown, ...badges].join(", ");
}

const base = scores(8, 14, 16, 10, 16, 12); // -1 +2 +3 +0 +3 +1
const table = (label: string, values: (level: number) => string | number) => ({
  table: { columns: [{ label, values: Array.from({ length: 20 }, (_, i) => values(i + 1)) }] },
});
const withTable = (name: string, columns: Partial<ClassRow>): ClassRow => ({
  ...refs.classes.find((row) => row.name === name)!,
  ...columns,
});
const classes = [
  withTable(
    "Barbarian",
    table("Rage Damage", (level) => (level < 9 ? "+2" : "+3")),
  ),
  withTable(
    "Monk",
    table("Martial Arts", (level) => (level < 5 ? "1d4" : "1d6")),
  ),
  { name: "Rogue", hit_die: "d8", ...table("Sneak Attack", (level) => `${Math.ceil(level / 2)}d6`) },
];
const sheet = (...mix: NonNullable<Someone["classes"]>) => sheetOf({ base, classes: mix }, { classes });
const fighter = (level: number) => sheet(["Fighter", level]);

describe("dice of a feature", () => {
  const BREATH =
    "They make the saving throw (DC 8 + your Constitution modifier + your proficiency bonus) or take 2d6 damage. The damage becomes 3d6 at 6th level, 4d6 at 11th level, and 5d6 at 16th level.";
  const BREATH_2024 =
    "Each makes a Dexterity saving throw (DC 8 plus your Constitution modifier and Proficiency Bonus) or takes 1d10 damage. It increases by 1d10 when you reach character levels 5 (2d10), 11 (3d10), and 17 (4d10).";
  const DIE = "It gains one Bardic Inspiration die, a d6. The die becomes a d8 at 5th level, a d10 at 10th level.";
  const SPARK = "Roll 1d8 and add your Wisdom modifier. You roll 2d8 at level 7.";

  test.each<[string, Sheet, string, string, Kind?]>([
    ["only those of the level", fighter(1), BREATH, "2d6, DC 13"],
    ["from 6th level", fighter(6), BREATH, "3d6, DC 14"],
    ["from 16th level", fighter(16), BREATH, "5d6, DC 16"],
    ["steps in brackets", fighter(4), BREATH_2024, "1d10, DC 13 (DEX save)"],
    ["steps in brackets, reached", fighter(5), BREATH_2024, "2d10, DC 14 (DEX save)"],
    ["a die that grows", fighter(4), DIE, "1d6"],
    ["a die that has grown", fighter(9), DIE, "1d8"],
    ["nothing yet", fighter(4), "The damage is 2d8 at level 5 and 3d8 at level 9.", ""],
    ["a sum that grows", fighter(3), SPARK, "1d8+3"],
    ["a sum that has grown", fighter(7), SPARK, "2d8+3"],
    ["own class level", sheet(["Fighter", 1], ["Wizard", 4]), "1d10 + your fighter level", "1d10+1", of("Fighter")],
    ["total level of a species", sheet(["Fighter", 1], ["Wizard", 4]), "1d10 plus your level", "1d10+5"],
    ["half a level", fighter(5), "1d6 + half your fighter level", "1d6+2"],
    ["several terms", fighter(5), "1d10 plus your Dexterity modifier and fighter level.", "1d10+7"],
    ["a level of something else", fighter(5), "It takes 2d6 plus your spell level", "2d6"],
    ["a sentence of its own", fighter(1), "Roll 1d12. Add your Strength modifier to the number rolled.", "1d12-1"],
    ["beside a dagger", fighter(1), "Roll 1d4 for a dagger. Add your Strength modifier to the total.", "1d4-1"],
    ["a modifier of 0", fighter(1), "Roll 1d12. Add your Intelligence modifier to the number rolled.", "1d12"],
    ["a number of dice", fighter(1), "Roll a number of d8s equal to your Wisdom modifier (minimum of 1d8).", "3d8"],
    ["at least one die", fighter(1), "Roll a number of d8s equal to your Strength modifier.", "1d8"],
    [
      "Rage Damage dice",
      sheet(["Barbarian", 3]),
      "Roll a number of d6s equal to your Rage Damage bonus.",
      "2d6",
      of("Barbarian"),
    ],
    ["no die", fighter(1), "A d20 roll of 9, or a d20 test, and a d6 with luck.", ""],
    ["prices are not rolled", fighter(1), "Trip (cost: 1d6). It falls. Daze (cost: 2d6). It takes 1d4.", "1d4"],
    ["what grows by itself", fighter(1), "It takes 2d12. Each time, this increases by 1d12.", "2d12"],
  ])("%s", (_, s, text, offered, from) => {
    expect(read(s, "Feature", text, from)).toBe(offered);
  });

  test("a long row gives up the dice that only stand in the text", () => {
    const rows = [1, 2, 3, 4, 5, 6].map((n) => `${n} | ${n}d4 gold`).join("\n");
    const s = fighter(1);
    expect(read(s, "Luck", `Roll a d20.\n\nd100 | Effect\n${rows}`)).toBe(
      "1d100 (table), 1d20, see the table in the text",
    );
    expect(read(s, "Luck", `Take 1d4 + your Dexterity modifier, 1d6, 2d6, 3d6, 4d6, 5d6 or 6d6.`)).toBe(
      "1d4+2, more dice in the text",
    );
  });

  test("class tables come first", () => {
    const monk = sheet(["Monk", 5]);
    expect(read(monk, "Flurry of Blows", "Two strikes of 9d9.", of("Monk"))).toBe("1d6 (each strike)");
    expect(read(sheet(["Rogue", 1], ["Fighter", 4]), "Sneak Attack", "9d9", of("Rogue"))).toBe("1d6");
    expect(read(sheet(["Rogue", 5]), "Sneak Attack", "9d9", of("Rogue"))).toBe("3d6");
    expect(read(sheet(["Barbarian", 9]), "Rage", "You are angry.", of("Barbarian"))).toBe("+3 damage while raging");
    const whole = (s: Sheet) =>
      read(s, "Wholeness of Body", "You heal.", { src: "Way of the Open Hand", kind: "subclass" });
    expect(whole(sheet(["Monk", 6, "Way of the Open Hand"]))).toBe("heal 18 hit points");
  });

  test("Divine Smite and the pools go by the paladin's own figures", () => {
    const smite = "This is 2d8 for a 1st-level spell slot, and 1d8 more for each higher level.";
    const dice = (...mix: NonNullable<Someone["classes"]>) => read(sheet(...mix), "Divine Smite", smite, of("Paladin"));
    const undead = "+1d8 against undead or fiends";
    expect(dice(["Paladin", 17])).toBe(
      `2d8 (1st-level slot), 3d8 (2nd-level slot), 4d8 (3rd-level slot), 5d8 (4th-level slot or higher), ${undead}`,
    );
    expect(dice(["Paladin", 2], ["Sorcerer", 18])).toMatch(/5d8 \(4th-level slot or higher\)/);
    expect(dice(["Paladin", 1])).toBe(`needs a spell slot, ${undead}`);
    const hands = read(sheet(["Paladin", 1], ["Wizard", 4]), "Lay on Hands", "You heal.", of("Paladin"));
    expect(hands).toBe("pool: 5 hit points (5 × level)");
  });

  test("a text of any length is read in one pass", () => {
    const s = fighter(5);
    const parts = ["1d6 at ", "5 (1d6, ", "8 + your ", "increases by ", "a d6 plus ", "cost: ", " ".repeat(50), "\t|"];
    for (const part of parts) {
      const text = part.repeat(60_000 / part.length);
      const effort = effortOf(() => featureRolls({ name: "Feature", text, level: 0, ...TRAIT }, s));
      expect(effort).toBeLessThan(1500); // what goes back and forth takes minutes
    }
  });
});

test("Channel Divinity gathers its effects", () => {
  const feature = (name: string, text = "", kind: SheetFeature["kind"] = "class"): SheetFeature => ({
    name,
    text,
    level: 2,
    src: "Cleric",
    kind,
  });
  const uses = { key: "channel_divinity", name: "Channel Divinity", max: 2, rest: "short" } as const;
  const found = (features: SheetFeature[], resources: Sheet["resources"] = [uses]) => {
    const { base, options, show } = channelDivinityOf({ features, resources });
    return [base.length, options.map(({ name }) => name), show];
  };
  const base = feature(
    "Channel Divinity",
    "You start with two such effects: Divine Spark and Turn Undead. Spellcasting",
  );
  const named = [feature("Divine Spark"), feature("Turn Undead"), feature("Spellcasting")];
  expect(found([base, ...named])).toEqual([1, ["Divine Spark", "Turn Undead"], true]);
  const classic = [
    feature("Channel Divinity", "You have two such effects."),
    feature("channel divinity "),
    feature("Channel Divinity: Turn Undead"),
    feature("Preserve Life", "You expend a use of your Channel Divinity to heal.", "subclass"),
    feature("Destroy Undead", "An undead is destroyed."),
  ];
  expect(found(classic, [])).toEqual([2, ["Channel Divinity: Turn Undead", "Preserve Life"], true]);
  expect(found([feature("Channel Divinity")])).toEqual([1, [], true]);
  expect(found([feature("Channel Divinity")], [])).toEqual([1, [], false]);
});

const DATA = new URL("../../../../data/classes.json", import.meta.url);
test.skipIf(!existsSync(DATA))("the shipped classes give every die of their table (made by `npm run data`)", () => {
  const { classes } = JSON.parse(readFileSync(DATA, "utf8")) as { classes: ClassRow[] };
  const dice = (cls: string, edition: string, name: string, level: number) => {
    const def = classes.find((row) => row.name === cls && row.edition === edition)!;
    const s = sheetOf({ base, edition, classes: [[cls, level]] } as Someone, { classes: [def] });
    const features = [...(def.features ?? []), ...(def.subclasses?.flatMap((sub) => sub.features ?? []) ?? [])];
    return read(s, name, features.find((f) => f.name === name)?.text ?? "", of(cls));
  };
  expect(dice("Bard", "classic", "Bardic Inspiration", 10)).toBe("1d10");
  expect(dice("Bard", "one", "Bardic Inspiration", 5)).toBe("1d8");
  expect(dice("Paladin", "classic", "Divine Smite", 5)).toMatch(/^2d8 \(1st.*3d8/);
  expect(dice("Cleric", "one", "Divine Spark", 13)).toBe("3d8+3");
  expect(dice("Monk", "one", "Wholeness of Body", 11)).toBe("1d10+3");
  expect(dice("Rogue", "one", "Cunning Strike", 5)).toBe("DC 13");
});
