// What the DM gives and tells through the table, and what reaches whom.
import { mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { blankCharacter } from "../src/character/record";
import type { CharacterRecord } from "../src/character/types";
import type { PollAnswer } from "../src/core/bus/types";
import { openDevice } from "../tests/window";
import { startServer, type TableServer } from "./server";

let folder: string;
let table: TableServer;
let dm: Guest;
let mira: Guest;
let tobin: Guest;

type Said = Record<string, unknown>;

/** A device with one window. */
interface Guest {
  ask: (path: string, body?: unknown) => Promise<Said & { status: number }>;
  hear: () => Promise<Said[]>;
  fetch: typeof fetch;
}

async function sit(key: string, cid: string): Promise<Guest> {
  const device = await openDevice(table.url, key);
  const ask: Guest["ask"] = async (path, body) => {
    const answer = await device.fetch(
      path,
      body === undefined ? undefined : { method: "POST", body: JSON.stringify(body) },
    );
    return { ...((await answer.json()) as Said), status: answer.status };
  };
  const hear = async () => {
    const { events } = (await ask(`/api/poll?cid=${cid}`)) as unknown as PollAnswer;
    return events.map(({ msg }) => msg as unknown as Said);
  };
  await hear();
  return { ask, hear, fetch: device.fetch };
}

const start = async () => {
  table = await startServer({ port: 0, dataDir: folder, pages: join(folder, "pages") });
  dm = await sit(table.dmKey, "cdm");
  mira = await sit(table.playerKey, "cmira");
  tobin = await sit(table.playerKey, "ctobin");
};
const hero = (name: string, more: Partial<CharacterRecord> = {}) => ({
  ...blankCharacter(name),
  id: name.toLowerCase(),
  ...more,
});
const sheet = async (id: string) => (await dm.ask(`/api/characters?id=${id}`)) as unknown as CharacterRecord;
const pack = async (id: string) => (await sheet(id)).inventory.map(({ name, qty }) => `${name} ${qty}`);
const things = (count: number) =>
  Array.from({ length: count }, (_, n) => ({
    name: `thing ${n}`,
    qty: 1,
    equipped: false,
    attuned: false,
    note: "",
    item: {},
  }));

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "table-"));
  await start();
  const rope = { ...things(1)[0]!, name: "Rope", qty: 3 };
  const coins = { pp: 0, gp: 10, ep: 0, sp: 0, cp: 0 };
  await mira.ask("/api/characters", { id: "mira", data: hero("Mira", { inventory: [rope], coins }) });
  await tobin.ask("/api/characters", { id: "tobin", data: hero("Tobin", { inventory: things(299) }) });
  for (const one of [dm, mira, tobin]) await one.hear();
});
afterEach(async () => {
  await table.close();
  await rm(folder, { recursive: true });
  vi.restoreAllMocks();
});

test("a player hands something to another, once, whole or not at all", async () => {
  expect((await mira.ask("/api/transfer-targets")).targets).toEqual([{ id: "tobin", name: "Tobin" }]);
  const rope = { id: "t1", from: "mira", to: "tobin", item: { name: "Rope", custom: false }, qty: 2 };
  expect(await tobin.ask("/api/transfer", rope)).toMatchObject({ status: 403 });
  const first = await mira.ask("/api/transfer", rope);
  expect(first).toMatchObject({ status: 200, grant: { to: "mira", qty: -2, rev: 2, by: "Tobin" } });
  expect(await mira.ask("/api/transfer", rope)).toEqual(first);
  expect(await pack("mira")).toEqual(["Rope 1"]);
  expect((await pack("tobin")).at(-1)).toBe("Rope 2");
  expect(await tobin.hear()).toMatchObject([{ t: "item:grant", to: "tobin", qty: 2, by: "Mira", rev: 2 }]);
  expect((await mira.hear()).map(({ t }) => t)).toEqual(["item:grant"]);
  expect((await dm.hear()).map(({ t, id }) => `${t} ${id}`)).toEqual(["char:saved mira", "char:saved tobin"]);

  await tobin.ask("/api/characters", { id: "tobin", data: { ...(await sheet("tobin")), inventory: things(300) } });
  const refused = await mira.ask("/api/transfer", { ...rope, id: "t2", qty: 1 });
  expect(refused).toMatchObject({ status: 409, error: "there is no room in the pack of Tobin" });
  expect(await pack("mira")).toEqual(["Rope 1"]);
  const coins = { id: "t3", from: "mira", to: "tobin", coins: { gp: 4 }, change: false };
  expect((await mira.ask("/api/transfer", coins)).status).toBe(200);
  expect([(await sheet("mira")).coins.gp, (await sheet("tobin")).coins.gp]).toEqual([6, 4]);
});

