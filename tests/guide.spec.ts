import type { Page } from "@playwright/test";
import type { CharacterRecord } from "../src/character/types";
import { expect, type Open, test } from "./page";
import type { GuideKit } from "./pages/guide";
import { openCharacter } from "./phones";

declare const kit: GuideKit;

const tap = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).tap();
const toast = (page: Page) => page.locator("#toast");
const dialog = (page: Page, name: string) => page.getByRole("dialog", { name, exact: true });
const tally = (page: Page) => page.locator(".tally");
const line = (page: Page, name: string) =>
  page.locator(".pick", { has: page.locator(".name").getByText(name, { exact: true }) });

const scores = { str: 10, dex: 10, con: 10, int: 10, wis: 10, cha: 10 };

/** A phone on which a character has got this far. */
async function building(open: Open, given: Partial<CharacterRecord> = {}): Promise<Page> {
  const page = await open("/guide.html", { device: "phone" });
  await page.waitForFunction(() => "kit" in globalThis && globalThis.__jwp);
  await page.evaluate((given) => kit.begin(given), given);
  return page;
}

/** What a picker handed over. */
const taken = (page: Page) => page.evaluate(() => (globalThis as { taken?: unknown }).taken);

test("a row is searched for, read in another printing and taken in that one", async ({ open }) => {
  const page = await building(open);
  await page.evaluate(async () => {
    const items = await kit.loadClasses();
    const odd: (typeof items)[number] = { name: "Odd Mage", source: "XUA", edition: "one", ua: true };
    kit.browsePicker({
      title: "Class",
      items: [...items, odd],
      charEd: "one",
      isChosen: (row) => row.name === "Wizard" && row.edition === "one",
      disabled: (row) => (row.name === "Monk" ? "needs DEX 13" : null),
      detail: (row, box) => {
        if (row.name === "Rogue") throw new Error("no record");
        box.append(`${row.edition} ${row.hit_die}`);
      },
      onPick: (row) => {
        Object.assign(globalThis, { taken: [row.name, row.edition] });
      },
    });
  });
  await expect(tally(page)).toHaveText("showing 12 of 12 · 2024 printing · 1 UA hidden");
  await expect(page.getByRole("searchbox")).not.toBeFocused();
  await page.getByText("show UA (1)").tap();
  await expect(tally(page)).toHaveText("showing 13 of 13 · 2024 printing");
  await page.getByRole("button", { name: "All (25)" }).tap();
  await expect(line(page, "Wizard").locator(".badge")).toHaveText(["2024", "SRD52", "1 more printing", "CHOSEN"]);

  await page.getByRole("searchbox").fill("Ard");
  await expect(page.locator(".pick .name").first()).toHaveText("Bard");
  await expect(line(page, "Monk")).toHaveCount(0);
  await page.getByRole("searchbox").fill("no such thing");
  await expect(tally(page)).toHaveText("nothing matches. Try the All filter, or a different word");
  await page.getByRole("searchbox").fill("");

  await tap(page, "Choose Monk");
  await expect(toast(page)).toHaveText("Monk · needs DEX 13");
  await line(page, "Rogue").locator("summary").tap();
  await expect(line(page, "Rogue")).toContainText("detail unavailable: no record");
  await line(page, "Bard").locator("summary").tap();
  await expect(line(page, "Bard").locator(".detail")).toHaveText("one d8");
  await line(page, "Bard").getByRole("button", { name: "SRD51 · 2014" }).tap();
  await expect(line(page, "Bard").locator(".detail")).toHaveText("classic d8");
  await line(page, "Bard").locator(".take").tap();
  expect(await taken(page)).toEqual(["Bard", "classic"]);
  await expect(dialog(page, "Class")).toHaveCount(0);
});

