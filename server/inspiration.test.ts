import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Characters, openCharacters } from "./characters";
import { openInspiration } from "./inspiration";

let folder: string;
let characters: Characters;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "table-"));
  characters = await openCharacters(folder);
  await characters.save("mira", { name: "Mira", inspiration: false }, "phone", true);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

test.each([
  ["a phone that is off finds it on the sheet", false, false, true],
  ["a phone that is off finds it there after the table closed", false, true, true],
  ["a phone that took it, and whose player used it at once, gets no second one", true, false, false],
])("%s", async (_, isThere, isClosing, has) => {
  const tell = vi.fn();
  const inspiration = openInspiration(characters, tell);
  inspiration.follow("mira");
  if (isThere) await characters.save("mira", { name: "Mira", inspiration: false, _rev: 1 }, "phone", false);
  if (isClosing) await inspiration.close();
  vi.advanceTimersByTime(10_000);
  await characters.assign("mira", "phone"); // behind whatever is being written
  const found = await characters.read("mira", null);
  expect(found.ok && JSON.parse(found.body).inspiration).toBe(has);
  expect(tell).toHaveBeenCalledTimes(has ? 1 : 0);
});
