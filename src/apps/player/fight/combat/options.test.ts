import { expect, test, vi } from "vitest";
import { heroSheet } from "../../../../../tests/heroes";
import type { Sheet } from "../../../../rules/types";
import { optionsNow, optionsOf } from "./options";

const app = vi.hoisted(() => ({ edited: [] as (() => void)[], reads: [] as ((s: unknown) => void)[] }));
vi.mock("../../app/app", () => ({ onChar: (fn: () => void) => app.edited.push(fn) }));
vi.mock("../../../../catalogue/data", async (actual) => ({ ...(await actual<object>()), loadSpells: async () => [] }));
vi.mock("../../../../rules/sheet", async (actual) => ({
  ...(await actual<object>()),
  loadSheet: () => new Promise((done) => app.reads.push(done)),
}));

const edit = () => {
  for (const fn of app.edited) fn();
};
const hero = (id: string, weapon: string): Sheet => {
  const s = heroSheet({ mix: "Fighter 1", weapons: [weapon] });
  s.char.id = id;
  return s;
};
const names = ({ options }: { options: { id: string; name: string }[] }) =>
  options.filter(({ id }) => id.startsWith("w:0")).map(({ name }) => name);

test("options are worked out once an edit, and one that an edit or another character overtook is nobody's", async () => {
  const [ana, edited, rook] = [hero("Ana", "Longsword"), hero("Ana", "Mace"), hero("Rook", "Club")];
  const first = optionsOf(ana.char);
  expect(optionsOf(ana.char)).toBe(first);
  edit();
  const second = optionsOf(edited.char);
  expect(app.reads).toHaveLength(2);
  app.reads[1]!(edited);
  expect(names(await second)).toEqual(["Mace"]);
  app.reads[0]!(ana); // what was read before the edit comes last
  await first;
  expect([names(optionsNow(ana.char)), optionsNow(ana.char).isFresh]).toEqual([["Mace"], true]);

  const other = optionsOf(rook.char);
  expect(names(optionsNow(rook.char))).toEqual([]);
  app.reads[2]!(rook);
  expect(names(await other)).toEqual(["Club"]);
  expect(names(optionsNow(ana.char))).toEqual([]);
  expect((await optionsOf(rook.char)).options.some(({ id }) => id === "std:attack")).toBe(false);

  // Potions are offered by name, as long as there are any.
  const potion = async (...names: string[]) => {
    edit();
    const drinker = hero("Rook", "Club");
    drinker.char.inventory = names.map((name) => ({ name, qty: 1, item: { type: "Potion" } }) as never);
    const coming = optionsOf(drinker.char);
    app.reads.at(-1)!(drinker);
    return (await coming).options.flatMap(({ std, name }) => (std === "potion" ? name : []));
  };
  expect([await potion(), await potion("Potion of Healing"), await potion("Potion of Speed", "Philter")]).toEqual([
    [],
    ["Potion of Healing"],
    ["Potions"],
  ]);
});
