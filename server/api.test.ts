/*
 * Starts a real table server on a temporary folder for each test and talks to it over HTTP as one
 * DM and two players. What a test posts through one window is checked in what the others hear, in
 * the answer's status, or straight in `table`. The server, the folder and the three windows are
 * shared variables that the set-up fills. Tests of what outlasts a restart close the table and
 * call `start` again on the same folder, which replaces the server and the windows. Hearing uses
 * messages up, so a test empties a window before the step whose messages it wants to compare.
 */
import { once } from "node:events";
import { appendFile, mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultState } from "../src/core/board/empty";
import type { BoardState } from "../src/core/board/types";
import type { BusMessage, PollAnswer } from "../src/core/bus/types";
import { type Device, openDevice } from "../tests/window";
import { startServer, type TableServer } from "./server";

/**
 * Stays the same through a restart within one test, which is how the new server finds what the old
 * one wrote.
 */
let folder: string;
let table: TableServer;
let dm: Window;
let mira: Window;
let tobin: Window;

/** A device with one window, which polls for what it is sent. */
interface Window {
  /**
   * For requests that `ask` cannot make: headers of their own, bodies that are not JSON, and
   * answers read as text.
   */
  device: Device;
  ask: (path: string, body?: unknown) => Promise<{ status: number; said: Record<string, unknown> }>;
  post: (msg: object) => Promise<unknown>; // "" when the table took it, else why not
  /**
   * Gives what came since this window's last poll, so a second call straight after the first gives
   * an empty list.
   */
  hear: () => Promise<BusMessage[]>;
}

/**
 * Opens a device with the given key and makes its window known to the server under `cid`. The key
 * decides whether the window speaks as the DM or as a player.
 */
async function sit(key: string, cid: string): Promise<Window> {
  const device = await openDevice(table.url, key);
  const ask: Window["ask"] = async (path, body) => {
    // Only a missing body makes a GET; anything else goes as JSON in a POST.
    const init = body === undefined ? undefined : { method: "POST", body: JSON.stringify(body) };
    const answer = await device.fetch(path, init);
    return { status: answer.status, said: await answer.json() };
  };
  const hear = async () => {
    // No `read` is sent, so the server goes by its own record of how far this `cid` has come.
    const { events } = (await ask(`/api/poll?cid=${cid}`)).said as unknown as PollAnswer;
    return events.map(({ msg }) => msg);
  };
  // A window that polls for the first time without `read` is told nothing from before. Without
  // this first poll, messages posted before a test first calls `hear` would be lost to it.
  await hear();
  // A refusal comes back as its reason and a success as an empty string, so tests compare with ""
  // instead of catching errors.
  return { device, ask, hear, post: async (msg) => (await ask("/api/bus", { src: cid, msg })).said.error ?? "" };
}

/**
 * Also serves as the second half of a restart, after `table.close()`. The keys are read from the
 * new server each time, because damaged key files can change them.
 */
const start = async () => {
  table = await startServer({ port: 0, dataDir: folder });
  dm = await sit(table.dmKey, "cdm");
  mira = await sit(table.playerKey, "cmira");
  tobin = await sit(table.playerKey, "ctobin");
};
const types = (messages: readonly BusMessage[]) => messages.map(({ t }) => t);
/**
 * The name equals the id, so a test sees at once when the server has put another name, such as
 * "Creature", in its place.
 */
const mini = (id: string, more: object = {}) => ({ id, name: id, cells: 1, color: "#fff", gx: 1, gy: 1, ...more });
const board = (more: object): BoardState => ({ ...defaultState(), ...more });
/**
 * The first in the order acts, in round 2. That leaves a round before it, so that a view for
 * players can step back from the first turn to the last one of round 1.
 */
const fight = (...order: string[]) => ({
  active: true,
  round: 2,
  turnIdx: 0,
  rev: 5,
  order: order.map((miniId) => ({ miniId, name: miniId, init: 10 })),
});

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "table-"));
  await start();
  await mira.ask("/api/characters", { id: "mira", data: { name: "Mira", coins: 5 } });
  await tobin.ask("/api/characters", { id: "tobin", data: { name: "Tobin" } });
  // The two saves above are announced to other windows as `char:saved`. They are taken off here,
  // or they would stand before the messages that the tests compare.
  for (const window of [dm, mira, tobin]) await window.hear();
});
// The server closes before its folder goes, so that it has nothing open there. The mocks go back
// last, among them a changed `Date.now`, which would otherwise reach into the next test.
afterEach(async () => {
  await table.close();
  await rm(folder, { recursive: true });
  vi.restoreAllMocks();
});

