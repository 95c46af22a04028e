import { readFileSync } from "node:fs";
import type { Page } from "@playwright/test";
import type { ItemRow } from "../src/catalogue/rows";
import type { InventoryEntry } from "../src/character/types";
import { snapshot } from "../src/rules/tables/items";
import { dice, expect, test } from "./page";
import { heroOf, openCharacter, playAtTable, sitAsDm } from "./phones";

const { items } = JSON.parse(readFileSync("data/items.json", "utf8")) as { items: ItemRow[] };

/** A thing as a Pack has it; one that the rules do not know was typed by hand. */
function carried(name: string, more: Partial<InventoryEntry> = {}): InventoryEntry {
  const row = items.find((item) => item.name === name);
  const made = { name, qty: 1, equipped: false, attuned: false, note: "", item: row ? snapshot(row) : {} };
  return { ...made, ...(!row && { custom: true as const }), ...more };
}

const many = (count: number) => Array.from({ length: count }, (_, i) => carried(`Pebble ${i}`));

const toast = (page: Page) => page.locator("#toast");
const tap = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).tap();
const openTab = (page: Page, name: string) => page.getByRole("tab", { name }).tap();
const thing = (page: Page, name: string) =>
  page.locator(".thing", { has: page.locator("summary .name", { hasText: name }) });
const coins = async (page: Page) => {
  const { gp, sp, cp } = (await openCharacter(page))!.coins;
  return [gp, sp, cp];
};
const saved = (page: Page) => expect(page.locator("#charName")).not.toHaveClass(/dirty/);

test("a purse pays with what it has, trades up, and is the same after a reload", async ({ open, table }) => {
  const hero = heroOf("Ana", [["Rogue", 1]], { coins: { pp: 0, gp: 1, ep: 0, sp: 167, cp: 0 } });
  const { page } = await playAtTable(open, table, hero);
  await openTab(page, "Pack");
  await tap(page, "Spend");
  await page.getByRole("spinbutton", { name: "GP" }).fill("2.5");
  await tap(page, "Take from purse");
  await expect(toast(page)).toHaveText(
    "whole coins only in GP - use the smaller coin for the rest; nothing was changed",
  );
  await page.getByRole("spinbutton", { name: "GP" }).fill("5");
  await tap(page, "Take from purse");
  await expect(page.getByRole("dialog")).toContainText(
    "You have too few GP. Pay 5 gp from your purse instead: you hand over 1 gp, 40 sp.",
  );
  await tap(page, "Pay it, with change");
  await expect(toast(page)).toHaveText("paid 5 gp - handed over 1 gp, 40 sp");
  await tap(page, "Trade up small coins");
  await expect(toast(page)).toHaveText("traded up: 12 gp / 120 sp");
  await saved(page);
  await page.reload();
  await expect.poll(() => openCharacter(page)).toBeTruthy();
  expect(await coins(page)).toEqual([12, 7, 0]);
});

test("armour from the Pack is on the sheet at once, and an Unarmored Defense comes back", async ({ open, table }) => {
  const hero = heroOf("Ana", [["Monk", 1]], {
    armor: "ud-monk",
    base: { str: 10, dex: 14, con: 12, int: 10, wis: 14, cha: 10 },
    // Its sheet wears no armour, whatever an older version left marked in the Pack.
    inventory: [
      carried("Chain Mail", { equipped: true }),
      carried("Leather Armor"),
      carried("Studded Leather Armor"),
      ...many(100),
    ],
  });
  const { page } = await playAtTable(open, table, hero);
  await openTab(page, "Pack");
  const find = page.getByPlaceholder("Find in your pack");
  const armour = page.locator("#hdrAC");
  const state = async () => {
    const { armor, inventory } = (await openCharacter(page))!;
    return [armor, ...inventory.filter(({ equipped }) => equipped).map(({ name }) => name)];
  };

  // One among a hundred: a few letters open it, and the next tap wears it.
  await find.tap();
  await find.pressSequentially("cha");
  await expect(page.getByText("1 of 103 match")).toBeVisible();
  await tap(page, "Equip");
  await expect(armour).toHaveText("16");
  await expect(thing(page, "Chain Mail")).toContainText("EQUIPPED");
  await find.fill("leath"); // of two, the one whose name begins so
  await tap(page, "Equip");
  await expect(armour).toHaveText("13");
  expect(await state()).toEqual(["leather", "Leather Armor"]);
  await tap(page, "Equipped");
  await expect(armour).toHaveText("14");
  expect(await state()).toEqual(["ud-monk"]);

  // What is typed is kept, and the tap that ends it still lands.
  await thing(page, "Leather Armor").getByLabel("Note").fill("from the crypt");
  await tap(page, "Equip");
  await expect(armour).toHaveText("13");
  expect((await openCharacter(page))?.inventory[1]).toMatchObject({ note: "from the crypt", equipped: true });
  await find.fill("no such");
  await expect(page.getByText('nothing in your pack matches "no such"')).toBeVisible();
});

