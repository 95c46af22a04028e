// How long a sheet takes: a Cleric 3 / Wizard 2 with a full Pack, from the shipped rules, by the code as it is shipped.
import { readFileSync } from "node:fs";
import { performance } from "node:perf_hooks";
import { setClassEntries } from "../../src/character/charmodel";
import { blankCharacter } from "../../src/character/record";
import type { InventoryEntry, ItemSnapshot } from "../../src/character/types";
import { shipped } from "../shipped";

const DATA = new URL("../../data/", import.meta.url);
const PACK = 60; // entries, half of them magic items in use
const BUDGET = 1; // milliseconds

const list = (file: string, key: string) => JSON.parse(readFileSync(new URL(file, DATA), "utf8"))[key];

async function measure(): Promise<string> {
  const { buildSheet } = await shipped<typeof import("../../src/rules/sheet")>("rules/sheet.ts");
  const refs = {
    classes: list("classes.json", "classes"),
    races: list("races.json", "races"),
    feats: list("feats.json", "feats"),
    backgrounds: list("backgrounds.json", "backgrounds"),
    optfeatures: list("optionalfeatures.json", "features"),
  };
  const items: ItemSnapshot[] = list("items.json", "items");
  const [magic, plain] = [items.filter((item) => item.magic), items.filter((item) => !item.magic)];
  const inventory = Array.from({ length: PACK }, (_, i): InventoryEntry => {
    const item = (i % 2 ? magic : plain)[i * 3]!;
    return { name: item.name!, qty: 1, equipped: true, attuned: true, note: "", item };
  });

  const ch = Object.assign(blankCharacter("Bench"), { edition: "classic", race: "Elf", subrace: "High" });
  Object.assign(ch, { background: "Acolyte", skills: ["history", "medicine"], inventory });
  setClassEntries(ch, [
    { cls: "Cleric", level: 3, subclass: "Life Domain", source: null },
    { cls: "Wizard", level: 2, subclass: "School of Evocation", source: null },
  ]);

  const times = Array.from({ length: 3000 }, () => {
    const start = performance.now();
    buildSheet(ch, refs);
    return performance.now() - start;
  });
  const warm = times.slice(1000).sort((a, b) => a - b);
  const median = warm[warm.length >> 1]!.toFixed(2);
  return `sheet of a Cleric 3 / Wizard 2 with ${PACK} things in the Pack: ${median} ms (budget ${BUDGET} ms)`;
}

console.log(await measure());
