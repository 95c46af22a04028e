// One request to the table server, besides messages. It has a time limit, and a refusal comes back as a sentence.
import { giveUpAfter } from "../patience";
import { asText, isRecord } from "../read";
import { ANSWER_MS } from "./answers";

/** A request that the table did not grant. */
export interface Refused {
  ok: false;
  status: number; // 0 when it could not be reached
  words: string; // the table's own; "" for none
  error: string; // those, or else what there is to tell
}

/** What the table answered; empty for an answer without content. */
export type Said<Body> = { ok: true; status: number; said: Partial<Body> } | Refused;

/** Asks the table: a GET, or with a body a POST. Never rejects. What it says is still to be checked. */
export async function ask<Body>(path: string, body?: object, limit = ANSWER_MS): Promise<Said<Body>> {
  const posted = body && {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(body),
  };
  try {
    const answer = await fetch(path, { cache: "no-store", ...posted, signal: giveUpAfter(limit) });
    const { ok, status } = answer;
    const json: unknown = await answer.json().catch(() => null);
    const said = isRecord(json) ? json : {};
    if (ok) return { ok, status, said: said as Partial<Body> };
    const words = asText(said.error);
    return { ok, status, words, error: words || `the table answered ${status}` };
  } catch {
    return { ok: false, status: 0, words: "", error: "the table could not be reached" };
  }
}