test("keeps a character for the device that saved it, and never loses a newer copy", async () => {
  const save = async (who: Window, body: object) => {
    const { status, said } = await who.ask("/api/characters", { id: "mira", ...body });
    // A refusal is told by its code and a success by its new revision, so one comparison covers
    // both.
    return [status, said.code ?? said.rev];
  };
  expect(await mira.ask("/api/characters?id=mira")).toEqual({
    status: 200,
    said: { name: "Mira", coins: 5, _rev: 1 },
  });
  expect(await save(mira, { data: { name: "Mira", _rev: 1 } })).toEqual([200, 2]);
  // The save before raised the revision from 1 to 2, so a second save that builds on 1 is stale
  // and must not overwrite it.
  expect(await save(mira, { data: { name: "Mira", _rev: 1 } })).toEqual([409, "stale"]);
  // Without `_rev` there is nothing to compare, and the owner's save is taken as revision 3. With
  // `create`, the same id counts as a collision instead.
  expect(await save(mira, { data: { name: "Mira II" } })).toEqual([200, 3]);
  expect(await save(mira, { data: {}, create: true })).toEqual([409, "collision"]);
  expect(await save(tobin, { data: {} })).toEqual([403, "forbidden"]);
  expect((await tobin.ask("/api/characters?id=mira")).status).toBe(403);
  expect((await tobin.ask("/api/characters?id=nobody")).status).toBe(404);
  // Tobin's list holds his own character in full, while Mira's is only counted in `elsewhere`.
  expect((await tobin.ask("/api/characters")).said).toMatchObject({
    characters: [{ id: "tobin", bound: true, mine: true, level: 1 }],
    elsewhere: 1,
  });
  // Five saves were tried and two taken; only those two are announced, with the revisions they
  // got.
  expect(await tobin.hear()).toEqual([
    { t: "char:saved", id: "mira", rev: 2 },
    { t: "char:saved", id: "mira", rev: 3 },
  ]);
  await table.close();
  await start();
  expect(table.characters.name("mira")).toBe("Mira II");
});

// A browser that is still sending when the connection ends takes the table for gone, and tries for ever.
test("refuses a sheet that is too large once all of it has come", async () => {
  // Made with `node:http`, which lets the test send the body in pieces and hold back the last of
  // the 5,000,000 bytes it has declared.
  const sent = request(`${table.url}/api/characters`, {
    method: "POST",
    headers: { Cookie: mira.device.cookie, "Content-Length": 5_000_000 },
  });
  let isAnswered = false;
  // The listener must stand before the wait, or an answer that came early would pass unheard and
  // `isAnswered` would prove nothing.
  const answer = once(sent, "response").finally(() => {
    isAnswered = true;
  });
  // Four of the five million bytes go out, and for 300 ms the server must stay silent. Only after
  // the last million may the 413 come.
  sent.write(Buffer.alloc(4_000_000, "x"));
  await new Promise((done) => setTimeout(done, 300));
  expect(isAnswered).toBe(false);
  sent.end(Buffer.alloc(1_000_000, "x"));
  const [{ statusCode }] = await answer;
  expect(statusCode).toBe(413);
});

test("keeps nobody waiting for phones whose large sheets come slowly", async () => {
  const slow = await Promise.all(
    Array.from({ length: 5 }, async () => {
      const { cookie } = await openDevice(table.url, table.playerKey);
      const headers = { Cookie: cookie, "Content-Length": 100_000 };
      // Each of the five declares 100,000 bytes and sends a single one, so the server is left
      // waiting for the rest while Mira saves a large sheet of her own.
      const sent = request(`${table.url}/api/characters`, { method: "POST", headers });
      // Destroying a request that has no answer yet raises an error event, which would end the
      // test run if nobody listened.
      sent.on("error", () => {});
      sent.write("{");
      return sent;
    }),
  );
  const data = { name: "Mira", notes: "x".repeat(100_000) };
  expect((await mira.ask("/api/characters", { id: "mira", data })).status).toBe(200);
  for (const sent of slow) sent.destroy();
});

test("lets the DM hand a character to another phone, or to whoever claims it", async () => {
  await mira.ask("/api/player-name", { name: "  Ana   B " });
  await mira.device.fetch("/api/alive?vis=hidden");
  // Holds the players' key but says that it is the table's screen, so it must be missing from the
  // DM's list of players.
  const screen = await sit(table.playerKey, "cscreen");
  await screen.post({ t: "hello", role: "table" });
  await screen.device.fetch("/api/alive?vis=visible");
  const { said } = await dm.ask("/api/players");
  const [ana, ...others] = said.players as { device: string }[];
  expect(others).toEqual([]);
  // Takes off what the screen's arrival sent around, so that the lists below hold the move of the
  // character alone.
  await mira.hear();
  await tobin.hear();
  expect(ana).toMatchObject({ name: "Ana B", online: true, visible: false, characters: ["mira"] });
  expect((await mira.ask("/api/players")).status).toBe(403);
  await dm.ask("/api/assign-character", { id: "tobin", device: ana?.device });
  // The device that gets the character hears `char:assigned`, the one that loses it `char:moved`.
  expect([await mira.hear(), await tobin.hear()]).toEqual([
    [{ t: "char:assigned", char: "tobin" }],
    [{ t: "char:moved", char: "tobin" }],
  ]);
  // With `null` the character belongs to nobody. It cannot be saved in that state; it has to be
  // claimed first, and the first claim shuts out the next.
  await dm.ask("/api/assign-character", { id: "tobin", device: null });
  expect((await mira.ask("/api/characters", { id: "tobin", data: {} })).said.code).toBe("unclaimed");
  expect((await tobin.ask("/api/claim-character", { id: "tobin" })).status).toBe(200);
  expect((await mira.ask("/api/claim-character", { id: "tobin" })).status).toBe(409);
  expect((await mira.ask("/api/claim-character", { id: "nobody" })).status).toBe(404);
});

test("writes nothing over a character that it cannot read", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  await table.close();
  const characters = join(folder, "characters");
  const file = (await readdir(characters)).find((name) => name.startsWith("mira-")) ?? "";
  // Written while the server is down, so that it meets the broken file as it starts. The save must
  // then fail with 503 and not pass for a new character.
  await writeFile(join(characters, file), "{");
  await start();
  expect(await mira.ask("/api/characters", { id: "mira", data: {} })).toEqual({
    status: 503,
    said: { ok: false, code: "registry", error: "character registry corrupted" },
  });
});

