import { beforeEach, expect, test, vi } from "vitest";
import type { KvStore } from "../shared/store";

/** The device: what it keeps, and what it refuses. */
const device = { kept: new Map<string, unknown>(), unreadable: false, full: false };

vi.mock("../shared/store", () => ({
  openStore: (): Partial<KvStore> => ({
    get: async (key) => device.kept.get(key) ?? null,
    read: async (key) =>
      device.unreadable ? { ok: false, error: "unread" } : { ok: true, value: device.kept.get(key) ?? null },
    set: async (key, value) => {
      const isFull = device.full;
      await new Promise((resolve) => setTimeout(resolve));
      if (isFull) return { ok: false, error: "full" };
      device.kept.set(key, structuredClone(value));
      return { ok: true };
    },
  }),
}));

let codex: typeof import("./store");
const spell = (name: string) => ({ kind: "spell", name, source: "SRD52" });
const names = (refs: readonly { name: string }[]) => refs.map(({ name }) => name);

beforeEach(async () => {
  Object.assign(device, { kept: new Map(), unreadable: false, full: false });
  vi.resetModules();
  codex = await import("./store");
}, 120_000); // loading takes long where the machine is busy

test("reading repairs what was stored", async () => {
  device.kept.set("prefs", { theme: "blue", contrast: "high", odd: 1 });
  device.kept.set("recents", [spell("Light"), { kind: "Spell", name: "x" }, { kind: "xy", name: "x" }, null, "x"]);
  device.kept.set("lists", [
    { id: "Capital", name: "no" },
    { id: "a", name: "  " },
    { id: "b", name: " Tonight ", items: [spell("Wish"), 3, { kind: "spell", name: "" }] },
  ]);
  expect(await codex.loadPrefs()).toEqual({ ...codex.PREF_DEFAULTS, contrast: "high" });
  expect(await codex.loadRecents()).toEqual({ ok: true, recents: [spell("Light")] });
  expect(await codex.loadLists()).toEqual({ ok: true, lists: [{ id: "b", name: "Tonight", items: [spell("Wish")] }] });
  expect(await codex.setPref("theme", "blue" as never)).toEqual({ ok: false, error: "That setting is not known." });
});

test("an entry opened again comes first, whatever its case and printing, and the 51st pushes out the oldest", async () => {
  await codex.loadRecents();
  for (let at = 0; at <= codex.RECENT_MAX; at++) await codex.addRecent(spell(`Spell ${at}`));
  await codex.addRecent({ ...spell("SPELL 7"), source: "SRD51" });
  const recents = names(codex.getRecents());
  expect(recents.slice(0, 2)).toEqual(["SPELL 7", "Spell 50"]);
  expect(recents).toHaveLength(50);
  expect(recents.at(-1)).toBe("Spell 1");
});

test("one class's feature is not another's, and references without a class still fit", () => {
  const attack = { kind: "feature", name: "Extra Attack", source: "SRD52" };
  const view = { id: 1, kind: "feature" as const, name: "Improved Critical", meta: "", printings: [], extra: null };
  const record = { __class: "Fighter", __subclass: "Champion", source: "SRD51" };
  expect(codex.refOf({ ...view, record })).toMatchObject({ group: "Fighter Champion", source: "SRD51" });
  expect(codex.sameRef({ ...attack, group: "Fighter" }, { ...attack, group: "Monk" })).toBe(false);
  expect(codex.sameRef({ ...attack, group: "Fighter" }, attack)).toBe(true);
});

test("lists refuse what does not fit", async () => {
  const items = Array.from({ length: codex.LIST_ITEMS_MAX - 1 }, (_, at) => spell(`Spell ${at}`));
  device.kept.set("lists", [{ id: "long", name: "Long", items }]);
  await codex.loadLists();
  const made = await codex.newList(" Bosses ");
  const id = made.ok ? made.id : "";
  expect(await codex.newList("bosses")).toMatchObject({ error: 'There is already a list called "bosses".' });
  expect(await codex.renameList(id, " ")).toMatchObject({ error: "Give the list a name first." });
  expect(await codex.renameList(id, "Long")).toEqual({ ok: true });
  expect(await codex.toggleInList("gone", spell("Wish"), true)).toMatchObject({ error: "That list is gone." });
  expect(await codex.toggleInList("long", spell("Wish"), true)).toEqual({ ok: true });
  expect(await codex.toggleInList("long", spell("Light"), true)).toMatchObject({ error: "That list is full." });
  expect(await codex.toggleInList("long", spell("Spell 3"), true)).toEqual({ ok: true });
  expect(codex.getList("long")?.items).toHaveLength(500);
  for (let at = 2; at < codex.LIST_MAX; at++) await codex.newList(`List ${at}`);
  expect(await codex.newList("One more")).toMatchObject({ error: "You have 60 lists - delete one first." });
});

test("a write that fails takes back its own change alone, and another window's lists stay", async () => {
  await codex.loadLists();
  const made = await codex.newList("Tonight");
  const id = made.ok ? made.id : "";
  device.full = true;
  const failing = codex.toggleInList(id, spell("Wish"), true);
  setTimeout(() => {
    device.full = false;
  });
  const later = codex.toggleInList(id, spell("Light"), true);
  expect(names(codex.getList(id)?.items ?? [])).toEqual(["Wish", "Light"]);
  expect(await failing).toEqual({ ok: false, error: "full" });
  expect(await later).toEqual({ ok: true });
  expect(names(codex.getList(id)?.items ?? [])).toEqual(["Light"]);
  expect(device.kept.get("lists")).toEqual(codex.getLists());

  device.kept.set("lists", [...codex.getLists(), { id: "other", name: "From the other window", items: [] }]);
  await codex.deleteList(id);
  expect(names(codex.getLists())).toEqual(["From the other window"]);
});

test("nothing is written over lists and recents that could not be read", async () => {
  device.kept.set("lists", [{ id: "a", name: "Mine", items: [] }]);
  device.unreadable = true;
  expect(await codex.loadLists()).toEqual({ ok: false, error: "unread" });
  expect(await codex.newList("New")).toEqual({ ok: false, error: "unread" });
  expect(await codex.addRecent(spell("Wish"))).toEqual({ ok: false, error: "unread" });
  expect(codex.unreadReason()).toBe("unread");
  device.unreadable = false;
  expect(await codex.newList("New")).toMatchObject({ ok: true });
  expect(names(codex.getLists())).toEqual(["Mine", "New"]);
});
