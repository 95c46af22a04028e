/*
 * Takes characters up and down in level through the level-up window and compares what is shown
 * with the saved record, which `openCharacter` reads. Choices are held in the window until
 * Confirm, so several tests look at the record before and after that tap. The button at the foot
 * names the next missing choice, and the tests follow its text from step to step. Other tests
 * cover scrolling, a roll card that must not hide that button, two windows open at once, and a
 * druid's beast forms.
 */
import type { Page } from "@playwright/test";
import type { CharacterRecord } from "../src/character/types";
import { dice, expect, test } from "./page";
import { APP, heroOf, openCharacter, openFromFile, playAlone } from "./phones";

const tap = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).first().tap();
const dialog = (page: Page, name: string) => page.getByRole("dialog", { name, exact: true });
const card = (page: Page, heading: string | RegExp) =>
  page.locator(".sheet .card", { has: page.getByRole("heading", { name: heading, exact: true }) });
/**
 * Found by its place and not by its name, since its label changes with each choice still to be
 * made.
 */
const confirm = (page: Page) => page.locator(".sheet .foot button");
const toast = (page: Page) => page.locator("#toast");
/**
 * The numbers matter further down: constitution 16 adds 3 hit points a level, and intelligence 14
 * adds 2 to the number of prepared spells.
 */
const base = { str: 14, dex: 14, con: 16, int: 14, wis: 12, cha: 8 };
const told: Partial<CharacterRecord> = { race: "Human", scoreMode: "manual", base };

/** Takes spells in the chooser that is open. */
async function learn(page: Page, ...names: string[]): Promise<void> {
  // The chooser must be open already. Each name is searched for first, so its button is in the
  // list when it is tapped.
  for (const name of names) {
    await page.getByRole("searchbox").fill(name);
    await tap(page, `Choose ${name}`);
  }
  await tap(page, "Done");
}

/** What a level up changes and a level down gives back. */
const standing = async (page: Page) => {
  const c = await openCharacter(page);
  const { cantrips, known, prepared, book } = c!.spells;
  return { classes: c!.classes, asi: c!.asi, feats: c!.feats, spells: { cantrips, known, prepared, book } };
};

test("a Wizard's level of a mix is taken, and given back", async ({ open }) => {
  const book = ["Shield", "Magic Missile", "Sleep", "Burning Hands", "Charm Person", "Identify", "Alarm", "Jump"];
  const spells = {
    cantrips: ["Light", "Mage Hand", "Fire Bolt"],
    known: [],
    prepared: book.slice(0, 4),
    book,
    swaps: 0,
  };
  const hero = heroOf(
    "Mirel",
    [
      ["Fighter", 3, "Champion"],
      ["Wizard", 2, "School of Evocation"],
    ],
    { ...told, spells, hp: { cur: 20, temp: 0, rolls: [], bonusPerLevel: 0 } },
  );
  const page = await openFromFile(open, hero);
  await expect(page.getByRole("heading", { name: "Level 5" })).toBeVisible();
  const before = await standing(page);

  await tap(page, "Level up →");
  const window = dialog(page, "Level 6");
  await tap(page, "Wizard 2 → 3");
  await expect(window).toContainText("Wizard level 3 · hit die d6 · total level 6");
  await expect(window.getByRole("button", { name: "Average +4" })).toHaveAttribute("aria-pressed", "true");
  await expect(card(page, "Spellcasting").locator("li").first()).toHaveText("NEW: you can now cast 2nd-level spells");
  await expect(confirm(page)).toHaveText("Choose 1 more prepared spell");
  await confirm(page).tap(); // leads to the choice that it names
  await learn(page, "Alarm");
  await expect(confirm(page)).toHaveText("Copy 2 more spells into your spellbook");
  await tap(page, /^Copy into spellbook/);
  await learn(page, "Web", "Misty Step");

  // Left without Confirm, nothing has happened; a roll is final.
  await tap(page, "Close");
  // Alarm, Web and Misty Step were chosen above, yet the record is unchanged.
  expect(await standing(page)).toEqual(before);
  await tap(page, "Level up →");
  await tap(page, "Wizard 2 → 3");
  await dice(page, [6, 6]);
  await tap(page, "Roll d6");
  await expect(window.getByRole("status")).toHaveText("rolled 6 on the d6: +9 hit points (6 + 3 CON)");
  // Once rolled, the average can no longer be taken in place of a poor result.
  await expect(window.getByRole("button", { name: "Average +4" })).toBeDisabled();
  await tap(page, /^Copy into spellbook/);
  // Web has to be copied before it can be prepared, as a Wizard prepares from the spellbook.
  await learn(page, "Web", "Misty Step");
  await tap(page, /^Prepare more spells/);
  await learn(page, "Web");
  await tap(page, "Confirm level 6");
  await expect(page.getByRole("heading", { name: "Level 6" })).toBeVisible();
  // The current hit points rise by the same 9 as the maximum: 20 + 9 = 29. The maximum is 13 for
  // the first Fighter level, 2 × 9 for the next two, 2 × 7 for the Wizard levels and 9 for this
  // one, 54 in all.
  await expect(page.locator("#hdrHP")).toHaveText("29/54");
  const after = await openCharacter(page);
  // The log keeps what this level gave, spell by spell, and that is what the level down below
  // takes back.
  expect(after?.levelLog?.["6"]).toEqual({
    cls: "Wizard",
    asi: [],
    book: ["Web", "Misty Step"],
    spells: { key: "prepared", names: ["Web"] },
  });

  // The listener must be in place before the tap. Without one, Playwright dismisses the question
  // by itself and the level would stay.
  page.once("dialog", (question) => {
    expect(question.message()).toContain("Level 6 gave the spells Web, Misty Step - that is taken back too.");
    void question.accept();
  });
  await tap(page, "Reduce this character's level by one");
  await expect(page.getByRole("heading", { name: "Level 5" })).toBeVisible();
  expect(await standing(page)).toEqual(before);
  expect((await openCharacter(page))?.levelLog).toEqual({});
});