test("keeps the old copy of a character that the disk does not take, and takes the next one", async () => {
  const log = vi.spyOn(console, "error").mockReturnValue();
  const characters = join(folder, "characters");
  // Sends `_rev: 1` each time. That the second try is taken as revision 2 shows that the failed
  // one has not raised the count.
  const save = (coins: number) => mira.ask("/api/characters", { id: "mira", data: { name: "Mira", coins, _rev: 1 } });
  await rename(characters, `${characters}-away`);
  // A plain file now stands where the folder was, so that nothing can be written below that path
  // until the folder is moved back.
  await writeFile(characters, "");
  expect(await save(6)).toEqual({ status: 500, said: { error: "the table could not do that" } });
  expect((await mira.ask("/api/characters?id=mira")).said).toMatchObject({ coins: 5, _rev: 1 });
  expect(log).toHaveBeenCalledTimes(1);
  await rm(characters);
  await rename(`${characters}-away`, characters);
  expect((await save(6)).said).toEqual({ ok: true, rev: 2 });
});

test("shows players no hidden creature and no secret of the others", async () => {
  // Everything here beyond what `mini` gives is for the DM's eyes, except the condition itself:
  // players see that the creature is grappled, but not `by` whom.
  const ogre = mini("ogre", {
    note: "flees",
    monster: "Ogre",
    spent: ["Fire Breath|5"],
    uses: { day: { fly: 1 } },
    conds: [{ id: "grappled", rounds: null, save: null, by: "x" }],
  });
  const minis = [mini("pc:mira"), mini("spy", { hidden: true }), ogre];
  const combat = { ...fight("spy", "pc:mira", "ogre"), turnIdx: 0, pcUse: { mira: { "slot:1": 1 }, tobin: { a: 1 } } };
  await dm.post({ t: "state:full", s: board({ minis, combat }) });
  const seen = async (who: Window) => {
    const [full] = await who.hear();
    return full?.t === "state:full" ? full.s : null;
  };
  const miras = await seen(mira);
  // The spy is missing altogether, and the ogre has lost its name, note, monster, spent powers and
  // uses.
  expect(miras?.minis).toEqual([
    mini("pc:mira"),
    { ...mini("ogre"), name: "Creature", conds: [{ id: "grappled", rounds: null, save: null }] },
  ]);
  // The hidden spy acts: on show is the turn before, the last of the first round.
  expect(miras?.combat).toMatchObject({ round: 1, turnIdx: 1, gap: true, pcUse: { mira: { "slot:1": 1 } } });
  // Without the spy the order is Mira at 0 and the creature at 1. Stepping back from the spy's
  // turn, 0 of round 2, therefore lands on 1 of round 1.
  expect(miras?.combat?.order.map(({ name }) => name)).toEqual(["pc:mira", "Creature"]);
  // Each player gets only the uses of their own character out of `pcUse`.
  expect((await seen(tobin))?.combat?.pcUse).toEqual({ tobin: { a: 1 } });

  await dm.post({ t: "mini:move", id: "spy", gx: 4, gy: 4 });
  await dm.post({ t: "mini:update", id: "spy", hidden: false });
  await dm.post({ t: "mini:update", id: "ogre", react: true, spent: [], uses: null });
  await dm.post({ t: "mini:update", id: "ogre", hidden: true, note: "asleep" });
  // The spy's move is not among these, as it was hidden then. A message that this test leaves
  // aside follows the reveal.
  const [reveal, , react, hide] = await mira.hear();
  expect(react).toEqual({ t: "mini:update", id: "ogre", react: true });
  // Players never had this token, so the update brings the whole of it in `reveal`, at the square
  // it reached unseen: gx 4.
  expect(reveal).toMatchObject({ t: "mini:update", hidden: false, reveal: { name: "Creature", gx: 4 } });
  // To a player, hiding a creature is the same as taking it off the board.
  expect(hide).toMatchObject({ t: "mini:del", id: "ogre" });
});

