/*
 * Drives the guided character build through a real browser, by touch, mouse and keyboard, and
 * checks the stored character as well as what the dialog shows. Most tests begin at
 * firstCharacter, pick a class with chooseClass and move between steps, while openCharacter reads
 * back what was kept. The last tests hand whole builds to walkBuild, once with seeded random draws
 * and once with prepared characters of higher level. They wait for the name to lose its dirty mark
 * before they reload, then compare content from before and after.
 */
import type { Page } from "@playwright/test";
import { ABILS } from "../src/catalogue/data";
import type { Edition } from "../src/catalogue/rows";
import { setClassEntries } from "../src/character/charmodel";
import { blankCharacter } from "../src/character/record";
import type { CharacterRecord } from "../src/character/types";
import { PHYS_KEY } from "../src/core/physdice";
import { keepHero } from "../tools/site";
import { walkBuild } from "./builder";
import { expect, type Open, type OpenOptions, test } from "./page";
import { APP, openCharacter } from "./phones";

/**
 * Needs a context with touch, so the desktop tests click or use keys instead. With a regular
 * expression for a name, exact has no effect and the pattern must carry its own anchors.
 */
const tap = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).tap();
const toast = (page: Page) => page.locator("#toast");
const build = (page: Page) => page.getByRole("dialog", { name: "Guided build" });
const title = (page: Page) => build(page).locator(".titled .hint");
/**
 * Taps too, so it serves the phone tests; the desktop ones reach into the steps and click.
 */
const step = (page: Page, label: string) => build(page).locator(".steps").getByText(label, { exact: true }).tap();

/** A phone on which somebody begins their first character. */
async function firstCharacter(open: Open, device: OpenOptions["device"] = "phone"): Promise<Page> {
  const page = await open(APP, { device });
  await page.getByText("free, offline, no account").waitFor();
  // A locator that matches two elements makes the click fail, so any hidden button of the same
  // name is filtered out first.
  await page.getByRole("button", { name: "Create a character" }).filter({ visible: true }).click();
  await build(page).waitFor();
  return page;
}

/**
 * Starts from the build's Class step, since the button it opens is looked for there. The picker
 * itself is searched on the whole page.
 */
async function chooseClass(page: Page, name: string, printing = "2024"): Promise<void> {
  await build(page)
    .getByRole("button", { name: /^Class: / })
    .tap();
  // Only the start of the label has to match, so whatever follows the year on the button may
  // change freely.
  await page.getByRole("button", { name: new RegExp(`^${printing}`) }).tap();
  await tap(page, `Choose ${name}`);
}

test("the 2014 printing has an order of its own, and the step passed over comes first", async ({ open }) => {
  const page = await firstCharacter(open);
  await expect(title(page)).toHaveText("Step 1 of 8 · Class");
  await chooseClass(page, "Fighter", "2014");
  // Race moves in front of a class that is already chosen. The player stays on Class, whose number
  // goes from 1 to 2, and the button to go on leads back to the step that was passed over.
  await expect(toast(page)).toHaveText(
    "The 2014 printing builds Race first, so the steps are reordered: Race is now step 1.",
  );
  await expect(title(page)).toHaveText("Step 2 of 8 · Class");
  await tap(page, "Race (still to do) ›");
  await expect(title(page)).toHaveText("Step 1 of 8 · Race");

  // Left half-way, it opens again where something is missing.
  await tap(page, "Close");
  // The reload drops everything held in the page, so the step shown next and the class read below
  // must come from what was stored.
  await page.reload();
  await expect(toast(page)).toContainText("carry on building");
  await expect(title(page)).toHaveText("Step 1 of 8 · Race");
  expect((await openCharacter(page))?.cls).toBe("Fighter");
});

