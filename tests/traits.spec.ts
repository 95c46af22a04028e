/*
 * Plays through what a character sheet offers in its Traits and Skills tabs, and what a creature's
 * statblock shows. Most flows build a hero with chosen classes, scores and hit points, open the
 * sheet, fix the next dice and compare the resulting texts with numbers that follow from the
 * rules. Content packs and deliberately malformed creatures test how unknown or incomplete data is
 * shown. Within a flow, spent uses, slots and pools carry over, so the order of the steps matters.
 */
import type { Page } from "@playwright/test";
import type { MonsterRow } from "../src/catalogue/rows";
import type { CharacterRecord } from "../src/character/types";
import { dice, expect, type Open, test } from "./page";
import type { SheetKit } from "./pages/sheet";
import { heroOf, openCharacter, openFromFile, PLAYER, playAtTable } from "./phones";

/**
 * A type for a global of the page. It has a value inside callbacks given to evaluate, which run in
 * the browser, and none in the test process.
 */
declare const kit: SheetKit;

const base = { str: 14, dex: 12, con: 16, int: 14, wis: 14, cha: 14 };
const dragonborn = { race: "Dragonborn", subrace: "Red" };
const hp = (cur: number) => ({ cur, temp: 0, rolls: [], bonusPerLevel: 0 });
/**
 * Without first(), an action fails when two buttons share the name, so a lookup here also proves
 * that the name is unique at that moment.
 */
const named = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const tap = (page: Page, name: string | RegExp) => named(page, name).tap();
const detail = (page: Page) => page.locator("#rollCard .rc-detail");
/**
 * The name must match a whole text inside the line, so a feature that merely mentions another one
 * is not picked up.
 */
const line = (page: Page, name: string) =>
  page.locator("#pane-abilities .line", { has: page.getByText(name, { exact: true }) });

/** What a Dragonborn can do with its breath. */
const breath = (page: Page) => line(page, "Breath Weapon").locator(".row");

/** A phone with the Traits tab of a character. */
async function traitsOf(open: Open, hero: CharacterRecord, pack?: object): Promise<Page> {
  const page = await openFromFile(open, hero, pack);
  await page.getByRole("tab", { name: "Traits" }).tap();
  return page;
}

test("uses are spent, given back and put to work", async ({ open }) => {
  const page = await traitsOf(
    open,
    heroOf(
      "Garrick",
      [
        ["Fighter", 1],
        ["Wizard", 4],
      ],
      { ...dragonborn, base, hp: hp(37), slots: [1, 1, 0, 0, 0, 0, 0, 0, 0] },
    ),
  );
  // Constitution 16 gives +3 for each level. The maximum is 10 + 3 for the first fighter level and
  // 4 × (4 + 3) for the wizard levels, 41 in all, so 37 leaves 4 to heal.
  const pane = page.locator("#pane-abilities");
  const entry = pane.locator("details", { hasText: "Second Wind" });
  await entry.locator("summary").tap();
  await expect(entry.getByRole("button", { name: "1d10+1" })).toBeVisible();
  const place = () => pane.evaluate(({ scrollTop }) => scrollTop);

  // A square spends up to itself, a spent one gives back; what was open stays open.
  const use = (state: string) => named(page, `Second Wind use 1 of 1, ${state}`);
  // The state is part of the button's name, so each press is followed by a lookup under the new
  // name. Focus has to be on that button, or somebody using the keyboard would lose their place.
  await use("available").press("Enter");
  await expect(use("spent")).toBeFocused();
  await expect(line(page, "Second Wind")).toContainText("0/1 · short");
  await expect(named(page, "Use: heal 1d10+1")).toBeDisabled();
  const before = await place();
  await use("spent").press("Enter");
  await expect(use("available")).toBeFocused();
  await expect(entry).toHaveAttribute("open");
  // The first value proves that the pane was scrolled at all; at 0 an unchanged position would say
  // nothing.
  expect([before > 0, await place()]).toEqual([true, before]);

  // Dice are given as a face and a size. A 9 on the d10 plus fighter level 1 is 10, of which 4 fit
  // under the maximum.
  await dice(page, [9, 10]);
  await tap(page, "Use: heal 1d10+1");
  await expect(detail(page)).toHaveText("Second Wind: rolled 10, +4 hit points (at your maximum)");
  await expect(page.locator("#hdrHP")).toHaveText("41/41");
  await use("spent").tap();

  // At full hit points it asks first.
  for (const answer of ["dismiss", "accept"] as const) {
    await expect(use("available")).toBeVisible();
    // The wait starts before the tap, because an open dialog holds up the page and the tap cannot
    // finish until it is answered.
    const asked = page.waitForEvent("dialog").then(async (question) => {
      await question[answer]();
      return question.message();
    });
    await dice(page, [3, 10]);
    await tap(page, "Use: heal 1d10+1");
    // Dismissing must leave the use available, which the next round checks first; accepting spends
    // it and heals nothing.
    expect(await asked).toBe("You are at full hit points - Second Wind would heal nothing. Use it anyway?");
  }
  await expect(detail(page)).toHaveText("Second Wind: rolled 4, already at full - nothing healed");
  await expect(use("spent")).toBeVisible();

  await tap(page, "Use: roll 2d6");
  // At total level 5 the DC is 8 + 3 for proficiency + 3 for Constitution = 14.
  await expect(detail(page)).toHaveText("DC 14 · no uses left until a rest");
  await expect(named(page, "Use: roll 2d6")).toHaveAttribute("title", "no uses left until a short or long rest");
  await line(page, "Breath Weapon").getByRole("button", { name: "2d6", exact: true }).tap(); // it only rolls
  await expect(page.locator("#rollCard")).toContainText("Breath Weapon");

  await tap(page, "Use: recover slots");
  const recovery = page.getByRole("dialog", { name: "Arcane Recovery" });
  await expect(recovery).toContainText("up to 2 (half your wizard level of 4, rounded up)");
  await tap(page, "Recover a level 2 slot");
  await expect(recovery).toContainText("2 of 2 levels chosen");
  // The level 2 slot takes the whole allowance of 2, so not even a level 1 slot fits any more.
  await expect(named(page, "Recover a level 1 slot")).toBeDisabled();
  await tap(page, "Recover");
  await expect(page.locator("#toast")).toHaveText("Arcane Recovery: 2 slot levels back");
  // One slot of level 1 and one of level 2 were spent at the start; just the second comes back.
  expect((await openCharacter(page))?.slots).toEqual([1, 0, 0, 0, 0, 0, 0, 0, 0]);
  await expect(named(page, "Use: recover slots")).toHaveAttribute("title", "already used since your last long rest");
});

