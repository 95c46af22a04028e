import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultState } from "../../core/board/empty";
import type { BoardState } from "../../core/board/types";
import type { BusMessage, TableRole } from "../../core/bus/types";
import { type Authority, createAuthority } from "./authority";

const token = (id: string, gx = 1) => ({ id, name: id, cells: 1 as const, color: "#fff", gx, gy: 1 });
const boardWith = (id: string): BoardState => ({ ...defaultState(), minis: [token(id)] });
const ids = (board: BoardState) => board.minis.map((mini) => mini.id);

interface Setting {
  mirror?: unknown; // this device's copy
  session?: unknown; // the session document's
  late?: number; // ms until that comes
  role?: TableRole;
}

/** A display that starts now. `hears` is what another window sends. */
function display({ mirror = null, session = null, late = 50, role }: Setting) {
  const sent: string[] = [];
  const saved: string[][] = [];
  let isThere = false;
  const authority: Authority = createAuthority({
    bus: {
      send: (msg) => {
        sent.push(msg.t === "state:full" ? `${msg.t} ${ids(msg.s)}` : msg.t);
        authority.take(msg, { local: true });
      },
      onReconnect: () => () => {},
      remoteRole: () => role ?? null,
    },
    section: {
      local: () => mirror,
      server: () => (isThere ? session : null),
      ready: async () => {
        await new Promise((done) => setTimeout(done, late));
        isThere = session !== null;
        return isThere;
      },
      save: (board) => saved.push(ids(board as BoardState)),
    },
    view: () => ({ w: 1920, h: 1080 }),
    onAdopt: () => {},
  });
  authority.start();
  const hears = (msg: BusMessage) => authority.take(msg, { local: false });
  const boards = () => sent.filter((what) => what.startsWith("state:full"));
  return { authority, sent, saved, hears, boards };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test("announces what it holds after 400 ms, and nothing when it holds nothing", async () => {
  const known = display({ mirror: boardWith("ogre") });
  const fresh = display({});
  await pass(399);
  expect(known.boards()).toEqual([]);
  await pass(5000);
  fresh.hears({ t: "state:req", from: "dm" });
  expect([known.boards(), fresh.boards()]).toEqual([["state:full ogre"], []]);
  fresh.hears({ t: "state:full", s: boardWith("dragon") });
  fresh.hears({ t: "state:req" });
  expect(fresh.boards()).toEqual(["state:full dragon"]);
});

test("takes another window's board, and then neither announces its own nor looks at the session's", async () => {
  const { authority, boards, hears } = display({ mirror: boardWith("ogre"), session: boardWith("rat"), late: 900 });
  hears({ t: "state:full", s: boardWith("dragon") });
  await pass(5000);
  expect([ids(authority.board), boards()]).toEqual([["dragon"], []]);
});

test("takes the session's board however late, unless something on this one has changed", async () => {
  const setting = { mirror: boardWith("ogre"), session: boardWith("rat"), late: 900 };
  const [quiet, moved] = [display(setting), display(setting)];
  await pass(100);
  quiet.hears({ t: "mini:move", id: "nobody", gx: 3, gy: 3 });
  moved.hears({ t: "mini:add", mini: token("wolf") });
  await pass(5000);
  expect(quiet.boards()).toEqual(["state:full ogre", "state:full rat"]);
  expect(moved.boards()).toEqual(["state:full ogre,wolf"]);
});

test("only looks on with the players' key", async () => {
  const { authority, sent, saved, hears } = display({ mirror: boardWith("ogre"), role: "player" });
  hears({ t: "state:req", from: "dm" });
  hears({ t: "hello", role: "dm" });
  hears({ t: "mini:add", mini: token("wolf") });
  hears({ t: "map:set", map: null });
  authority.announceView();
  authority.flush();
  await pass(1000);
  expect([ids(authority.board), saved, new Set(sent)]).toEqual([["ogre", "wolf"], [], new Set(["hello", "state:req"])]);
});

test("tells its size with the players' key too, once the table has answered its greeting", async () => {
  const { authority, sent, hears } = display({ role: "player" });
  await pass(1000);
  hears({ t: "state:full", s: boardWith("ogre") });
  hears({ t: "state:full", s: boardWith("rat") });
  await pass(1000);
  authority.announceView();
  expect(sent.filter((what) => what === "view")).toHaveLength(2);
});

test("saves a fight at once, a drag when it ends, and the rest when the page closes", async () => {
  const { authority, saved, hears } = display({ mirror: boardWith("ogre") });
  hears({ t: "combat:set", combat: null, rev: 3 });
  expect(saved).toHaveLength(1);
  for (let gx = 0; gx < 5; gx++) {
    hears({ t: "mini:move", id: "ogre", gx, gy: 1 });
    await pass(200);
  }
  expect(saved).toHaveLength(1);
  await pass(50);
  expect(saved).toHaveLength(2);
  expect(hears({ t: "doom", v: 0 })).toBe(null);
  hears({ t: "mini:del", id: "ogre" });
  authority.flush();
  await pass(1000);
  expect(saved).toEqual([["ogre"], ["ogre"], []]);
});

test("tells a whole board with the same map and grid from one with others", () => {
  const { hears } = display({ mirror: boardWith("ogre") });
  const full = boardWith("rat");
  expect(hears({ t: "state:full", s: full })).toEqual({ tag: "full", sameGround: true });
  full.grid.cell = 50;
  expect(hears({ t: "state:full", s: full })).toEqual({ tag: "full", sameGround: false });
});
