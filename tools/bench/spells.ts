// How long the Spells tab keeps a phone busy that is four times slower than this machine, for a Wizard with 60 spells: reading
// one, finding one by its letters, casting one, and spending a slot.
import { readFileSync } from "node:fs";
import type { Page } from "@playwright/test";
import type { SpellRow } from "../../src/catalogue/rows";
import { setClassEntries } from "../../src/character/charmodel";
import { blankCharacter } from "../../src/character/record";
import type { CharacterRecord } from "../../src/character/types";
import { fingersOn } from "../../tests/touch";
import { type Busy, busyWith } from "../busy";
import { keepHero, onSite, PHONE, slowDown } from "../site";

const TIMES = 9;
const PRESS_MS = 80; // that a finger stays down
const BUDGET_MS = 16;
const SPELLS = { cantrips: 5, prepared: 55 };

/** A Wizard who has far more prepared than the rules let one: each of these spells has its card. */
function wizard(): CharacterRecord {
  const data = JSON.parse(readFileSync(new URL("../../data/spells.json", import.meta.url), "utf8"));
  const own = (data.spells as SpellRow[]).filter((row) => row.edition === "classic" && row.classes?.includes("Wizard"));
  const some = (list: readonly SpellRow[], count: number) =>
    Array.from({ length: count }, (_, i) => list[Math.floor((i * list.length) / count)]!.name);
  const prepared = some(
    own.filter(({ level }) => level),
    SPELLS.prepared,
  );
  const cantrips = some(
    own.filter(({ level }) => !level),
    SPELLS.cantrips,
  );
  const hero: CharacterRecord = {
    ...blankCharacter("Ilse"),
    id: "ilse",
    edition: "classic",
    scoreMode: "manual",
    race: "Human",
    base: { str: 8, dex: 14, con: 14, int: 20, wis: 12, cha: 10 },
    spells: { cantrips, known: [], book: [...prepared], prepared, swaps: 0 },
  };
  const source = { ed: "classic", source: "PHB" } as const;
  return setClassEntries(hero, [{ cls: "Wizard", level: 20, subclass: "School of Evocation", source }]);
}

const middleOf = (list: readonly number[]) => [...list].sort((a, b) => a - b)[list.length >> 1]!;

function tell(what: string, times: readonly Busy[]): void {
  const middle = (part: keyof Busy) => middleOf(times.map((one) => one[part])).toFixed(1);
  const rest = `${middle("shown")} ms in all until it shows, ${middle("later")} ms later`;
  console.log(`${what}: ${middle("longest")} ms for the longest task (budget ${BUDGET_MS} ms), ${rest}`);
}

await onSite(async ({ browser, url }) => {
  const page: Page = await browser.newPage(PHONE);
  await page.goto(`${url}/connect.html`);
  await keepHero(page, wizard());
  await page.goto(url);
  await page.getByRole("tab", { name: "Spells" }).tap();
  const pane = page.locator("#pane-spells");
  const cards = pane.locator(".spell");
  await cards.first().waitFor();
  if ((await cards.count()) !== SPELLS.cantrips + SPELLS.prepared) throw new Error("a spell is missing");
  await slowDown(page, 4);
  const { touch } = await fingersOn(page);

  /** Taps what `find` says, and answers what that cost. */
  const tapOn = async (find: string, nth = 0) => {
    const target = page.locator(find).nth(nth);
    await target.scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await target.boundingBox())!;
    await page.waitForTimeout(200);
    return busyWith(browser, page, "click", async () => {
      await touch({ x: x + width / 2, y: y + Math.min(height / 2, 20) });
      await page.waitForTimeout(PRESS_MS);
      await touch();
    });
  };
  const costs = new Map<string, Busy[]>();
  const note = (what: string, cost: Busy) => costs.set(what, [...(costs.get(what) ?? []), cost]);

  for (let n = 0; n < TIMES; n++) {
    note("opening a spell to read it", await tapOn("#pane-spells .spell:not([open]) > summary", 3 * n));
    note("spending a slot", await tapOn("#pane-spells .pip:not(.spent)"));
    note("taking a slot back", await tapOn("#pane-spells .pip.spent"));
  }
  const search = page.getByLabel("Find a spell on this sheet");
  await search.focus();
  for (let n = 0; n < TIMES; n++) {
    const letter = "etaoinshrdlucmf".charAt(n);
    note("a letter in the search", await busyWith(browser, page, "input", () => page.keyboard.press(letter)));
    note("and its deletion", await busyWith(browser, page, "input", () => page.keyboard.press("Backspace")));
  }
  for (let n = 0; n < TIMES; n++) {
    note("opening the Cast sheet", await tapOn("#pane-spells .spell[open] .can > .primary", n));
    note("casting", await tapOn("#sheetHost .casts > button"));
    note("closing the Cast sheet", await tapOn("#sheetHost .sheet-body > .block"));
  }
  for (const [what, times] of costs) tell(`${what}, among 60 spells of a slow phone`, times);
});
