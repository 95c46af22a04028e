import { expect, test } from "vitest";
import {
  featCategoryWords,
  featLabel,
  gistOf,
  grantUseWords,
  increaseWords,
  laterWords,
  slotNameOf,
  speedText,
  toolGrantWords,
} from "./words";

test.each([
  [featCategoryWords("EB"), "Epic Boon"],
  [featCategoryWords("FS:P"), "Fighting Style (Paladin)"],
  [featCategoryWords("Q"), "Q"],
  [featCategoryWords(null), ""],
  [featLabel("Magic Initiate; Cleric"), "Magic Initiate (Cleric)"],
  [increaseWords("+1 to 1 of STR, DEX; +30 MAX"), "+1 to 1 of STR, DEX; to 30 at most"],
  [increaseWords("+2 to 1 of STR; +1 HID"), "+2 to 1 of STR"],
  [speedText({ walk: 30, fly: 0, swim: 30 }), "walk 30 ft, swim 30 ft"],
  [toolGrantWords("anyArtisansTool"), "any artisan’s tools"],
  [toolGrantWords("anyMusicalInstrument"), "any musical instrument"],
  [toolGrantWords("many Tools"), "many Tools"],
  [
    slotNameOf({ name: "Cleric", features: [{ name: "Divine Domain", level: 1, subclass_feature: true }] }, 1),
    "Divine Domain",
  ],
  [slotNameOf({ name: "Cleric" }, 1), "Subclass"],
  [grantUseWords({ cantrip: true, how: "known" }), "cantrip"],
  [grantUseWords({ how: "innate", use: "daily" }), "1/long rest"],
  [grantUseWords({ how: "innate", use: "daily", per: "pb" }), "proficiency bonus/long rest"],
  [grantUseWords({ how: "prepared", castAt: 2 }), "always prepared, cast as 2nd level"],
  [laterWords({ className: "Ranger", level: 2 }), "starts at Ranger level 2"],
  [laterWords({ className: "Ranger", level: 0 }), "starts at a later Ranger level"],
  [laterWords(null), "starts at a later class level"],
])("says %j", (said, words) => expect(said).toBe(words));

test.each([
  ["Touch a creature. It regains hit points equal to 1d8 plus your modifier. More.", /modifier\.$/],
  ["Choose one:\n\nCreate Water. Up to 10 gallons of clean water fill an open container. More.", /container\.$/],
  ["A bright streak flashes from your finger to a point and bursts there. More.", /there\.$/],
])("a spell's gist says what it does: %s", (text, end) => {
  expect(gistOf(text)).toMatch(end);
});
