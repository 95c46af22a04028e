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
  const page = await building(open);
  await expect(row(page, "Race")).toHaveText("choose a race / species…");
  await pick(page, "Race", "Elf");
  await expect(row(page, "Race")).toHaveText("Elf  ·  2024 SRD52");
  await expect(row(page, "Lineage")).toHaveText("choose one of 3…");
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
