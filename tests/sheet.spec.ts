/*
 * Plays through the character sheet on phone and desktop, with named dice, and compares what it
 * shows and sends with the rules. A character comes by name or from heroOf and is opened alone,
 * from a file or at a table. At a table, heard gives the messages of one type that the page has
 * sent, and sitAsDm adds a second party whose messages change the sheet from outside. Many
 * controls carry their numbers in their names, so finding a button by its exact name already
 * checks the arithmetic behind it.
 */
import type { Page } from "@playwright/test";
import type { CharacterRecord } from "../src/character/types";
import { dice, expect, test } from "./page";
import { APP, heroOf, openCharacter, openFromFile, playAlone, playAtTable, sitAsDm } from "./phones";

const sheet = (page: Page) => page.locator("#pane-character");
/**
 * Finds a card by its heading. When the heading changes or goes, the locator matches nothing,
 * which the tests use to see that a state has ended.
 */
const card = (page: Page, heading: string) =>
  sheet(page).locator(".card", { has: page.getByRole("heading", { name: heading }) });
/**
 * Tapping needs a context with touch, so the test on a desktop passes "click".
 */
const press = (page: Page, name: string | RegExp, how: "tap" | "click" = "tap") =>
  page.getByRole("button", { name, exact: true })[how]();

/** A 2014 elf with Constitution +3. */
const elf = (classes: Parameters<typeof heroOf>[1], given: Partial<CharacterRecord> = {}): CharacterRecord =>
  heroOf("Ilse", classes, {
    race: "Elf",
    subrace: "High",
    base: { str: 10, dex: 12, con: 16, int: 14, wis: 14, cha: 10 },
    ...given,
  });

test("the Barbarian rolls with the numbers of the sheet, alone", async ({ open }) => {
  const page = await playAlone(open, "Torva", { at: APP });
  // A list of texts checks number and order too, so an extra or moved card fails here.
  await expect(sheet(page).getByRole("heading")).toHaveText([
    "At the table",
    "Attacks & weapons",
    "Rest",
    "Level 1",
    "Defense",
    "Feats",
    "Gifts & options",
  ]);
  const detail = page.locator("#rollCard .rc-detail");

  // Every control says what it throws, with the true numbers of the sheet.
  for (const name of [
    "Roll initiative, +1",
    "Roll Strength save, +5, proficient",
    "Roll Dexterity save, +1",
    "Roll Constitution save, +4, proficient",
    "Roll Intelligence save, -1",
    "Greataxe: 1d12+3 damage",
    "Javelin: ATK +5",
  ]) {
    await expect(sheet(page).getByRole("button", { name, exact: true })).toBeVisible();
  }

  // A choice of mode is for one roll.
  await sheet(page).getByRole("button", { name: "Advantage", exact: true }).first().tap();
  await dice(page, [4, 20], [17, 20]);
  await press(page, "Roll Intelligence save, -1");
  // Advantage takes the 17, and 17 - 1 is 16.
  await expect(detail).toHaveText("d20 (4, 17 → 17) -1 = 16 · Advantage");
  await expect(sheet(page).locator(".modes").first().getByRole("button", { pressed: true })).toHaveText("Normal");

  // A critical hit doubles the dice of that weapon's next damage, and only those.
  await dice(page, [20, 20]);
  await press(page, "Greataxe: ATK +5");
  await expect(page.locator("#rollCard")).toContainText("Greataxe attack — CRIT");
  // The critical hit calls for two d12, while the +3 is added once: 7 + 9 + 3 is 19.
  await dice(page, [7, 12], [9, 12]);
  await press(page, "Greataxe: 2d12+3 damage, critical hit");
  await expect(detail).toHaveText("2d12 (7, 9) +3 = 19");
  await expect(page.getByRole("button", { name: "Greataxe: 1d12+3 damage", exact: true })).toBeVisible();
  await press(page, "+ Unarmed strike");
  // Flat damage without a die: 1 and the Strength modifier of 3. It also shows that the critical
  // hit did not carry over to another weapon.
  await press(page, "Unarmed Strike: 4 damage");
  await expect(page.locator("#rollCard")).toContainText("Unarmed Strike damage (bludgeoning)");
  await expect(page.getByRole("button", { name: "+ Unarmed strike" })).toHaveCount(0);
  // The button's name tells the present grip, so the second press can find its button only if the
  // first one has switched it.
  await press(page, "One hand 1d6+3 · tap for two hands 1d8+3");
  await press(page, "Two hands 1d8+3 · tap for one hand 1d6+3");
});