test("no gift fills a sheet so far that its player could not save it", async () => {
  const inventory = [{ ...things(1)[0]!, name: "Tome", qty: 1, item: { text: "x".repeat(3_500_000) } }];
  await mira.ask("/api/characters", { id: "mira", data: hero("Mira", { inventory }) });
  const tome = { id: "t1", from: "mira", to: "tobin", item: { name: "Tome", custom: false }, qty: 1 };
  await tobin.ask("/api/characters", { id: "tobin", data: hero("Tobin") });
  expect((await mira.ask("/api/transfer", tome)).status).toBe(409);
  expect([await pack("mira"), await pack("tobin")]).toEqual([["Tome 1"], []]);
});

test("the DM gives and takes back, once for each gift, and never more than there is room for", async () => {
  const sword = { gid: "g1", to: "mira", item: { name: "Longsword" }, coins: { gp: -8 } };
  expect((await mira.ask("/api/grant", sword)).status).toBe(403);
  for (let n = 0; n < 2; n++) expect(await dm.ask("/api/grant", sword)).toMatchObject({ status: 200, ok: true });
  expect([await pack("mira"), (await sheet("mira")).coins.gp]).toEqual([["Rope 3", "Longsword 1"], 2]);
  expect(await mira.hear()).toMatchObject([
    { t: "item:grant", gid: "g1", from: "dm", item: { name: "Longsword" }, rev: 2 },
  ]);
  const refused: [object, string][] = [
    [{ ...sword, gid: "g2" }, "Mira does not have these coins"],
    [{ gid: "g3", to: "mira", item: { name: "Lamp" }, qty: -1 }, "Mira does not have it any more"],
  ];
  for (const [gift, error] of refused) expect(await dm.ask("/api/grant", gift)).toMatchObject({ status: 409, error });
  expect((await dm.ask("/api/grant", { gid: "g4", to: "nobody", coins: { gp: 1 } })).status).toBe(404);
});

test("the DM takes a character off the table that no phone holds", async () => {
  expect((await dm.ask("/api/remove-character", { id: "mira" })).status).toBe(409);
  await dm.ask("/api/assign-character", { id: "mira", device: null });
  expect((await mira.ask("/api/remove-character", { id: "mira" })).status).toBe(403);
  expect((await dm.ask("/api/remove-character", { id: "mira" })).status).toBe(200);
  expect((await dm.ask("/api/characters?id=mira")).status).toBe(404);
  expect((await readdir(join(folder, "characters"))).some((name) => /^mira-.*\.removed-\d+$/.test(name))).toBe(true);
});

