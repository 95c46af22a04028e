/*
 * Checks that hasty or accidental input changes a character no more than was meant. The first flow
 * seats a wizard at a real table, sends pairs of near-simultaneous touches to controls that spend,
 * undo or end something, and compares the stored character and the messages heard with the
 * intended result; a solo encounter follows. The second flow uses keyboard and mouse on a sheet
 * opened from a file. Steps build on each other: slots, inventory and hit dice carry over to later
 * checks.
 */
import type { Locator, Page } from "@playwright/test";
import type { CharacterRecord } from "../src/character/types";
import { defaultState } from "../src/core/board/empty";
import { dice, expect, test } from "./page";
import { heroOf, openCharacter, openFromFile, playAlone, playAtTable, sitAsDm } from "./phones";
import { fingersOn } from "./touch";

/** Two taps of one finger, as fast as people do it without meaning to. */
async function tapTwice(page: Page, what: Locator): Promise<void> {
  await what.tap({ trial: true }); // which brings it into view
  await page.waitForTimeout(450); // long after whatever came before
  const { x, y, width, height } = (await what.boundingBox())!;
  const { tap } = await fingersOn(page);
  const at = { x: x + width / 2, y: y + height / 2 };
  // Neither tap is awaited before the other starts. The second lands 3 px right and 2 px up, near
  // enough for the same control without repeating the point.
  await Promise.all([tap(at), tap({ x: at.x + 3, y: at.y - 2 })]); // a finger does not wait for the phone
}

const named = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).first();
const openTab = (page: Page, name: string) => page.getByRole("tab", { name }).tap();

test("a double tap pays once, wherever something is spent", async ({ open, table, request }) => {
  test.setTimeout(120_000);
  const dm = await sitAsDm(request, table);
  const spells = { cantrips: [], known: [], prepared: ["Shield"], book: ["Shield"], swaps: 0 };
  const arrows = {
    name: "Arrows (20)",
    qty: 1,
    equipped: false,
    attuned: false,
    note: "",
    item: { type: "Ammunition" },
  };
  const hero = heroOf("Mirel", [["Wizard", 5]], { spells, inventory: [arrows] } as Partial<CharacterRecord>);
  hero.hp.cur = 3;
  const { page, id, heard } = await playAtTable(open, table, hero, { expects: [/403|server refused/] });
  const now = async () => (await openCharacter(page))!;

  // Two dice are laid out although one should fall: a second tap that got through would have a die
  // to roll, and hdSpent would no longer be 1 at the end.
  await dice(page, [1, 6], [1, 6]);
  await tapTwice(page, named(page, /^Spend a Hit Die/));
  await expect(page.locator("#toast")).toContainText("hit die");
  await openTab(page, "Spells");
  await page.locator(".spell summary").tap();
  await tapTwice(page, named(page, "Cast"));
  await expect(page.getByRole("dialog")).toContainText("Cast at level 1");
  await tapTwice(page, named(page, /^Cast at level 1/));
  await expect(page.getByRole("dialog")).toContainText("one level 1 slot is spent");
  await tapTwice(page, named(page, "Done"));
  const dot = page.locator(".slot").nth(1).locator(".pip").first();
  await tapTwice(page, dot); // spent, and given back
  // A pip is a toggle, so both taps on it count and cancel out. What remains is the one level 1
  // slot of the cast; a second cast would make it 2.
  expect((await now()).slots).toEqual([1, 0, 0, 0, 0, 0, 0, 0, 0]);

  await openTab(page, "Pack");
  await page.locator(".thing summary").tap();
  await tapTwice(page, named(page, "Use one"));
  const held = async () => (await now()).inventory.map(({ name, qty }) => `${name} ×${qty}`).join();
  // Using one breaks the bundle of 20 into 19 single arrows; a second use would leave 18.
  await expect.poll(held).toBe("Arrow ×19");
  await named(page, "Undo").tap();
  await expect.poll(held).toBe("Arrows (20) ×1");
  await tapTwice(page, named(page, "one more Arrows (20)"));
  // Here both taps are meant to count: 1 + 2 = 3.
  await expect.poll(held).toBe("Arrows (20) ×3");

  const miniId = `pc:${id}`;
  await dm.say({ t: "state:full", s: defaultState() });
  await dm.say({ t: "mini:clear" });
  const mini = { id: miniId, name: "Mirel", cells: 1, color: "#d9857b", gx: 20.5, gy: 12.5, nameShown: true } as const;
  await dm.say({ t: "mini:add", mini: { ...mini, owner: id } });
  const used = { action: 1, bonus: 1, extra: 0, attacks: 0, perAction: 1, interact: 1, slotSpell: false, laMax: 0 };
  const turn = { miniId, ...used, move: { speed: 30, used: 0, dash: 0 }, flags: {} };
  const order = [{ miniId, name: "Mirel", init: 15 }];
  await dm.say({ t: "combat:set", combat: { active: true, round: 1, turnIdx: 0, order, rev: 9000, turn } });
  await page.getByText(/^More actions/).tap();
  await tapTwice(page, named(page, /^Dodge/));
  // The first tap arms the button and the second comes too soon to confirm, so no turn:end may be
  // heard.
  await tapTwice(page, named(page, "End my turn"));
  await expect(named(page, /tap again/)).toBeVisible();
  expect(heard("act:req")).toHaveLength(1);
  expect(heard("turn:end")).toHaveLength(0);
  expect((await now()).hp.hdSpent).toBe(1);

  // A card goes by itself, just before the tap on its button.
  await dm.say({ t: "roll:ask", id: "roll:late", charId: id, kind: "initiative", label: "Initiative" });
  await named(page, "Roll").tap();
  const isPressed = await named(page, "Done").evaluate((done) => {
    const { x, y } = done.getBoundingClientRect();
    const at = { clientX: x + 9, clientY: y + 9 };
    return new Promise<boolean>((tell) => {
      // The callback runs right after the change to the page, when a finger already on its way
      // would land. Changes that leave the button in place are passed over.
      new MutationObserver((_, observer) => {
        if (done.isConnected) return;
        observer.disconnect();
        const under = document.elementFromPoint(at.clientX, at.clientY)!;
        let isHeard = false;
        under.addEventListener("click", () => {
          isHeard = true;
        });
        // Dispatch is synchronous, so isHeard is settled before it is told. It stays false if the
        // click is stopped before it reaches the element that now lies there.
        under.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1, ...at }));
        tell(isHeard);
      }).observe(document.body, { childList: true });
    });
  });
  expect(isPressed).toBe(false);
  await dm.say({ t: "combat:set", combat: null });

  const alone = await playAlone(open, "Torva", { at: "/kit.html" });
  await openTab(alone, "Table");
  await tapTwice(alone, named(alone, "Add my characters"));
  await named(alone, /^Torva.*level/).tap();
  await tapTwice(alone, named(alone, "Close"));
  // Ending wants a second, later tap as well: the label changes and the fighter stays.
  await tapTwice(alone, named(alone, "End encounter"));
  await expect(named(alone, "Tap again to end")).toBeVisible();
  await expect(alone.locator(".fighter-name")).toHaveCount(1);
});

