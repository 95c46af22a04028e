import { expect, test } from "vitest";
import { option } from "./combat.fixture";
import { scriptKey } from "./features";
import { attacksPerAction, classifyFeature, plainName, signed, slotFromCastingTime, slug } from "./options";
import { uniqueIds, withStandard } from "./standard";

test("names as ids", () => {
  expect(["Healer’s Kit", "Extra Attack (2)", " - "].map(slug)).toEqual(["healers-kit", "extra-attack-2", ""]);
  expect(plainName("Acid  Breath (Recharge 5-6) of Doom (x)")).toBe("Acid Breath of Doom");
});

test.each([
  [
    ["claw", "claw", "claw"],
    ["claw", "claw-2", "claw-3"],
  ],
  [
    ["claw", "claw", "claw-2"],
    ["claw", "claw-2", "claw-2-2"],
  ],
  [
    ["claw-2", "claw", "claw", "claw"],
    ["claw-2", "claw", "claw-3", "claw-4"],
  ],
])("ids %j become %j", (ids, made) => {
  expect(uniqueIds(ids.map((id) => option({ id }))).map((opt) => opt.id)).toEqual(made);
});

test("fifteen standard actions, then one bonus copy of each that is granted", () => {
  const list = withStandard([option({ id: "m:bite" })], ["dash", "hide", "dash", "juggle"]);
  expect(list.map((opt) => opt.id).slice(-3)).toEqual(["std:escape-grapple", "std:dash:bonus", "std:hide:bonus"]);
  expect(list).toHaveLength(18);
  expect(list.at(-1)).toMatchObject({ name: "Hide", slot: "bonus", std: "hide" });
});

test("scripted features go by their names in either printing", () => {
  const names = ["Flurry of Blows", "Channel Divinity: Turn Undead", "Nimble Escape", "Fireball", "constructor"];
  expect(names.map(scriptKey)).toEqual(["flurry", "turn-undead", "nimble-escape", "", ""]);
});

test("slots of features and of casting times", () => {
  const texts = [
    "As a reaction or a bonus action, …",
    "Use a Bonus Action.",
    "As a Magic action, …",
    "You are sturdy.",
  ];
  expect(texts.map(classifyFeature)).toEqual(["reaction", "bonus", "action", "passive"]);
  const times = [
    "1 bonus action, which you take after a reaction",
    "1 reaction, when hit",
    "1 action",
    "1 minute",
    null,
  ];
  expect(times.map(slotFromCastingTime)).toEqual(["bonus", "reaction", "action", null, null]);
});

test("attacks of two classes do not add up", () => {
  const attacks = (...names: string[]) => attacksPerAction({ features: names.map((name) => ({ name })) } as never);
  expect(attacksPerAction({ features: [{}, null] } as never)).toBe(1);
  expect([attacks(), attacks("Extra Attack", " extra attack (2)"), attacks("Three Extra Attacks")]).toEqual([1, 3, 4]);
  expect(attacks("Thirsting Blade", "Pact of the Blade")).toBe(2);
  expect([3, 0, -1].map(signed)).toEqual(["+3", "", "-1"]);
});
