// A test's hand on the wire: it sees every request for the table's data and says what becomes of it.
import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import type { MiddlewareHandler } from "hono";

/** A request as the hook sees it. */
export interface Seen {
  method: string;
  path: string; // such as "/api/characters"
  query: URLSearchParams;
  body: string; // "" for a GET and for a file that is being uploaded
}

/** What becomes of a request. Without any of these it is answered at once. */
export interface Fate {
  wait?: number; // ms before the server deals with it
  late?: number; // ms that the answer is held back
  lose?: "request" | "answer"; // the connection breaks before or after the server has dealt with it
  refuse?: { status: number; body?: unknown }; // answered like this, and nothing done
  silence?: true; // an event stream that opens and never delivers, as behind some proxies
}

/** May also wait for as long as it likes before it answers. */
export type Hook = (seen: Seen) => Fate | undefined | void | Promise<Fate | undefined | void>;

const pause = (ms: number | undefined) => (ms ? new Promise((done) => setTimeout(done, ms)) : undefined);

export function throughHook(hook: Hook): MiddlewareHandler {
  return async (c, next) => {
    const { incoming, outgoing } = c.env as HttpBindings;
    const isText = c.req.method === "POST" && !c.req.path.startsWith("/api/upload");
    const fate =
      (await hook({
        method: c.req.method,
        path: c.req.path,
        query: new URL(c.req.url).searchParams,
        body: isText ? await c.req.text() : "",
      })) ?? {};
    await pause(fate.wait);
    if (fate.refuse) return Response.json(fate.refuse.body ?? {}, { status: fate.refuse.status });
    if (fate.silence) {
      outgoing.writeHead(200, { "Content-Type": "text/event-stream" });
      outgoing.flushHeaders();
      return RESPONSE_ALREADY_SENT;
    }
    if (fate.lose !== "request") await next();
    await pause(fate.late);
    if (fate.lose) incoming.socket.destroy();
    if (fate.lose === "request") return new Response(null);
  };
}
