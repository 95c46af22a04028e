import { afterEach, expect, test, vi } from "vitest";
import { die, mulberry, newId, pick } from "./chance";

afterEach(() => vi.unstubAllGlobals());

test("numbers that would favour the low faces are drawn again", () => {
  const drawn = [2 ** 32 - 1, 2 ** 32 - 4, 2 ** 32 - 5];
  vi.stubGlobal("crypto", {
    getRandomValues: (into: Uint32Array) => {
      into[0] = drawn.shift()!;
      return into;
    },
  });
  expect(die(6)).toBe(6); // the first two lie past the last whole run of six
  expect(drawn).toEqual([]);
});

test("a pick comes from the list, with or without the cryptographic source", () => {
  const list = ["a", "b", "c"];
  const picked = () => new Set(Array.from({ length: 200 }, () => pick(list)));
  expect(picked()).toEqual(new Set(list));
  vi.stubGlobal("crypto", undefined);
  expect(picked()).toEqual(new Set(list));
  expect([pick([]), pick(null)]).toEqual([undefined, undefined]);
});

test("repeats a seed's numbers, and no id", () => {
  const [one, two] = [mulberry(7), mulberry(7.9)];
  const numbers = Array.from({ length: 100 }, one);
  expect(Array.from({ length: 100 }, two)).toEqual(numbers);
  expect(numbers.every((n) => n >= 0 && n < 1)).toBe(true);
  expect(newId()).toMatch(/^[\da-z]+-[\da-z]{5}$/);
});
