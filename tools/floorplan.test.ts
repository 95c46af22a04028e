import { expect, test } from "vitest";
import { cyclesOf, importsOf } from "./floorplan";

test("types are free, code is not", () => {
  const source = [
    `import type { A } from "./a";`,
    `import { type B } from "./b";`,
    `import { type C, c } from "./c";`,
    `import {\n  d,\n} from "./d";`,
    `import "./e";`,
    `export { f } from "./f";`,
    `export type { G } from "./g";`,
    `// import { h } from "./h";`,
    `const i = await import("./i");`,
    `type J = typeof import("./j");`,
    `export const k = () =>\n  import("./k");`,
  ].join("\n");
  expect(importsOf(source)).toEqual({ now: ["./c", "./d", "./e", "./f"], later: ["./i", "./j", "./k"] });
});

test("a cycle is named with its way round", () => {
  const graph = new Map([
    ["a", ["b"]],
    ["b", ["c"]],
    ["c", ["b"]],
  ]);
  expect(cyclesOf(graph)).toEqual(["modules import each other: b → c → b"]);
  expect(
    cyclesOf(
      new Map([
        ["a", ["b", "c"]],
        ["b", ["c"]],
        ["c", []],
      ]),
    ),
  ).toEqual([]);
});