test("a Fighter chooses a subclass, then a feat or an increase", async ({ open }) => {
  const page = await openFromFile(open, heroOf("Garrick", [["Fighter", 2]], told));
  await tap(page, "Level up →");
  await expect(confirm(page)).toHaveText("Choose your Martial Archetype");
  await tap(page, "Choose your Martial Archetype →");
  await tap(page, "Choose Champion");
  await expect(card(page, "New features")).toContainText("Improved Critical");
  // The subclass already shows its features in the window, but the record must not have it before
  // Confirm.
  expect((await openCharacter(page))?.subclass).toBe("");
  await tap(page, "Confirm level 3");
  // Polled, because the record may be written a moment after the tap.
  await expect.poll(async () => (await openCharacter(page))?.subclass).toBe("Champion");

  await page.locator("#charName").tap();
  await tap(page, "Level up");
  await expect(confirm(page)).toHaveText("Pick the ability scores to raise");
  const point = (which: string) => page.getByRole("combobox", { name: `${which} point` });
  await point("first").selectOption("Strength 14");
  await expect(confirm(page)).toHaveText("Pick both points - the same ability twice gives +2");
  // The same ability may be named twice, which makes one increase of 2, here from 14 to 16.
  await point("second").selectOption("Strength 14");
  await expect(confirm(page)).toHaveText("Confirm level 4");
  // Switching to a feat makes the two points just chosen count no longer, and the button asks for
  // a feat.
  await page.getByRole("combobox", { name: "what this level gives" }).selectOption("Take a feat");
  await expect(confirm(page)).toHaveText("Choose a feat, or switch back to the ability increase");
  await tap(page, "Choose feat…");
  await tap(page, "Take Grappler");
  expect((await openCharacter(page))?.pickEd.feats).toBeUndefined();

  await tap(page, "Confirm level 4");
  await expect.poll(async () => (await openCharacter(page))?.feats).toEqual(["Grappler"]);

  // Feats are taken and taken off beside the levels, too.
  const feats = page.locator("#pane-character .card", { has: page.getByRole("heading", { name: "Feats" }) });
  await tap(page, "Remove Grappler");
  await expect(feats).toContainText("None yet.");
  await tap(page, "+ Add feat");
  await tap(page, "Take Grappler");
  await expect(feats).toContainText("Grappler");
});