test("scores follow the rules of their method", async ({ open }) => {
  const page = await firstCharacter(open, "desktop");
  await build(page).locator(".steps").getByText("Abilities").click();
  const score = (name: string) => build(page).getByLabel(name, { exact: true });
  const note = build(page).locator(".method .num");
  await expect(note).toHaveText("0 / 6 assigned");
  await score("STR").selectOption("10");
  await expect(note).toHaveText("1 / 6 assigned");
  await expect(score("STR")).toHaveValue("10");

  // The method's own select carries a label as the scores do, so the same lookup finds it.
  const method = score("Method");
  await method.selectOption("Manual");
  // Puts the focus in the first field; each Tab of the loop then has to land on the next ability,
  // six in all.
  await score("STR").click();
  for (const _ of ABILS) {
    await page.keyboard.type("15"); // each field is entered with its score selected
    await page.keyboard.press("Tab");
  }
  await method.selectOption("Point buy");
  // A 15 costs 9 points, so six of them make 54, twice the 27 there are. The scores cannot be
  // carried over and all begin again at 8.
  await expect(toast(page)).toHaveText("those scores cost 54 of 27 points - point buy starts again from 8s");
  await score("STR").fill("16");
  await expect(build(page)).toContainText("STR must be 8–15 for point buy - this score will not be kept");
  // The refused 16 is replaced by the highest score allowed, and leaving the field settles it.
  // With the other five at 8, which cost nothing, 9 points are spent and 27 - 9 = 18 remain.
  await score("STR").fill("15");
  await score("STR").blur();
  await expect(note).toHaveText("9 / 27 points · 18 unspent");

  await method.selectOption("Roll 4d6 (drop lowest)");
  await build(page).getByRole("button", { name: "Roll 4d6 drop lowest" }).click();
  // Five numbers with a comma and one without: six scores, whose values are left open because the
  // dice are real chance here.
  await expect(toast(page)).toHaveText(/^rolled (\d+, ){5}\d+ - place them below$/);
  await build(page).getByRole("button", { name: "Suggest for this class" }).click();
  await expect(note).toHaveText("6 / 6 placed");

  // Whoever rolls real dice and thinks better of it keeps the scores, and the build stays open.
  await page.evaluate((key) => localStorage.setItem(key, "1"), PHYS_KEY);
  // The key set above turns on typing in one's own dice, so this roll asks for Score 1 in a dialog
  // instead of rolling by itself.
  await build(page).getByRole("button", { name: "Roll again" }).click();
  await page.getByRole("button", { name: "Roll", exact: true }).click();
  const typed = page.getByRole("dialog", { name: /^Score 1/ });
  await typed.waitFor();
  // Going back in the history must close just the dialog on top. The count read afterwards is
  // inside the build, so it also shows that the build is still there.
  await page.goBack();
  await expect(typed).toHaveCount(0);
  await expect(note).toHaveText("6 / 6 placed");
});

test("by keyboard on a small window, every stop is in view and the place is kept", async ({ open }) => {
  const page = await firstCharacter(open, "desktop");
  await page.setViewportSize({ width: 640, height: 400 }); // a laptop at 200 %
  // Looked up anew at each use, so it follows the focus as it moves.
  const focused = page.locator(":focus");
  const key = (name: string) => page.keyboard.press(name);
  /** Whether the middle of what has the focus is behind nothing. */
  const isSeen = () =>
    focused.evaluate((held) => {
      // The element at the centre point may be the focused one, something inside it or something
      // around it. Anything else lies on top of it, and a point outside the window gives null;
      // both count as not seen.
      const { left, top, width, height } = held.getBoundingClientRect();
      const there = document.elementFromPoint(left + width / 2, top + height / 2);
      return !!there && (held.contains(there) || there.contains(held));
    });
  const tabTo = async (name: RegExp) => {
    // Checks every stop on the way, not just the one wanted. The limit of 80 ends the search when
    // the name is missing or the focus runs in a circle.
    for (let i = 0; i < 80; i++) {
      await key("Tab");
      // Polled, because scrolling a stop into view may take a moment after the key.
      await expect.poll(isSeen).toBe(true);
      if (name.test((await focused.getAttribute("aria-label")) ?? (await focused.innerText()))) return;
    }
    throw new Error(`no stop ${name}`);
  };

  await tabTo(/^Class: /);
  await key("Enter");
  await tabTo(/^Choose Fighter/);
  await key("Enter");
  // The picker has closed, and the focus must be back on the button that opened it, which by now
  // carries the chosen class in its name.
  await expect(focused).toHaveAccessibleName(/^Class: Fighter/);
  await expect.poll(isSeen).toBe(true);

  await tabTo(/^Abilities/);
  await key("Enter");
  await tabTo(/^STR/);
  await page.keyboard.type("15");
  await key("Tab");
  await page.keyboard.type("10"); // not the 14 that begins alike
  await expect(build(page).locator(".method .num")).toHaveText("2 / 6 assigned");
  await expect(build(page).getByLabel("DEX", { exact: true })).toHaveValue("10");
  await tabTo(/^Skills/);
  await key("Enter");
  await tabTo(/^Survival/);
  await key("Escape");
  // With the focus lost to the bare page, :focus matches nothing and the count would be 0.
  await expect(focused).toHaveCount(1);

  // The same rule outside the build: Enter opens the roll card, one Tab reaches its first control,
  // and Escape hides the card and gives the focus back to the button it came from.
  await page.getByRole("button", { name: "Roll Strength save" }).focus();
  await key("Enter");
  await key("Tab");
  await expect(focused).toHaveAccessibleName(/^I rolled real dice/);
  await key("Escape");
  await expect(page.locator("#rollCard")).toBeHidden();
  await expect(focused).toHaveAccessibleName(/^Roll Strength save/);
});

