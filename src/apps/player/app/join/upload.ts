// A character of this device as a copy at the table. It only reads the device, and writes at the table what was asked for.
import { calledNow } from "../../../../character/called";
import { characterSummary } from "../../../../character/file";
import { freeCharacterId } from "../../../../character/ids";
import {
  type CharacterListing,
  fail,
  HostedStore,
  LocalStore,
  type OnCollision,
  ok,
  type StoreRefusal,
  type StoreResult,
  storeErrorText,
} from "../../../../character/store";
import type { CharacterRecord } from "../../../../character/types";
import { randomDigits } from "../../../../core/chance";

/** What this device is called in sentences: "this device". */
export const DEVICE_LABEL = "this device";
/** What the table is called in sentences: "the DM's table". */
export const TABLE_LABEL = "the DM's table";

/** One of two characters that share an id. */
export interface UploadSide {
  where: string;
  name: string;
  summary: string; // one line; "" when it cannot be read
  mtime: number | null; // last saved, Unix seconds
  note: string | null; // why it cannot be read
}

/** Both characters, to choose from, when an upload finds its id taken. */
export interface UploadCollision {
  id: string;
  state: "mine" | "other" | "unclaimed"; // whose the one at the table is
  canReplace: boolean;
  local: UploadSide;
  table: UploadSide;
}

/** A character that reached the table. */
export interface UploadedCharacter {
  id: string; // at the table
  character: CharacterRecord; // as sent
  claimed: boolean; // nobody had claimed the sheet it replaced
  keptLocally: string | null; // id on this device, where it stays unchanged
  copiedFrom?: string; // the id that was taken, when both were kept
}

type Uploaded = StoreResult<UploadedCharacter, UploadCollision>;

/** A character of this device, with its row in the list. */
interface Local {
  record: CharacterRecord;
  row: CharacterListing | undefined;
}

/** What a character is called that goes to the table under this id. */
const nameOf = (id: string, { record }: Pick<Local, "record">) => calledNow({ id, name: record.name });

const refuse = (status: number, code: string, sentence: string): StoreRefusal<UploadCollision> =>
  fail(status, code, sentence);

const offline = (why: string): Uploaded =>
  refuse(
    0,
    "offline",
    `the DM's table could not be reached (${why}), so nothing was uploaded. The character is still on this device.`,
  );

/**
 * Copies a character of this device to the table. Without `onCollision` a taken id writes nothing and answers both sides.
 * Another player's sheet is never replaced.
 */
export async function uploadLocalCharacter(
  id: string,
  { onCollision }: { onCollision?: OnCollision } = {},
): Promise<Uploaded> {
  const [rows, got] = await Promise.all([LocalStore.list(), LocalStore.get(id)]);
  if (!got.ok) return { ...got, data: null };
  const local: Local = { record: got.data, row: rows.find((one) => one.id === id) };
  if (onCollision === "copy") return uploadBeside(local, id);

  const side = await tableSide(id);
  if (side.state === "unreachable") return offline(side.error);
  if (side.state === "free") return uploadNew(local, id);
  if (onCollision !== "replace" || side.state === "other") return collision(local, id, side);
  return replaceWith(local, id, side);
}

/**
 * Puts a character that no device has yet on the table, under its own id or the next free one. Other players' ids are not
 * listed: where there are any, its id gets an ending that none of them has.
 */
export async function placeAtTable(record: CharacterRecord): Promise<Uploaded> {
  const rows = await HostedStore.listStrict();
  if (!rows) return unlisted();
  const wanted = rows.elsewhere ? `${record.id}_${randomDigits(4)}` : record.id;
  const id = freeCharacterId(wanted, new Set(rows.map((row) => row.id)));
  const local: Local = { record, row: undefined };
  const sent = await send(local, id, "create");
  return !sent.ok && sent.code === "collision" ? uploadBeside(local, id) : sent; // another phone was quicker
}

// ---------------------------------------------------------------- what the table has under an id

interface Taken {
  state: UploadCollision["state"];
  character?: CharacterRecord; // only the player's own can be read
  mtime: number | null;
}

type TableSide = Taken | { state: "free" } | { state: "unreachable"; error: string };

async function tableSide(id: string): Promise<TableSide> {
  const [rows, got] = await Promise.all([HostedStore.list(), HostedStore.get(id)]);
  const row = rows.find((one) => one.id === id);
  const mtime = row?.mtime ?? null;
  if (got.ok) return { state: "mine", character: got.data, mtime };
  if (got.status === 403) return { state: "other", mtime: null };
  if (got.status === 409 && row) return { state: "unclaimed", mtime };
  // Some tables ask whose a sheet is before they look whether there is one: 409 also means that there is none.
  if (got.status === 409 || got.status === 404) return { state: "free" };
  return { state: "unreachable", error: got.error || "no answer" };
}

