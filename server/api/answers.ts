// What the parts of the table's interface share.
import type { HttpBindings } from "@hono/node-server";
import type { Context, MiddlewareHandler } from "hono";
import { bodyLimit } from "hono/body-limit";
import { record } from "../../src/core/read";
import type { Refused } from "../characters";
import type { Guest } from "../keys";
import { hasTooManyParts, inLineOf, LARGE, whenThereIsRoom } from "./large";

export type Env = { Bindings: HttpBindings; Variables: { guest: Guest } };
export type Ask = Context<Env>;

const MB = 1024 * 1024;

export const json = (body: BodyInit, status = 200) =>
  new Response(body, { status, headers: { "Content-Type": "application/json", "Cache-Control": "no-store" } });

export const refusal = (c: Ask, { status, code, error }: Refused) => c.json({ ok: false, code, error }, status);

/** The body's fields; none when it is no JSON. */
export const fieldsOf = async (c: Ask) => record(await c.req.json().catch(() => null));

/** Of a body that is refused, so much is read to its end. */
const READ_AWAY_MAX = 64 * MB;

/** Refuses a body of more megabytes, and from players one that only looks small. */
export function upTo(megabytes: number): MiddlewareHandler<Env> {
  const maxSize = megabytes * MB;
  const refuse = (c: Context) => c.json({ error: "this is too large for the table" }, 413);
  const counting = bodyLimit({ maxSize, onError: refuse });

  /** Over a slow network, an answer to a body that is still on its way would get lost with the connection. */
  const refuseAfter = async (c: Ask, length: number) => {
    const { incoming } = c.env;
    if (length <= READ_AWAY_MAX && !incoming.readableEnded) {
      const over = new Promise((done) => incoming.once("end", done).once("close", done));
      incoming.resume();
      await over;
    }
    return refuse(c);
  };

  return async (c, next) => {
    // Nearly every request says its length: then nothing has to look at the body before it is read.
    const length = c.req.header("Transfer-Encoding") === undefined ? c.req.header("Content-Length") : undefined;
    if (length !== undefined && Number(length) < LARGE) return next();
    if (length !== undefined && Number(length) > maxSize) return refuseAfter(c, Number(length));
    const { device, role } = c.var.guest;
    const read = async () => {
      const body = await c.req.arrayBuffer().catch(() => null); // the one who wants its fields finds none
      if (role === "dm" || !body || !hasTooManyParts(new Uint8Array(body))) return whenThereIsRoom(next);
      c.res = refuse(c); // what counts a body of unknown length passes no answer on
    };
    return inLineOf(device, async () => (length === undefined ? counting(c, read) : read()));
  };
}

export const forDm: MiddlewareHandler<Env> = async (c, next) =>
  c.var.guest.role === "dm" ? next() : c.json({ error: "only the DM can do that" }, 403);