test("the Barbarian falls, gets up, rests and is there tomorrow", async ({ open }) => {
  const page = await playAlone(open, "Torva", { at: APP });
  await press(page, /^Hit points: .*open to change/);
  // 10 and then 5 are more than the 14 hit points of this Barbarian, so the second press brings up
  // the question that Fall answers.
  await press(page, "−10");
  await press(page, "−5");
  await press(page, "Fall"); // an orc might stay on its feet
  await press(page, "Close");
  const down = card(page, "Unconscious - dying");
  await expect(down).toContainText("Death saves: 0 of 3 succeeded · 0 of 3 failed");
  await dice(page, [1, 20]);
  await down.getByRole("button", { name: "Roll death save" }).tap();
  // A natural 1 counts as two failed death saves.
  await expect(down).toContainText("2 of 3 failed");
  await dice(page, [20, 20]);
  await down.getByRole("button", { name: "Roll death save" }).tap();
  await expect(down).toHaveCount(0);

  await dice(page, [6, 12]);
  await press(page, "Spend a Hit Die (d12+2)");
  // The natural 20 left 1 hit point, and the Hit Die adds 6 + 2, which makes 9.
  await expect(page.locator("#hdrHP")).toHaveText("9/14");
  await expect(card(page, "Rest")).toContainText("Spent this rest: d12 6 + 2 = 8 Healed 8");
  // At level 1 there is a single Hit Die, and it is now spent.
  await expect(page.getByRole("button", { name: "Spend a Hit Die (d12+2)" })).toBeDisabled();
  await press(page, "Long rest");
  await press(page, "Take a long rest");
  // From 9 to 14 are 5 hit points. Title and details stand in separate elements, so their texts
  // meet without a space.
  await expect(page.locator("#jwMoment")).toHaveText("Long rest+5 HP · 1 hit die");
  await expect(card(page, "Rest")).toContainText("Hit Dice: 1 of 1 left");

  await press(page, "Inspiration: none - tap if you gain it");
  // The name loses its mark once the change is saved. Reloading before that could lose the
  // Inspiration just gained.
  await expect(page.locator("#charName")).not.toHaveClass(/dirty/);
  await page.reload();
  await expect(page.getByRole("button", { name: "Inspiration: yes - tap to spend" })).toBeVisible();
});

test("only who takes up a shield without training is warned", async ({ open }) => {
  const page = await openFromFile(open, elf([["Wizard", 1]], { edition: "one" }));
  const defense = card(page, "Defense");
  await expect(defense).toContainText("Class armor proficiency: none");
  // Lacking the training is no reason to warn as long as no shield is carried.
  await expect(defense.locator(".warn")).toHaveCount(0);
  await defense.getByLabel("shield (no training: +0)").tap();
  await expect(defense.locator(".warn")).toContainText("No Shield training.");
});