test("a choice far down the window leaves the player where it was made", async ({ open }) => {
  const page = await openFromFile(open, heroOf("Sable", [["Warlock", 2]], told));
  await tap(page, "Level up →");
  const pact = page.getByRole("button", { name: "Pact of the Blade", exact: true });
  // Scrolled beforehand, so that the tap itself has no reason to scroll and a change in `place`
  // can come only from the app.
  await pact.scrollIntoViewIfNeeded();
  const place = () => page.locator(".sheet").evaluate((box) => box.scrollTop);
  const before = await place();
  // Guards the test itself: in a window that is not scrolled, a jump to the top would go
  // unnoticed.
  expect(before).toBeGreaterThan(300);
  await pact.tap();
  await expect(pact).toHaveAttribute("aria-pressed", "true");
  expect(await place()).toBe(before);
});

test("a roll for hit points does not lie over the key that confirms the level", async ({ open }) => {
  const page = await playAlone(open, "Torva", { at: APP, device: "desktop" });
  await page.getByRole("button", { name: "Level up →" }).click();
  await page.getByRole("button", { name: "Roll d12" }).click();
  await expect(page.locator("#rollCard")).toBeVisible();
  const [roll, key] = [await page.locator("#rollCard").boundingBox(), await confirm(page).boundingBox()];
  // The lower edge of the roll card has to end above the upper edge of the button.
  expect(roll!.y + roll!.height).toBeLessThan(key!.y);
});

test("a level that another window has taken meanwhile is not written over", async ({ open }) => {
  const page = await openFromFile(open, heroOf("Garrick", [["Fighter", 1]], told));
  await tap(page, "Level up →");
  // Sharing the context means sharing storage, so this is a second window on the same character.
  // It is opened after the first has begun its level up at level 1.
  const other = await open(APP, { context: page.context(), device: "phone" });
  await tap(other, "Level up →");
  await tap(other, "Another class…");
  await tap(other, "Choose Barbarian");
  await tap(other, "Confirm level 2");
  // Waits until the other window's level is stored; otherwise the first Confirm could win and
  // there would be no conflict to test.
  await expect.poll(async () => (await openCharacter(page))?.level).toBe(2);
  await tap(page, "Confirm level 2");
  await expect(toast(page)).toHaveText("this character has changed meanwhile - open Level up again");
  // Only the Barbarian level is there; the Fighter level of the older window has left no trace.
  expect((await openCharacter(page))?.levelLog).toEqual({ "2": { cls: "Barbarian", asi: [] } });
});

test("a druid reads the very beast that was tapped", async ({ open }) => {
  // The 99 hit points tell this wolf from the rulebook's beast of the same name. If the app looked
  // it up by name alone, the wrong one could open.
  const wolf = { name: "Wolf", type: "beast", cr: 0.25, hp: 99, ac: 12, speed: "40 ft." };
  const page = await openFromFile(open, heroOf("Fen", [["Druid", 2, "Circle of the Land"]], told), {
    name: "Old Woods",
    monsters: [wolf],
  });
  await page.getByRole("tab", { name: "Traits" }).tap();
  await expect(
    page.locator("#pane-abilities .card", { has: page.getByRole("heading", { name: "Wild Shape" }) }),
  ).toContainText("CR 1/4 or lower, no flying speed, no swimming speed");
  await tap(page, "Browse beast forms");
  await page.getByRole("searchbox", { name: "search beasts" }).fill("Wolf");
  await tap(page, /^Wolf HOMEBREW/);
  await expect(dialog(page, "Wolf")).toContainText("HOMEBREW");
  await expect(dialog(page, "Wolf").locator(".facts")).toContainText("99");
  await tap(page, "Back");
  // Coming back from a beast starts a new search instead of keeping the old words.
  await expect(page.getByRole("searchbox", { name: "search beasts" })).toHaveValue("");
  await tap(page, "Close");
  await tap(page, "Use: take a form"); // leads there as well
  await expect(page.getByRole("searchbox", { name: "search beasts" })).toBeVisible();
  expect((await openCharacter(page))?.res).toEqual({ wild_shape: 1 });
});
