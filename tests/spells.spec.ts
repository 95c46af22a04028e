import type { Page } from "@playwright/test";
import type { CharacterRecord } from "../src/character/types";
import { dice, expect, test } from "./page";
import type { SheetKit } from "./pages/sheet";
import { APP, addPack, heroOf, openCharacter, openFromFile, PLAYER, playAlone, playAtTable } from "./phones";

declare const kit: SheetKit;

const pane = (page: Page) => page.locator("#pane-spells");
const card = (page: Page, heading: string | RegExp) =>
  pane(page).locator(".card", { has: page.getByRole("heading", { name: heading }) });
const spell = (page: Page, name: string) =>
  pane(page).locator(".spell", { has: page.locator(".sp-name", { hasText: new RegExp(`^${name}$`) }) });
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).tap();
const dialog = (page: Page) => page.getByRole("dialog");
const base = { str: 8, dex: 14, con: 14, int: 18, wis: 12, cha: 10 };

test("a spell is cast with a higher slot, in one tap, and its dice follow", async ({ open, table }) => {
  const known = {
    cantrips: ["Fire Bolt"],
    known: [],
    book: ["Fireball", "Shield"],
    prepared: ["Fireball", "Shield"],
    swaps: 0,
  };
  const hero = heroOf("Ilse", [["Wizard", 9]], { base, spells: known });
  const { page } = await playAtTable(open, table, hero);
  await page.getByRole("tab", { name: "Spells" }).tap();
  await spell(page, "Fireball").locator("summary").tap();
  await spell(page, "Fireball").getByRole("button", { name: "Cast" }).tap();
  await press(page, /^Cast at level 5 \(1 left\)/);
  await expect(page.locator("#toast")).toHaveText("cast Fireball at level 5 - 10d6 fire");
  expect((await openCharacter(page))!.slots[4]).toBe(1);
  await expect(dialog(page).locator(".cast-step")).toHaveText(["Roll damage 10d6 fire", "Place it on the map"]);
  await expect(dialog(page)).toContainText(
    "Place it on the map: A 20-foot-radius circle at a point you choose within 150 feet. On the Table tab, drag it where you want it, then press Place.",
  );
  await press(page, "Done");
  await expect(spell(page, "Fireball")).toHaveAttribute("open", "");
  await expect(spell(page, "Fireball")).toContainText("last cast at level 5");
});

test("slots are counted by tapping, and a spell is found by a few letters", async ({ open, table }) => {
  const spells = { cantrips: [], known: [], book: [], prepared: ["Shield", "Bogus Ray"], swaps: 0 };
  const hero = heroOf("Ilse", [["Wizard", 5]], { base, spells, slots: [1, 0, 0, 0, 0, 0, 0, 0, 0] });
  const { page } = await playAtTable(open, table, hero);
  await page.getByRole("tab", { name: "Spells" }).tap();
  const first = card(page, "Spell slots").locator(".slot").first();
  for (const [n, left] of [
    [4, "0/4"],
    [1, "4/4"],
    [2, "2/4"],
  ] as const) {
    await first
      .locator(".pip")
      .nth(n - 1)
      .tap();
    await expect(first.locator(".fig")).toHaveText(left);
  }
  const search = page.getByLabel("Find a spell on this sheet");
  await search.fill("BOG");
  await expect(spell(page, "Shield")).toBeHidden();
  await search.press("Enter"); // opens the only match
  await expect(spell(page, "Bogus Ray")).toContainText("Nothing called “Bogus Ray” is in the bundled spell list");
  await spell(page, "Bogus Ray").getByRole("button", { name: "remove" }).tap();
  await expect(pane(page).getByRole("status").first()).toHaveText('No spell on this sheet matches "BOG".');
  await search.press("Escape");
  await expect(spell(page, "Shield")).toBeVisible();
});