test("a pool is spent by the amount, and Channel Divinity has a card", async ({ open }) => {
  const page = await traitsOf(
    open,
    heroOf(
      "Maren",
      [
        ["Cleric", 6, "Life Domain"],
        ["Paladin", 5, "Oath of Devotion"],
      ],
      { race: "Human", subrace: "Standard", base: { ...base, con: 15 }, hp: hp(88) },
    ),
  );
  const toast = page.locator("#toast");
  const amount = page.getByRole("spinbutton", { name: "Hit points to spend" });
  await tap(page, "Spend…");
  // The field proposes what is missing: 96 at most, with Constitution 15 + 1 for a human, minus
  // the current 88. The pool is 5 for each of 5 paladin levels, 25.
  await expect(amount).toHaveValue("8");
  await amount.fill("0");
  await tap(page, "On someone else");
  await expect(toast).toHaveText("how many hit points?");
  await amount.fill("26");
  await tap(page, "Heal me");
  await expect(toast).toHaveText("only 25 left in the pool");
  await amount.fill("19");
  await tap(page, "Heal me");
  // 19 spent for 8 missing hit points wastes 11, and the pool still pays in full: 25 - 19 = 6. The
  // cure then takes 5 and leaves 1.
  await expect(toast).toHaveText("Lay on Hands: +8 hit points (11 over your maximum, still spent)");
  await expect(line(page, "Lay on Hands")).toContainText("6 / 25 hit points · long");
  await tap(page, "Spend…");
  await tap(page, "Cure a poison (5 from the pool)");
  await expect(line(page, "Lay on Hands")).toContainText("1 / 25 hit points");

  // A plain string matches part of a heading, whatever its case; a pattern with both ends fixed is
  // needed to mean one heading exactly.
  const card = (name: string | RegExp) => page.locator(".card", { has: page.getByRole("heading", { name }) });
  const channel = card("Channel Divinity · 2/2");
  // A list of texts checks number and order too: the entries of both classes stand together in one
  // card with one shared count of uses.
  await expect(channel.locator(".name")).toHaveText([
    "Channel Divinity",
    "Channel Divinity",
    "Channel Divinity",
    "Channel Divinity: Turn Undead",
    "Channel Divinity: Preserve Life",
    "Channel Divinity: Sacred Weapon",
    "Channel Divinity: Turn the Unholy",
  ]);
  await expect(card(/^Cleric$/)).toContainText(
    "Channel Divinity and its effects: see the Channel Divinity card above.",
  );
  await tap(page, "Channel Divinity use 1 of 2, available");
  // The count belongs to the heading, so the card has to be looked up anew after a use; the
  // earlier locator no longer matches it.
  await expect(card("Channel Divinity · 1/2")).toBeVisible();
});