test("takes from a player only what is theirs, and on their turn", async () => {
  const request = (charId: string, more: object = {}) => ({
    t: "act:req",
    id: "a1",
    charId,
    optId: "dodge",
    slot: "action",
    ...more,
  });
  // The hit points are there to be dropped: a player may place their token but not give it health,
  // so the table's copy has none.
  const own = { t: "mini:add", mini: mini("pc:mira", { owner: "mira", hp: 999 }) };
  const wolf = (id: string) => ({ t: "mini:add", summon: true, mini: mini(id, { owner: "mira", monster: "Wolf" }) });
  const zone = (n: number) => ({
    t: "fx:add",
    owner: "mira",
    fx: { id: `p:mira:${n}`, shape: "cube", sizeFt: 10, style: "fire", mode: "zone", gx: 1, gy: 1 },
  });
  await dm.post({ t: "state:full", s: board({}) });
  expect(await mira.post(own)).toBe("");
  expect(await mira.post(wolf("wolf"))).toBe("");
  expect(table.board.minis.map(({ id, hp }) => [id, hp])).toEqual([
    ["pc:mira", undefined],
    ["wolf", undefined],
  ]);
  // Four zones are the most for one character here; the fifth is among the refused below.
  for (const n of [1, 2, 3, 4]) expect(await mira.post(zone(n))).toBe("");
  // Each of these differs from something allowed in one point: the sender, the owner, the number,
  // the kind of message or the moment. The last one, an action outside a fight, is taken further
  // down once Mira has the turn.
  const refused: [Window, object][] = [
    [tobin, own],
    [mira, own],
    [mira, zone(5)],
    [mira, { t: "mini:add", mini: mini("pc:tobin", { owner: "mira" }) }],
    [tobin, { t: "mini:move", id: "wolf", gx: 5, gy: 5 }],
    [tobin, { t: "fx:del", id: "p:mira:1", owner: "tobin" }],
    [mira, { t: "mini:del", id: "wolf" }],
    [mira, { t: "ping", gx: 1, gy: 1 }],
    [mira, { t: "state:full", s: board({}) }],
    [mira, { t: "note:dm", id: "n", charId: "tobin", text: "I am Tobin" }],
    [mira, request("mira")],
  ];
  // The message goes along as the label, so that a failure names the entry that was wrongly taken.
  for (const [who, msg] of refused) expect(await who.post(msg), JSON.stringify(msg)).not.toBe("");

  await dm.post({ t: "combat:set", combat: fight("pc:mira", "wolf") });
  // The wolf is Mira's, but in the order it comes after her, so it may not move while her own
  // token has the turn.
  expect(await mira.post({ t: "mini:move", id: "wolf", gx: 5, gy: 5 })).not.toBe("");
  await dm.hear();
  await tobin.hear();
  expect(await mira.post(request("mira", { secret: 1, note: "x".repeat(99) }))).toBe("");
  expect(await mira.post({ t: "roll:report", who: "The DM", owner: "mira", total: 3, rolls: [3] })).toBe("");
  expect(await mira.post({ t: "aim:pc", charId: "mira", rings: [{ ft: 5 }] })).toBe("");
  const heard = await dm.hear();
  expect(types(heard)).toEqual(["act:req", "roll:report", "aim:set"]);
  // The unknown field `secret` is gone and the note is cut from 99 characters to 80.
  expect(heard[0]).toEqual({ ...request("mira"), note: "x".repeat(80) });
  // The sender called itself "The DM"; the server puts in the name of the character that owns the
  // roll.
  expect(heard[1]).toMatchObject({ who: "Mira", owner: "mira" });
  // The phone sent only rings. The place is taken from where the token of that character stands on
  // the table's own board.
  expect(heard[2]).toMatchObject({ at: { gx: 1, gy: 1, cells: 1 }, pc: true });
  expect(types(await tobin.hear())).toEqual(["roll:report"]);
});

test("knows the tokens of a character whose id is longer than a token's owner", async () => {
  // 59 characters long, so a comparison of the full id with a shortened owner would fail.
  const id = "The_Honourable_Sir_Reginald_Archibald_Worthington_the_Third";
  await mira.ask("/api/characters", { id, data: { name: "Reginald" } });
  // The character is in the order without a token, known by `charId` alone, and must still be able
  // to end its turn. When its token is placed, the entry has to take on the token's id.
  await dm.post({
    t: "state:full",
    s: board({ combat: { ...fight("ogre"), order: [{ miniId: null, name: "R", charId: id }] } }),
  });
  expect(await mira.post({ t: "turn:end", id: "t1", charId: id })).toBe("");
  await dm.post({ t: "mini:add", mini: mini(`pc:${id}`) });
  expect(table.board.combat?.order[0]?.miniId).toBe(`pc:${id}`);
  // With a fight on, the moves below could be refused for the turn, which would say nothing about
  // the owner.
  await dm.post({ t: "combat:set", combat: null });
  await mira.post({ t: "mini:add", summon: true, mini: mini("wolf", { owner: id, monster: "Wolf" }) });
  expect(await mira.post({ t: "mini:move", id: "wolf", gx: 5, gy: 5 })).toBe("");
  expect(await tobin.post({ t: "mini:move", id: "wolf", gx: 6, gy: 5 })).not.toBe("");
});

test("sends a prompt to the phone of its character only, and a repeated message once", async () => {
  const ask = { t: "roll:ask", id: "r1", charId: "mira", kind: "save", label: "", _mid: "cdm:dm:1" };
  await dm.post(ask);
  await dm.post(ask);
  // Both posts carry the same `_mid`, by which the server knows the second for a repeat.
  expect([types(await mira.hear()), await tobin.hear()]).toEqual([["roll:ask"], []]);
});

test("tells a window that was away what it missed, and nobody what is for another character", async () => {
  const handout = { t: "handout:show", id: "h1", title: "A letter", text: "Burn this.", to: "char", char: "tobin" };
  await dm.post(handout);
  await dm.post({ ...handout, to: "chars", char: undefined, chars: ["mira", "tobin"], id: "h2" });
  await dm.post({ t: "insp:give", charId: "mira" });
  const heard = ["handout:show", "insp:give"];
  expect(types(await mira.hear())).toEqual(heard);
  // Both handouts name Tobin, the first alone and the second with Mira. The inspiration is hers
  // only.
  expect(types(await tobin.hear())).toEqual(["handout:show", "handout:show"]);
  // A window that the server has forgotten says up to where it had read.
  const { events } = (await mira.ask("/api/poll?cid=cback&read=1")).said as unknown as PollAnswer;
  // Reading from 1 goes back to before the test, so the two saves of the set-up come too. The
  // handout for Tobin stays out here as well.
  expect(types(events.map(({ msg }) => msg))).toEqual(["char:saved", "char:saved", ...heard]);
  expect((await mira.ask("/api/poll?cid=cnew")).said.events).toEqual([]);
});

