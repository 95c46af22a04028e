// How long it takes to read what a creature can do from its stat block: over all of them, and for the slowest. Whatever else
// the machine does only adds time, so the best of a few rounds counts.
import { existsSync, readFileSync } from "node:fs";
import { performance } from "node:perf_hooks";
import type { MonsterRow, SpellRow } from "../../src/catalogue/rows";
import { shipped } from "../shipped";

const DATA = new URL("../../data/", import.meta.url);
const ROUNDS = 20;
const BUDGET = 1; // milliseconds

const list = (file: string, key: string) => JSON.parse(readFileSync(new URL(file, DATA), "utf8"))[key];

async function measure(): Promise<string> {
  const { monsterOptions } =
    await shipped<typeof import("../../src/combat/monsteroptions")>("combat/monsteroptions.ts");
  const { spellIndex } = await shipped<typeof import("../../src/combat/spellpick")>("combat/spellpick.ts");
  const monsters: MonsterRow[] = list("monsters.json", "monsters");
  const spells: SpellRow[] = list("spells.json", "spells");
  const find = spellIndex(spells);
  const times = monsters.map((row) => {
    const ctx = { spellLookup: (name: string) => find(name, row.edition ?? "") };
    const rounds = Array.from({ length: ROUNDS }, () => {
      const start = performance.now();
      monsterOptions(row, ctx);
      return performance.now() - start;
    });
    return { name: row.name, ms: Math.min(...rounds) };
  });
  const sorted = times.sort((a, b) => a.ms - b.ms);
  const [middle, slowest] = [sorted[sorted.length >> 1]!, sorted.at(-1)!];
  const worst = `${slowest.ms.toFixed(2)} ms for the slowest, ${slowest.name}`;
  return `options of a stat block: ${middle.ms.toFixed(2)} ms, ${worst} (budget ${BUDGET} ms)`;
}

const ready = existsSync(new URL("monsters.json", DATA));
console.log(
  ready ? await measure() : "options of a stat block: not measured, the rules data is missing (`npm run data`)",
);
