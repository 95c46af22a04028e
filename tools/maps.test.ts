import { readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { pictureSize } from "../src/core/picturesize";
import type { SampleIndex } from "../src/core/samplemaps";

const FOLDER = join(import.meta.dirname, "../assets/maps");

test("the index tells what lies beside it, and all of it stays small enough for a phone", () => {
  const { maps }: SampleIndex = JSON.parse(readFileSync(join(FOLDER, "index.json"), "utf8"));
  for (const { file, thumb, w, h, cols, rows, cellPx } of maps) {
    expect([w, h]).toEqual([cols * cellPx, rows * cellPx]);
    expect(pictureSize(readFileSync(join(FOLDER, file))), file).toEqual({ w, h });
    expect(pictureSize(readFileSync(join(FOLDER, thumb)))?.w, thumb).toBeLessThan(w / 4);
  }
  const files = readdirSync(FOLDER);
  expect(files.sort()).toEqual(["index.json", ...maps.flatMap(({ file, thumb }) => [file, thumb])].sort());
  const bytes = files.reduce((sum, file) => sum + statSync(join(FOLDER, file)).size, 0);
  expect(bytes).toBeLessThan(12e6);
});