test("another class ends what was chosen for the old one, once the player agrees", async ({ open }) => {
  const page = await firstCharacter(open);
  await chooseClass(page, "Bard");
  await step(page, "Skills");
  for (const skill of ["Arcana", "Stealth", "Athletics"]) await build(page).getByText(skill, { exact: true }).tap();
  await expect(build(page)).toContainText("3 of 3 class picks used");
  // The three picks are used up, so a fourth skill is refused and must not push out an earlier
  // one.
  await build(page).getByText("History", { exact: true }).tap();
  await expect(toast(page)).toHaveText("only 3 class skill picks, untap one first");
  await step(page, "Spells");
  await build(page).getByRole("button", { name: "Choose…" }).last().tap();
  const offered = page.getByRole("button", { name: /^(Add|Choose) / });
  await offered.first().waitFor();
  // The stored list is read before each tap, so the loop ends as soon as four spells are prepared,
  // however many are on offer.
  for (const spell of await offered.all()) {
    if ((await openCharacter(page))?.spells.prepared.length === 4) break;
    await spell.tap();
  }
  await tap(page, /^Done/);
  // The parts of the character that a change of class could touch, as stored. Without a character
  // the fields are undefined rather than an error.
  const chosen = async () => {
    const { cls, spells, skills } = (await openCharacter(page)) ?? {};
    return { cls, skills, spells: spells?.prepared };
  };
  const before = await chosen();
  expect(before.spells).toHaveLength(4);

  await step(page, "Class");
  await chooseClass(page, "Wizard");
  const question = page.getByRole("dialog", { name: "Change class to Wizard?" });
  // Three skills were picked and Arcana stays, which leaves 2 to clear besides the 4 spells.
  // Nothing may change before the answer, so Cancel has to leave the stored character as it was.
  await expect(question).toContainText(
    "It clears 4 spells and 2 class skills chosen for the old class (Arcana is kept).",
  );
  await question.getByRole("button", { name: "Cancel" }).tap();
  expect(await chosen()).toEqual(before);

  // A suggestion fills what is missing and leaves the rest.
  await step(page, "Spells");
  await tap(page, "Suggest for Bard");
  await expect(build(page)).toContainText("This step is complete.");
  expect((await openCharacter(page))?.spells.cantrips).toEqual(["Vicious Mockery", "Minor Illusion"]);
  // Four spells were prepared already, so the suggestion may add the cantrips but must not swap
  // any of the four.
  expect(await chosen()).toEqual(before);
});

test("expertise goes to as many skills as the class doubles", async ({ open }) => {
  const page = await firstCharacter(open);
  await chooseClass(page, "Rogue");
  await step(page, "Skills");
  for (const skill of ["Stealth", "Deception", "Acrobatics"]) {
    await build(page).getByText(skill, { exact: true }).first().tap();
    await tap(page, `Add expertise in ${skill}`);
  }
  // Stealth and Deception take both places; Acrobatics is refused and is missing from the stored
  // list, which keeps the order of the taps.
  await expect(toast(page)).toHaveText("Rogue doubles 2 skills, untap one first");
  expect((await openCharacter(page))?.expertise).toEqual(["stealth", "deception"]);
});