test("the initiative tile throws once a key press, and the table hears it", async ({ open, table, request }) => {
  const { page, id, heard } = await playAtTable(open, table, elf([["Fighter", 1]]), { device: "desktop" });
  // Dexterity 12 and the elf's +2 make 14, a modifier of +2.
  const tile = page.getByRole("button", { name: "Roll initiative, +2" });
  await tile.press("Enter");
  await expect
    .poll(() => heard("roll:report"))
    .toMatchObject([{ kind: "initiative", expr: "1d20+2", note: "Initiative" }]);

  // What a key has switched keeps the focus while the sheet is drawn anew.
  await page.getByRole("button", { name: "Inspiration: none - tap if you gain it" }).press("Space");
  await expect(page.getByRole("button", { name: "Inspiration: yes - tap to spend" })).toBeFocused();
  // Still one report: the key did not throw twice, and switching Inspiration is no roll.
  expect(heard("roll:report")).toHaveLength(1);

  // A gift from the DM comes between the press and its release: the press still counts, and then the sheet shows the gift.
  await press(page, "Inspiration: yes - tap to spend", "click");
  const dm = await sitAsDm(request, table);
  // Press and release are separate steps here, to leave room for the gift between them. A sheet
  // redrawn at once would replace the button under the pointer, and the click would be lost.
  await page.getByRole("button", { name: "Roll Wisdom save, +2" }).hover();
  await page.mouse.down();
  await dm.say({ t: "insp:give", charId: id });
  // The toast proves that the gift has arrived while the button is still held down.
  await expect(page.locator("#toast")).toContainText("the DM gave you Inspiration");
  await page.mouse.up();
  await expect.poll(() => heard("roll:report")).toHaveLength(2);
  await expect(page.getByRole("button", { name: "Inspiration: yes - tap to spend" })).toBeVisible();

  // A condition tells beside the rolls what it does to them, for as long as it lasts.
  const token = { id: `pc:${id}`, name: "Ilse", gx: 1, gy: 1, cells: 1 as const, color: "#aabbcc" };
  // The token's id is built from the character's id, which is how its conditions find the right
  // sheet.
  await dm.say({ t: "mini:add", mini: { ...token, conds: [{ id: "poisoned", rounds: null, save: null }] } });
  await expect(card(page, "Attacks & weapons")).toContainText("Poisoned: Disadvantage on attack rolls (from the DM)");
  await dm.say({ t: "mini:update", id: token.id, conds: [] });
  await expect(card(page, "Attacks & weapons")).not.toContainText("Poisoned");
});

test("Hit Dice of a mix: each press counts, and the largest come back first", async ({ open, table, request }) => {
  // Says how many Hit Dice are spent but not of which size. The sheet takes them from the largest,
  // so all three d8 count as used and both d6 are left.
  const hp = { cur: 3, temp: 0, rolls: [], bonusPerLevel: 0, hdSpent: 3 };
  const ilse = elf(
    [
      ["Cleric", 3],
      ["Wizard", 2],
    ],
    { hp },
  );
  const { page, id, heard } = await playAtTable(open, table, ilse);
  const spent = async () => (await openCharacter(page))?.hp;
  const small = page.getByRole("button", { name: "Spend a Hit Die (d6+3) ×2 of 2" });
  await expect(page.getByRole("button", { name: "Spend a Hit Die (d8+3) ×0 of 3" })).toBeDisabled();

  await dice(page, [2, 6], [5, 6]);
  // Clicks three times within one call, without waiting for the sheet to be drawn anew. The third
  // must find no die left, even if the button does not look disabled yet.
  await small.evaluate((button: HTMLElement) => {
    button.click();
    button.click();
    button.click(); // none is left for it
  });
  // The two dice heal 2 + 3 and 5 + 3, together 13, which lifts 3 to 16.
  await expect.poll(spent).toMatchObject({ cur: 16, hdSpent: 5, hdSpentBy: { 8: 3, 6: 2 } });
  await expect(card(page, "Rest")).toContainText("d6 2 + 3 = 5 · d6 5 + 3 = 8 Healed 13");

  const dm = await sitAsDm(request, table);
  const fight = { active: true, round: 2, turnIdx: 0, order: [{ miniId: "wolf", name: "Wolf", init: 9 }] };
  // The wolf is placed first, because the order of the fight refers to it by its id.
  await dm.say({ t: "mini:add", mini: { id: "wolf", name: "Wolf", gx: 1, gy: 1, cells: 1, color: "#aabbcc" } });
  await dm.say({ t: "combat:set", combat: fight });
  await expect(card(page, "Rest")).toContainText("Not during a fight - rest when the DM ends it.");
  await expect(page.getByRole("button", { name: "Long rest" })).toBeDisabled();
  await dm.say({ t: "combat:set", combat: { ...fight, active: false } });
  await press(page, "Long rest");
  await press(page, "Take a long rest");
  await expect(page.locator("#jwMoment")).toContainText("2 hit dice");
  // Of five Hit Dice, half rounded down come back, so two. Both are d8: of the three spent one
  // remains, and the two d6 stay spent.
  expect(await spent()).toMatchObject({ hdSpent: 3, hdSpentBy: { 8: 1, 6: 2 }, deathSaves: { s: 0, f: 0 } });
  await expect.poll(() => heard("rest:taken")).toMatchObject([{ charId: id, kind: "long" }]);
});
