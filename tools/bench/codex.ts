// How quickly and how well the Codex finds things, beside three search libraries that know the same entries.
import { readFileSync } from "node:fs";
import { performance } from "node:perf_hooks";
import { Document } from "flexsearch";
import Fuse from "fuse.js";
import MiniSearch from "minisearch";
import { FILES } from "../../src/apps/codex/client";
import type { CorpusEngine } from "../../src/apps/codex/engine";
import { searchText } from "../../src/apps/codex/engine/describe";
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
  const entries = Array.from({ length: codex.size() }, (_, id) => {
    const { kind, name, printings } = codex.get(id)!;
    const texts = printings.map((printing) => searchText(kind, codex.get(id, printing)!.record));
    return { id, name, text: texts.join(" ") };
  });

  const mini = new MiniSearch<(typeof entries)[0]>({
    fields: ["name", "text"],
    searchOptions: { prefix: true, fuzzy: 0.2, boost: { name: 5 } },
  });
  mini.addAll(entries);
  const [ours, theirs] = [typing(() => load().search), typing(() => (query) => mini.search(query))];
  const lines = [
    `Codex search in ${entries.length} entries: ${ms(at(ours, 0.95))} for 95 of 100 keystrokes (budget ${BUDGET} ms), ` +
      `median ${ms(at(ours, 0.5))}; MiniSearch ${ms(at(theirs, 0.95))}, median ${ms(at(theirs, 0.5))}`,
  ];
  const flex = new Document({ document: { id: "id", index: ["name", "text"] }, tokenize: "forward" });
  for (const entry of entries) flex.add(entry);
  const fuse = new Fuse(entries, { keys: ["name"] });
  const name = (id: unknown) => entries[Number(id)]?.name;
  const firsts: Record<string, (query: string) => string | undefined> = {
    Codex: (query) => codex.search(query).groups[0]?.rows[0]?.name,
    MiniSearch: (query) => name(mini.search(query)[0]?.id),
    FlexSearch: (query) => name(flex.search(query, { limit: 1, suggest: true })[0]?.result[0]),
    "Fuse.js": (query) => fuse.search(query, { limit: 1 })[0]?.item.name,
  };
  const wanted = Object.entries(WANTED);
  const scores = Object.entries(firsts).map(([who, first]) => {
    const missed = wanted.filter(([query, name]) => first(query) !== name).map(([query]) => query);
    return `${who} ${wanted.length - missed.length}${who === "Codex" && missed.length ? ` (not ${missed.join(", ")})` : ""}`;
  });
  return [...lines, `Wanted entry first, of ${wanted.length} queries: ${scores.join(", ")}`];
}

for (const line of await measure()) console.log(line);
