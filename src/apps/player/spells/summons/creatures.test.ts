import { expect, test, vi } from "vitest";
import type { MonsterRow } from "../../../../catalogue/rows";
import { isSummonSpell, resolveSummon, SUMMONS, summonMeta, summonSpec } from "./creatures";

const rows = [
  { name: "Owl", type: "Beast", cr: 0 },
  { name: "Wolf", type: "Beast", cr: 0.25, ac: 13, hp: 11 },
  { name: "Brown Bear", type: "Beast", cr: 1 },
  { name: "Ape", type: "Beast", cr: 1 },
  { name: "Mammoth", type: "Beast", cr: 6 },
  { name: "Dretch", type: "Fiend (Demon)", base_type: "Fiend", cr: 0.25 },
  { name: "Imp", type: "Fiend (Devil)", base_type: "Fiend", cr: 1 },
  { name: "Otherworldly Steed", type: "Celestial" },
] as MonsterRow[];

vi.mock("../../../../catalogue/data", async (original) => ({
  ...(await original<object>()),
  loadMonsters: () => Promise.resolve(rows),
}));

test("each spell lists what its printing summons", async () => {
  const names = async (spell: string, edition: "classic" | "one") =>
    (await resolveSummon(summonSpec(spell, edition)!)).map(({ name }) => name);
  expect(await names("Find Familiar", "classic")).toEqual(["Owl"]);
  expect(await names("Find Steed", "one")).toEqual(["Otherworldly Steed"]);
  expect(await names("Conjure Animals", "classic")).toEqual(["Ape", "Brown Bear", "Wolf", "Owl"]);
  expect(await names("Summon Lesser Demons", "one")).toEqual(["Dretch"]);
  expect([isSummonSpell("Conjure Animals", "classic"), isSummonSpell("Conjure Animals", "one")]).toEqual([true, false]);
  expect(isSummonSpell("Fireball", "one")).toBe(false);
});

test("how many are placed is fixed where the spell says so", () => {
  const counts = ["Find Familiar", "Flock of Familiars", "Summon Fey", "Conjure Animals"];
  expect(counts.map((spell) => summonSpec(spell, "classic")?.count)).toEqual([1, 3, 1, undefined]);
  expect(SUMMONS.size).toBe(26);
  expect(summonMeta(rows[1]!)).toBe("CR 1/4 · AC 13 · 11 hp");
  expect(summonMeta({})).toBe("CR — · AC — · — hp");
});