test("players read the campaign without its drafts, and find what they may read", async () => {
  const { rev, status, ...doc } = await dm.ask("/api/campaign");
  const texts = {
    ...doc,
    campaign: { id: "isles", name: "The Isles" },
    wiki: [
      {
        id: "w1",
        name: "Old Harbour",
        type: "place",
        image: "assets/../keys.png",
        text: "Smugglers’ Rest by the sea.",
        links: ["w2", "q1"],
      },
      { id: "w2", name: "The Traitor", text: "Smugglers pay her.", draft: true },
      { id: "w3", name: "Zoë Aldermann", text: "Keeps the inn." },
      { id: "w4", name: "Élise", text: "Zoe’s sister." },
    ],
    quests: [
      { id: "q1", title: "Find the harbour", state: "done", steps: [{ text: "Ask the smugglers", done: true }] },
    ],
    recaps: [{ id: "r1", session: "s1", sections: [{ text: "You met smugglers." }] }],
    sessions: [
      { id: "s1", number: 1 },
      { id: "s2", number: 2 },
    ],
  };
  expect((await dm.ask("/api/campaign", { ...texts, _baseRev: "old" })).error).toBe("stale");
  const saved = await dm.ask("/api/campaign", { ...texts, _baseRev: rev });
  expect(await mira.hear()).toEqual([{ t: "cc:shared", campaign: "isles" }]);
  const shared = await mira.ask("/api/campaign/shared");
  expect(shared).toMatchObject({ campaign: { id: "isles" }, rev: saved.rev, sessions: [{ id: "s1" }] });
  expect((shared.wiki as Said[]).map(({ name }) => name)).toEqual(["Élise", "Old Harbour", "Zoë Aldermann"]);
  expect((shared.wiki as Said[]).filter(({ id }) => id === "w1")).toEqual([
    { id: "w1", kind: "wiki", name: "Old Harbour", type: "place", text: expect.any(String), links: ["q1"] },
  ]);
  expect((await mira.ask("/api/campaign")).status).toBe(403);

  const find = async (q: string) => (await mira.ask("/api/search", { q, limit: 50 })).results as { title: string }[];
  expect((await find("smugglers")).map(({ title }) => title).sort()).toEqual([
    "Find the harbour",
    "Old Harbour",
    "Session notes",
  ]);
  expect(await find("smugglers' harbour")).toEqual([
    {
      title: "Old Harbour",
      snippet: [{ t: "Smugglers’", m: true }, { t: " Rest by the sea." }],
      open: { id: "w1" },
    },
  ]);
  for (const q of ["zoe", "ZOË"]) expect((await find(q)).map(({ title }) => title)).toEqual(["Zoë Aldermann", "Élise"]);
  expect([await find("traitor"), await find(" "), await find("(.*)+")]).toEqual([[], [], []]);

  // A change that only the DM sees is no news.
  await dm.ask("/api/campaign", { ...texts, wiki: texts.wiki.filter(({ draft }) => !draft), _baseRev: saved.rev });
  expect(await mira.hear()).toEqual([]);
});

