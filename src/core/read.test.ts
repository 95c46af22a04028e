import { expect, it } from "vitest";
import {
  isCssColor,
  isHexColor,
  normRot,
  number,
  record,
  recordId,
  safeAssetPath,
  scrub,
  trimmed,
  whole,
} from "./read";

it("takes numbers only from numbers, and never gives -0", () => {
  expect([number("5", 0, 9, 1), number(Number.NaN, 0, 9, 1), number(-0, -9, 9, 1), number(12, 0, 9, 1)]).toEqual([
    1, 1, 0, 9,
  ]);
  expect([whole(2.5, -9, 9, 0), whole(-2.5, -9, 9, 0), whole(-0.4, -9, 9, 1), whole(null, 0, 9, 4)]).toEqual([
    3, -2, 0, 4,
  ]);
  expect([normRot(-90, 0), normRot(725, 0), normRot("x", 7), normRot(-360, 0)]).toEqual([270, 5, 7, 0]);
});

it("makes an id of anything", () => {
  expect([recordId(7), recordId("x".repeat(99)), recordId({ toString: 1 })]).toEqual([
    "7",
    "x".repeat(80),
    "[object Object]",
  ]);
  for (const none of [undefined, null, "", 0, false]) expect(recordId(none)).toMatch(/^[\da-z]{11}$/);
  expect(record([1])).toEqual({});
  expect(trimmed("\n Mira the Bold ", 6)).toBe("Mira t");
});

it.each([
  ["#fff", true, true],
  ["#12345", true, false],
  ["#12345678", true, true],
  ["rebeccapurple", true, false],
  ["hsl(120 50% 50% / .5)", true, false],
  ["RGB(1,2,3)", false, false],
  ["url(x)", false, false],
  ["rgb(var(--x))", false, false],
  ["#fff\n", false, false],
])("%s: a token may have it %s, a light %s", (colour, token, light) => {
  expect([isCssColor(colour), isHexColor(colour)]).toEqual([token, light]);
});

it.each(["maps/cave.webp", "/assets/a b.png", "a/b:c.png"])("%s stays on the table server", (path) => {
  expect(safeAssetPath(path)).toBe(true);
});

it.each([
  "",
  "https://evil.example/a.png",
  "C:/a.png",
  "//evil.example/a.png",
  "/\n/evil.example/a.png",
  " //evil.example/a.png",
  "\u0001https://evil.example",
  "ht\ttps://evil.example",
  "/\\evil.example",
  "x".repeat(513),
  7,
])("%j leaves it", (path) => {
  expect(safeAssetPath(path)).toBe(false);
});

it("scrubs dangerous keys at any depth", () => {
  const depth = 50_000;
  const deep = JSON.parse(`${'{"a":['.repeat(depth)}{"__proto__":{"x":1},"constructor":1,"ok":1}${"]}".repeat(depth)}`);
  let inner = scrub(deep);
  for (let i = 0; i < depth; i++) inner = inner.a[0];
  expect(Object.getOwnPropertyNames(inner)).toEqual(["ok"]);
  expect(scrub(null)).toBe(null);
});