test("a long list comes in pages, by kind and group, and stays open for more", async ({ open }) => {
  const page = await building(open);
  await page.evaluate(() => {
    const taken: string[] = [];
    Object.assign(globalThis, { taken });
    const items = Array.from({ length: 100 }, (_, i) => ({ name: `Gift ${i + 1}`, source: i < 25 ? "B" : "A" }));
    kit.browsePicker({
      title: "Gifts",
      items,
      stayOpen: true,
      groupOf: ({ source }) => (source === "B" ? "Other books" : ""),
      kinds: { of: ({ source }) => source },
      isChosen: ({ name }) => taken.includes(name),
      onPick: ({ name }) => {
        taken.push(name);
      },
    });
  });
  await tap(page, "Show 60 more (70 left)");
  await tap(page, "Show 10 more (10 left)");
  await expect(line(page, "Gift 16").locator("summary")).toBeFocused();
  await expect(page.getByRole("heading", { name: "Other books" })).toHaveCount(1);
  await page.getByRole("combobox", { name: "Type" }).selectOption("B (25)");
  await expect(tally(page)).toHaveText("showing 25 of 25");
  await tap(page, "Choose Gift 3");
  await tap(page, "Choose Gift 4");
  expect(await taken(page)).toEqual(["Gift 3", "Gift 4"]);
  await expect(page.locator(".badge.mine")).toHaveCount(2);
});

test("spells fill a list up to its number, and what no longer belongs can be taken off", async ({ open }) => {
  const page = await building(open, { cls: "Wizard", edition: "one" });
  await page.evaluate(async () => {
    const all = await kit.loadSpells();
    const taken = ["Fire Bolt", "Gone Spell", "Shield"];
    const news: string[] = [];
    Object.assign(globalThis, { taken, news });
    kit.chooseSpells({
      title: "Spellbook",
      need: 4,
      target: () => taken,
      ed: "one",
      exact: true,
      held: new Map([["alarm", "Magic Initiate"]]),
      poolFor: (edMode) => kit.spellPool(all, { ed: "one", edMode, clsName: "Wizard", level: "leveled", maxLevel: 2 }),
      onChange: () => news.push("change"),
      onDone: () => news.push("done"),
    });
  });
  await expect(tally(page)).toContainText("3 of 4 chosen · showing 30 of");
  const stray = page.locator(".pick", { hasText: "not on this list" });
  await expect(stray).toHaveCount(2);
  await tap(page, "Remove Fire Bolt");
  await tap(page, "Remove Gone Spell");
  await tap(page, "Choose Alarm");
  await expect(toast(page)).toHaveText("Alarm is already yours from Magic Initiate - choose another");
  await page.getByRole("button", { name: "2nd" }).tap();
  await expect(tally(page)).toContainText("matching, from");
  await expect(stray).toHaveCount(0);
  await page.getByRole("searchbox").fill("web");
  const web = line(page, "Web");
  await web.locator("summary").tap();
  await expect(web.locator("dl")).toContainText("2nd level");
  await web.locator(".take").tap();
  await expect(web.locator(".take")).toHaveText("Remove Web"); // and it is still open
  await page.getByRole("searchbox").fill("");
  await tap(page, "Done (2 still to pick)");
  await expect(toast(page)).toHaveText("choose exactly 4");
  await tap(page, "Choose Blur");
  await tap(page, "Choose Darkness");
  await tap(page, "Choose Invisibility");
  await expect(toast(page)).toHaveText("that is all 4, remove one first");
  await tap(page, "Done");
  expect(await taken(page)).toEqual(["Shield", "Web", "Blur", "Darkness"]);
  expect(await page.evaluate(() => (globalThis as unknown as { news: string[] }).news.at(-1))).toBe("done");
  await expect(dialog(page, "Spellbook")).toHaveCount(0);
});

const row = (page: Page, label: string) => page.locator(".chooser", { hasText: label }).getByRole("button").first();

/** Takes a row of the picker by its box. */
async function pick(page: Page, label: string, name: string, printing?: "2014" | "2024"): Promise<void> {
  await row(page, label).tap();
  if (printing) await page.getByRole("button", { name: new RegExp(`^${printing} `) }).tap();
  await tap(page, `Choose ${name}`);
}