test("a gift counts once, however often it comes", async ({ open, table, request }) => {
  const hero = heroOf("Ana", [["Fighter", 1]], { coins: { pp: 0, gp: 40, ep: 0, sp: 0, cp: 0 } });
  const { page, id } = await playAtTable(open, table, hero);
  const dm = await sitAsDm(request, table);
  const sword = { to: id, gid: "sword", item: { name: "Longsword" }, coins: { gp: -15 }, note: "well oiled" };
  await dm.give(sword);
  await expect(page.locator(".arrival")).toContainText("The DM gave you Longsword ×1 - paid 15 gp");
  await expect(page.locator(".arrival")).toContainText("well oiled");
  const again = () => table.tell({ t: "item:grant", from: "dm", ...sword });
  again();
  await openTab(page, "Pack");
  await expect(thing(page, "Longsword")).toBeVisible();
  await saved(page);
  await page.reload();
  await expect.poll(() => openCharacter(page)).toBeTruthy();
  await page.waitForFunction(() => globalThis.__jwp?.bus.linkState() === "up");
  again();
  await dm.give(sword);
  await dm.give({ to: id, gid: "silver", coins: { sp: 3 } });
  await expect(page.locator(".arrival")).toHaveText("The DM gave you 3 sp");
  const swords = (await openCharacter(page))?.inventory.filter(({ name }) => name === "Longsword");
  expect([swords, await coins(page)]).toMatchObject([[{ qty: 1 }], [25, 3, 0]]);
});

test("players give things away whole or not at all, and coins from whatever the purse holds", async ({
  open,
  table,
}) => {
  const inside = [carried("Rope", { inside: "backpack" }), carried("Bell", { inside: "backpack" })];
  const ana = heroOf("Ana", [["Fighter", 1]], {
    coins: { pp: 1, gp: 0, ep: 0, sp: 0, cp: 0 },
    inventory: [carried("Backpack", { note: "torn" }), ...inside],
  });
  const giver = await playAtTable(open, table, ana, { expects: [/^409 for POST .*transfer$/] });
  const full = await playAtTable(open, table, heroOf("Bo", [["Rogue", 1]], { inventory: many(299) }));
  const taker = await playAtTable(open, table, heroOf("Cleo", [["Bard", 1]]));
  const { page } = giver;
  const names = async (of: Page) => (await openCharacter(of))!.inventory.map(({ name }) => name);
  const to = page.getByRole("combobox", { name: "To", exact: true });
  const give = () => page.getByRole("dialog").getByRole("button", { name: "Give", exact: true }).tap();
  await openTab(page, "Pack");
  await thing(page, "Backpack").locator("summary").tap();
  await tap(page, "Give to…");
  await give();
  await expect(toast(page)).toHaveText("choose who gets it first");
  await expect(page.getByLabel("and what is inside (2): Rope, Bell")).toBeChecked();
  await to.selectOption({ label: "Bo" });
  await give();
  await expect(toast(page)).toHaveText("could not give Backpack to Bo: there is no room in the pack of Bo");
  expect([await names(page), (await names(full.page)).length]).toEqual([["Backpack", "Rope", "Bell"], 299]);

  await to.selectOption({ label: "Cleo" });
  await give();
  const what = "Backpack ×1 - with 2 things inside: Rope, Bell";
  await expect(toast(page)).toHaveText(`You gave Cleo ${what}`);
  await expect(taker.page.locator(".arrival")).toContainText(`Ana gave you ${what}`);
  expect([await names(page), await names(taker.page)]).toEqual([[], ["Backpack", "Rope", "Bell"]]);
  expect((await openCharacter(taker.page))?.inventory[2]?.inside).toBe("backpack");

  await tap(page, "Give");
  await to.selectOption({ label: "Cleo" });
  await page.getByRole("spinbutton", { name: "GP" }).fill("4");
  await give();
  await tap(page, "Give it, with change");
  await expect(taker.page.locator(".arrival").last()).toHaveText("Ana gave you 4 gp");
  expect([await coins(page), await coins(taker.page)]).toEqual([
    [6, 0, 0],
    [4, 0, 0],
  ]);
});

