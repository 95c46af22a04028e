import { expect, it } from "vitest";
import { shortNames } from "./names";

it.each([
  [
    ["Mara Quill", "Mara Stone", "Tobin"],
    ["Mara Q.", "Mara S.", "Tobin"],
  ],
  [
    ["Mara Quill", "Mara Quest"],
    ["Mara Quill", "Mara Quest"],
  ],
  [
    ["Mara", " mara  quill"],
    ["Mara", "mara Q."],
  ],
  [
    ["Tobin Ash", null],
    ["Tobin", ""],
  ],
])("shortens %j", (names, short) => {
  expect(shortNames(names)).toEqual(short);
});
