// The whole of the rules data beside the SRD's reference, which lies outside the project and may be missing.
import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { compare } from "./compare";
import { copiedFrom, figures, runsIn } from "./compare/wording";
import { assemble } from "./files";

const ROOT = resolve(import.meta.dirname, "../..");
const SRD = join(ROOT, "../shared/srd");
const known = existsSync(SRD);
if (!known) console.warn(`The SRD's reference data is not in ${SRD}: the rules data is not compared with it.`);

afterEach(() => vi.restoreAllMocks());

test.skipIf(!known)(
  "nothing is missing, nothing differs from the SRD, and no sentence is copied",
  () => {
    // The spy keeps the report out of the test output and records it, since compare returns a bare
    // count and the checks below need the printed lines.
    const printed = vi.spyOn(console, "log").mockImplementation(() => {});
    compare(assemble(join(ROOT, "content")), SRD);
    const lines = printed.mock.calls.map(([line]) => String(line));
    // Misses are printed with two leading spaces and headings are not, so a failure here shows the
    // very lines that differ.
    expect(lines.filter((line) => line.startsWith("  "))).toEqual([]);
    // Guards against a reference that opens but yields nothing: "0 compared" does not match, as
    // the count must begin with 1 to 9. The nine kinds and "copied" make ten headings, and at
    // least nine of them must match.
    expect(lines.filter((line) => / [1-9]\d* compared, 0 to look at$/.test(line)).length).toBeGreaterThan(8);
  },
  60_000,
);

test("without the reference nothing is compared", () => {
  expect(compare(new Map(), join(ROOT, "no such folder"))).toBeNull();
});

test("a text is judged by the figures that it names and by the words it has in a row with another", () => {
  const figuresOf = (text: string) => [...figures(text)].sort();
  const printed = "The target makes a DC 15 Dexterity saving throw, taking 8d6 Fire damage within 20 feet.";
  expect(figuresOf(printed)).toEqual(["20 feet", "8d6", "dc 15", "dexterity save", "fire damage"]);
  expect(figuresOf("On a failed DC 15 Dexterity save: 8d6 fire damage in a 20-foot sphere.")).toEqual(
    figuresOf(printed),
  );

  // The first text holds the whole sentence and gives one run, not one for each overlap. The
  // second shares just short stretches, such as "to a point you choose", and must give none.
  const sentence = "a bright streak flashes from you to a point you choose and then blossoms with a low roar into fire";
  const runs = runsIn([sentence]);
  expect([...copiedFrom(runs, `They said that ${sentence}.`)]).toHaveLength(1);
  expect([
    ...copiedFrom(runs, "A bright streak flies to a point you choose within range and bursts with a roar."),
  ]).toEqual([]);
});