test("a potion heals once, and a mis-tap can be undone", async ({ open, table }) => {
  const hero = heroOf("Ana", [["Wizard", 5]], {
    hp: { cur: 3, temp: 0, rolls: [], bonusPerLevel: 0 },
    inventory: [
      carried("Potion of Healing", { qty: 2 }),
      carried("Wand of Magic Missiles", { chargesUsed: 2, equipped: true, note: "mine" }),
      carried("Backpack"),
    ],
  });
  const { page } = await playAtTable(open, table, hero);
  await openTab(page, "Pack");
  const potions = thing(page, "Potion of Healing");
  await potions.locator("summary").tap();
  await dice(page, [1, 4], [2, 4]);
  await page.getByRole("button", { name: "Drink: heal 2d4+2" }).evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await expect(page.locator("#hdrHP")).toHaveText("8/22");
  const undo = page.getByRole("status").filter({ hasText: "used one Potion of Healing (1 left)" });
  await undo.getByRole("button", { name: "Undo" }).tap();
  await expect(potions.locator(".many")).toHaveText("×2");
  await expect(page.locator("#hdrHP")).toHaveText("8/22");

  const wand = thing(page, "Wand of Magic Missiles");
  await wand.locator("summary").tap();
  await wand.getByRole("button", { name: "charge 5 of 7" }).tap();
  await expect(wand.locator("summary")).toContainText("2/7 charges");
  await wand.getByLabel("which container").selectOption("Backpack");
  await expect(thing(page, "Backpack")).toContainText("1 inside");
  await wand.getByRole("button", { name: "Remove from pack" }).tap();
  await expect(wand).toHaveCount(0);
  await tap(page, "Undo");
  await expect(toast(page)).toHaveText("back in your pack: Wand of Magic Missiles");
  const back = { chargesUsed: 5, equipped: true, note: "mine", inside: "backpack" };
  expect((await openCharacter(page))?.inventory[1]).toMatchObject(back);
});

test("things are found, bought and typed in; nobody pays for what has no room", async ({ open, table }) => {
  const hero = heroOf("Ana", [["Rogue", 1]], { coins: { pp: 0, gp: 5, ep: 0, sp: 0, cp: 0 }, inventory: many(298) });
  const { page } = await playAtTable(open, table, hero);
  await openTab(page, "Pack");
  const buy = async (what: string) => {
    await tap(page, "+ From the item list");
    await page.getByPlaceholder("search items…").fill(what.slice(0, 5));
    const switched = page.getByRole("dialog").getByLabel(/^Pay from my purse/);
    if (!(await switched.isChecked())) await switched.tap();
    await page
      .getByRole("button", { name: `Add ${what}`, exact: true })
      .first()
      .tap();
  };
  await buy("Dagger");
  await expect(toast(page)).toHaveText("Paid 2 gp for Dagger.");
  await buy("Chain Mail");
  await expect(toast(page)).toContainText("Chain Mail costs 75 gp and your purse holds 3 gp.");
  await page.keyboard.press("Escape");
  await tap(page, "+ Custom entry");
  await page.getByLabel("Name").fill("Odd key");
  await tap(page, "Add to pack");
  await expect(thing(page, "Odd key")).toBeVisible();
  await buy("Club");
  await expect(toast(page)).toHaveText("pack is full (300 entries)");
  expect(await coins(page)).toEqual([3, 0, 0]);
});

test("weapons are taken from the list, made up and changed", async ({ open, table }) => {
  const { page } = await playAtTable(open, table, heroOf("Ana", [["Fighter", 1]]));
  const attacks = page.locator("#pane-character .weapon");
  await tap(page, "+ Add weapon");
  await page.getByPlaceholder("search weapons").fill("longsw");
  await page
    .getByRole("button", { name: /^Longsword/ })
    .first()
    .tap();
  await expect(attacks).toContainText(["Longsword"]);
  await tap(page, "+ Add weapon");
  await tap(page, "Custom weapon…");
  const sheet = page.getByRole("dialog");
  await sheet.getByLabel("Name").fill("Boat hook");
  await sheet.getByLabel("Versatile").fill("1d10");
  await sheet.getByRole("button", { name: "Versatile" }).tap();
  await expect(sheet.getByRole("heading")).toHaveText("Boat hook");
  await expect(sheet.getByRole("status")).toContainText("versatile 1d10");
  await tap(page, "Done");
  await expect(attacks).toContainText(["Longsword", "Boat hook"]);
  await tap(page, "edit Boat hook");
  await tap(page, "Remove weapon");
  await expect(attacks).toHaveCount(1);
  expect((await openCharacter(page))?.inventory).toMatchObject([{ name: "Longsword", equipped: true }]);
});
