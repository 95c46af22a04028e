/*
 * Plays the Table tab in a phone-sized browser the way one person would: running an encounter, a
 * long fight counted in taps, an oracle log and a rules search. The tests work through visible
 * names and roles, and set the dice beforehand where a result must be known. The fight and the
 * oracle log must outlive a reload, so those tests load the page again midway and compare. In the
 * long fight the test keeps its own hit points beside the app's and checks the two after each
 * blow.
 */
import type { Page } from "@playwright/test";
import { dice, expect, test } from "./page";
import { playAlone } from "./phones";
import { fingersOn } from "./touch";

/**
 * `exact` binds only when the name is a string; a regular expression matches by its own anchors.
 * `first()` keeps Playwright from failing when several buttons share a name, so the earliest in
 * the page is tapped.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).first().tap();
/**
 * Compared with an array, this checks the number of fighters as well as their order from top to
 * bottom.
 */
const order = (page: Page) => page.locator(".fighter-name > :first-child");

test("a fight is run on one phone and goes on after a reload", async ({ open }) => {
  const page = await playAlone(open, "Torva", { at: "/kit.html" });
  await page.getByRole("tab", { name: "Table" }).tap();
  await expect(page.locator(".kit-now")).toHaveText("No encounter running.");

  await press(page, "Add monster");
  await page.getByLabel("Search the bestiary").fill("goblin");
  await press(page, "Add Goblin, challenge rating 1/4");
  const toast = page.locator("#toast");
  await expect(toast).toHaveText("added Goblin");
  expect(await toast.evaluate((line) => line.getBoundingClientRect().height)).toBeLessThan(80); // and not the whole sheet's
  // After "More" the next tap on the same Add button brings two creatures, which is why two taps
  // on Add end in three goblins.
  await press(page, "More");
  await press(page, "Add Goblin, challenge rating 1/4");
  await press(page, "Close");
  await press(page, "Add my characters");
  await page.getByRole("button", { name: /^Torva.*level/ }).tap();
  await press(page, "Close");
  await expect(order(page)).toHaveText(["Goblin", "Goblin 2", "Goblin 3", "Torva Redmane"]);

  await press(page, "Start");
  // Starting without initiative is allowed; the app only warns.
  await expect(page.locator("#toast")).toHaveText("some have no initiative yet - they go last");
  await press(page, "Add or reroll");
  // The pairs are a result and the die's sides, used up in the order of the list: Goblin 5 + 2 =
  // 7, Goblin 2 15 + 2 = 17, Goblin 3 10 + 2 = 12, Torva 20 + 1 = 21. They have to be set before
  // the button that rolls is pressed.
  await dice(page, [5, 20], [15, 20], [10, 20], [20, 20]);
  await press(page, "Roll initiative");
  await expect(order(page)).toHaveText(["Torva Redmane", "Goblin 2", "Goblin 3", "Goblin"]);
  await expect(page.locator("#toast")).toContainText(
    "Initiative: Torva Redmane 21, Goblin 2 17, Goblin 3 12, Goblin 7",
  );

  // A number typed and a tap on a button below it: both count.
  await press(page, /^Initiative for Goblin 3: 12/);
  // No Enter follows. The next tap takes the focus away, which has to store 19 and move Goblin 3
  // above Goblin 2 (17), and the same tap must still reach Goblin 2's button although the rows
  // change places.
  await page.getByRole("spinbutton", { name: "Initiative for Goblin 3" }).fill("19");
  await press(page, "Change hit points or conditions for Goblin 2");
  await expect(order(page)).toHaveText(["Torva Redmane", "Goblin 3", "Goblin 2", "Goblin"]);
  await expect(page.getByRole("spinbutton", { name: "Damage or healing for Goblin 2" })).toBeFocused();
  // The keys go to whatever has the focus, so the check before this line is also what makes the
  // typing land in the right field.
  await page.keyboard.type("30");
  await press(page, "Damage");
  await expect(page.locator("#toast")).toHaveText("Goblin 2 is down");
  await press(page, "Conditions on Goblin 2");
  await press(page, "Prone");
  await press(page, "Close");

  const turn = page.locator(".kit-now");
  // The fight was started while Goblin headed the list, so the turn was Goblin's, and the roll
  // then moved Goblin to the end. The next turn therefore wraps round to Torva and opens round 2.
  await press(page, "Next turn"); // Goblin acted first
  await expect(turn).toHaveText("Round 2 · Torva Redmane’s turn");
  await press(page, "Next turn");
  // The first tap leads from Torva to Goblin 3. This one passes over Goblin 2, who is down, and
  // stops at Goblin.
  await press(page, "Next turn");
  await expect(turn).toHaveText("Round 2 · Goblin’s turn");
  await page.reload();
  await page.getByRole("tab", { name: "Table" }).tap();
  await expect(turn).toHaveText("Round 2 · Goblin’s turn");
  await expect(page.locator(".fighter.down")).toContainText("Goblin 2");
  await expect(page.locator(".fighter.down")).toContainText("Prone");
  // The button waits only so long for its second tap: a busy machine may be late for it.
  await expect(async () => {
    const end = page.getByRole("button", { name: "End encounter" });
    // `isVisible` does not wait. If an earlier attempt has already turned the button into "Tap
    // again to end", this tap is skipped; if the label has gone back, it is made again. The short
    // timeouts let a failed attempt end soon, so that `toPass` can start the next.
    if (await end.isVisible()) await end.tap({ timeout: 2000 });
    await page.getByRole("button", { name: "Tap again to end" }).tap({ timeout: 2000 });
    await expect(turn).toHaveText("No encounter running.", { timeout: 2000 });
  }).toPass();
});