const WHOSE: Readonly<Record<Taken["state"], string>> = {
  mine: ", and it is yours. Nothing has been written.",
  unclaimed: " and nobody has claimed it. Nothing has been written.",
  other: " and it belongs to another player. Nothing has been written, and Kestrelon will not overwrite it.",
};

const UNREADABLE: Readonly<Record<Taken["state"], string | null>> = {
  mine: null,
  unclaimed: "nobody at this table has claimed it yet, so the app cannot read it to show you what is in it",
  other: "it is bound to another player's device, so the app cannot read it",
};

function collision({ record, row }: Local, id: string, { state, character, mtime }: Taken): Uploaded {
  const name = nameOf(id, { record });
  const side = (where: string, c: CharacterRecord | undefined, saved: number | null, note: string | null) => ({
    where,
    name: c?.name || name,
    summary: characterSummary(c),
    mtime: saved,
    note,
  });
  return {
    ...fail(409, "collision", `a character called "${name}" is already on the DM's table${WHOSE[state]}`),
    data: {
      id,
      state,
      canReplace: state !== "other",
      local: side(DEVICE_LABEL, record, row?.mtime ?? null, null),
      table: side(TABLE_LABEL, character, mtime, UNREADABLE[state]),
    },
  };
}

// ---------------------------------------------------------------- writing

/** Under an id that is free. The table refuses when another phone has just taken it. */
async function uploadNew(local: Local, id: string): Promise<Uploaded> {
  const sent = await send(local, id, "create");
  if (sent.ok || sent.code !== "collision") return sent;
  const side = await tableSide(id);
  return collision(local, id, "mtime" in side ? side : { state: "other", mtime: null });
}

/** Over the player's own sheet, or over an unclaimed one, which becomes the player's first. */
async function replaceWith(local: Local, id: string, side: Taken): Promise<Uploaded> {
  if (side.state === "unclaimed") {
    const claim = await HostedStore.claim(id);
    if (claim.status === 409) return collision(local, id, { state: "other", mtime: null });
    // A sheet that has gone meanwhile is no obstacle.
    if (!claim.ok && claim.status !== 404) {
      const why = claim.data?.error || `the server answered ${claim.status}`;
      return refuse(claim.status, "claim", `the table would not hand over "${nameOf(id, local)}": ${why}`);
    }
  }
  const sent = await send(local, id, "save");
  if (sent.ok) return { ...sent, data: { ...sent.data, claimed: side.state === "unclaimed" } };
  if (sent.status === 403) return collision(local, id, { state: "other", mtime: null });
  return sent.code === "unclaimed" ? collision(local, id, { state: "unclaimed", mtime: null }) : sent;
}

const CANDIDATES = 5;

const unlisted = (): Uploaded =>
  refuse(503, "unavailable", "could not read this table's character list - nothing was uploaded; try again");

/** Under the next free id, beside the one that has it. Other players' ids are not listed: the table refuses them. */
async function uploadBeside(local: Local, id: string): Promise<Uploaded> {
  const rows = await HostedStore.listStrict();
  if (!rows) return unlisted();
  const taken = new Set([...rows.map((row) => row.id), id]);
  for (let n = 0; n < CANDIDATES; n++) {
    const free = freeCharacterId(id, taken);
    taken.add(free);
    const sent = await send(local, free, "create");
    if (sent.ok) return { ...sent, data: { ...sent.data, copiedFrom: id } };
    if (sent.code !== "collision") return sent;
  }
  return refuse(
    409,
    "collision",
    `every name Kestrelon tried beside "${nameOf(id, local)}" is already taken at this table. Rename the character on this device and upload it again.`,
  );
}

/** Sends a copy and words what the table says to it. */
async function send({ record, row }: Local, id: string, how: "create" | "save"): Promise<Uploaded> {
  const character: CharacterRecord = { ...JSON.parse(JSON.stringify(record)), id };
  delete character._rev; // it counts on this device; without it the table takes an overwrite, which is what the player chose
  const sent = await HostedStore[how](character).catch((failure: unknown) => storeErrorText(failure));
  if (typeof sent === "string") return offline(sent);
  if (sent.ok) return ok({ id, character, claimed: false, keptLocally: row?.id ?? record.id ?? null });

  const { status } = sent;
  const code = sent.code ?? "";
  const why = sent.data?.error ?? sent.error;
  if (code === "unavailable") return unlisted();
  if (code === "stale")
    return refuse(
      status,
      code,
      "the sheet on the DM's table was changed while this upload was on its way, so nothing was uploaded. Upload it again to see both copies.",
    );
  if (status === 503)
    return refuse(
      status,
      "registry",
      "the table's character registry is unavailable, so nothing was uploaded. Ask the DM.",
    );
  if (status === 409)
    return refuse(
      status,
      code || "conflict",
      `the table refused "${nameOf(id, { record })}": ${why || "a conflict"}. Nothing was uploaded.`,
    );
  return refuse(status, code || "error", why || `the table answered ${status}, so nothing was uploaded.`);
}