test("remembers inspiration for a phone that sleeps through an evening of rolls", async () => {
  await dm.post({ t: "insp:give", charId: "mira" });
  const msgs = Array.from({ length: 500 }, () => ({ msg: { t: "roll:report", total: 1, rolls: [1] } }));
  for (let n = 0; n < 2; n++) await dm.ask("/api/bus", { src: "cdm", msgs });
  const heard: string[] = [];
  // Reads page after page, each from the last number of the one before, until the server says
  // there is no more.
  for (let read = 1, more = true; more; ) {
    const { events, more: isMore } = (await mira.ask(`/api/poll?cid=cback&read=${read}`)).said as unknown as PollAnswer;
    heard.push(...types(events.map(({ msg }) => msg)));
    read = events.at(-1)?.n ?? read;
    more = isMore;
  }
  expect(heard).toContain("insp:give");
  // A thousand rolls were posted, so most of them have been let go, while the inspiration, older
  // than all of them, is still there.
  expect(heard.length).toBeLessThan(400);
});

test("no message has a number that a phone has read, whatever phones say and the clock does", async () => {
  const hear = async (read: number) => (await tobin.ask(`/api/poll?cid=ctobin&read=${read}`)).said.events;
  // Gives the number of the newest message heard, or 0 when none came, which fails each comparison
  // below.
  const say = async (read: number) => {
    await dm.post({ t: "roll:report", total: 1, rolls: [1] });
    const heard = (await hear(read)) as { n: number }[];
    return heard.at(-1)?.n ?? 0;
  };
  const first = await say(1);
  // Mira claims to have read far ahead, three times, each by a little less than a day in
  // milliseconds.
  for (let day = 1; day <= 3; day++) await mira.ask(`/api/poll?cid=cmira&read=${first + day * 86_000_000}`);
  const next = (await say(first)) - first;
  // The next number is higher, but by less than 100: her claims have not pulled the count forward
  // with them.
  expect([next > 0, next < 100]).toEqual([true, true]);
  // Tobin claims a number that the table has never given out. He must still be sent the new
  // message and not wait until the count gets there.
  expect(await say(Date.now() * 2)).toBeGreaterThan(first); // as from a table that has gone
  await table.close();
  const yesterday = Date.now() - 86_400_000;
  // The clock goes back a day before the server starts, so a count that began from the time alone
  // would fall below numbers already read.
  vi.spyOn(Date, "now").mockReturnValue(yesterday);
  await start();
  expect(await say(first)).toBeGreaterThan(first);
});

test("lets no player use up the ids of another window's messages", async () => {
  await tobin.post({ t: "roll:report", total: 1, rolls: [1], _mid: "cdm:dm:2" });
  expect(await mira.hear()).toMatchObject([{ t: "roll:report", who: "Tobin" }]);
  // Tobin used this very id first. Were it remembered from him, the DM's message would be dropped
  // as a repeat.
  await dm.post({ t: "scene", v: "fight", _mid: "cdm:dm:2" });
  expect(types(await mira.hear())).toEqual(["scene"]);
});

test("takes nothing that a page of another site sends with the browser's pass", async () => {
  // Browsers let a page send `text/plain` to another site without asking that site first. The
  // request carries the DM's cookie, so only the `Origin` can tell it apart.
  const post = async (origin: string, type = "text/plain") => {
    const headers = { Origin: origin, "Content-Type": type };
    const body = JSON.stringify({ src: "cdm", msg: { t: "doom", v: 3 } });
    return (await dm.device.fetch("/api/bus", { method: "POST", headers, body })).status;
  };
  expect(await post("http://127.0.0.1:9")).toBe(403);
  expect(await post("null")).toBe(403);
  expect(table.board.doom).toBe(0);
  expect(await post(table.url)).toBe(200);
  expect(await post(table.url.replace("http:", "https:"))).toBe(200); // through a tunnel
});

test("takes the table's size from a screen with the players' key, once that has said that it is one", async () => {
  const size = { t: "view", w: 1280, h: 720 };
  expect(await mira.post(size)).toBe("only the table's screen says that");
  await mira.post({ t: "hello", role: "table" });
  expect(await mira.post(size)).toBe("");
  await dm.post({ t: "state:req" });
  // The answer to `state:req` holds other messages too, so only the presence of the size is
  // checked.
  expect(await dm.hear()).toEqual(expect.arrayContaining([expect.objectContaining({ t: "view", w: 1280 })]));
});

test("has the whole board after a restart, and gives it to who asks", async () => {
  await dm.post({ t: "state:full", s: board({ doom: 3 }), view: { w: 800, h: 600 } });
  await dm.post({ t: "mini:add", mini: mini("ogre") });
  // Comes after the 800 by 600 in `state:full`, so the restarted table must answer with the later
  // size.
  await dm.post({ t: "view", w: 1920, h: 1080 });
  await table.close();
  await start();
  await mira.post({ t: "state:req" });
  expect(await mira.hear()).toMatchObject([
    { t: "state:full", s: { doom: 3, minis: [{ id: "ogre" }] }, view: { w: 1920 } },
  ]);
});

test("keeps what players place before the DM comes", async () => {
  // No `state:full` has been sent yet, so the token has to be kept without a board from the DM
  // beneath it.
  await mira.post({ t: "mini:add", mini: mini("pc:mira", { owner: "mira" }) });
  await table.close();
  await start();
  const late = await sit(table.playerKey, "clate");
  const { events } = (await late.ask("/api/poll?cid=clate&resync=1")).said;
  expect(events).toMatchObject([{ msg: { t: "state:full", s: { minis: [{ id: "pc:mira" }] } } }]);
  const display = await sit(table.dmKey, "cdisplay");
  // This board knows nothing of Mira's token. The table adds it to the DM's creatures, and all
  // three windows must hear the joined board, even the one that sent it.
  await display.post({ t: "state:full", s: board({ minis: [mini("ogre")] }) });
  const both = { t: "state:full", s: { minis: [{ id: "ogre" }, { id: "pc:mira" }] } };
  for (const one of [late, display, mira]) expect((await one.hear()).at(-1)).toMatchObject(both);
});

