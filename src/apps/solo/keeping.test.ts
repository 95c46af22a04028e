// A player's evenings in any order, on a device that sometimes refuses to store: play, reload, save, load, set aside, delete,
// send home, back up and restore. No play-through, journal, hero or coin is lost or counted twice.
import { readFileSync } from "node:fs";
import { beforeAll, expect, test, vi } from "vitest";
import { mulberry } from "../../core/chance";
import type { Outcome } from "../../core/outcome";
import type { KvStore } from "../shared/store";
import { addHero, bringHome, deleteUserAdventure, findAdventure, load, S, saveUserAdventure } from "./app";
import { backupFile, putBackAll, readBackup } from "./backup";
import { choicesFor, enterScene, take } from "./engine";
import { returnToPlayer } from "./hero";
import { parseMarkdown } from "./markdown";
import { quickHero } from "./quickhero";
import type { RunRecord } from "./run";
import { abandonRun, COPIES, earlierJournals, heroOfRun, resumeRun, saveCurrent, saveSlot, startRun } from "./runs";
import * as store from "./store";

const device = { kept: new Map<string, unknown>(), refuses: () => false };

vi.mock("../shared/store", () => {
  const write = async (change: () => void): Promise<Outcome> => {
    const refused = device.refuses();
    await null;
    if (refused) return { ok: false, error: "full" };
    change();
    return { ok: true };
  };
  const kv: Partial<KvStore> = {
    read: async (key) => ({ ok: true, value: structuredClone(device.kept.get(key) ?? null) }),
    keys: async () => [...device.kept.keys()],
    set: (key, value) => {
      const copy = structuredClone(value);
      return write(() => device.kept.set(key, copy));
    },
    del: (key) => write(() => device.kept.delete(key)),
  };
  return { openStore: () => kv };
});

beforeAll(() => {
  vi.stubGlobal("fetch", async (path: string) =>
    path.startsWith("assets/") ? new Response('{"adventures":[]}') : new Response(readFileSync(path)),
  );
});

const story = (id: string) => `# ${id}
id: ${id} | level: 1 | author: T | start: road
## road: The road
Text.
- [Dig](#road) {effects: gold +7}
- [On](#hill)
## hill: The hill
Text.
- [Sell](#road) {effects: gold +3}
- [Home](#home)
## home: Home
{end: victory}
Text.
`;
const STORIES = ["one", "two"];

/** Every play-through on the device, and how many lines of it. */
function playThroughs(): Map<string, number> {
  const found = new Map<string, number>();
  for (const [key, value] of device.kept) {
    const { id, runId, log } = value as { id: string; runId?: string; log: unknown[] };
    // One that took another way from an older save has its journal beside the first, numbered.
    const known = runId?.replace(/^(run-\w+-\w+)-\d+$/, "$1") ?? (key.endsWith(":auto") ? id : null);
    if (known) found.set(known, Math.max(found.get(known) ?? 0, log.length));
  }
  return found;
}

async function evening(seed: number): Promise<void> {
  const random = mulberry(seed);
  const pick = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)]!;
  device.kept = new Map();
  device.refuses = () => false;
  Object.assign(S, { run: null, adv: null, playtest: null });
  await load();
  for (const name of ["Ash", "Bo"]) await addHero(quickHero({ cls: "Fighter", race: "Human", name }), "quick");
  device.refuses = () => random() < 0.2;

  /** What has to be there: gold by hero, the play-throughs whose gains are in, and journals with their lines. */
  let gold = new Map(S.heroes.map(({ id }) => [id, 10]));
  let home = new Set<string>();
  let written = new Map<string, number>();
  let backup: { text: string; gold: typeof gold; home: typeof home } | null = null;
  const note = (run: RunRecord | null) => run && written.set(run.id, run.log.length);
  /** The player has agreed that a save takes the place of this one. */
  const replaced = (advId: string) => {
    const { id } = (device.kept.get(`progress:${advId}:auto`) ?? {}) as Partial<RunRecord>;
    if (id) written.delete(id);
  };

  const acts: Record<string, () => Promise<unknown>> = {
    start: async () => {
      const entry = findAdventure(pick(STORIES));
      const begun = entry && (await startRun(entry, pick(S.heroes), { seed: 1 + Math.floor(random() * 1e6) }));
      if (begun?.ok && (await saveCurrent()).ok) note(begun.run);
    },
    step: async () => {
      const { run, adv } = S;
      const choice = run && adv && pick(choicesFor(run, adv));
      if (!choice) return;
      const taken = take(run, adv, choice.index);
      if (taken.kind === "move") enterScene(run, adv, taken.to);
      if ((await saveCurrent()).ok) note(run);
    },
    copy: () => saveSlot(pick(COPIES)),
    resume: () => resumeRun(pick(STORIES)),
    load: async () => {
      const [advId, slot] = [pick(STORIES), pick(COPIES)];
      if (!findAdventure(advId) || !device.kept.has(`progress:${advId}:${slot}`)) return;
      replaced(advId);
      await resumeRun(advId, slot);
    },
    reload: async () => {
      Object.assign(S, { run: null, adv: null });
      await load();
    },
    aside: () => abandonRun(pick(STORIES)),
    remove: () => deleteUserAdventure(pick(STORIES)),
    write: () => saveUserAdventure(parseMarkdown(story(pick(STORIES))).adventure!),
    home: async () => {
      const { run, adv } = S;
      const hero = run?.ended && heroOfRun(run);
      if (!hero || !adv) return;
      const { character } = returnToPlayer(hero.character, run, adv);
      const isNew = !home.has(run.created + hero.id);
      if (!(await bringHome(hero, character, run)).ok || !isNew) return;
      home.add(run.created + hero.id);
      gold.set(hero.id, (gold.get(hero.id) ?? 0) + run.hero.gold);
    },
    backup: async () => {
      const all = await store.everything();
      if (!all.ok) return;
      const { text } = backupFile(all.records, new Date().toISOString());
      backup = { text, gold: new Map(gold), home: new Set(home) };
    },
    restore: async () => {
      const read = backup && readBackup(backup.text);
      if (!backup || !read?.ok) return;
      expect(read.skipped).toBe(0);
      const before = [...device.kept.keys()];
      const theirs = read.records.get("heroes");
      await putBackAll(read.records);
      expect(before.filter((key) => !device.kept.has(key))).toEqual([]);
      const isBack = JSON.stringify(device.kept.get("heroes")) === JSON.stringify(theirs);
      if (isBack) [gold, home] = [new Map(backup.gold), new Set(backup.home)];
      written = playThroughs();
      await acts.reload!();
    },
  };

  const done: string[] = [];
  for (let n = 0; n < 250; n++) {
    const name = random() < 0.5 ? "step" : pick(Object.keys(acts));
    done.push(name);
    await acts[name]!();
    const where = `seed ${seed}: ${done.slice(-12).join(" ")}`;
    const there = playThroughs();
    for (const [id, lines] of written) expect(there.get(id) ?? 0, `${where}: ${id}`).toBeGreaterThanOrEqual(lines);
    expect(new Map(S.heroes.map(({ id, character }) => [id, character.coins?.gp])), where).toEqual(gold);
    const earlier = await earlierJournals();
    for (const { runId, log } of earlier.ok ? earlier.list : []) {
      const told = [...S.progress.values()].find(({ id }) => id === runId)?.log ?? [];
      expect(JSON.stringify(told).startsWith(JSON.stringify(log).slice(0, -1)), `${where}: told twice`).toBe(false);
    }
  }
}

test("nothing that was played is lost or counted twice", async () => {
  for (let seed = 1; seed <= 12; seed++) await evening(seed);
});