const HEROES = ["Torva", "Ilse", "Brannoc the Unready", "Pim"];
const CREATURES = [
  "Goblin 1",
  "Goblin 2",
  "Goblin 3",
  "Hobgoblin Captain",
  "Wolf 1",
  "Wolf 2",
  "Bugbear",
  "Goblin Boss",
];

const GRIPS = ["Prone", "Poisoned", "Restrained", "Stunned", "Blinded", "Charmed"]; // one a round

/** Twelve in the fight, a hero after every two creatures, nobody's turn yet. */
const crowd = () => {
  // Hero `i` follows creatures `2i` and `2i + 1`: Goblin 1, Goblin 2, Torva, then Goblin 3,
  // Hobgoblin Captain, Ilse. There must be twice as many creatures as heroes for everyone to get a
  // place.
  const names = HEROES.flatMap((hero, i) => [...CREATURES.slice(2 * i, 2 * i + 2), hero]);
  const entries = names.map((name, i) => {
    const kind = HEROES.includes(name) ? "pc" : "monster";
    // Initiative falls from 20 to 9 without a tie, so the order of this array is also the order of
    // turns.
    return { id: `k${i}`, name, kind, init: 20 - i, initBonus: 2, hp: 16, maxHp: 16, ac: 13 };
  });
  return { round: 1, turn: null, entries };
};

test("six rounds of twelve fighters ask for two taps a deed at most", async ({ open }) => {
  // Triples the time limit, as six rounds mean dozens of turns with several checks each.
  test.slow();
  const page = await playAlone(open, "Torva", { at: "/" });
  // The fight is put into storage before the Table tab is opened, which spares the test from
  // adding twelve fighters by hand.
  await page.evaluate((fight) => localStorage.setItem("jwp_encounter", JSON.stringify(fight)), crowd());
  await page.getByRole("tab", { name: "Table" }).tap();
  const fingers = await fingersOn(page);

  let taps = 0;
  const tap = async (name: string) => {
    taps++;
    await page.getByRole("button", { name, exact: true }).tap();
  };
  // Sets the shared counter back, runs the deed and checks what `tap`, `next` and `hurt` have
  // added to it. Deeds must not be nested, since the inner one would wipe the outer one's count.
  const deed = async (does: () => Promise<unknown>) => {
    taps = 0;
    await does();
    expect(taps).toBeLessThanOrEqual(2);
  };
  // A row is known by its Remove button, whose exact name holds the whole fighter's name; text
  // elsewhere in the row cannot cause a false match.
  const row = (name: string) =>
    page.locator(".fighter").filter({ has: page.getByRole("button", { name: `Remove ${name}`, exact: true }) });
  const amount = (name: string) => page.getByRole("spinbutton", { name: `Damage or healing for ${name}` });
  // On a phone a focused input keeps the on-screen keyboard open, so this stands for "the keyboard
  // is in the way".
  const isTyping = () => page.evaluate(() => document.activeElement instanceof HTMLInputElement);

  /** Nothing scrolls for this tap: the button is under the thumb. */
  const next = async () => {
    // Measured and tapped by coordinates, because a locator's own `tap` would first scroll the
    // button into view and hide the very thing that is tested. The whole button has to lie between
    // 422 and 844 pixels from the top.
    const at = (await page.locator(".kit-fight > .foot > .primary").boundingBox())!;
    expect(at.y).toBeGreaterThan(844 / 2);
    expect(at.y + at.height).toBeLessThan(844);
    taps++;
    await fingers.tap({ x: at.x + at.width / 2, y: at.y + at.height / 2 });
  };
  const hurt = async (name: string, points: number) => {
    const edit = page.getByRole("button", { name: `Change hit points or conditions for ${name}`, exact: true });
    taps++;
    // The field for the amount may be open already, and then there is no edit button; the field
    // itself is tapped instead. Either way it costs one tap, and "Damage" is the second.
    await ((await edit.count()) ? edit : amount(name)).tap();
    await expect(amount(name)).toBeFocused();
    await page.keyboard.type(`${points}`);
    taps++;
    await row(name).getByRole("button", { name: "Damage" }).tap();
    expect(await isTyping()).toBe(false); // no keyboard lies over the next turn
  };

  // The test's own record of hit points. A `Map` keeps the order of insertion, so its keys also
  // serve as the order of turns.
  const life = new Map(crowd().entries.map(({ name, hp }) => [name, hp]));
  const order = [...life.keys()];
  const now = page.locator(".kit-now");
  // Nobody has the turn yet, so this first tap begins round 1 with Goblin 1.
  await next();
  for (let round = 1; round <= 6; round++) {
    for (const [i, name] of order.entries()) {
      const isHero = HEROES.includes(name);
      // Mirrors the app: a creature at 0 gets no turn. A hero would still get one, though here
      // none falls that far.
      if (!isHero && !life.get(name)) continue; // passed over
      await expect(now).toHaveText(`Round ${round} · ${name}’s turn`);
      await expect(row(name)).toBeInViewport({ ratio: 0.9 });
      const foes = isHero ? CREATURES : HEROES;
      const foe = foes.find((one) => life.get(one));
      // Each hero strikes every round, but a creature only when its place equals the round, for
      // example Goblin 3 (place 3) in round 3. Four hits of 5 bring the first living creature from
      // 16 over 11, 6 and 1 to 0, so one creature falls each round. Torva is hit in rounds 1, 3
      // and 4 and ends at 1.
      if (foe && (isHero || i === round)) {
        await deed(() => hurt(foe, 5));
        life.set(foe, Math.max(0, life.get(foe)! - 5));
        await expect(row(foe).locator(".fighter-hp")).toHaveText(`${life.get(foe)} / 16 HP`);
      }
      if (name === "Ilse") {
        await deed(async () => {
          await tap("Conditions on Wolf 1");
          await tap(GRIPS[round - 1]!);
        });
        // One condition is added each round and none replaces another, so after round 3 the chips
        // read Prone, Poisoned, Restrained, in the order given.
        await expect(row("Wolf 1").locator(".cond-chip")).toHaveText(GRIPS.slice(0, round));
        await page.getByRole("button", { name: "Done" }).tap();
      }
      if (round === 3 && name === "Pim") {
        const figures = () => page.locator(".fighter :is(.fighter-init, .fighter-hp, .cond-chip)").allTextContents();
        const before = await figures();
        await page.reload();
        await page.getByRole("tab", { name: "Table" }).tap();
        // Also makes sure that the fight is drawn again before `figures` reads it, as
        // `allTextContents` does not wait.
        await expect(row(name)).toBeInViewport({ ratio: 0.9 });
        expect(await figures()).toEqual(before);
      }
      await deed(next);
    }
  }
  // Pim's sixth turn was the last of the round, so the final tap has already opened the next one.
  await expect(now).toContainText("Round 7");
});

