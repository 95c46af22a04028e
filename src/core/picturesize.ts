// Reads a picture's size from the start of its file.

export interface PictureSize {
  w: number; // pixels
  h: number;
}

/** How much of a file is enough: a camera's JPEG may open with a large thumbnail. */
export const HEAD_BYTES = 256 * 1024;

function jpegSize(head: DataView): PictureSize | null {
  let at = 2;
  while (at + 9 < head.byteLength && head.getUint8(at) === 0xff) {
    const marker = head.getUint8(at + 1);
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) return { w: head.getUint16(at + 7), h: head.getUint16(at + 5) };
    at += marker === 0xff ? 1 : 2 + head.getUint16(at + 2);
  }
  return null;
}

function webpSize(head: DataView, kind: string): PictureSize | null {
  const three = (at: number) => head.getUint16(at, true) + head.getUint8(at + 2) * 0x10000;
  if (kind === "VP8X") return { w: three(24) + 1, h: three(27) + 1 };
  if (kind === "VP8 ") return { w: head.getUint16(26, true) & 0x3fff, h: head.getUint16(28, true) & 0x3fff };
  if (kind !== "VP8L") return null;
  const bits = head.getUint32(21, true);
  return { w: (bits & 0x3fff) + 1, h: ((bits >>> 14) & 0x3fff) + 1 };
}

/** The size of a PNG, GIF, JPEG or WebP picture, before a photo is turned; null for anything else. */
export function pictureSize(file: Uint8Array): PictureSize | null {
  if (file.length < 30) return null;
  const head = new DataView(file.buffer, file.byteOffset, file.byteLength);
  const letters = (from: number, to: number) => String.fromCharCode(...file.subarray(from, to));
  if (letters(1, 4) === "PNG") return { w: head.getUint32(16), h: head.getUint32(20) };
  if (letters(0, 3) === "GIF") return { w: head.getUint16(6, true), h: head.getUint16(8, true) };
  if (head.getUint16(0) === 0xffd8) return jpegSize(head);
  return letters(8, 12) === "WEBP" ? webpSize(head, letters(12, 16)) : null;
}