test("a name typed last is kept by the tap that goes on", async ({ open }) => {
  const page = await firstCharacter(open);
  // Goes through the steps without filling them in, which works because an unfinished step does
  // not block the way on.
  for (const next of ["Background", "Race", "Abilities", "Skills", "Gear", "Name"]) await tap(page, `${next} ›`);
  // The field still has the focus when the next button is tapped, so the name has to be taken over
  // before the step is replaced.
  await page.getByRole("textbox", { name: "Name" }).fill("Ilse Marlowe");
  await tap(page, "Review ›");
  await expect(title(page)).toHaveText("Step 8 of 8 · Review");
  await expect(build(page).locator("dd").first()).toHaveText("Ilse Marlowe");
});

test("equipment is worn once taken, stays on when nothing better can be paid, and goes back with its class", async ({
  open,
}) => {
  const page = await firstCharacter(open);
  await chooseClass(page, "Fighter");
  await step(page, "Gear");
  await tap(page, "Take this equipment");
  await expect(toast(page)).toHaveText("Starting equipment is in your Pack, with 4 GP");
  const armor = build(page).getByLabel("armor", { exact: true });
  await expect(armor).toHaveValue("Chain mail");
  // Names of what is equipped, not of all that is carried. The pack writes Chain Mail where the
  // select has Chain mail.
  const worn = async () => (await openCharacter(page))?.inventory.filter((e) => e.equipped).map(({ name }) => name);
  const before = await worn();
  expect(before).toContain("Chain Mail");

  await build(page).getByText("Pay from my purse").tap();
  // Plate costs 1,500 gp against the 4 left over from the equipment. The select must fall back to
  // what is worn, and the stored items must stay the same.
  await armor.selectOption("Plate");
  await expect(toast(page)).toContainText("Plate Armor costs 1,500 gp and your purse holds 4 gp.");
  await expect(armor).toHaveValue("Chain mail");
  expect(await worn()).toEqual(before);

  await step(page, "Class");
  await chooseClass(page, "Wizard");
  // Waits until the change of class is done; read earlier, the store could still hold the
  // Fighter's things.
  await expect(build(page).getByRole("button", { name: /^Class: Wizard/ })).toBeVisible();
  const { inventory, coins, armor: left } = (await openCharacter(page))!;
  // The 4 gp came with the equipment and go with it, so the purse is back at 0 and no armor is
  // named.
  expect([inventory, coins.gp, left]).toEqual([[], 0, "none"]);

  // What was chosen of one class's equipment says nothing about another's.
  await step(page, "Gear");
  await tap(page, /^\(b\) 55 GP/);
  await step(page, "Class");
  await chooseClass(page, "Cleric");
  await step(page, "Gear");
  // Option (b) was tapped for the Wizard; the Cleric must start at (a) again instead of taking
  // over the position.
  await expect(build(page).getByRole("button", { name: /^\(a\) Chain Shirt/ })).toHaveAttribute("aria-pressed", "true");
});

/** What is stored of a character, without what its store adds. An open one may lack what reading it fills in. */
const content = async (page: Page) => {
  // Defaults are spread before the stored spells, so a stored value wins and a missing one equals
  // its default. Without them a character would differ from itself after a reload that fills these
  // fields in.
  const { _rev, _writes, spells, ...rest } = (await openCharacter(page)) ?? ({} as CharacterRecord);
  return { ...rest, spells: { byClass: {}, attributed: "exact", ...spells } };
};

