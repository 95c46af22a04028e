// The table's data over HTTP. What stands here are the bus and the session document; the rest is in api/.
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import { type Context, Hono } from "hono";
import { csrf } from "hono/csrf";
import { HTTPException } from "hono/http-exception";
import { isMessage } from "../src/core/bus/messages";
import type { BusMessage } from "../src/core/bus/types";
import { record, text } from "../src/core/read";
import { type Ask, type Env, fieldsOf, forDm, json, upTo } from "./api/answers";
import { addCharacters } from "./api/characters";
import { addPictures } from "./api/pictures";
import { addStory } from "./api/story";
import type { Campaign } from "./campaign";
import type { Characters } from "./characters";
import type { Gifts } from "./gifts";
import type { Handouts } from "./handouts";
import type { Guest } from "./keys";
import { openPace } from "./pace";
import type { Packs } from "./packs";
import type { People } from "./people";
import type { Post } from "./post";
import type { Recording } from "./recording";
import type { Listener, Relay } from "./relay";
import type { Session } from "./session";
import type { Uploads } from "./uploads";
import type { WorldMap } from "./worldmap";

/** Everything that the table keeps. */
export interface Table {
  relay: Relay;
  post: Post;
  session: Session;
  characters: Characters;
  uploads: Uploads;
  packs: Packs;
  people: People;
  gifts: Gifts;
  campaign: Campaign;
  handouts: Handouts;
  recording: Recording;
  worldMap: WorldMap;
}

/** Messages of one post. */
const MESSAGES_MAX = 500;

/** After this long a window that sent too much gets the board as it is. */
const OWED_MS = 1000;

/** What a player reads behind "it did not reach the table". */
const NO_ROOM = "the table has no room for another window: close some, or ask your DM for a character";
const TOO_FAST = "too much came at once, wait a moment and try again";
const NO_ID = "this window has no id";

/** The phones show that their key no longer holds when a refusal has these words. */
const KEY_REQUIRED = "key required: open the table again with the DM's current link";

/** A 403 for a character would read as "another player's", so there an unknown key gets a 401. */
const OF_CHARACTERS = /^\/api\/(characters|claim-character)$/;

/**
 * Refuses what another site's page sends with this browser's pass. The cookie alone does not: to it, every port of this
 * computer is the same site. Only the host is compared, since a tunnel speaks https outside and http here.
 */
const fromOwnPages = csrf({
  origin: (origin, c) => URL.canParse(origin) && new URL(origin).host === c.req.header("Host"),
});

/** The parcel up to which the window has read; a stream that comes back says it in a header. */
const readMark = (c: Ask) => {
  const given = c.req.header("Last-Event-ID") ?? c.req.query("read");
  return given === undefined ? null : Number(given) || 0;
};

/** `shareOf` answers whose part of the table's room a guest uses; null for the DM, who always has some. */
export function tableApi(
  table: Table,
  guestOf: (c: Context) => Guest | null,
  shareOf: (guest: Guest) => string | null,
): Hono<Env> {
  const { relay, post, session, people } = table;
  const pace = openPace();
  const api = new Hono<Env>();

  api.use("/api/*", async (c, next) => {
    const guest = guestOf(c);
    if (!guest) return c.json({ error: KEY_REQUIRED }, OF_CHARACTERS.test(c.req.path) ? 401 : 403);
    c.set("guest", guest);
    c.header("Cache-Control", "no-store");
    await next();
  });

  // Whatever is no browser names no origin, and has no pass that it does not know of.
  api.use("/api/*", (c, next) => (c.req.header("Origin") === undefined ? next() : fromOwnPages(c, next)));

  // ---- the bus

  const listenerOf = (c: Ask, cid: unknown) => {
    const id = text(cid, 40);
    if (!id) throw new HTTPException(400, { res: c.json({ error: NO_ID }, 400) });
    return relay.listener(id, c.var.guest);
  };

  api.get("/api/events", (c) => {
    const listener = listenerOf(c, c.req.query("cid"));
    if (!listener) return c.json({ error: NO_ROOM }, 503); // after which a window tries again
    relay.stream(listener, c.env.outgoing, readMark(c) ?? 0);
    return RESPONSE_ALREADY_SENT;
  });

  api.get("/api/poll", async (c) => {
    const listener = listenerOf(c, c.req.query("cid"));
    if (!listener) return c.json({ error: NO_ROOM }, 503);
    const gone = new AbortController();
    c.env.outgoing.once("close", () => gone.abort());
    return json(
      await relay.poll(listener, {
        read: readMark(c),
        resync: c.req.query("resync") === "1",
        wait: c.req.query("wait") === "1",
        gone: gone.signal,
      }),
    );
  });

  const owed = new Set<Listener>();

  /** Sends a window the board in a while: it shows what was refused, and its question for the board may be refused too. */
  const owe = (listener: Listener) => {
    if (owed.has(listener)) return;
    owed.add(listener);
    setTimeout(() => {
      owed.delete(listener);
      relay.catchUp(listener);
    }, OWED_MS).unref();
  };

  const [ofPlayers, ofDm] = [upTo(2), upTo(8)]; // only the DM's windows send whole boards

  api.post("/api/bus", (c, next) => (c.var.guest.role === "dm" ? ofDm : ofPlayers)(c, next));

  api.post("/api/bus", async (c) => {
    const { src, msgs, ...single } = await fieldsOf(c);
    const posted = (Array.isArray(msgs) ? msgs : [single]).map(record);
    const marks = posted.map(({ read }) => (typeof read === "number" ? read : null));
    const listener = listenerOf(c, src);
    if (!listener) return c.json({ error: NO_ROOM }, 403); // phones show the words of no other answer
    if (posted.length > MESSAGES_MAX || !posted.every(({ msg }) => isMessage(msg)))
      return c.json({ error: "this is no message" }, 400);
    const refused: { at: number; error: string }[] = [];
    const written: Promise<unknown>[] = [];
    const share = shareOf(c.var.guest);
    for (const [at, { msg }] of posted.entries()) {
      if (share !== null && !pace.takes(share, msg as BusMessage)) {
        refused.push({ at, error: TOO_FAST });
        owe(listener);
        continue;
      }
      if (share !== null) await pace.turn();
      const taken = await post.take(listener, msg as BusMessage, marks[at] ?? Number.POSITIVE_INFINITY);
      if (taken.refused !== null) refused.push({ at, error: taken.refused });
      taken.written.catch(() => {}); // it is heard of below
      written.push(taken.written);
    }
    await Promise.all(written);
    const [first] = refused;
    return first && !Array.isArray(msgs) ? c.json({ error: first.error }, 403) : c.json({ ok: true, refused });
  });

  api.get("/api/alive", (c) => {
    people.ping(c.var.guest.device, c.req.query("vis") !== "hidden");
    return c.body(null, 204);
  });

  // ---- the session document

  api.get("/api/session", (c) => json(session.read(c.var.guest.role, (board) => post.boardFor(c.var.guest, board))));

  api.post("/api/session", upTo(32), forDm, async (c) => {
    const body = await fieldsOf(c);
    const { status, body: answer, saved } = await session.write(body);
    if (saved) post.tell({ t: "session:updated", ...saved }, ({ cid }) => cid !== body.cid);
    return json(answer, status);
  });

  addCharacters(api, table);
  addStory(api, table);
  addPictures(api, table);
  return api;
}