test("loses no change of the board behind one that a power cut left half written", async () => {
  const restart = async () => {
    await table.close();
    await start();
  };
  await dm.post({ t: "state:full", s: board({}) });
  // There is no line break at the end. If the next change were simply written behind it, both
  // would become one unreadable line, which the second restart would show as a lost `doom`.
  await appendFile(join(folder, "board.jsonl"), '{"t":"doom"');
  await restart();
  await dm.post({ t: "doom", v: 4 });
  await dm.post({ t: "mini:add", mini: mini("ogre") });
  await restart();
  expect([table.board.doom, table.board.minis.length]).toEqual([4, 1]);
});

test("keeps a character readable whose revision is no number to count on", async () => {
  // Written by hand because `1e999` parses to Infinity, which `JSON.stringify` can only write as
  // null.
  const body = '{"id":"mira","data":{"name":"Mira","_rev":1e999}}';
  expect((await mira.device.fetch("/api/characters", { method: "POST", body })).status).toBe(200);
  await table.close();
  await start();
  expect(table.characters.name("mira")).toBe("Mira");
});

test("keeps the session document, each section for whom it is", async () => {
  const write = async (rev: number, patch: object) => (await dm.ask("/api/session", { cid: "cdm", rev, patch })).said;
  const stored = board({ doom: 2, minis: [mini("spy", { hidden: true }), mini("ogre", { note: "flees" })] });
  expect(await write(1, { board: stored, rollLog: [1] })).toMatchObject({ ok: true, rev: 2 });
  // Built on revision 1 when 2 is current. The refusal brings the stored sections along, so the
  // writer can see what it would have overwritten.
  expect(await write(1, { board: 2 })).toMatchObject({ ok: false, conflict: true, rev: 2, data: { board: stored } });
  expect((await write(2, { board: "x".repeat(8_000_001) })).error).toBe("section 'board' too large");
  expect((await mira.ask("/api/session", { rev: 2, patch: { board: 1 } })).status).toBe(403);
  // Mira learns that `rollLog` has changed, but its content is not in what she reads below. The
  // DM's window, which wrote it, is not told.
  expect(await mira.hear()).toEqual([{ t: "session:updated", rev: 2, sections: ["board", "rollLog"] }]);
  expect(await dm.hear()).toEqual([]);
  await table.close();
  await start();
  const { data, ...about } = (await mira.ask("/api/session")).said;
  expect(about).toMatchObject({ rev: 2, role: "player", scoped: true });
  // Stored in full, the board loses the hidden spy and the ogre's name and note when a player
  // reads it.
  expect(data).toEqual({ board: board({ doom: 2, minis: [mini("ogre", { name: "Creature" })] }) });
});

test("offers the packs in its folder", async () => {
  await mkdir(join(folder, "packs"));
  await writeFile(join(folder, "packs", "sea.json"), JSON.stringify({ name: "The Sea", spells: [{ name: "Wave" }] }));
  await writeFile(join(folder, "packs", "torn.json"), "{");
  expect((await mira.ask("/api/packs")).said.packs).toEqual([
    { id: "sea", name: "The Sea" },
    { id: "torn", name: "torn", unreadable: true },
  ]);
  expect((await mira.ask("/api/packs?id=sea")).said).toEqual({
    id: "sea",
    name: "The Sea",
    entries: { spells: [{ name: "Wave" }] },
  });
  // The middle one would lead out of the packs folder to a file beside it. It must get the same
  // answer as a pack that does not exist.
  for (const id of ["torn", "../keys", "nothing"])
    expect((await mira.ask(`/api/packs?id=${encodeURIComponent(id)}`)).status).toBe(404);
});

test("answers nobody without a key", async () => {
  const stranger = await openDevice(table.url, "");
  const status = async (path: string, init?: RequestInit) => (await stranger.fetch(path, init)).status;
  expect(await status("/api/characters")).toBe(401);
  expect(await status("/api/events?cid=c")).toBe(403);
  expect(await (await stranger.fetch("/api/bus", { method: "POST", body: "{}" })).text()).toContain("key required");
  // The list of pictures is answered as if it did not exist, unlike the requests above.
  expect(await status("/assets/manifest.json")).toBe(404);
});

test("lets the DM read every character, and see who plays it", async () => {
  expect((await dm.ask("/api/characters?id=tobin")).said).toMatchObject({ name: "Tobin" });
  const { characters } = (await dm.ask("/api/characters")).said as { characters: { id: string; bound: boolean }[] };
  expect(characters.map(({ id, bound }) => [id, bound])).toEqual([
    ["mira", true],
    ["tobin", true],
  ]);
  // Reading is allowed to the DM, but saving stays with the device that has the character.
  expect(await dm.ask("/api/characters", { id: "tobin", data: {} })).toMatchObject({ status: 403 });
});