test("phones that were away get the handouts that are for them, also after a restart", async () => {
  const show = (id: string, more: object) =>
    dm.ask("/api/bus", { src: "cdm", msg: { t: "handout:show", id, title: id, text: "…", ...more } });
  await show("letter", { to: "char", char: "mira", img: "assets/x.png" });
  await show("map", { to: "both", img: "assets/%2e%2e/keys.png" });
  await show("price list", { to: "chars", chars: ["tobin"] });
  await show("portrait", { to: "table" });
  const ids = async (who: Guest) => ((await who.ask("/api/handouts/mine")).handouts as Said[]).map(({ id }) => id);
  expect([await ids(mira), await ids(tobin)]).toEqual([
    ["letter", "map"],
    ["map", "price list"],
  ]);
  expect(await ids(dm)).toHaveLength(4);
  expect((await mira.ask("/api/handouts/mine")).handouts).toMatchObject([
    { id: "letter", img: "assets/x.png", at: expect.any(Number) },
    { id: "map" },
  ]);
  expect(JSON.stringify(await mira.ask("/api/handouts/mine"))).not.toMatch(/keys|"to"|"char/);
  await dm.ask("/api/bus", { src: "cdm", msg: { t: "handout:revoke", id: "map" } });
  await table.close();
  await start();
  const again = await dm.ask("/api/handouts/mine");
  expect([(again.handouts as Said[]).map(({ id }) => id), again.revoked]).toEqual([
    ["letter", "price list", "portrait"],
    ["map"],
  ]);
  await dm.ask("/api/bus", { src: "cdm", msg: { t: "handout:clear" } });
  expect(await ids(dm)).toEqual([]);
});

test("a display that comes late shows what lies on the table, until it is taken off", async () => {
  const say = (msg: object) => dm.ask("/api/bus", { src: "cdm", msg });
  const lies = async (cid: string) => {
    const display = await sit(table.playerKey, cid);
    await display.ask("/api/bus", { src: cid, msg: { t: "hello", role: "table" } });
    return (await display.hear()).flatMap(({ t, id }) => (t === "handout:show" ? [id] : []));
  };
  await say({ t: "handout:show", id: "letter", title: "Letter", text: "…", to: "both" });
  await say({ t: "handout:show", id: "secret", title: "Secret", text: "…", to: "char", char: "mira" });
  expect(await lies("ctv1")).toEqual(["letter"]);
  await say({ t: "handout:clear", to: "table" });
  expect(await lies("ctv2")).toEqual([]);
});

test("everybody is told once when a recording begins, pauses and ends", async () => {
  const set = (state: string) => dm.ask("/api/recording", { state });
  expect((await set("paused")).status).toBe(409);
  const { since } = await set("recording");
  await set("recording");
  await set("paused");
  expect(await mira.ask("/api/recording/status")).toMatchObject({ state: "paused", since });
  await set("stopped");
  expect(await mira.hear()).toEqual([
    { t: "cc:rec", state: "recording", since, notice: true },
    { t: "cc:rec", state: "paused", since },
    { t: "cc:rec", state: "stopped" },
  ]);
  expect((await mira.ask("/api/recording", { state: "recording" })).status).toBe(403);
});

const shape = (id: string, more: object = {}) => ({ id, t: "rect", x: 0, y: 0, w: 10, h: 10, ...more });
const map = {
  image: "worldmap/isles.jpg",
  ...{ w: 900, h: 600 },
  groups: [
    { id: "g1", name: "The lich's island", on: false },
    { id: "g2", name: "Coast", on: true },
  ],
  reveals: [shape("a", { g: "g1" }), shape("b", { g: "g2" }), shape("c")],
  pins: [
    { id: "p1", x: 1, y: 1, name: "Port", note: "burns on day 3", pnote: "Busy", revealed: true },
    { id: "p2", name: "Lair" },
  ],
};

test("players get the world map without what is still hidden", async () => {
  const read = async (who: Guest, path = "/api/worldmap") => {
    const answer = await who.fetch(path);
    return { rev: answer.headers.get("X-Worldmap-Rev"), doc: (await answer.json()) as typeof map };
  };
  const { rev } = await read(dm);
  const saved = await dm.ask("/api/worldmap", { ...map, _baseRev: rev });
  expect(await dm.ask("/api/worldmap", { ...map, _baseRev: rev })).toMatchObject({ status: 409, error: "stale" });
  expect(await mira.hear()).toEqual([{ t: "worldmap:updated", rev: saved.rev }]);
  const seen = await read(mira);
  expect(seen).toEqual(await read(dm, "/api/worldmap?view=player"));
  expect(seen.rev).toBe(String(saved.rev));
  expect(seen.doc.reveals).toEqual([shape("b"), shape("c")]);
  expect(seen.doc.pins).toMatchObject([{ name: "Port", pnote: "Busy" }]);
  expect(JSON.stringify(seen.doc)).not.toMatch(/lich|Coast|burns|Lair/);
  expect((await read(dm)).doc).toMatchObject(map);
  expect((await mira.ask("/api/worldmap", map)).status).toBe(403);

  await writeFile(join(folder, "worldmap", "isles.jpg"), "picture");
  expect(await (await mira.fetch("/worldmap/isles.jpg")).text()).toBe("picture");
  for (const path of ["state.json", "%73tate.json", "STATE.JSON", "./state.json"])
    expect((await mira.fetch(`/worldmap/${path}`)).status).toBe(404);
});

test("a damaged world map is kept, and a backup can take its place", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  await dm.ask("/api/worldmap", map);
  await dm.ask("/api/worldmap", { ...map, image: "assets/other.jpg", reveals: [] });
  await table.close();
  await writeFile(join(folder, "worldmap", "state.json"), '{"v":1,"im');
  await start();
  const { status, backups } = await dm.ask("/api/worldmap");
  const [backup] = backups as { name: string }[];
  expect([status, backup]).toEqual([409, { name: expect.any(String), when: expect.any(Number), reveals: 3, pins: 2 }]);
  expect(await mira.ask("/api/worldmap")).toEqual({ status: 200, unavailable: true });
  expect((await mira.ask("/api/worldmap-restore", backup)).status).toBe(403);
  expect((await dm.ask("/api/worldmap-restore", { name: "../keys.json" })).status).toBe(404);
  expect((await dm.ask("/api/worldmap-restore", backup)).status).toBe(200);
  expect(await dm.ask("/api/worldmap")).toMatchObject(map);
  expect((await readdir(join(folder, "worldmap"))).some((name) => name.startsWith("state.json.damaged-"))).toBe(true);
});
