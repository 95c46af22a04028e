import { afterEach, expect, test, vi } from "vitest";
import { blankCharacter } from "../record";
import { HostedStore } from "./hosted";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a table that never answers counts as out of reach", async () => {
  vi.useFakeTimers();
  const hanging = (_: string, { signal }: { signal: AbortSignal }) =>
    new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason)));
  vi.stubGlobal("fetch", hanging);
  const ana = blankCharacter("Ana");
  const answers = Promise.all([
    HostedStore.listStrict(),
    HostedStore.get("Ana"),
    HostedStore.claim("Ana"),
    HostedStore.save(ana).catch((failure: Error) => failure.message),
  ]);
  await vi.runAllTimersAsync();
  expect(await answers).toMatchObject([
    null,
    { ok: false, status: 0, code: "offline", error: "no answer in time" },
    { ok: false, status: 0 },
    "no answer in time",
  ]);
});

test("a new sheet never replaces one that another phone has just put there", async () => {
  const posted: unknown[] = [];
  vi.stubGlobal("fetch", async (_: string, { method = "GET", body = "" }: { method?: string; body?: string }) => {
    if (method === "GET") return Response.json({ characters: [], elsewhere: 0 });
    posted.push(JSON.parse(body).create);
    return Response.json({ code: "collision" }, { status: 409 });
  });
  expect(await HostedStore.create(blankCharacter("Ana"))).toMatchObject({ ok: false, code: "collision" });
  expect(posted).toEqual([true]);
});