test("what a content pack brings is told apart from the rules", async ({ open }) => {
  const feature = (name: string, level: number, text: string, optional = false) => ({ name, level, text, optional });
  // At level 6, Watch counts, Thorns is on offer but not taken, and Roots is still out of reach.
  // That is why the list of optional features below holds 1.
  const warden = {
    name: "Warden",
    hit_die: "d8",
    features: [
      feature("Watch", 1, "You are never surprised."),
      feature("Thorns", 2, "2nd-level warden feature\n\nIt takes 2d4 plus your warden level.", true),
      feature("Roots", 7, "Not yet.", true),
    ],
  };
  // It shares its name with a creature of the rules but has Strength 3, a modifier of -4 instead
  // of +5, which tells the two apart below.
  const monsters = [{ name: "Aboleth", str: 3, cr: 0, hp: 1 }];
  const hero = heroOf("Ada", [["Warden", 6]], { ...dragonborn, base });
  const page = await traitsOf(open, hero, { name: "Old Woods", classes: [warden], monsters });

  // Level 6 raises the breath to 3d6, while proficiency stays at 3 and the DC at 14.
  await expect(breath(page)).toHaveText("3d6DC 14Use: roll 3d6");
  const optional = page.locator("#pane-abilities .card > details", { hasText: "Optional features" });
  await expect(page.locator("#pane-abilities .card", { hasText: "Watch" })).not.toContainText("Thorns");
  await page.getByText("Optional features, not taken (1)").tap();
  await expect(optional).toContainText("this sheet does not count them");
  await optional.getByText("Thorns").tap();
  await expect(optional.locator(".badge")).toHaveText(["lv 2", "optional"]);
  // The words "plus your warden level" in the feature's text become a number on the button, +6.
  await optional.getByRole("button", { name: "2d4+6" }).tap();
  await expect(page.locator("#rollCard")).toContainText("Thorns");

  // A creature of the pack opens from its row; its name alone means the one of the rules.
  const other = await open(PLAYER, { context: page.context() });
  // This page shares the browser context of the first, and with it the stored pack. The sheet
  // wanted is the last dialog, as others may lie beneath it.
  const sheet = other.getByRole("dialog").last();
  const note = "Your own content, from the pack “Old Woods”. It is not a rules-legal entry.";
  await other.evaluate(async () =>
    kit.openStatblock((await kit.loadMonsters()).find((one) => one.name === "Aboleth")!),
  );
  await expect(sheet.getByText("HOMEBREW", { exact: true })).toHaveAttribute("title", note);
  await expect(sheet.getByText(note)).toBeVisible();
  await expect(sheet.locator(".scores .fig").first()).toHaveText("−4");
  await other.evaluate(() => kit.openStatblock("Aboleth"));
  await expect(sheet.locator(".scores .fig").first()).toHaveText("+5");
  await expect(sheet.getByText("HOMEBREW")).toHaveCount(0);
});

test("a class whose content pack is gone leaves everything else in play", async ({ open }) => {
  const hero = heroOf("Ward", [
    ["Warden", 2],
    ["Wizard", 1],
  ]);
  // No pack is handed over here, so nothing describes the Warden; the Wizard's features must show
  // nonetheless.
  const pane = (await traitsOf(open, hero)).locator("#pane-abilities");
  await expect(pane).toContainText('Class "Warden" is not in this device\'s data');
  await expect(pane).toContainText("Attacks & weapons");
  await expect(pane.locator("summary", { hasText: "Arcane Recovery" })).toBeVisible();
});