test("species, class and background are picked, and the printing follows", async ({ open }) => {
  const page = await building(open, { raceSpells: { picks: { 0: ["Light"] } } });
  await expect(row(page, "Race")).toHaveText("choose a race / species…");
  await pick(page, "Race", "Elf");
  await expect(row(page, "Race")).toHaveText("Elf  ·  2024 SRD52");
  await expect(row(page, "Lineage")).toHaveText("choose one of 3…");
  expect(await openCharacter(page)).not.toHaveProperty("raceSpells"); // the new species would take them for its own
  await pick(page, "Lineage", "Wood Elf Lineage");
  await pick(page, "Background", "Sage");
  await pick(page, "Class", "Fighter", "2014");
  await expect(row(page, "Class")).toHaveText("Fighter  ·  2014 SRD51");
  expect(await openCharacter(page)).toMatchObject({
    edition: "classic",
    subrace: "Wood Elf Lineage",
    pickEd: { cls: { ed: "classic", source: "SRD51" }, background: { ed: "one", source: "SRD52" } },
  });

  // The picker opens on the printing that was just chosen. A species picked again asks for its subrace again.
  await pick(page, "Race", "Elf");
  await expect(row(page, "Subrace")).toHaveText("choose one of 1…");
});

test("another class asks before it ends what was chosen for the old one", async ({ open }) => {
  const before: Partial<CharacterRecord> = {
    edition: "one",
    cls: "Bard",
    level: 3,
    skills: ["arcana", "stealth", "athletics"],
    spells: { cantrips: ["Light", "Mending"], known: [], prepared: ["Sleep", "Heroism"], book: [], swaps: 0 },
  };
  const page = await building(open, before);
  await pick(page, "Class", "Wizard");
  const question = dialog(page, "Change class to Wizard?");
  await expect(question).toContainText(
    "It clears 4 spells and 2 class skills chosen for the old class (Arcana is kept).",
  );
  await tap(page, "Cancel");
  await expect(page.getByRole("dialog")).toHaveCount(0);
  expect(await openCharacter(page)).toMatchObject(before);

  await pick(page, "Class", "Wizard");
  await tap(page, "Change class");
  await expect(row(page, "Class")).toContainText("Wizard");
  expect(await openCharacter(page)).toMatchObject({ skills: ["arcana"], spells: { cantrips: [], prepared: [] } });
  await pick(page, "Wizard Subclass", "Evoker");
  await expect(row(page, "Wizard Subclass")).toHaveText("Evoker");
  expect((await openCharacter(page))?.pickEd.subclass).toEqual({ ed: "one", source: "SRD52" });
});

/** The block of a list of spells. */
const block = (page: Page, title: string) =>
  page.locator(".spells", { has: page.locator("b").getByText(title, { exact: true }) });
const card = (page: Page, heading: string | RegExp) =>
  page.locator(".card", { has: page.getByRole("heading", { name: heading, exact: true }) }).last();

/** A 2024 Wizard who was a sage. */
const wizard: Partial<CharacterRecord> = {
  edition: "one",
  cls: "Wizard",
  background: "Sage",
  race: "Human",
  pickEd: { race: { ed: "one", source: "SRD52" }, background: { ed: "one", source: "SRD52" } },
};

test("a species' feat is chosen with all that it asks for, and another one takes it away", async ({ open }) => {
  const page = await building(open, wizard);
  await expect(card(page, "Human grants an Origin feat")).toContainText("You gain an Origin feat of your choice");
  const pickCantrip = async (feat: string | RegExp, cantrip: string) => {
    await card(page, feat).getByRole("button", { name: "Choose… Cantrips" }).tap();
    await tap(page, `Choose ${cantrip}`);
    await tap(page, "Close");
  };
  await pickCantrip("Magic Initiate (Wizard)", "Fire Bolt");
  await tap(page, "Choose your feat");
  await expect(dialog(page, "Origin feats")).toContainText("The 4 Origin feats — what this grant allows.");
  await tap(page, "Take Magic Initiate"); // the background gives it for the Wizard's list
  await page.getByLabel("Magic Initiate spell list").selectOption("Cleric");
  await pickCantrip(/^Magic Initiate$/, "Guidance");
  expect((await openCharacter(page))?.featSpells).toMatchObject({
    "Magic Initiate": { list: "Cleric", cantrips: ["Guidance"] },
    "Magic Initiate; Wizard": { list: "Wizard", cantrips: ["Fire Bolt"] },
  });
  await tap(page, "Change feat");
  await tap(page, "Take Skilled");
  const skilled = card(page, "Skilled");
  await expect(skilled).toContainText("Your Human grant.");
  await expect(skilled.getByRole("button", { name: "Arcana" })).toBeDisabled();
  for (const name of ["Stealth", "Lute", "Insight", "Nature"]) await tap(page, name);
  await expect(toast(page)).toHaveText("Skilled gives 3, untap one first");
  expect(await openCharacter(page)).toMatchObject({ featSkills: { Skilled: ["stealth", "Lute", "insight"] } });

  await tap(page, "Change feat");
  await tap(page, "Take Alert");
  await expect(card(page, "Alert")).toContainText("Your Human grant.");
  expect(await openCharacter(page)).toMatchObject({
    feats: ["Alert"],
    featSkills: {},
    choices: { "race:featgrant": ["Alert"] },
    pickEd: { feats: { Alert: { ed: "one", source: "SRD52" } } },
  });
});

