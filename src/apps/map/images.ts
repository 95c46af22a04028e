// Pictures from anywhere: checked by their first bytes before anything decodes them. Nothing throws or rejects.
import type { Failure, Outcome } from "../../core/outcome";
import { closePicture, decodePicture, type Picture } from "../../core/picture";
import { HEAD_BYTES, type PictureSize, pictureSize } from "../../core/picturesize";
import type { PictureMime } from "./types";

/** The largest file, 25 MiB. */
const MAX_BYTES = 25 * 1_048_576;
/** The longest side, picture pixels. */
const MAX_SIDE = 8192;
/** The most pixels that are held decoded: phones refuse a larger canvas. */
const MAX_DECODED = 4096 * 4096;
const THUMB_W = 320;

const TOO_LARGE = "That picture is larger than 25 MB. Make it smaller and try again.";
const DAMAGED = "That picture is damaged.";
const UNDECODED = "That picture could not be opened - it may be damaged.";

const refuse = (error: string): Failure => ({ ok: false, error });

/** A picture that may be kept. */
export interface TakenPicture {
  blob: Blob; // its bytes, unchanged
  mime: PictureMime; // by those bytes, whatever it was called
  w: number; // picture pixels, turned as a photo asks to be shown
  h: number; // likewise
  thumb: Blob | null; // a JPEG 320 pixels wide; null when the platform makes none
}

// ---------------------------------------------------------------- checks

/** The bytes of a data address as a file, or the sentence that says what is wrong with it. */
function fileOf(dataUrl: string): Blob | Failure {
  const [whole = "", type = "", parameters = ""] = /^data:([a-z\d.+/-]*)((?:;[^,]*)?),/i.exec(dataUrl) ?? [];
  if (!whole) return refuse("That is not a picture.");
  if (!/^image\/(?:png|jpeg|webp)$/i.test(type)) {
    return refuse("That picture is not a PNG, JPEG or WebP file. Save it as one of those and try again.");
  }
  if (!/;base64/i.test(parameters)) return refuse(DAMAGED);
  if ((dataUrl.length - whole.length) * 0.75 > MAX_BYTES + 4) return refuse(TOO_LARGE);
  try {
    const letters = atob(dataUrl.slice(whole.length));
    const bytes = new Uint8Array(letters.length);
    for (let at = 0; at < bytes.length; at++) bytes[at] = letters.charCodeAt(at);
    return new Blob([bytes]);
  } catch {
    return refuse(DAMAGED);
  }
}

/** What a picture is by its first bytes; null for anything else. */
function sniff(head: Uint8Array): PictureMime | null {
  const letters = String.fromCharCode(...head.subarray(0, 12));
  if (letters.length < 12) return null;
  if (letters.startsWith("\x89PNG")) return "image/png";
  if (letters.startsWith("\xff\xd8\xff")) return "image/jpeg";
  return letters.startsWith("RIFF") && letters.endsWith("WEBP") ? "image/webp" : null;
}

/** What a picture's file is, whatever a server called it; null when it is none. */
export async function mimeOf(file: Blob): Promise<PictureMime | null> {
  return sniff(new Uint8Array(await file.slice(0, 12).arrayBuffer()));
}

/** What a file's header says, or what is wrong with it. Nothing is decoded yet: a header may claim any size. */
async function inspect(file: Blob): Promise<Outcome<{ mime: PictureMime; size: PictureSize }>> {
  if (file.size > MAX_BYTES) return refuse(TOO_LARGE);
  try {
    const bytesTo = async (end: number) => new Uint8Array(await file.slice(0, end).arrayBuffer());
    const head = await bytesTo(HEAD_BYTES);
    const mime = sniff(head);
    if (!mime) return refuse("That file is not a PNG, JPEG or WebP picture.");
    // A photo may carry so much about itself that its size comes late.
    const size = pictureSize(head) ?? (file.size > HEAD_BYTES ? pictureSize(await bytesTo(file.size)) : null);
    if (!size?.w || !size.h) return refuse("That picture is damaged - its size cannot be read.");
    if (Math.max(size.w, size.h) > MAX_SIDE) {
      return refuse(
        `That picture is ${size.w} x ${size.h} px. Maps can be up to ${MAX_SIDE} px a side - make it smaller and try again.`,
      );
    }
    return { ok: true, mime, size };
  } catch {
    return refuse("That picture could not be read.");
  }
}