test("takes several changes in one post, in their order, and says which it refused", async () => {
  await dm.post({ t: "state:full", s: board({ minis: [mini("wolf", { owner: "tobin" })] }) });
  await tobin.hear();
  const msgs = [
    { t: "mini:add", mini: mini("pc:mira", { owner: "mira" }) },
    { t: "mini:move", id: "wolf", gx: 9, gy: 9 },
    { t: "note:dm", id: "n1", charId: "mira", text: "Hush" },
  ].map((msg) => ({ msg }));
  const { status, said } = await mira.ask("/api/bus", { src: "cmira", msgs });
  // `at` counts from 0 in the posted list, so 1 is the move of Tobin's wolf. The changes before
  // and after it are taken all the same.
  expect([status, said.refused]).toEqual([200, [{ at: 1, error: "that token is not yours" }]]);
  expect(types(await tobin.hear())).toEqual(["mini:add"]);
  expect(types(await dm.hear())).toEqual(["mini:add", "note:dm"]);
  // An entry that is not a message at all fails the post as a whole.
  expect((await mira.ask("/api/bus", { src: "cmira", msgs: [{ msg: 1 }] })).status).toBe(400);
});

// Health is shown in quarters, rounded up: 16 of 30 is 2.13 quarters and shows as 3, 15 of 30 is
// exactly 2, and only 0 shows as 0.
test.each([
  [{ hp: 30, maxHp: 30, temp: 5 }, 4],
  [{ hp: 16, maxHp: 30 }, 3],
  [{ hp: 15, maxHp: 30 }, 2],
  [{ hp: 0, maxHp: 30 }, 0],
])("shows players a creature with %j at %i of 4", async (health, hp) => {
  await dm.post({ t: "state:full", s: board({ minis: [mini("ogre", { hp: 1, maxHp: 1 }), mini("pc:mira", health)] }) });
  await mira.hear();
  await dm.post({ t: "mini:update", id: "ogre", ...health });
  const [update] = await mira.hear();
  // The exact numbers and the temporary hit points stay with the DM. Mira's own token, below,
  // keeps its true numbers.
  expect(update).toEqual({ t: "mini:update", id: "ogre", hp, maxHp: 4 });
  await mira.post({ t: "state:req" });
  expect(await mira.hear()).toMatchObject([
    { s: { minis: [{ ...mini("ogre"), name: "Creature", hp, maxHp: 4 }, mini("pc:mira", health)] } },
  ]);
});

test("keeps the pictures of tokens as files, and names them on the board", async () => {
  const picture = Buffer.from("a small picture");
  const img = `data:image/webp;base64,${picture.toString("base64")}`;
  await dm.post({ t: "state:full", s: board({ minis: [mini("ogre", { img })] }) });
  await mira.post({ t: "mini:add", mini: mini("pc:mira", { owner: "mira", img }) });
  const [ogre, hero] = table.board.minis;
  expect(ogre?.img).toMatch(/^tokens\/\w+\.webp$/);
  // The same picture from two senders ends up as one file under one name.
  expect(hero?.img).toBe(ogre?.img);
  const answer = await tobin.device.fetch(`/${ogre?.img}`);
  expect([answer.headers.get("Content-Type"), await answer.text()]).toEqual(["image/webp", `${picture}`]);

  await table.close();
  // Adds a line that still holds the picture itself. On starting, the table has to turn it into
  // the same file as before.
  await appendFile(join(folder, "board.jsonl"), `${JSON.stringify({ t: "mini:add", mini: mini("old", { img }) })}\n`);
  await start();
  expect(table.board.minis[2]?.img).toBe(ogre?.img);
});

test("keeps a reaction for a DM who was away, and lets no window speak for the table", async () => {
  await mira.post({ t: "react:ans", id: "r1", charId: "mira", optId: null });
  const { events } = (await dm.ask("/api/poll?cid=cback&read=1")).said as unknown as PollAnswer;
  expect(types(events.map(({ msg }) => msg))).toContain("react:ans");
  // Refused even with the DM's key, so it is the kind of message that counts here and not who
  // sends it.
  expect(await dm.post({ t: "item:grant", to: "mira", gid: "g", from: "dm", coins: { gp: 5 } })).not.toBe("");
  expect(types(await mira.hear())).not.toContain("item:grant");
});

test("lets no phone fill the board, and refuses what has no place there", async () => {
  const summon = (who: Window, owner: string, n: number) =>
    who.post({ t: "mini:add", summon: true, mini: mini(`${owner}-${n}`, { owner, monster: "Wolf" }) });
  await dm.post({ t: "state:full", s: board({}) });
  const count = async (who: Window, owner: string, tries: number) => {
    let taken = 0;
    for (let n = 0; n < tries; n++) if ((await summon(who, owner, n)) === "") taken++;
    return taken;
  };
  // One character may have 32 summoned creatures; the other eight tries are refused.
  expect(await count(mira, "mira", 40)).toBe(32);
  // All at once, each with a picture of its own to be written first.
  const rush = Array.from({ length: 60 }, (_, n) => {
    // Each picture differs, so each needs a file of its own. While those are being written the
    // other posts run on, and a limit checked only beforehand would let more than 32 through.
    const img = `data:image/png;base64,${btoa(`${n}`)}`;
    return tobin.post({ t: "mini:add", summon: true, mini: mini(`t-${n}`, { owner: "tobin", monster: "Wolf", img }) });
  });
  expect((await Promise.all(rush)).filter((why) => why === "")).toHaveLength(32);
  await dm.ask("/api/bus", {
    src: "cdm",
    msgs: table.board.minis.filter(({ id }) => id.startsWith("t-")).map(({ id }) => ({ msg: { t: "mini:del", id } })),
  });
  // Mira's 32 creatures and these 130 make 162 on the board.
  const msgs = Array.from({ length: 130 }, (_, n) => ({ msg: { t: "mini:add", mini: mini(`goblin-${n}`) } }));
  expect((await dm.ask("/api/bus", { src: "cdm", msgs })).said.refused).toEqual([]);
  // Tobin has no creatures left, but at 162 tokens players are refused while the DM can still add.
  // Players cannot take the last places.
  expect(await count(tobin, "tobin", 2)).toBe(0);
  // These ids are on the board already, so they replace their tokens and the count stays at 162.
  expect((await dm.ask("/api/bus", { src: "cdm", msgs: msgs.slice(0, 40) })).said.refused).toEqual([]);
  const more = Array.from({ length: 40 }, (_, n) => ({ msg: { t: "mini:add", mini: mini(`orc-${n}`) } }));
  // From 162 there is room for 38 more, at 0 to 37 in the list; the two after them are refused.
  expect((await dm.ask("/api/bus", { src: "cdm", msgs: more })).said.refused).toEqual([
    { at: 38, error: "the board is full: 200 tokens are the most" },
    { at: 39, error: "the board is full: 200 tokens are the most" },
  ]);
});