test("what changes elsewhere shows on the open tab at once", async ({ open, table }) => {
  const prepared = ["Bogus Ray", "Shield"];
  const spells = { cantrips: ["Fire Bolt"], known: [], book: prepared, prepared, swaps: 0 };
  const { page } = await playAtTable(open, table, heroOf("Ilse", [["Wizard", 4]], { base, spells }));
  const slots = card(page, "Spell slots").locator(".fig");
  await page.getByRole("tab", { name: "Spells" }).tap();
  await spell(page, "Fire Bolt").locator("summary").tap();
  await expect(spell(page, "Fire Bolt")).toContainText("1d10");
  await expect(slots).toHaveText(["4/4", "3/3"]);

  await expect(spell(page, "Bogus Ray")).toContainText("NO ENTRY");
  await page.getByRole("button", { name: "Switch character" }).tap();
  await page.getByRole("button", { name: "Open Ilse" }).waitFor(); // the list is complete
  await addPack(page, { name: "Rays", spells: [{ name: "Bogus Ray", level: 3, school: "Evocation" }] });
  await dialog(page).getByRole("button", { name: "Close" }).tap();
  await expect(card(page, "3rd level").locator(".spell")).toContainText("HOMEBREW");

  // Two windows that save at once are told so, and agree.
  const other = await open(PLAYER, { context: page.context(), expects: [/^409 for POST/] });
  await other.locator("#hdrHP").getByText(/\d/).waitFor();
  const change = (changed: Partial<CharacterRecord>) =>
    other.evaluate((changed) => {
      Object.assign(globalThis.__jwp?.char ?? {}, changed);
      kit.markDirty();
    }, changed);
  await change({ slots: [1, 3, 0, 0, 0, 0, 0, 0, 0] });
  await expect(slots).toHaveText(["3/4", "0/3"]);
  const { classes, hp } = (await openCharacter(page))!;
  await change({ classes: [{ ...classes![0]!, level: 5 }], spells: { ...spells, prepared: ["Bogus Ray"] } });
  await expect(slots).toHaveText(["3/4", "0/3", "2/2"]);
  await expect(spell(page, "Fire Bolt")).toContainText("2d10");
  await expect(spell(page, "Shield")).toHaveCount(0);
  await change({ hp: { ...hp, cur: 0 } });
  await expect(spell(page, "Fire Bolt").getByRole("button", { name: "Cast" })).toBeDisabled();
});

test("what is offered is what the rules allow", async ({ open }) => {
  const lists = { cantrips: [], known: [], book: [], prepared: [] };
  const wizard = { ...lists, book: ["Find Familiar", "Fireball"] };
  const spells = { ...lists, ...wizard, swaps: 0, byClass: { wizard, cleric: lists }, attributed: "exact" as const };
  const mix = heroOf(
    "Ilse",
    [
      ["Wizard", 5],
      ["Cleric", 1],
    ],
    { base, spells },
  );
  const cast = (page: Page, name: string) => spell(page, name).getByRole("button", { name: "Cast", exact: true });
  const page = await openFromFile(open, mix);
  await page.getByRole("tab", { name: "Spells" }).tap();
  await spell(page, "Fireball").locator("summary").tap();
  await expect(spell(page, "Fireball")).toContainText("8d6");
  await expect(cast(page, "Fireball")).toHaveCount(0); // it is not prepared
  await spell(page, "Find Familiar").locator("summary").tap();
  await cast(page, "Find Familiar").tap();
  await expect(dialog(page).locator(".casts button")).toHaveText(["Cast as a ritual (no slot, 10 minutes longer)"]);

  const gnome = { edition: "one", race: "Gnome", subrace: "Forest Gnome Lineage" } as const;
  const other = await openFromFile(open, heroOf("Nim", [["Fighter", 1]], { base, ...gnome }));
  await other.getByRole("tab", { name: "Spells" }).tap();
  await spell(other, "Speak with Animals").locator("summary").tap();
  await cast(other, "Speak with Animals").tap();
  await expect(dialog(other).locator(".casts > *")).toHaveText([
    "Cast it free (2 of 2 left, back on a long rest)",
    "No spell slot of level 1 or higher is left.",
    "Cast as a ritual (no slot, 10 minutes longer)",
  ]);
});

