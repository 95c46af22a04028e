import { expect, test } from "vitest";
import { multiattackCount, proseMultiattack } from "./multiattack";

test.each([
  ["The ogre makes two Greatclub attacks.", 2],
  ["The dragon makes three attacks: one with its bite and two with its claws.", 3],
  ["The dragon makes one Bite attack and two Claw attacks.", 3],
  ["It makes one Slam or Gore attack and one Claw attack.", 2],
  ["It makes a Horn attack and a Hoof attack.", 2],
  ["It makes two Scimitar attacks, or it makes one Longbow attack.", 2],
  ["It makes two Club attacks, two Spear attacks, or one of each.", 2],
  ["It makes two Claw attacks and uses Venom Spray.", 3],
  [
    "The dragon can use its Frightful Presence. It then makes three attacks: one with its bite and two with its claws.",
    3,
  ],
  ["It makes two Claw attacks. It then makes one Tail attack.", 3],
  ["It makes two Claw attacks. Alternatively, it makes three Spear attacks.", 3],
  ["It makes two Claw attacks. If it is bloodied, it makes three attacks.", 2],
  ["It makes three attacks, only one of which can be a Bite attack.", 3],
  ["It makes one Bite attack and uses its Gaze twice.", 3],
  ["", 1],
])("%s: %d", (text, n) => {
  expect(multiattackCount(text)).toBe(n);
});

test("a Multiattack told in the prose alone", () => {
  const count = (text: string) => proseMultiattack(`Multiattack. ${text}. Sting. Ouch.`)?.n;
  expect(count("Two Sting strikes, or one Sting + Web Shot")).toBe(2);
  expect(count("one Needle + Mending Stitch")).toBe(2);
  expect(count("The thing makes two Slam attacks")).toBe(2);
  expect(proseMultiattack("Sting. One target.")).toBeNull();
});