test("shows the list of pictures to the DM only, wherever it is asked for", async () => {
  await dm.device.fetch("/api/upload?name=secret.png", { method: "POST", body: "picture" });
  expect((await dm.ask("/assets/manifest.json")).said).toMatchObject({
    assets: [{ path: "assets/uploads/secret.png" }],
  });
  // The same list by other spellings: a doubled slash, an encoded letter, and the file in the data
  // folder itself.
  for (const path of ["/assets/manifest.json", "/assets//manifest.json", "/assets/%6danifest.json", "/assets.json"])
    expect(await (await mira.device.fetch(path)).text()).not.toContain("secret");
  // A player who knows the path of a picture still gets it; only the list is withheld.
  expect(await (await mira.device.fetch("/assets/uploads/secret.png")).text()).toBe("picture");
});

test("draws no aim of a hidden creature, nor one on it, on a display with the players' key", async () => {
  const minis = [mini("ogre"), mini("spy", { gx: 5, hidden: true })];
  await dm.post({ t: "state:full", s: board({ minis }) });
  await mira.post({ t: "hello", role: "table" });
  await mira.hear();
  const at = (gx: number) => ({ gx, gy: 1, cells: 1 });
  const marks = [1, 5].map((gx) => ({ ...at(gx), kind: "ok" }));
  await dm.post({ t: "aim:set", at: at(5), rings: [{ ft: 5, dashed: false }] });
  await dm.post({ t: "aim:set", at: at(1), rings: [], marks });
  // The spy's aim arrives as a clearing, which gives away nothing of its square. Of the ogre's
  // marks, the one on the spy's square at 5 is left out.
  expect(await mira.hear()).toEqual([
    { t: "aim:clear" },
    { t: "aim:set", at: at(1), rings: [], marks: marks.slice(0, 1) },
  ]);
  // An ordinary phone hears of neither aim, not even in the reduced form.
  expect(types(await tobin.hear())).toEqual(["state:full", "hello"]);
});

test("takes a phone's aim off the table with its turn, when the phone has fallen asleep", async () => {
  const minis = [mini("pc:mira"), mini("ogre")];
  await dm.post({ t: "state:full", s: board({ minis, combat: fight("pc:mira", "ogre") }) });
  await mira.post({ t: "aim:pc", charId: "mira", rings: [{ ft: 5 }] });
  // A change that leaves the turn alone must also leave the aim. If it were cleared here, the
  // message would be emptied with the next line and missing at the end.
  await dm.post({ t: "doom", v: 3 });
  await dm.hear();
  await dm.post({ t: "combat:set", combat: { ...fight("pc:mira", "ogre"), rev: 6, turnIdx: 1 } });
  await dm.post({ t: "combat:set", combat: { ...fight("pc:mira", "ogre"), rev: 7, turnIdx: 0 } });
  // One clearing, when the turn passes to the ogre; the turn coming back to Mira brings no second.
  expect(await dm.hear()).toEqual([{ t: "aim:clear", pc: true }]);
});

test("starts with damaged files, and keeps them aside", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  await dm.post({ t: "state:full", s: board({ doom: 3 }) });
  await dm.post({ t: "doom", v: 4 });
  await dm.post({ t: "mini:add", mini: mini("ogre") });
  await dm.device.fetch("/api/upload?name=cave.png&pack=maps", { method: "POST", body: "picture" });
  await table.close();
  const lines = (await readFile(join(folder, "board.jsonl"), "utf8")).split("\n");
  // Breaks the second line, the `doom` of 4. The line before it and the one after must both count,
  // which leaves `doom` at 3 and the ogre on the board.
  await writeFile(join(folder, "board.jsonl"), lines.with(1, "{").join("\n"));
  const names = ["players.json", "assets.json", "keys.json", "session.json"];
  for (const name of names) await writeFile(join(folder, name), '{"a":');
  // This one is readable JSON, but not in the form of the table's keys, and is set aside like the
  // torn ones.
  await writeFile(join(folder, "keys.json"), '{"player":["a"],"dm":"b","secret":"c"}');
  await writeFile(join(folder, "characters", "moves.json"), "");
  await start();
  expect([table.board.doom, table.board.minis.length]).toEqual([3, 1]);
  // The list of pictures was destroyed, so the entry can only have been found again from the file
  // in its folder.
  expect((await dm.ask("/assets/manifest.json")).said).toMatchObject({ assets: [{ path: "assets/maps/cave.png" }] });
  const aside = (await readdir(folder)).filter((name) => name.includes(".damaged-"));
  expect(aside.map((name) => name.replace(/\.damaged.*/, "")).sort()).toEqual(["board.jsonl", ...names].sort());
});
