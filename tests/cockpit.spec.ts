import type { Page } from "@playwright/test";
import type { CharacterRecord } from "../src/character/types";
import { unarmedWeapon } from "../src/combat/attack";
import { openCockpit, seatHero } from "./cockpit";
import { expect, test } from "./page";
import { heroOf, playAtTable } from "./phones";
import { fingersOn } from "./touch";

declare const __jwp: { table: import("../src/player/table/mount").TableProbe };

const bow = {
  ...unarmedWeapon(),
  unarmed: false,
  name: "Longbow",
  cat: "martial",
  dmg1: "4d6",
  dmgType: "piercing",
  ranged: true,
  range: "150/600",
};

/** An archer whose arrows end a goblin. */
const archer = (name: string): CharacterRecord =>
  heroOf(name, [["Fighter", 4]], {
    scoreMode: "manual",
    base: { str: 10, dex: 18, con: 14, int: 10, wis: 10, cha: 10 },
    weapons: [bow],
  } as never);

/** What a phone's header shows of its hit points. */
const hitPoints = async (phone: Page) => Number(/\d+/.exec(await phone.locator("#hdrHP").innerText())?.[0]);

test("two phones, a display and the DM's window play three heroes against five goblins", async ({ open, table }) => {
  test.setTimeout(420_000);
  const display = await open(`/table.html?key=${table.dmKey}`);
  const bran = await seatHero(table, archer("Bran"));
  const phones = [await playAtTable(open, table, archer("Mira")), await playAtTable(open, table, archer("Tam"))];
  const dm = await openCockpit(open, table);
  const { page, pane } = dm;

  const heroes = [
    ["Mira", [10, 10]],
    ["Tam", [10, 12]],
    ["Bran", [10, 14]],
  ] as const;
  for (const [name, square] of heroes) await dm.placeHero(name, square);
  await dm.place("Goblin Warrior", [
    [16, 9],
    [16, 11],
    [16, 13],
    [18, 10],
    [18, 12],
  ]);

  // Initiative: the players roll on their phones, the DM rolls for whoever has no player.
  await dm.press("Start the fight");
  for (const phone of phones) {
    const card = phone.page.locator(".call");
    await card.getByRole("button", { name: "Roll", exact: true }).tap();
    await card.getByRole("button", { name: "Done" }).tap();
  }
  await dm.press("Roll it here: Bran");
  const now = page.locator(".ck-one.now b");
  await expect(now).toBeVisible();

  /** The goblins' hit points, by the table's own board. */
  const goblins = () => table.board.minis.filter(({ monster }) => monster);
  const standing = () => goblins().filter(({ hp = 0 }) => hp > 0);

  let attacks = 3; // more would be too much for Mira
  const playGoblin = async () => {
    await pane.getByRole("button", { name: /^Shortbow/ }).click();
    await pane.getByRole("button", { name: "Pick Mira" }).click();
    const before = await hitPoints(phones[0]!.page);
    await pane.getByRole("button", { name: /^Roll d20\+4 on Mira/ }).click();
    await expect(pane).toContainText(/misses Mira|has yet to take/);
    const hit = /has yet to take (\d+) piercing/.exec(await pane.innerText());
    if (!hit) return;
    const damage = Number(hit[1]);
    const card = phones[0]!.page.locator(".call");
    await card.getByRole("button", { name: `Take ${damage} damage` }).tap();
    await expect.poll(() => hitPoints(phones[0]!.page)).toBe(before - damage);
    await expect(page.locator(".ck-one", { hasText: "Mira" })).toContainText(`${before - damage} /`);
  };

  const playPhone = async ({ page: phone }: { page: Page }) => {
    await phone.getByRole("tab", { name: "Fight" }).tap();
    await phone
      .locator("#pane-combat")
      .getByRole("button", { name: /^Longbow/ })
      .tap();
    await phone.locator("#tvPlaceBar", { hasText: "Tap a target" }).waitFor();
    const target = { ...standing()[0]! };
    const at = await phone.evaluate(
      ([gx, gy]) => {
        const { left = 0, top = 0 } = document.querySelector("#tableView canvas")?.getBoundingClientRect() ?? {};
        const { ox, oy, cell } = __jwp.table.geo();
        return { x: left + ox + gx * cell, y: top + oy + gy * cell };
      },
      [target.gx, target.gy] as const,
    );
    const fingers = await fingersOn(phone);
    await fingers.tap(at);
    const said = phone.locator("#pane-combat", { hasText: /the DM applied it|Miss/ }); // the buttons then stay where they are
    await said.waitFor();
    const dealt = Number(/— (\d+) piercing/.exec(await said.innerText())?.[1] ?? 0);
    const { hp } = goblins().find(({ id }) => id === target.id)!;
    expect(hp).toBe(Math.max(0, target.hp! - dealt));
    await phone.getByRole("button", { name: "End my turn" }).tap();
    await phone.getByRole("button", { name: "tap again" }).tap(); // a bonus action is left
  };

  for (let turn = 0; turn < 60 && standing().length; turn++) {
    const name = await now.innerText();
    console.log(new Date().toISOString(), turn, name, standing().length); //DBG
    const phone = phones[["Mira", "Tam"].indexOf(name)];
    if (phone) await playPhone(phone);
    else {
      if (name.startsWith("Goblin")) attacks-- > 0 && (await playGoblin());
      else {
        await pane.getByRole("button", { name: /^Longbow/ }).click();
        await pane.getByRole("button", { name: /^Pick/ }).first().click();
        await pane.getByRole("button", { name: /^Roll d20/ }).click();
      }
      await dm.press(/^End turn/);
    }
    await expect(now).not.toHaveText(name);
  }
  expect(standing()).toEqual([]);
  await expect(display.locator("#map")).toBeVisible();
  await dm.press("End the fight");
  await expect(page.getByRole("heading", { name: "Before the fight" })).toBeVisible();
  expect(table.board.combat).toBe(null);
  expect(table.board.minis.find(({ id }) => id === `pc:${bran}`)?.hp).toBe(
    table.board.minis.find(({ id }) => id === `pc:${bran}`)?.maxHp,
  );
});
