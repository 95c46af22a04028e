// How quickly and how well the Codex finds things.
import { readFileSync } from "node:fs";
import { performance } from "node:perf_hooks";
import { FILES } from "../../src/apps/codex/client";
import type { CorpusEngine } from "../../src/apps/codex/engine";
import { WANTED } from "../../src/apps/codex/engine.fixture";
import { shipped } from "../shipped";

const DATA = new URL("../../data/", import.meta.url);
const BUDGET = 1; // milliseconds a keystroke, for 95 of 100
const ROUNDS = 7;

/** What players type: names, half names, slips and questions about the rules. */
const QUERIES = `
  fireball, magic missile, cure wounds, healing word, shield, counterspell, guidance, bless, mage armor, misty step
  hunters mark, eldritch blast, spiritual weapon, wish, revivify, hold person, dispel magic, haste, fly, polymorph
  goblin, owlbear, adult red dragon, lich, mimic, gelatinous cube, giant spider, tarrasque, skeleton, young green
  longsword, chain mail, healers kit, bag of holding, potion of healing, thieves tools, +1 longsword, rope, vorpal, torch
  prone, grappled, exhaustion, sneak attack, rage, lay on hands, wild shape, action surge, second wind, extra attack
  rest, cover, difficult terrain, long jump, opportunity attack, two weapon fighting, death saving throw, ready, hide, dodge
  invis, polym, barb, necro, conj, trap, elem, resis, dragonb, parap
  firebal, counterspel, magic misle, invisiblity, owlber, exaustion, paralized, necklase of fireballs, theives tools, beholdr
  falling damage, concentration check, darkvision range, half cover bonus, critical hit damage, bonus action spell
  how far can i jump, can i cast two spells in a turn, what does prone do, how does grappling work
  advantage on saves, resistance to fire, immune to poison, speaks draconic, swim speed, once per long rest
  regain hit points, 60 foot cone, dexterity saving throw half damage, requires attunement by a wizard
`
  .split(/[,\n]/)
  .map((query) => query.trim())
  .filter(Boolean);

const KEYSTROKES = [...new Set(QUERIES.flatMap((query) => Array.from(query, (_, i) => query.slice(0, i + 1))))];

const at = (times: readonly number[], part: number) =>
  [...times].sort((a, b) => a - b)[Math.floor(times.length * part)] ?? 0;
const ms = (time: number) => `${time.toFixed(2)} ms`;

/** How long each keystroke takes: the median of several rounds, each with a search that knows no answer yet. */
function typing(start: () => (query: string) => unknown): number[] {
  const rounds = Array.from({ length: ROUNDS }, () => {
    const search = start();
    return KEYSTROKES.map((query) => {
      const began = performance.now();
      search(query);
      return performance.now() - began;
    });
  });
  return KEYSTROKES.map((_, i) =>
    at(
      rounds.map((round) => round[i]!),
      0.5,
    ),
  );
}

async function measure(): Promise<string[]> {
  const { createEngine } = await shipped<typeof import("../../src/apps/codex/engine")>("apps/codex/engine.ts");
  const documents = FILES.map((file) => [file, readFileSync(new URL(`${file}.json`, DATA), "utf8")] as const);
  const load = (): CorpusEngine => {
    const engine = createEngine();
    for (const [file, text] of documents) engine.add(file, JSON.parse(text));
    return engine;
  };
  const codex = load();
  const times = typing(() => load().search);
  const wanted = Object.entries(WANTED);
  const missed = wanted.filter(([query, name]) => codex.search(query).groups[0]?.rows[0]?.name !== name);
  const but = missed.length ? ` (not ${missed.map(([query]) => query).join(", ")})` : "";
  return [
    `Codex search in ${codex.size()} entries: ${ms(at(times, 0.95))} for 95 of 100 keystrokes (budget ${BUDGET} ms), ` +
      `median ${ms(at(times, 0.5))}`,
    `Wanted entry first in ${wanted.length - missed.length} of ${wanted.length} queries${but}`,
  ];
}

for (const line of await measure()) console.log(line);
