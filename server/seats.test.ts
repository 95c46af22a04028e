import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openCharacters } from "./characters";
import { openPeople } from "./people";
import { hasPlace, OTHERS, ROOM, SEATS, seatedOf, seatOf } from "./seats";

test.each([
  ["tokens", 200, 40],
  ["areas", 100, 20],
] as const)("greedy players leave everybody else their %s, and the DM the last ones", (what, max, forDm) => {
  const placed: (string | null)[] = [];
  const fill = (share: string) => {
    const before = placed.length;
    while (hasPlace(what, max, placed, share, SEATS)) placed.push(share);
    return placed.length - before;
  };
  expect(fill("druid")).toBeGreaterThanOrEqual(32);
  const others = Array.from({ length: SEATS - 1 }, (_, n) => `p${n}`);
  expect([...others, OTHERS].map(fill)).toEqual(Array(SEATS).fill(ROOM[what]));
  expect(placed.length).toBeLessThanOrEqual(max - forDm);
  // With a horde of the DM's on the board, the players share what is left but for the DM's last places.
  placed.splice(0, placed.length, ...Array(max / 2).fill(null));
  for (const share of others) fill(share);
  expect(fill(OTHERS)).toBeGreaterThan(1);
});

test("the first to hold a character and those whom the DM hands one have a seat, as long as they hold any", () => {
  const held: { device: string | null; seat: number }[] = [];
  for (let n = 0; n < 20; n++) held.push({ device: `d${n}`, seat: seatOf(held, `d${n}`) });
  expect([seatOf(held, "d3"), seatOf(held, "new")]).toEqual([4, 21]);
  held.push({ device: "mira", seat: 0 }, { device: "d0", seat: 1 });
  held[0] = { device: null, seat: 0 };
  expect([...seatedOf(held)].sort()).toEqual(["mira", ...Array.from({ length: 12 }, (_, n) => `d${n}`)].sort());
  held.pop();
  expect([seatedOf(held).has("d0"), seatedOf(held).has("d12")]).toEqual([false, true]);
});

test("whom the DM hands a character sits down behind a full table", async () => {
  const folder = await mkdtemp(join(tmpdir(), "table-"));
  const { save, assign, seated } = await openCharacters(folder);
  for (let n = 0; n <= SEATS; n++) await save(`c${n}`, {}, `d${n}`, true);
  await save("spare", {}, "d0", true);
  expect([seated().size, seated().has("d12")]).toEqual([SEATS, false]);
  await assign("spare", "d12");
  expect(seated().has("d12")).toBe(true);
  await rm(folder, { recursive: true });
});

test("however many devices come and go, those of players stay in the DM's list", async () => {
  let now = 1_000_000;
  const people = await openPeople(
    "nowhere",
    () => new Set(["mira"]),
    () => now,
  );
  for (const device of ["mira", ...Array.from({ length: 400 }, (_, n) => `d${n}`)]) {
    people.ping(device, true);
    now += 20_000;
  }
  const listed = people.list().map(({ device }) => device);
  expect([listed.length, listed.includes("mira"), listed.includes("d399")]).toEqual([300, true, true]);
});