test("a feat of one's choice is answered by one that is held, and open again without it", async ({ open }) => {
  const page = await building(open, { ...wizard, race: "Orc", feats: ["Origin feat of your choice", "Alert"] });
  const grant = card(page, "Your feat grant: an Origin feat of your choice");
  await grant.getByRole("button", { name: "Alert" }).tap();
  await expect(grant).toContainText("Chosen: Alert");
  await tap(page, "Remove Alert");
  await grant.getByRole("button", { name: "Choose an Origin feat" }).tap();
  await tap(page, "Take Savage Attacker");
  await expect(grant).toContainText("Chosen: Savage Attacker");
  expect((await openCharacter(page))?.feats).toEqual(["Origin feat of your choice", "Savage Attacker"]);
});

test("a feat's spells are chosen beside those of the class", async ({ open }) => {
  const spells = { cantrips: ["Light"], known: [], prepared: [], book: [], swaps: 0 };
  const page = await building(open, { ...wizard, spells });
  const feat = card(page, "Magic Initiate (Wizard)");
  await expect(feat).toContainText("Not chosen yet - set to Intelligence, the Wizard’s own. Change it if you like.");
  await feat.getByRole("combobox").selectOption("Wisdom");
  await expect(feat).not.toContainText("Not chosen yet");
  await feat.getByRole("button", { name: "Choose… Cantrips" }).tap();
  await tap(page, "Choose Light");
  await expect(toast(page)).toHaveText("Light is already yours from Wizard - choose another");
  await tap(page, "Choose Mending");
  await tap(page, "Remove Mending");
  await tap(page, "Choose Mending"); // it is not held elsewhere because it was chosen here
  await tap(page, "Choose Fire Bolt");
  await tap(page, "Done");
  await expect(feat.locator(".chips .badge")).toHaveText(["Mending", "Fire Bolt"]);
  expect((await openCharacter(page))?.featSpells).toEqual({
    "Magic Initiate": { ability: "wis", list: "Wizard", cantrips: ["Mending", "Fire Bolt"] },
  });
});

test("a grant offers what it allows, and the Warlock's book is filled beside the class's lists", async ({ open }) => {
  const page = await building(open, {
    ...wizard,
    cls: "Warlock",
    feats: ["Fey Touched"],
    choices: { "class:optfeat:warlock:ei": ["Pact of the Tome"] },
  });
  await expect(card(page, "Fey Touched").locator(".badge")).toHaveText("Misty Step (1/long rest)");
  await tap(page, "Choose… An Enchantment or Divination 1st-level spell");
  await expect(dialog(page, "Fey Touched: Enchantment or Divination 1st-level spell")).toContainText("1/long rest.");
  await expect(line(page, "Shield")).toHaveCount(0);
  await tap(page, "Choose Sleep");
  await tap(page, "Done");
  await tap(page, "Choose… 3 cantrips");
  for (const name of ["Mage Hand", "Guidance", "Fire Bolt"]) await tap(page, `Choose ${name}`);
  await tap(page, "Done");
  await expect(block(page, "3 cantrips").locator(".badge")).toHaveText(["Mage Hand", "Guidance", "Fire Bolt"]);
  await tap(page, "Choose… 2 1st-level ritual spells");
  await tap(page, "Choose Alarm");
  await tap(page, "Close");
  await block(page, "Cantrips").last().getByRole("button").tap();
  await tap(page, "Choose Mage Hand");
  await expect(toast(page)).toHaveText("Mage Hand is already yours from Book of Shadows - choose another");
  expect(await openCharacter(page)).toMatchObject({
    featSpells: { "Fey Touched": { picks: { 1: ["Sleep"] } } },
    tomeSpells: { picks: { 0: ["Mage Hand", "Guidance", "Fire Bolt"], 1: ["Alarm"] } },
  });
});

