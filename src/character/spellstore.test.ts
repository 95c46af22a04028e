import { expect, test } from "vitest";
import {
  attributeTo,
  bucketOf,
  classKeyOf,
  countOf,
  materialize,
  normalizeSpellStore,
  resolvePerClass,
  syncFlatFromBuckets,
} from "./spellstore";
import type { SpellBucket, SpellStore } from "./types";

const bucket = (lists: Partial<SpellBucket> = {}): SpellBucket => ({
  cantrips: [],
  known: [],
  prepared: [],
  book: [],
  ...lists,
});
const store = (lists: Partial<SpellStore>): SpellStore => ({ ...bucket(), swaps: 0, ...lists });

test.each([
  ["Wizard", "wizard"],
  [" Artificer (Revisited) ", "artificer"],
  ["Odd (a) b", "odd (a) b"],
  ["Constructor", ""],
  ["__proto__", ""],
  [null, ""],
])("the key of %j is %j", (name, key) => {
  expect(classKeyOf(name)).toBe(key);
});

test("one casting class owns everything, and nothing was guessed", () => {
  const spells = store({ cantrips: ["Light", "Mending"] });
  expect(materialize(spells, ["wizard"], "wizard")).toEqual({ changed: true, guessed: false });
  expect(spells).toMatchObject({
    byClass: { wizard: bucket({ cantrips: ["Light", "Mending"] }) },
    attributed: "exact",
  });
  expect(materialize(spells, ["wizard"], "wizard").changed).toBe(false);
});

test("names go to the class on record, the rest to the primary one, and open pickers see it", () => {
  const spells = store({
    prepared: ["Bless", "Shield", "Sleep", "Bane"],
    byClass: {
      bard: bucket({ prepared: ["Sleep"] }),
      wizard: bucket({ prepared: ["Shield", "Gone", "Bless"] }),
      cleric: bucket({ prepared: ["Bless"] }),
    },
  });
  const picker = bucketOf(spells, "wizard")?.prepared;
  expect(resolvePerClass(spells, "prepared", ["cleric", "wizard"], "nobody").get("cleric")).toEqual([
    "Bless",
    "Sleep",
    "Bane",
  ]);
  expect(materialize(spells, ["", "cleric", "wizard", "cleric"], "cleric")).toEqual({ changed: true, guessed: true });
  expect(Object.keys(spells.byClass ?? {})).toEqual(["cleric", "wizard"]);
  expect(picker).toEqual(["Shield"]);
  expect(bucketOf(spells, "wizard")?.prepared).toBe(picker);
  expect(materialize(spells, ["cleric", "wizard"], "cleric")).toEqual({ changed: false, guessed: false });
  expect(spells.attributed).toBe("migrated");
  expect(countOf(spells, "prepared", "cleric", ["cleric", "wizard"], "cleric")).toBe(3);
  expect(countOf(spells, "prepared", "bard", ["cleric", "wizard"], "cleric")).toBe(0);
});

test("a class whose row is away keeps its spells while its key is passed", () => {
  const spells = store({
    known: ["Hex", "Wrack"],
    byClass: { warlock: bucket({ known: ["Hex"] }), witch: bucket({ known: ["Wrack"] }) },
  });
  materialize(spells, ["warlock", "witch"], "warlock");
  expect(syncFlatFromBuckets(spells, "known", ["warlock", "witch"])).toBe(false);
  expect(spells.byClass?.witch?.known).toEqual(["Wrack"]);
});

test("the flat list follows a picker, keeping its order", () => {
  const spells = store({
    known: ["A", "B", "C"],
    byClass: { bard: bucket({ known: ["C", "D"] }), druid: bucket({ known: ["A"] }) },
  });
  const flat = spells.known;
  expect(syncFlatFromBuckets(spells, "known", ["bard", "druid"])).toBe(true);
  expect(spells.known).toEqual(["A", "C", "D"]);
  expect(spells.known).toBe(flat);
  expect(syncFlatFromBuckets(spells, "known", ["bard", "druid"])).toBe(false);
});

test("a pick recorded for one class leaves the others", () => {
  const spells = store({ byClass: { cleric: bucket({ prepared: ["Bless", "Bane"] }) } });
  expect(attributeTo(spells, "prepared", "wizard", ["Bless", "Bless", ""])).toBe(true);
  expect(spells.byClass).toEqual({ cleric: bucket({ prepared: ["Bane"] }), wizard: bucket({ prepared: ["Bless"] }) });
  expect(attributeTo(spells, "prepared", "wizard", ["Bless"])).toBe(false);
  expect(attributeTo(spells, "swaps" as "known", "wizard", ["Bless"])).toBe(false);
  expect(attributeTo(spells, "known", "", ["Bless"])).toBe(false);
});

test("a stored value of any shape becomes a spell store", () => {
  const stored = JSON.parse(`{"known": "Hex", "prepared": ["Bless"], "attributed": "maybe", "byClass": {
    "Wizard": {"known": ["A", "", 3, "A"]}, "wizard (old)": {"known": ["B", "A"]},
    "constructor": {"known": ["X"]}, "__proto__": {"known": ["X"]}, "bard": ["X"]}}`);
  expect(normalizeSpellStore(stored)).toEqual({
    cantrips: [],
    known: [],
    prepared: ["Bless"],
    book: [],
    attributed: "exact",
    byClass: { wizard: bucket({ known: ["A", "B"] }) },
  });
  expect(normalizeSpellStore({ byClass: ["x"] })).toMatchObject({ byClass: {} });
  expect(normalizeSpellStore("none")).toBe("none");
});