test("a full spellbook takes a spell that its wizard found", async ({ open }) => {
  const book = ["Alarm", "Grease", "Identify", "Shield", "Sleep", "Thunderwave"];
  const spells = { cantrips: [], known: [], prepared: [], book, swaps: 0 };
  const page = await openFromFile(open, heroOf("Ilse", [["Wizard", 1]], { base, spells }));
  await page.getByRole("tab", { name: "Spells" }).tap();
  await press(page, "+ Copy spells into the book");
  await press(page, "Choose Feather Fall");
  await expect(page.locator("#toast")).toHaveText("Feather Fall is copied as a spell that you found in play");
  await press(page, "Done");
  await expect(card(page, /^Spellbook/).getByRole("heading")).toHaveText("Spellbook 7 / 6");
  expect((await openCharacter(page))!.spells.book).toEqual([...book, "Feather Fall"]);
});

test("the ready-made wizard and cleric cast what they hold", async ({ open }) => {
  const wizard = await playAlone(open, "Wizard", { at: APP });
  await wizard.getByRole("tab", { name: "Spells" }).tap();
  await spell(wizard, "Magic Missile").waitFor();
  const held = await pane(wizard).locator(".spell").count();
  for (let n = 0; n < held; n++) {
    const one = pane(wizard).locator(".spell").nth(n);
    await one.locator("summary").tap();
    await expect(one.locator(".reading")).toContainText(/\w{3}/);
  }
  await spell(wizard, "Magic Missile").getByRole("button", { name: "Cast" }).tap();
  await press(wizard, /^Cast at level 1/);
  await dice(wizard, [3, 4]);
  await press(wizard, "Roll damage 1d4+1 force");
  await expect(wizard.locator("#rollCard")).toContainText("4");
  await press(wizard, "Done");

  const cleric = await playAlone(open, "Cleric", { at: APP });
  await cleric.getByRole("tab", { name: "Spells" }).tap();
  for (const name of ["Bless", "Shield of Faith"]) {
    const held = spell(cleric, name);
    if (!(await held.count())) continue;
    await held.locator("summary").tap();
    await held.getByRole("button", { name: "Cast" }).tap();
    await press(cleric, /^Cast at level 1/);
    await press(cleric, "Done");
  }
  await spell(cleric, "Cure Wounds").locator("summary").tap();
  await expect(spell(cleric, "Cure Wounds")).toContainText("healing");

  // What it heals is the caster's for a tap, when the caster is hurt.
  await cleric.evaluate(() => {
    const { char } = globalThis.__jwp ?? {};
    if (char) char.hp.cur = 1;
  });
  await spell(cleric, "Cure Wounds").getByRole("button", { name: "Cast" }).tap();
  await press(cleric, /^Cast at level 1/);
  await press(cleric, /^Roll healing/);
  await press(cleric, /^Heal yourself: \d+$/);
  await expect(cleric.getByRole("dialog")).toContainText(/You regained \d+ hit points?\./);
  await expect(cleric.locator("#hdrHP")).not.toHaveText(/^1\//);
});

test("spells that did not load come with the connection, and are never called unknown", async ({ open }) => {
  const page = await playAlone(open, "Wizard", {
    at: APP,
    expects: [/spells\.json/, /ERR_FAILED/],
    before: (page) => page.route("**/data/spells.json", (route) => route.abort()),
  });
  await page.getByRole("tab", { name: "Spells" }).tap();
  await expect(spell(page, "Magic Missile")).toContainText("not loaded yet");
  await press(page, "+ Prepare spells");
  await expect(dialog(page)).toContainText("The spells did not load on this device.");
  await expect(dialog(page)).not.toContainText("not on this list");
  await press(page, "Close");
  await page.unroute("**/data/spells.json");
  for (const isOffline of [true, false]) await page.context().setOffline(isOffline);
  await expect(spell(page, "Magic Missile")).toContainText("Evocation");
});
