// Characters at the DM's table. Keeps nothing: every call is one request to the page's own origin.

import { giveUpAfter } from "../../core/patience";
import { asText } from "../../core/read";
import type { CharacterRecord } from "../types";
import { isRecord, wholeNumber } from "../values";
import {
  type CharacterListing,
  type CharacterStore,
  type SaveAnswer,
  type StoreCapabilities,
  type StrictListing,
  takenSentence,
} from "./capabilities";
import { fail, ok, type StoreRefusal, type StoreResult, storeErrorText } from "./result";

const CHARACTERS = "/api/characters";
const JSON_BODY = { "Content-Type": "application/json" };

/** A table that takes longer gives no answer, ms. */
const READ_LIMIT = 8_000;
const WRITE_LIMIT = 20_000;

const CAPABILITIES: StoreCapabilities = {
  id: "hosted",
  label: "the DM's table",
  network: true,
  list: true,
  read: true,
  write: true,
  remove: false,
  claim: true,
  board: true,
  relayedRolls: true,
  exportFile: true,
  importFile: false,
  packs: true,
  available: true,
  error: null,
};

/** An answer's body as a record; a proxy's error page counts as an empty one. */
async function bodyOf(answer: Response): Promise<Record<string, unknown>> {
  try {
    const body: unknown = await answer.json();
    return isRecord(body) ? body : {};
  } catch {
    return {};
  }
}

async function listStrict(): Promise<StrictListing | null> {
  try {
    const answer = await fetch(CHARACTERS, { cache: "no-store", signal: giveUpAfter(READ_LIMIT) });
    const { characters, elsewhere } = answer.ok ? await bodyOf(answer) : {};
    if (!Array.isArray(characters)) return null;
    const rows = characters.filter(isRecord) as unknown as CharacterListing[];
    return Object.assign(rows, { elsewhere: wholeNumber(elsewhere, 0) });
  } catch {
    return null; // the caller tells "not read" from "nothing there"
  }
}

/** Why a sheet cannot be read, by the answer's status: the code, unless the table sends its own, and the sentence. */
const REFUSALS = new Map<number, readonly [code: string, sentence: string]>([
  [409, ["unclaimed", "this sheet has not been claimed yet, claim it to open it"]],
  [403, ["forbidden", "this sheet belongs to another player"]],
  [404, ["missing", "no such character on this table"]],
]);

async function get(id: string): Promise<StoreResult<CharacterRecord>> {
  try {
    const answer = await fetch(`${CHARACTERS}?id=${encodeURIComponent(id)}`, {
      cache: "no-store",
      signal: giveUpAfter(READ_LIMIT),
    });
    if (answer.ok) return ok((await answer.json()) as CharacterRecord, answer.status);
    const { code, error } = await bodyOf(answer);
    const [usual, sentence] = REFUSALS.get(answer.status) ?? [
      "error",
      asText(error) || `the server answered ${answer.status}`,
    ];
    return fail(answer.status, asText(code) || usual, sentence);
  } catch (error) {
    return fail(0, "offline", storeErrorText(error));
  }
}

const bodyFor = (record: CharacterRecord, create?: true): string =>
  JSON.stringify({ id: record.id, data: record, create });

async function write(record: CharacterRecord, create?: true): Promise<StoreResult<SaveAnswer, SaveAnswer>> {
  const answer = await fetch(CHARACTERS, {
    method: "POST",
    headers: JSON_BODY,
    body: bodyFor(record, create),
    signal: giveUpAfter(WRITE_LIMIT),
  });
  const data = await bodyOf(answer);
  if (answer.ok) return ok(data, answer.status);
  const code = asText(data.code) || (data.error === "character registry corrupted" ? "registry" : null);
  return { ok: false, status: answer.status, code, data, error: null };
}

/** The table refuses a taken id. One that does not know `create` would write over it: its list is asked first. */
async function create(record: CharacterRecord): Promise<StoreResult<SaveAnswer, SaveAnswer>> {
  const listed = await listStrict();
  if (!listed)
    return fail(503, "unavailable", "could not read this table's character list - nothing was saved; try again");
  const taken = (): StoreRefusal<SaveAnswer> => fail(409, "collision", takenSentence(record.id, CAPABILITIES.label));
  if (listed.some((row) => row.id === record.id)) return taken();
  const written = await write(record, true);
  const isTaken = written.status === 403 || written.code === "collision" || written.code === "unclaimed";
  return isTaken ? taken() : written;
}

function saveBeacon(record: CharacterRecord): boolean {
  try {
    return navigator.sendBeacon(CHARACTERS, new Blob([bodyFor(record)], { type: "application/json" }));
  } catch {
    return false;
  }
}

/** The store of whoever plays at a table. */
export const HostedStore: CharacterStore = {
  list: async () => [...((await listStrict()) ?? [])],
  listStrict,
  get,
  save: (record) => write(record),
  create,
  saveBeacon,
  async claim(id) {
    try {
      const answer = await fetch("/api/claim-character", {
        method: "POST",
        headers: JSON_BODY,
        body: JSON.stringify({ id }),
        cache: "no-store",
        signal: giveUpAfter(READ_LIMIT),
      });
      return { ok: answer.ok, status: answer.status, data: await answer.json() };
    } catch (error) {
      return { ok: false, status: 0, data: { error: storeErrorText(error) } };
    }
  },
  remove: async () => fail(0, "unsupported", "a hosted sheet is removed by the DM, not from the player app"),
  capabilities: () => ({ ...CAPABILITIES }),
};
