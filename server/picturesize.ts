// Reads a picture's size from the start of its file.

export interface Size {
  w: number; // pixels
  h: number;
}

/** How much of a file is enough: a camera's JPEG may open with a large thumbnail. */
export const HEAD_BYTES = 256 * 1024;

function jpegSize(head: Buffer): Size | null {
  let at = 2;
  while (at + 9 < head.length && head[at] === 0xff) {
    const marker = head.readUInt8(at + 1);
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) return { w: head.readUInt16BE(at + 7), h: head.readUInt16BE(at + 5) };
    at += marker === 0xff ? 1 : 2 + head.readUInt16BE(at + 2);
  }
  return null;
}

function webpSize(head: Buffer): Size | null {
  const kind = head.toString("latin1", 12, 16);
  if (kind === "VP8X") return { w: head.readUIntLE(24, 3) + 1, h: head.readUIntLE(27, 3) + 1 };
  if (kind === "VP8 ") return { w: head.readUInt16LE(26) & 0x3fff, h: head.readUInt16LE(28) & 0x3fff };
  if (kind !== "VP8L") return null;
  const bits = head.readUInt32LE(21);
  return { w: (bits & 0x3fff) + 1, h: ((bits >>> 14) & 0x3fff) + 1 };
}

/** The size of a PNG, GIF, JPEG or WebP picture; null for anything else. */
export function pictureSize(head: Buffer): Size | null {
  if (head.length < 30) return null;
  if (head.toString("latin1", 1, 4) === "PNG") return { w: head.readUInt32BE(16), h: head.readUInt32BE(20) };
  if (head.toString("latin1", 0, 3) === "GIF") return { w: head.readUInt16LE(6), h: head.readUInt16LE(8) };
  if (head.readUInt16BE(0) === 0xffd8) return jpegSize(head);
  return head.toString("latin1", 8, 12) === "WEBP" ? webpSize(head) : null;
}