/** Checks a file or a data address: PNG, JPEG or WebP, at most 25 MiB and 8192 pixels a side. */
export async function takePicture(from: Blob | string): Promise<Outcome<{ picture: TakenPicture }>> {
  const file = typeof from === "string" ? fileOf(from) : from;
  if (!(file instanceof Blob)) return file;
  const looked = await inspect(file);
  if (!looked.ok) return looked;
  const { mime, size } = looked;
  try {
    // A strip of a picture would grow as it is made that wide.
    const small = await decodePicture(file, Math.min(THUMB_W, 8 * Math.min(size.w, size.h)));
    const thumb = await thumbnail(small);
    const blob = file.type === mime ? file : new Blob([file], { type: mime });
    closePicture(small);
    return { ok: true, picture: { blob, mime, ...turned(size, small), thumb } };
  } catch {
    return refuse(UNDECODED);
  }
}

/** A photo's size as it asks to be shown. Its header has it as the camera held it; decoded, the proportions are right. */
function turned({ w, h }: PictureSize, shown: Picture): PictureSize {
  const ratio = shown.w / shown.h;
  return Math.abs(Math.log(ratio * (w / h))) < Math.abs(Math.log(ratio * (h / w))) ? { w: h, h: w } : { w, h };
}

// ---------------------------------------------------------------- decoded

/** A picture ready to draw, into a frame of its picture pixels. */
export interface DecodedPicture {
  src: ImageBitmap | HTMLCanvasElement; // may hold fewer pixels than the file, at most 16,777,216
  w: number; // picture pixels
  h: number; // likewise
}

/** A picture drawn anew, so many pixels wide. */
function redrawn({ src, w, h }: Picture | (DecodedPicture & PictureSize), width: number): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round((width * h) / w));
  const ctx = canvas.getContext("2d");
  if (!ctx) throw new Error("this browser draws no pictures");
  ctx.imageSmoothingQuality = "high";
  ctx.drawImage(src, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** A drawing surface as a file; null where the platform cannot make one. */
function encode(canvas: HTMLCanvasElement, mime: PictureMime, quality: number): Promise<Blob | null> {
  return new Promise((done) => canvas.toBlob(done, mime, quality));
}

function thumbnail(picture: Picture): Promise<Blob | null> {
  return encode(redrawn(picture, Math.min(THUMB_W, picture.w)), "image/jpeg", 0.82);
}

/** Decodes a picture that was taken, with the size that was found then. */
export async function decode(blob: Blob, w: number, h: number): Promise<Outcome<{ pic: DecodedPicture }>> {
  const width = Math.min(w, Math.floor(Math.sqrt((MAX_DECODED * w) / h)));
  try {
    const picture = await decodePicture(blob, width < w ? width : undefined);
    // An element may drop its pixels and decode them again in the middle of a frame, and it takes no size.
    const src = "close" in picture.src ? picture.src : redrawn(picture, width);
    return { ok: true, pic: { src, w, h } };
  } catch {
    return refuse(UNDECODED);
  }
}

/** Frees a decoded picture's memory. */
export function release({ src }: DecodedPicture): void {
  if ("close" in src) src.close();
  else src.width = 0;
}

/** A decoded picture as a file, smaller than the one it came from; null where the platform makes none. */
export async function encodeCopy({ src }: DecodedPicture): Promise<Blob | null> {
  const canvas = redrawn({ src, w: src.width, h: src.height }, src.width);
  const webp = await encode(canvas, "image/webp", 0.88);
  // Some browsers make a PNG of whatever they cannot write, many times as large.
  const made = webp?.type === "image/webp" ? webp : await encode(canvas, "image/jpeg", 0.88);
  canvas.width = 0;
  return made;
}
