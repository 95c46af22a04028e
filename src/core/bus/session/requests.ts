// The session document over the wire: how it is read and written, and what the server's answers mean.
import { giveUpAfter } from "../../patience";
import { isRecord } from "../../read";
import type { SessionAnswer, SessionDoc, SessionWrite } from "../session";

const PATH = "/api/session";

/** A request without an answer for this long is lost. A write may carry some megabytes over a slow network. */
const READ_MS = 20_000;
const WRITE_MS = 60_000;

/** Browsers refuse a larger body for a request that is to outlive its page. */
const KEEPALIVE_MAX = 60_000;

const TOO_MANY = 429;

/** What became of a write. */
export type Fate =
  | { is: "saved"; rev: number }
  | { is: "barred" } // this window's key may not write
  | { is: "unreached" } // nobody answered
  | { is: "too large"; section: string } // this one; the others were not written either
  | {
      is: "refused";
      why: string; // for the user
      status: number;
      error: string; // in the server's words; "" when it gave none
      isPassing: boolean; // another try can help
      newer: Partial<SessionDoc> | null; // another window wrote first: the document as it is now
    };

/** Reads the document; null when that failed. */
export async function readDoc(ask: typeof fetch): Promise<SessionAnswer | null> {
  try {
    const answer = await ask(PATH, { cache: "no-store", signal: giveUpAfter(READ_MS) });
    const body = answer.ok ? await answer.json() : null;
    return isRecord(body) && typeof body.rev === "number" ? (body as unknown as SessionAnswer) : null;
  } catch {
    return null;
  }
}

/** Writes some sections. `isLeaving`: the page closes, and the request is to outlive it. */
export async function writeDoc(ask: typeof fetch, write: SessionWrite, isLeaving: boolean): Promise<Fate> {
  const body = JSON.stringify(write);
  try {
    const answer = await ask(PATH, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body,
      keepalive: isLeaving && new TextEncoder().encode(body).length <= KEEPALIVE_MAX,
      signal: giveUpAfter(WRITE_MS),
    });
    const said: unknown = await answer.json().catch(() => null);
    return fateOf(answer.status, isRecord(said) ? said : {});
  } catch {
    return { is: "unreached" };
  }
}

function fateOf(status: number, said: Readonly<Record<string, unknown>>): Fate {
  if (status === 200 && said.ok) return { is: "saved", rev: said.rev as number };
  const newer = said.conflict === true ? (said as Partial<SessionDoc>) : null;
  if (status === 403 && !newer) return { is: "barred" };
  const error = typeof said.error === "string" ? said.error : "";
  const section = status === 400 ? /section '(.+)' too large/.exec(error)?.[1] : undefined;
  if (section !== undefined) return { is: "too large", section };
  const isFull = said.degraded === true;
  return {
    is: "refused",
    why: isFull
      ? `the session store is refusing writes${error && ` (${error})`}`
      : error || `the server answered ${status}`,
    status,
    error,
    isPassing: newer !== null || isFull || status >= 500 || status === TOO_MANY,
    newer,
  };
}
