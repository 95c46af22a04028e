// How long a sheet takes: a Cleric 3 / Wizard 2 with a full Pack, from the shipped rules.
import { existsSync, readFileSync } from "node:fs";
import { performance } from "node:perf_hooks";
import { setClassEntries } from "../../src/player/character/charmodel";
import { blankCharacter } from "../../src/player/character/record";
import type { InventoryEntry, ItemSnapshot } from "../../src/player/character/types";
import { buildSheet } from "../../src/player/rules/sheet";

const DATA = new URL("../../data/", import.meta.url);
const PACK = 60; // entries, half of them magic items in use
const BUDGET = 1; // milliseconds

const list = (file: string, key: string) => JSON.parse(readFileSync(new URL(file, DATA), "utf8"))[key];

function measure(): string {
  const refs = {
    classes: list("classes.json", "classes"),
    races: list("races.json", "races"),
    feats: list("feats.json", "feats"),
    backgrounds: list("backgrounds.json", "backgrounds"),
    optfeatures: list("optionalfeatures.json", "features"),
  };
  const items: ItemSnapshot[] = list("items.json", "items");
  const magic = items.filter((item) => item.magic);
  const plain = items.filter((item) => !item.magic);
  const inventory = Array.from({ length: PACK }, (_, i): InventoryEntry => {
    const item = (i % 2 ? magic : plain)[i * 3] ?? {};
    return { name: item.name ?? "Thing", qty: 1, equipped: true, attuned: true, note: "", item };
  });

  const ch = Object.assign(blankCharacter("Bench"), { edition: "classic", race: "Elf", subrace: "High" });
  Object.assign(ch, { background: "Acolyte", skills: ["history", "medicine"], inventory });
  setClassEntries(ch, [
    { cls: "Cleric", level: 3, subclass: "Life Domain", source: null },
    { cls: "Wizard", level: 2, subclass: "School of Evocation", source: null },
  ]);

  const times: number[] = [];
  for (let i = 0; i < 3000; i++) {
    const start = performance.now();
    buildSheet(ch, refs);
    if (i >= 1000) times.push(performance.now() - start); // the first ones warm up
  }
  const median = times.sort((a, b) => a - b)[times.length >> 1]!;
  return `sheet of a Cleric 3 / Wizard 2 with ${PACK} things in the Pack: ${median.toFixed(3)} ms (budget ${BUDGET} ms)`;
}

console.log(
  existsSync(new URL("classes.json", DATA)) ? measure() : "sheet: no rules data yet, run `npm run data` first",
);