test("the oracle answers, names people and remembers", async ({ open }) => {
  const page = await playAlone(open, "Torva", { at: "/kit.html" });
  await page.getByRole("tab", { name: "Table" }).tap();
  await page.getByRole("tab", { name: "Oracle" }).tap();
  await page.getByLabel("Question (optional)").fill(" Is it far? ");
  await press(page, "Ask");
  await expect(page.locator(".kit-said").first()).toContainText(/d100 rolled \d+ against 50 \(even odds\)/);
  for (const kind of ["Name", "NPC", "Complication", "Weather", "Tavern", "Trinket"]) await press(page, kind);
  const log = page.locator(".kit-log > li");
  // One answer and six generated results.
  await expect(log).toHaveCount(7);
  // The newest entry stands first, so the question is the last one. The pattern also shows that
  // the blanks around the typed question were cut off.
  await expect(log.last()).toContainText(/^OracleIs it far\? - (Exceptional )?(yes|no|Yes|No)[.,]/);
  await page.reload();
  await page.getByRole("tab", { name: "Table" }).tap();
  await expect(log).toHaveCount(7);
  // Only Table was opened after the reload. That this button can be tapped shows that the Oracle
  // tab was remembered too.
  await press(page, "Clear log");
  await expect(page.getByText("Answers and generated results collect here.")).toBeVisible();
});

test("the library finds a rule by its words and opens both printings", async ({ open }) => {
  const page = await playAlone(open, "Torva", { at: "/kit.html" });
  await page.getByRole("tab", { name: "Table" }).tap();
  await page.getByRole("tab", { name: "Library" }).tap();
  const field = page.getByLabel("Search the compendium");
  await field.fill("f");
  await expect(page.getByText("Keep typing…")).toBeVisible();
  await field.fill("acid splash");
  // The label and its note are separate elements, so their text runs together without a blank.
  await expect(page.locator(".kit-hits .way").first()).toContainText("Acid Splash2024 · also 2014");
  await page.locator(".kit-hits .way").first().tap();
  await press(page, /^2014/);
  await expect(page.locator(".record")).toContainText("Conjuration cantrip");
  await dice(page, [4, 6]);
  await press(page, "Roll 1d6 for Acid Splash");
  await expect(page.locator("#rollCard")).toContainText("Acid Splash");
  await press(page, "Close");
  await press(page, "Conditions");
  await field.fill("");
  // With the Conditions filter on, an empty search lists the whole group instead of asking for
  // more letters.
  await expect(page.locator(".kit-hits .way")).toHaveCount(15);
  await field.fill("no such rule");
  await expect(page.getByText('Nothing matches "no such rule".')).toBeVisible();
  await press(page, "Open the Codex");
  await expect(page.getByRole("searchbox")).toBeVisible();
  expect(new URL(page.url()).pathname).toBe("/codex.html");
});
