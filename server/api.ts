// The table's data over HTTP: the bus, the session document, the characters, the uploads and the packs.
import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import { type Context, Hono, type MiddlewareHandler } from "hono";
import { bodyLimit } from "hono/body-limit";
import { csrf } from "hono/csrf";
import { record, text } from "../src/core/board/read";
import { isMessage } from "../src/core/bus/messages";
import type { BusMessage } from "../src/core/bus/types";
import type { Characters, Refused } from "./characters";
import type { Guest } from "./keys";
import type { Packs } from "./packs";
import type { People } from "./people";
import type { Post } from "./post";
import type { Relay } from "./relay";
import type { Session } from "./session";
import type { Uploads } from "./uploads";

/** Everything that the table keeps. */
export interface Table {
  relay: Relay;
  post: Post;
  session: Session;
  characters: Characters;
  uploads: Uploads;
  packs: Packs;
  people: People;
}

type Env = { Bindings: HttpBindings; Variables: { guest: Guest } };
type Ask = Context<Env>;

const MB = 1024 * 1024;

/** Messages of one post. */
const MESSAGES_MAX = 500;

const NO_WINDOW = "this window has no id of its own, or this browser has too many of them";

/** The phones show that their key no longer holds when a refusal has these words. */
const KEY_REQUIRED = "key required: open the table again with the DM's current link";

/** A 403 for a character would read as "another player's", so there an unknown key gets a 401. */
const OF_CHARACTERS = /^\/api\/(characters|claim-character)$/;

const json = (body: BodyInit, status = 200) =>
  new Response(body, { status, headers: { "Content-Type": "application/json", "Cache-Control": "no-store" } });

const refusal = (c: Ask, { status, code, error }: Refused) => c.json({ ok: false, code, error }, status);

/** The body's fields; none when it is no JSON. */
const fieldsOf = async (c: Ask) => record(await c.req.json().catch(() => null));

function upTo(megabytes: number): MiddlewareHandler<Env> {
  const maxSize = megabytes * MB;
  const counting = bodyLimit({
    maxSize,
    onError: (c) => c.json({ error: "this is too large for the table" }, 413),
  });
  return (c, next) => {
    // Nearly every request says its length: then nothing has to look at the body before it is read.
    const length = c.req.header("Transfer-Encoding") === undefined ? c.req.header("Content-Length") : undefined;
    return length !== undefined && Number(length) <= maxSize ? next() : counting(c, next);
  };
}

const forDm: MiddlewareHandler<Env> = async (c, next) =>
  c.var.guest.role === "dm" ? next() : c.json({ error: "only the DM can do that" }, 403);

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

export function tableApi(table: Table, guestOf: (c: Context) => Guest | null): Hono<Env> {
  const { relay, post, session, characters, uploads, packs, people } = table;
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

  const listenerOf = (c: Ask, cid: unknown, read = readMark(c)) => {
    const id = text(cid, 40);
    return id ? relay.listener(id, c.var.guest, read) : null;
  };

  api.get("/api/events", (c) => {
    const listener = listenerOf(c, c.req.query("cid"));
    if (!listener) return c.json({ error: NO_WINDOW }, 400);
    relay.stream(listener, c.env.outgoing, readMark(c) ?? 0);
    return RESPONSE_ALREADY_SENT;
  });

  api.get("/api/poll", async (c) => {
    const listener = listenerOf(c, c.req.query("cid"));
    if (!listener) return c.json({ error: NO_WINDOW }, 400);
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

  api.post("/api/bus", upTo(8), async (c) => {
    const { src, msgs, ...single } = await fieldsOf(c);
    const posted = (Array.isArray(msgs) ? msgs : [single]).map(record);
    const marks = posted.map(({ read }) => (typeof read === "number" ? read : null));
    const listener = listenerOf(c, src, marks[0] ?? null);
    if (!listener) return c.json({ error: NO_WINDOW }, 400);
    if (posted.length > MESSAGES_MAX || !posted.every(({ msg }) => isMessage(msg)))
      return c.json({ error: "this is no message" }, 400);
    const refused: { at: number; error: string }[] = [];
    const written: Promise<unknown>[] = [];
    for (const [at, { msg }] of posted.entries()) {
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

  // ---- characters and who plays them

  api.get("/api/characters", async (c) => {
    const id = c.req.query("id");
    const { device, role } = c.var.guest;
    if (id === undefined) return c.json(characters.list(device, role === "dm"));
    const found = await characters.read(id, role === "dm" ? null : device);
    return found.ok ? json(found.body) : refusal(c, found);
  });

  api.post("/api/characters", upTo(4), async (c) => {
    const { id, data, create } = await fieldsOf(c);
    const saved = await characters.save(id, data, c.var.guest.device, create === true);
    if (!saved.ok) return refusal(c, saved);
    post.tell({ t: "char:saved", id: String(id), rev: saved.rev });
    return c.json(saved);
  });

  api.post("/api/claim-character", upTo(1), async (c) => {
    const claimed = await characters.claim((await fieldsOf(c)).id, c.var.guest.device);
    return claimed.ok ? c.json(claimed) : refusal(c, claimed);
  });

  api.post("/api/player-name", upTo(1), async (c) => {
    const isNamed = await people.rename(c.var.guest.device, (await fieldsOf(c)).name);
    return isNamed ? c.json({ ok: true }) : c.json({ error: "type a name first" }, 400);
  });

  /** The phones at the table, for the DM: their players' names, who is there, and their characters. */
  api.get("/api/players", forDm, (c) =>
    c.json({ players: people.list().map((one) => ({ ...one, characters: characters.heldBy(one.device) })) }),
  );

  /** The DM hands a character to a phone of that list, or with `device` null to whoever claims it. */
  api.post("/api/assign-character", upTo(1), forDm, async (c) => {
    const { id, device } = await fieldsOf(c);
    const to = typeof device === "string" ? device : null;
    if (to !== null && !people.list().some((one) => one.device === to))
      return c.json({ error: "this phone is not at the table" }, 404);
    const given = await characters.assign(id, to);
    if (!given.ok) return refusal(c, given);
    const char = String(id);
    if (given.before !== to) {
      post.tell({ t: "char:moved", char }, ({ guest }) => guest.device === given.before);
      post.tell({ t: "char:assigned", char }, ({ guest }) => guest.device === to);
    }
    return c.json({ ok: true });
  });

  // ---- pictures, videos and packs

  api.post("/api/upload", forDm, async (c) => {
    const { name = "", pack = "", kind = "", probe } = c.req.query();
    const objection = uploads.objection({ name, pack });
    if (objection !== null) {
      c.header("Connection", "close"); // the file may be large: nobody reads it
      return c.json({ error: objection }, 400);
    }
    if (probe === "1") return c.json({ ok: true });
    const taken = await uploads.take({ name, pack, kind }, c.env.incoming);
    if (!taken.ok) return c.json({ error: taken.error }, taken.status);
    post.tell({ t: "assets:updated", path: taken.asset.path });
    return c.json(taken);
  });

  api.post("/api/delete-asset", upTo(1), forDm, async (c) => {
    const { path } = await fieldsOf(c);
    if (!(await uploads.remove(path))) return c.json({ error: "only uploaded files can be deleted" }, 404);
    post.tell({ t: "assets:updated", removed: String(path) });
    return c.json({ ok: true });
  });

  api.get("/api/packs", async (c) => {
    const id = c.req.query("id");
    if (id === undefined) return c.json({ packs: await packs.list() });
    const pack = await packs.read(id);
    return pack ? c.json(pack) : c.json({ error: "the table has no such pack" }, 404);
  });

  return api;
}