test("nothing is bought, forgotten or doubled that nobody meant", async ({ open }) => {
  test.setTimeout(120_000);
  const spells = { cantrips: [], known: ["Sleep", "Charm Person"], prepared: [], book: [], swaps: 0 };
  const coins = { pp: 0, gp: 2000, ep: 0, sp: 0, cp: 0 };
  const hero = heroOf("Ana", [["Bard", 1]], { spells, coins } as Partial<CharacterRecord>);
  const page = await openFromFile(open, hero, undefined, { device: "desktop" });
  const now = async () => (await openCharacter(page))!;

  // Arrow keys pass three suits, and rest on the third.
  await page.getByLabel(/^Pay from my purse/).check();
  const armor = page.getByLabel("armor", { exact: true });
  await armor.focus();
  for (let i = 0; i < 3; i++) await armor.press("ArrowDown");
  // Had each suit passed been bought, the list would be longer. The purse confirms one payment:
  // 2000 - 45 = 1955 gp.
  await expect.poll(async () => (await now()).inventory.map(({ name }) => name)).toEqual(["Studded Leather Armor"]);
  expect((await now()).coins.gp).toBe(1955);

  await page.getByRole("tab", { name: "Spells" }).click();
  const sleep = page.locator(".spell", { hasText: "Sleep" });
  await sleep.locator("summary").click();
  await sleep.getByRole("button", { name: "remove" }).click();
  await expect(sleep).toBeHidden();
  await named(page, "Undo").click();
  await expect(sleep).toBeVisible();
  // Undo puts the spell back in its old place, ahead of Charm Person, not at the end.
  expect((await now()).spells.known).toEqual(["Sleep", "Charm Person"]);
});
