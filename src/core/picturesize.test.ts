import { expect, it } from "vitest";
import { pictureSize } from "./picturesize";

it.each([
  ["PNG", "89504e470d0a1a0a0000000d49484452 00000140 000000f0 0806"],
  ["GIF", "474946383961 4001 f000"],
  ["JPEG with a comment before its frame", "ffd8 fffe0004 0000 ffc20011 08 00f0 0140 03"],
  ["WebP", "52494646000000005745425056503820 00000000 000000 9d012a 4001 f000"],
  ["WebP without loss", "5249464600000000574542505650384c 00000000 2f 3fc13b00"],
  ["WebP with more than a picture", "52494646000000005745425056503858 0a000000 10000000 3f0100 ef0000"],
])("%s tells its size", (_, head) => {
  const file = Buffer.concat([Buffer.from(head.replaceAll(" ", ""), "hex"), Buffer.alloc(20)]);
  expect(pictureSize(file)).toEqual({ w: 320, h: 240 });
  expect(pictureSize(file.subarray(2))).toBe(null);
});