test("a feat taken on the sheet asks for its increase at once", async ({ open }) => {
  const page = await building(open, { ...wizard, race: "Orc", cls: "Fighter", level: 4, base: { ...scores, str: 15 } });
  await expect(() => page.evaluate(() => kit.takeFeat())).toPass(); // once the rules are there
  await line(page, "Boon of Fate").locator("summary").tap();
  await expect(line(page, "Boon of Fate")).toContainText("You do not meet this prerequisite, needs level 19.");
  await tap(page, "Take Grappler");
  const increase = dialog(page, "Grappler · ability increase");
  await expect(increase).toContainText("+1 to one of STR, DEX. A feat's increase stops at 20.");
  await increase.getByRole("combobox").selectOption("Strength");
  await tap(page, "Save");
  await expect(page.getByRole("dialog")).toHaveCount(0);
  expect(await openCharacter(page)).toMatchObject({
    feats: ["Grappler"],
    abilityPicks: { "feat:Grappler": [{ str: 1 }] },
  });
  await expect(card(page, "Grappler").getByRole("combobox")).toHaveValue("Strength 16");
});

test("a Wizard prepares from the book, and nothing on a list is out of reach", async ({ open }) => {
  const book = ["Alarm", "Shield", "Sleep"];
  const spells = { cantrips: [], known: [], prepared: ["Shield", "Grease"], book, swaps: 0 };
  const page = await building(open, { ...wizard, spells });
  await expect(block(page, "Spellbook")).toContainText("3 / 6");
  await tap(page, "Choose… Prepared spells");
  await expect(page.locator(".pick .name")).toHaveText(["Grease", "Alarm", "Shield", "Sleep"]);
  await tap(page, "Remove Grease");
  await tap(page, "Choose Sleep");
  await tap(page, "Done (2 still to pick)");
  await expect(block(page, "Prepared spells").locator(".badge")).toHaveText(["Shield", "Sleep"]);
});

test("in a mix each class fills its own lists, from the first tap on", async ({ open }) => {
  const spells = { cantrips: ["Light", "Guidance"], known: [], prepared: ["Bless"], book: [], swaps: 0 };
  const page = await building(open, {
    edition: "classic",
    race: "Half-Elf",
    background: "Acolyte",
    spells,
    classes: [
      { cls: "Cleric", subclass: "Life Domain", level: 1, source: null },
      { cls: "Wizard", subclass: "", level: 3, source: null },
    ],
  });
  await expect(page.getByText("Highest slot level right now: 2.")).toBeVisible();
  await expect(block(page, "Cleric 1 · Cantrips")).toContainText("2 / 3");
  await tap(page, "Choose… Wizard 3 · Cantrips");
  await tap(page, "Choose Light");
  await expect(toast(page)).toHaveText("Light is already yours from Cleric - choose another");
  await tap(page, "Choose Fire Bolt");
  await tap(page, "Close"); // leaving in another way than by Done keeps the pick
  await expect(block(page, "Wizard 3 · Cantrips").locator(".badge")).toHaveText(["Fire Bolt"]);
  expect(await openCharacter(page)).toMatchObject({
    spells: {
      cantrips: ["Light", "Guidance", "Fire Bolt"],
      prepared: ["Bless"],
      byClass: { cleric: { cantrips: ["Light", "Guidance"] }, wizard: { cantrips: ["Fire Bolt"] } },
    },
  });

  // Another first class ends the old one's spells, and those alone.
  await pick(page, "Class", "Fighter");
  await expect(dialog(page, "Change class to Fighter?")).toContainText("It clears 3 spells chosen for the old class.");
  await tap(page, "Change class");
  await expect(row(page, "Class")).toContainText("Fighter");
  expect((await openCharacter(page))?.spells).toMatchObject({ cantrips: ["Fire Bolt"], prepared: [] });
});
