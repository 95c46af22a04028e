import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type * as Data from "../data";

const answers = new Map<string, unknown>();
const asked: string[] = [];
let data: typeof Data;

/** Each test loads the modules anew: they keep what they fetched for the life of a page. */
beforeEach(async () => {
  vi.resetModules();
  answers.clear();
  asked.length = 0;
  vi.stubGlobal("fetch", async (path: string) => {
    asked.push(path);
    return answers.has(path) ? Response.json(answers.get(path)) : new Response("<h1>no</h1>", { status: 502 });
  });
  data = await import("../data");
}, 120_000); // loading takes long where the machine is busy
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test("a failed download gives empty lists and is tried again", async () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  expect(await Promise.all([data.loadSpells(), data.loadSpells()])).toEqual([[], []]);
  expect([asked, warn.mock.calls.length, data.loadFailed("spells.json")]).toEqual([["data/spells.json"], 1, true]);
  answers.set("data/spells.json", { spells: [{ name: "Wish" }] });
  const spells = await data.loadSpells();
  expect([spells, data.loadFailed("spells.json")]).toEqual([[{ name: "Wish" }], false]);
  expect(await data.loadSpells()).toBe(spells);
});

test("weapons come plain, optional, magic, each by name", async () => {
  const weapon = (name: string, rest = {}) => ({ name, weapon_category: "martial", dmg1: "1d8", ...rest });
  answers.set("data/items.json", {
    items: [
      weapon("+1 Longsword", { magic: true }),
      weapon("Musket", { source: "dmg" }),
      weapon("Whip"),
      weapon("axe", { source: "XPHB" }),
      weapon("Blaster", { ua: true }),
      { name: "Rope" },
      weapon("Net", { dmg1: null }),
    ],
  });
  expect((await data.loadWeapons()).map((item) => item.name)).toEqual(["axe", "Whip", "Musket", "+1 Longsword"]);
});

test("backgrounds that copy another are filled in, bare ones come last, and the package is named", async () => {
  const criminal = { name: "Criminal", source: "PHB", skills: ["stealth"], tools: null, text: "Thief" };
  const spy = { name: "Augen Trust (Spy)", source: "EGW", skills: [], text: "Spy" };
  const variant = { name: "Variant Criminal (Spy)", source: "PHB" };
  const bare = { name: "Bare", source: "PHB" };
  answers.set("data/backgrounds.json", {
    backgrounds: [bare, spy, variant, criminal],
    srd_only: true,
    license: "CC",
    count: 4,
  });
  const list = await data.loadBackgrounds();
  expect(list.map((row) => [row.name, row.skills, row.text])).toEqual([
    ["Augen Trust (Spy)", ["stealth"], "Spy"],
    ["Variant Criminal (Spy)", ["stealth"], "Thief"],
    ["Criminal", ["stealth"], "Thief"],
    ["Bare", undefined, undefined],
  ]);
  expect(await data.loadBackgrounds()).toBe(list);
  expect(data.pickerNote(null, null, "Tap one.")).toBe("Tap one.");
  expect(await data.loadPackageInfo()).toEqual({ edition: "srd", license: "CC", count: 4 });
  expect(data.pickerNote(null, null, "Tap one.")).toBe("SRD package · CC-BY-4.0. Tap one.");
  expect(asked).toEqual(["data/backgrounds.json"]);
});

test("no gifts, and gifts that did not arrive, are two things", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  expect(await data.loadCharOptions()).toEqual({ options: [], srd: false, failed: true });
  const boon = { name: "Boon", source: "A" };
  answers.set("data/charoptions.json", {
    options: [boon, { name: "" }, null, { name: "Boon", source: "B" }],
    srd_only: true,
  });
  const catalogue = await data.loadCharOptions();
  expect([catalogue.options.length, catalogue.srd, catalogue.failed]).toEqual([2, true, false]);
  expect(data.charOptionsNow()).toBe(await data.loadCharOptions());
  expect(data.findCharOption(catalogue.options, { name: "Boon", source: "B" })?.source).toBe("B");
  expect(data.findCharOption(catalogue.options, { name: "Boon", source: "C" })).toEqual(boon);
});
