// How long the Spells tab keeps a phone busy that is four times slower than this machine, for a Wizard with 60 spells: reading
// one, finding one by its letters, casting one, and spending a slot.
import { readFileSync } from "node:fs";
import type { SpellRow } from "../../src/catalogue/rows";
import { setClassEntries } from "../../src/character/charmodel";
import { blankCharacter } from "../../src/character/record";
import type { CharacterRecord } from "../../src/character/types";
import { fingersOn } from "../../tests/touch";
import { type Busy, busyWith } from "../busy";
import { keepHero, onSite, PHONE, slowDown } from "../site";

const TIMES = 9;
const PRESS_MS = 80; // that a finger stays down
const SHOWN_MS = 400; // within which all is drawn
const SAVED_MS = 1100; // within which an edit is saved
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
  const work = `${middle("work")} ms of script, style and layout until it shows (budget ${BUDGET_MS} ms)`;
  const rest = `longest task ${middle("longest")} ms with its painting, ${middle("next")} ms in the longest after it, ${middle("later")} ms of work later`;
  console.log(`${what}: ${work}; ${rest}`);
}

await onSite(async ({ browser, url }) => {
  const page = await browser.newPage(PHONE);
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

  /** Taps what `find` says, and answers what that and the next `settle` ms cost. */
  const tapOn = async (find: string, settle: number, nth = 0) => {
    const target = page.locator(find).nth(nth);
    await target.scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await target.boundingBox())!;
    await page.waitForTimeout(200);
    const at = { x: x + width / 2, y: y + Math.min(height / 2, 20) };
    const press = async () => {
      await touch(at);
      await page.waitForTimeout(PRESS_MS);
      await touch();
    };
    return busyWith(browser, page, "click", press, settle);
  };
  const type = (key: string) => busyWith(browser, page, "input", () => page.keyboard.press(key), SHOWN_MS);
  const costs = new Map<string, Busy[]>();
  const note = (what: string, cost: Busy) => costs.set(what, [...(costs.get(what) ?? []), cost]);

  for (let n = 0; n < TIMES; n++) {
    note("opening a spell to read it", await tapOn("#pane-spells .spell:not([open]) > summary", SHOWN_MS, 3 * n));
    note("spending a slot", await tapOn("#pane-spells .pip:not(.spent)", SAVED_MS));
    note("taking a slot back", await tapOn("#pane-spells .pip.spent", SAVED_MS));
  }
  await page.getByLabel("Find a spell on this sheet").focus();
  for (const letter of "etaoinshr".slice(0, TIMES)) {
    note("a letter in the search", await type(letter));
    note("a letter taken back", await type("Backspace"));
  }
  for (let n = 0; n < TIMES; n++) {
    note("opening the Cast sheet", await tapOn("#pane-spells .spell[open] .can > .primary", SHOWN_MS, n));
    note("casting", await tapOn("#sheetHost .casts > button", SAVED_MS));
    note("closing the Cast sheet", await tapOn("#sheetHost .sheet-body > .block", SHOWN_MS));
  }
  for (const [what, times] of costs) tell(`${what}, among 60 spells of a slow phone`, times);
});
