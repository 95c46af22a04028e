import { afterEach, expect, test, vi } from "vitest";
import type { CampaignDoc } from "../../core/bus/answers";
import { give, readPlayers, saveCampaign } from "./requests";

afterEach(() => void vi.unstubAllGlobals());

/** A table that answers in this order; what it was asked. */
function table(...answers: [status: number, body: unknown][]) {
  const asked: [path: string, body: unknown][] = [];
  vi.stubGlobal("fetch", async (path: string, { body }: RequestInit) => {
    asked.push([path, body && JSON.parse(String(body))]);
    const [status, said] = answers.shift() ?? [0, null];
    if (!status) throw new Error("no answer");
    return new Response(JSON.stringify(said), { status });
  });
  return asked;
}

const texts = (journal: Record<string, string>): CampaignDoc => ({
  campaign: { id: "c", name: "C" },
  recaps: [],
  quests: [],
  wiki: [],
  timeline: [],
  journal: Object.entries(journal).map(([id, text]) => ({ kind: "journal" as const, id, text })),
  sessions: [],
});

test("texts that another window saved first are united with them and saved again", async () => {
  const base = { doc: texts({ a: "old", b: "old", c: "old" }), rev: "1" };
  const asked = table(
    [409, { error: "stale" }],
    [200, { ...texts({ a: "old", b: "theirs", c: "old", d: "theirs" }), rev: "2" }],
    [200, { ok: true, rev: "3" }],
  );
  const saved = await saveCampaign(texts({ a: "mine", b: "old" }), base);
  const united = texts({ a: "mine", b: "theirs", d: "theirs" });
  expect(saved).toEqual({ ok: true, doc: united, rev: "3" });
  expect(asked.at(-1)).toEqual(["/api/campaign", { ...united, _baseRev: "2" }]);
});

test("a refusal keeps the table's words, and no answer is none", async () => {
  table([409, { error: "there is no room in the pack of Mira" }]);
  const gift = { gid: "g", to: "Mira", item: { name: "Rope" } };
  expect(await give(gift)).toEqual({ ok: false, error: "there is no room in the pack of Mira" });
  expect(await give(gift)).toEqual({ ok: false, error: "the table could not be reached" });
  table([200, { players: [{ device: "d" }] }], [502, "<html>"]);
  expect(await readPlayers()).toEqual({ ok: false, error: "the table answered 502" });
});
