import { expect, test } from "vitest";
import { qrCode } from "./qr";

// As a reader of such codes read them.
const HI = `
#######..#..#.#######
#.....#.#..#..#.....#
#.###.#..#....#.###.#
#.###.#.#..#..#.###.#
#.###.#...###.#.###.#
#.....#.###.#.#.....#
#######.#.#.#.#######
..........###........
#####.####..##.#.#.#.
#.#..#....#.#..#....#
.#...###..##.#..####.
####.#.#.......##.#..
#.#.###..#.#.#..#.#.#
........#.#####..#..#
#######.#...#.##...#.
#.....#..######..#..#
#.###.#.#.#.#..#..#..
#.###.#.##..#..#..#..
#.###.#.#..#.#..###..
#.....#.##.....##.#..
#######.####.#..####.
`;

test("a text becomes a code as large as it needs", () => {
  const rows = qrCode("hi")?.map((row) => row.map((isDark) => (isDark ? "#" : ".")).join(""));
  expect(rows?.join("\n")).toBe(HI.trim());
  const sizes = ["http://192.168.1.20:8137/?key=abcdefghjk", "a".repeat(106), "a".repeat(107)].map((text) =>
    qrCode(text),
  );
  expect(sizes.map((code) => code?.length)).toEqual([29, 37, undefined]);
});
