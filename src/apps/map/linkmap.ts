// Maps as links: reading one that arrives, and making one to send.
import { newId } from "../../core/chance";
import type { Outcome } from "../../core/outcome";
import { asText, isRecord } from "../../core/read";
import { packageOf } from "../../core/settings";
import { type LinkEnvelope, makeLink } from "../../link/link";
import { encodeCopy, mimeOf, type TakenPicture, takePicture } from "./images";
import { loadPicture, pictureFile } from "./picture";
import { readMap } from "./store";
import type { ImageMap, MapGrid, MapPayload, MapRecord } from "./types";

/** The largest picture that is sent as it is: as text it grows by a third, and a link file holds 24 MiB. */
const SEND_LIMIT = 17 * 1_048_576;

/** A map that arrived and is not stored yet. */
export interface ReceivedMap {
  rec: ImageMap; // ready for the library
  picture: TakenPicture; // for the store
}

/** A name on one line, without control characters. */
const cleanName = (value: unknown) =>
  (typeof value === "string" ? value : "")
    .replace(/[\p{Cc}\s]+/gu, " ")
    .trim()
    .slice(0, 80)
    .trim();

/** A new map of the library on a picture; `about` is read like anything from outside. */
export function newMap(picture: TakenPicture, name: string, about: { grid?: unknown; notes?: unknown } = {}): ImageMap {
  const { mime, w, h, blob } = picture;
  const { notes } = about;
  const grid = isRecord(about.grid) ? about.grid : {};
  const fields = { id: `m${newId()}`, name, kind: "image", mime, w, h, bytes: blob.size, created: Date.now() };
  return readMap({ ...fields, grid, notes }) as ImageMap; // a map with an id, a name and a grid is always read
}

/** Reads a map link's payload into a new record. `fallbackName` is for a map without a name. */
export async function readPayload(payload: unknown, fallbackName: string): Promise<Outcome<ReceivedMap>> {
  if (!isRecord(payload)) return { ok: false, error: "That map is damaged: it carries nothing." };
  const { name, image, grid, notes } = payload;
  if (typeof image !== "string" || !image) return { ok: false, error: "That map has no picture in it." };
  const taken = await takePicture(image);
  if (!taken.ok) return taken;
  const { picture } = taken;
  const called = cleanName(name) || cleanName(fallbackName) || "Received map";
  return { ok: true, rec: newMap(picture, called, { grid, notes }), picture };
}

/** A file as a data address; null when it cannot be read. */
function dataUrlOf(file: Blob): Promise<string | null> {
  return new Promise((done) => {
    const reader = new FileReader();
    reader.onload = () => done(asText(reader.result));
    reader.onerror = () => done(null);
    reader.readAsDataURL(file);
  });
}

/** The picture to send, and the grid in its pixels. */
async function pictureToSend(rec: MapRecord, file: Blob): Promise<Outcome<{ file: Blob; grid: MapGrid }>> {
  if (file.size <= SEND_LIMIT) {
    const type = (await mimeOf(file)) ?? "";
    return { ok: true, file: new Blob([file], { type }), grid: rec.grid };
  }
  const held = await loadPicture(rec);
  if (!held.ok) return held;
  const { pic, done } = held;
  const copy = pic && (await encodeCopy(pic));
  done();
  if (!copy) return { ok: false, error: "The picture could not be read." };
  const by = pic.src.width / pic.w;
  const { cellPx, offsetX, offsetY } = rec.grid;
  const grid = { ...rec.grid, cellPx: cellPx * by, offsetX: offsetX * by, offsetY: offsetY * by };
  return { ok: true, file: copy, grid };
}

/** Wraps a map with its picture, made smaller where it is too large for a file. A blank grid has none to send. */
export async function toLink(rec: MapRecord): Promise<Outcome<{ env: LinkEnvelope }>> {
  if (rec.kind === "blank") return { ok: false, error: "A blank grid has no picture to send." };
  const original = await pictureFile(rec);
  if (!original) return { ok: false, error: "The picture for this map is not on this device." };
  const sent = await pictureToSend(rec, original);
  if (!sent.ok) return sent;
  const image = await dataUrlOf(sent.file);
  if (!image) return { ok: false, error: "The picture could not be read." };
  const payload: MapPayload = { name: rec.name, image, grid: sent.grid, notes: rec.notes };
  return { ok: true, env: makeLink("map", payload, { from: packageOf("map"), title: rec.name }) };
}