test("conditions and the player's choice meet in a skill check", async ({ open, table }) => {
  const { page, heard } = await playAtTable(
    open,
    table,
    heroOf("Rook", [["Rogue", 1]], { ...dragonborn, base: { ...base, dex: 16 }, skills: ["stealth"] }),
  );
  await tap(page, /^Hit points: .*open to change/);
  await tap(page, "Poisoned");
  await tap(page, "Close");
  await expect(page.getByText("Poisoned: Disadvantage on attack rolls")).toBeVisible();
  await page.getByRole("tab", { name: "Traits" }).tap();
  await expect(breath(page)).toHaveText("2d6DC 13Use: roll 2d6"); // the dice and the DC of the first level
  await page.getByRole("tab", { name: "Skills" }).tap();
  await expect(page.getByText("Poisoned: Disadvantage on ability checks")).toBeVisible();

  const stealth = "Roll Stealth, +5, proficient";
  // Disadvantage throws two dice and keeps the lower: 8 + 5 = 13. The +5 is Dexterity 16 (+3) with
  // proficiency (+2).
  await dice(page, [15, 20], [8, 20]);
  await tap(page, stealth);
  await expect(detail(page)).toHaveText("d20 (15, 8 → 8) +5 = 13 · Disadvantage");
  await tap(page, "Advantage");
  // Chosen Advantage and the poisoned condition cancel out, so a single die is laid out: 12 + 5 =
  // 17.
  await dice(page, [12, 20]);
  await tap(page, stealth);
  await expect(page.locator("#rollCard")).toContainText("Stealth (poisoned cancels it)");
  await expect(detail(page)).toHaveText("d20 (12) +5 = 17");
  // The choice holds for one roll and then falls back to Normal.
  await expect(page.locator("#pane-skills .modes").getByRole("button", { pressed: true })).toHaveText("Normal");
  await expect
    .poll(() => heard("roll:report"))
    .toMatchObject([
      { kind: "check", expr: "1d20+5", total: 13, note: "Stealth (poisoned) · dis" },
      { kind: "check", total: 17, rolls: [12] },
    ]);
});

test("a creature opens by its name or its row, and a broken part costs only itself", async ({ open }) => {
  const page = await open(PLAYER);
  await expect(named(page, "Play a ready-made hero")).toBeVisible(); // over everything, once
  const sheet = page.getByRole("dialog").last();
  // Accepts a row or a name; a name is found whatever its case, and an unknown one ends in a
  // toast.
  const show = (creature: MonsterRow | string) => page.evaluate((what) => kit.openStatblock(what), creature);

  await show("aboleth");
  await expect(sheet.getByRole("heading", { name: "Aboleth" })).toBeVisible();
  await expect(sheet).toContainText("Large · Aberration · Lawful Evil");
  await expect(sheet.getByRole("button", { name: "atk +9" }).first()).toBeVisible();
  await show("Nobody");
  await expect(page.locator("#toast")).toHaveText('no statblock for "Nobody"');

  // Each entry lacks something or has a wrong shape. A hit of 0 is still a bonus and shows as +0,
  // damage without dice and a DC without a value are left out, and a DC may be a bare number.
  const attacks = [
    null,
    { name: "Bite", hit: 0, dc: { val: 14, abil: "con" }, dmg: [{ type: "acid" }, { dice: "2d6 + 3", type: "acid" }] },
    { name: "Gaze", text: "It stares.", dc: 13, dmg: "much" },
    { name: "Nap", dc: { abil: "WIS" } },
    { name: "Nip", dmg: [{ dice: "1", type: "piercing" }] }, // nothing to roll
  ];
  const spell_blocks = [
    null,
    { name: "Spellcasting", lines: ["Once:", { label: "At will", spells: ["Light", "Web"] }] },
  ];
  const blob = { name: "Blob", str: 7, spell_atk: 0, spell_blocks, traits: "It wobbles.", traits_list: [], attacks };
  await show(blob as never);
  // Strength 7 gives -2, since halves round down; scores that are missing show a dash and not a
  // number.
  await expect(sheet.locator(".scores .fig")).toHaveText(["−2", "—", "—", "—", "—", "—"]);
  await expect(sheet.locator(".row").getByText(/./)).toHaveText([
    "atk +0",
    "DC 14 CON",
    "2d6+3",
    "DC 13",
    "1 piercing",
  ]);
  await expect(sheet.getByRole("button", { name: /piercing/ })).toHaveCount(0);
  await expect(sheet.locator("dl").last()).toHaveText("SpellcastingDC — · attack +0");
  await expect(sheet).toContainText("At will: Light, Web");
  await sheet.getByRole("button", { name: "2d6+3" }).click();
  await expect(page.locator("#rollCard")).toContainText("Blob Bite acid");
  // No dice are fixed for this roll, so the pattern checks the form of the result and not its
  // value.
  await expect(detail(page)).toHaveText(/^2d6 \(\d, \d\) \+3 = \d+$/);
});
