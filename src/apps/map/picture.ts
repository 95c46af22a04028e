// The pictures of the library's maps, from the device or from the app's own files. The last decoded one is kept, so that the
// next screen of the same map has it at once.
import type { Outcome } from "../../core/outcome";
import * as blobs from "./blobs";
import { type DecodedPicture, decode, release } from "./images";
import type { MapRecord } from "./types";

/** A map's picture file; null for a blank grid, and for one that is gone or cannot be fetched. */
export async function pictureFile(rec: MapRecord): Promise<Blob | null> {
  if (rec.kind === "blank") return null;
  if (rec.kind === "image") return blobs.get(`img:${rec.id}`);
  try {
    const answer = await fetch(rec.file);
    return answer.ok ? await answer.blob() : null;
  } catch {
    return null; // no network, and no copy of it
  }
}

/** A map's picture in the hands of one screen. */
export interface HeldPicture {
  pic: DecodedPicture | null; // null for a blank grid
  done: () => void; // the screen needs it no more; nobody frees it before
}

/** A picture and how many screens hold it. */
interface Lent {
  id: string; // the map's
  decoding: Promise<Outcome<{ pic: DecodedPicture }>>;
  holders: number;
}

let last: Lent | null = null;

async function read(rec: MapRecord): Promise<Outcome<{ pic: DecodedPicture }>> {
  const file = await pictureFile(rec);
  if (file) return decode(file, rec.w, rec.h);
  const error =
    rec.kind === "image"
      ? `The picture for ${rec.name} is not on this device any more. Import it again.`
      : "That sample map could not be opened.";
  return { ok: false, error };
}

/** Frees a picture that nobody holds and that is not the last. */
function tidy(one: Lent | null): void {
  if (!one || one === last || one.holders) return;
  void one.decoding.then((read) => read.ok && release(read.pic));
}

/** Gets a map's picture ready to draw, or says why it cannot be had. */
export async function loadPicture(rec: MapRecord): Promise<Outcome<HeldPicture>> {
  if (rec.kind === "blank") return { ok: true, pic: null, done: () => {} };
  if (last?.id !== rec.id) {
    const before = last;
    last = { id: rec.id, decoding: read(rec), holders: 0 };
    tidy(before);
  }
  const mine = last;
  mine.holders += 1;
  const got = await mine.decoding;
  if (!got.ok) {
    if (last === mine) last = null; // it is tried again
    return got;
  }
  let isHeld = true;
  const done = () => {
    if (isHeld) mine.holders -= 1;
    isHeld = false;
    tidy(mine);
  };
  return { ok: true, pic: got.pic, done };
}
