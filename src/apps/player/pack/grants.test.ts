import { beforeEach, expect, test, vi } from "vitest";
import type { CharacterRecord } from "../../../character/types";

const page = vi.hoisted(() => ({
  char: null as Partial<CharacterRecord> | null,
  news: (_: unknown): void => {},
  arrivals: [] as string[],
  texts: new Map<string, string>(),
}));
vi.mock("../app/app", () => ({
  get char() {
    return page.char;
  },
  onChar: (fn: never) => (page.news = fn),
}));
vi.mock("../app/device", () => ({
  readKey: (key: string) => page.texts.get(key) ?? null,
  writeKey: (key: string, text: string) => Boolean(page.texts.set(key, text)),
}));
vi.mock("../app/save", () => ({ hasUnsavedEdits: () => false, openStates: () => [], grantMissed: () => {} }));
vi.mock("./arrival", () => ({ showArrival: ({ text }: { text: string }) => page.arrivals.push(text) }));
vi.mock("./buy", () => ({}));

beforeEach(() => {
  vi.resetModules(); // each page has its own memory
  page.arrivals.length = 0;
});

const gift = { to: "Ana", gid: "sword", from: "dm", item: { name: "Longsword" }, qty: 1 } as never;

test("a gift that came before its sheet, or with it, is told once, also after a reload", async () => {
  page.char = null;
  const { applyGrant } = await import("./grants");
  expect([applyGrant(gift), page.arrivals]).toEqual([false, []]);
  page.char = { id: "Ana", _grants: ["sword"] };
  page.news(page.char);
  page.news(page.char);
  expect([applyGrant(gift), page.arrivals]).toEqual([false, ["The DM gave you Longsword ×1"]]);

  vi.resetModules();
  (await import("./grants")).applyGrant(gift);
  expect(page.arrivals).toHaveLength(1);
});