for (const printing of ["one", "classic"] as const)
  test(`at random, every class of the ${printing === "one" ? "2024" : "2014"} printing is built to its end`, async ({
    open,
  }) => {
    test.setTimeout(180_000);
    const page = await firstCharacter(open, "desktop");
    // Printed, because a failing build can only be repeated with the same seed.
    const seed = Math.floor(Math.random() * 2 ** 31);
    console.log(`builds of seed ${seed}`);
    const built = new Set<string>();
    for (let at = 0; at < 12; at++) {
      // From the second round on a finished character is open, and the next one begins from its
      // menu.
      if (at) {
        await page.locator("#charName").click();
        await page.getByRole("button", { name: "Create a new character" }).click();
      }
      // The first thing drawn is the class.
      await page.evaluate(
        ({ printing, at, seed }) => {
          // The printing is set on the open character before anything is drawn, so the random
          // choice is made among that printing's options.
          globalThis.__jwp!.char!.edition = printing;
          const draws = [at];
          let state = seed + at;
          crypto.getRandomValues = (into) => {
            // Steps the state on as an unsigned 32-bit number. In round 3 the first draw answers 3
            // and later ones the upper 24 bits of the state, which vary better than the lowest.
            // The replacement lasts until the reload, so each round sets it again.
            state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
            (into as unknown as Uint32Array)[0] = draws.shift() ?? state >>> 8;
            return into;
          };
        },
        { printing, at, seed },
      );
      await build(page)
        .locator(".steps")
        .getByText(printing === "one" ? "Class" : "Race")
        .click(); // the first step
      await build(page).getByRole("button", { name: "Randomize race, class and background" }).click();
      await expect.poll(async () => (await openCharacter(page))?.cls).toBeTruthy();
      const { race, subrace, cls, background } = await content(page);
      // Goes into the messages of the checks below, so that a failure names the build and its
      // number.
      const who = [seed + at, race, subrace, cls, background].join(" ");
      expect(await walkBuild(page, seed + at), who).toBe("");
      await build(page).getByRole("button", { name: "Finish" }).click();
      // Saving has to be finished first, or the reload could bring back an older state than the
      // one remembered here.
      await expect(page.locator("#charName")).not.toHaveClass(/dirty/);
      const before = await content(page);
      await page.reload();
      await page.waitForFunction(() => globalThis.__jwp?.char);
      expect(await content(page), who).toEqual(before);
      built.add(cls);
    }
    // The twelve first draws, 0 to 11, must have led to twelve different classes; one that came
    // twice would leave the set smaller.
    expect(built.size).toBe(12);
  });

/**
 * The subclass may be left out, as for a Rogue of level 2 or a Monk of level 1; it is then stored
 * as an empty string.
 */
type Mix = [name: string, level: number, subclass?: string][];

const MIXES: readonly (readonly [edition: Edition, source: string, classes: Mix])[] = [
  ["one", "SRD52", [["Wizard", 9, "Evoker"]]],
  [
    "one",
    "SRD52",
    [
      ["Cleric", 4, "Life Domain"],
      ["Warlock", 5, "Fiend Patron"],
    ],
  ],
  [
    "one",
    "SRD52",
    [
      ["Rogue", 2],
      ["Ranger", 6, "Hunter"],
      ["Sorcerer", 3, "Draconic Sorcery"],
    ],
  ],
  ["classic", "SRD51", [["Bard", 14, "College of Lore"]]],
  [
    "classic",
    "SRD51",
    [
      ["Druid", 5, "Circle of the Land"],
      ["Paladin", 7, "Oath of Devotion"],
    ],
  ],
  [
    "classic",
    "SRD51",
    [
      ["Fighter", 4, "Champion"],
      ["Wizard", 3, "School of Evocation"],
      ["Monk", 1],
    ],
  ],
];

test("stored characters of higher levels and mixes find everything that they owe on some step", async ({ open }) => {
  test.setTimeout(120_000); // six whole builds
  const page = await open(APP, { device: "desktop" });
  for (const [at, [edition, source, classes]] of MIXES.entries()) {
    // Race, background and each class name the same edition and source, so that all of them are
    // looked up in one printing.
    const hero = setClassEntries(
      {
        ...blankCharacter("Ilse"),
        id: `ilse-${at}`,
        edition,
        scoreMode: "manual",
        base: { str: 14, dex: 14, con: 14, int: 14, wis: 14, cha: 14 },
        race: "Human",
        background: "Acolyte",
        pickEd: { race: { ed: edition, source }, background: { ed: edition, source } },
      },
      classes.map(([cls, level, subclass = ""]) => ({ cls, level, subclass, source: { ed: edition, source } })),
    );
    await keepHero(page, hero);
    await page.reload();
    // Waits for this very id, since any loaded character would also satisfy a plain check and
    // could be the one of the round before.
    await page.waitForFunction((id) => globalThis.__jwp?.char?.id === id, hero.id);
    await page.locator("#charName").click();
    await page.getByRole("button", { name: "Modify character" }).click();
    // Flattened for the messages, such as "Rogue 2 Ranger 6 Hunter Sorcerer 3 Draconic Sorcery".
    const who = classes.flat().join(" ");
    expect(await walkBuild(page, at), who).toBe("");
    await build(page).getByRole("button", { name: "Finish" }).click();
    await expect(page.locator("#charName")).not.toHaveClass(/dirty/);
    const before = await content(page);
    await page.reload();
    await page.waitForFunction(() => globalThis.__jwp?.char);
    expect(await content(page), who).toEqual(before);
  }
});
