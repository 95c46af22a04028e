import type { Page } from "@playwright/test";
import type { CharacterRecord } from "../src/character/types";
import { unarmedWeapon } from "../src/combat/attack";
import { fixDice, openCockpit, seatHero } from "./cockpit";
import { expect, type Open, test } from "./page";
import { heroOf, playAtTable, squareOn } from "./phones";
import type { Table } from "./table";
import { fingersOn } from "./touch";
import { openDevice } from "./window";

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

/** Two phones, a display and the DM's window play three heroes against five goblins to the end. */
async function playFight(open: Open, table: Table, isLossy: boolean) {
  test.setTimeout(420_000);
  // A second copy of "End my turn" may come when the turn has ended.
  const repeated = [/403 for POST .*api\/bus/, /server refused turn:end/];
  const expects = isLossy ? [/ERR_EMPTY_RESPONSE|ERR_CONNECTION|Failed to fetch|not reach/, ...repeated] : [];
  const display = await open(`/table.html?key=${table.dmKey}`, { expects });
  const bran = await seatHero(table, archer("Bran"));
  const phones = [
    await playAtTable(open, table, archer("Mira"), { expects }),
    await playAtTable(open, table, archer("Tam"), { expects }),
  ];
  const dm = await openCockpit(open, table, { expects });
  const { page, pane } = dm;

  const heroes = [
    ["Mira", [10, 10]],
    ["Tam", [10, 12]],
    ["Bran", [10, 14]],
  ] as const;
  for (const [name, square] of heroes) await dm.placeHero(name, square);
  await dm.place("Goblin Warrior", [
    [13, 9],
    [13, 11],
    [13, 13],
    [14, 10],
    [14, 12],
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
  let posts = 0;
  if (isLossy)
    table.intercept(({ method, path }) => {
      if (method === "POST" && path === "/api/bus" && ++posts % 10 === 0)
        return { lose: posts % 20 ? "request" : "answer" };
    });

  const playGoblin = async () => {
    await pane.getByRole("button", { name: /^Shortbow/ }).click();
    await pane.getByRole("button", { name: "Pick Mira" }).click();
    const before = await hitPoints(phones[0]!.page);
    await pane.getByRole("button", { name: /^Roll d20\+4 on Mira/ }).click();
    await expect(pane).toContainText(/misses Mira|has yet to take/);
    const hit = /has yet to take (\d+) piercing/.exec(await pane.innerText());
    if (!hit) return;
    const damage = Number(hit[1]);
    if (isLossy) {
      // The window is closed in the middle of the act, and opened again.
      await page.reload();
      await dm.ready();
    }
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
    const at = await squareOn(phone, target);
    const fingers = await fingersOn(phone);
    await fingers.lookAndTap(at);
    const said = async () => (await phone.locator("#pane-combat").innerText()).split("Attack")[0]!;
    await expect.poll(said).toMatch(/the DM applied it|damage sent to the DM|Miss/); // the buttons then stay where they are
    const dealt = Number(/— (\d+) piercing/.exec(await said())?.[1] ?? 0);
    const left = () => goblins().find(({ id }) => id === target.id)?.hp;
    await expect.poll(left).toBe(Math.max(0, target.hp! - dealt)); // it may have to come a second time
    // A bonus action is left, so the button waits three seconds for a second tap: a busy machine may be late for it.
    const end = phone.getByRole("button", { name: "End my turn" });
    const again = phone.getByRole("button", { name: "tap again" });
    await expect(async () => {
      if (!(await end.or(again).isVisible())) return;
      if (await end.isVisible()) await end.tap({ timeout: 2000 });
      await again.tap({ timeout: 2500 });
    }).toPass();
  };

  for (let turn = 0; turn < 60 && standing().length; turn++) {
    const name = await now.innerText();
    const phone = phones[["Mira", "Tam"].indexOf(name)];
    if (phone) await playPhone(phone);
    else {
      if (name.startsWith("Goblin")) attacks-- > 0 && (await playGoblin());
      else {
        await pane.getByRole("button", { name: /^Longbow/ }).click();
        const pick = pane.getByRole("button", { name: /^Pick Goblin/ }); // the only one left is picked already
        if (await pick.count()) await pick.first().click();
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
  await expect.poll(() => table.board.combat).toBe(null); // it may have to be sent a second time
  expect(table.board.minis.find(({ id }) => id === `pc:${bran}`)?.hp).toBe(
    table.board.minis.find(({ id }) => id === `pc:${bran}`)?.maxHp,
  );
}

test("two phones, a display and the DM's window play a fight to its end", ({ open, table }) =>
  playFight(open, table, false));

test("the same fight over a bad network, with the window closed and opened in the middle of an act", ({
  open,
  table,
}) => playFight(open, table, true));

test("the DM lays out a board: tokens, fog, ground, an area and a light, each with its way back", async ({
  open,
  table,
}) => {
  const dm = await openCockpit(open, table);
  const { page } = dm;
  const tool = (name: string) => page.getByRole("group", { name: "Tool" }).getByRole("button", { name }).click();
  const board = () => table.board;
  const before = (await dm.minis()).length;
  await dm.place("Wolf", [
    [5.5, 5.5],
    [8.5, 5.5],
  ]);
  const wolf = () => board().minis.findLast(({ name }) => name.startsWith("Wolf 2"));
  await expect.poll(wolf).toMatchObject({ gx: 8.5, gy: 5.5, hp: 11 });
  await dm.drag([8.5, 5.5], [12.5, 9.5]);
  await expect.poll(wolf).toMatchObject({ gx: 12.5, gy: 9.5 });
  // A new table takes a few seconds until it is sure that nobody else has a board.
  await expect(async () => {
    await page.getByRole("button", { name: "Undo", exact: true }).click();
    await expect.poll(wolf, { timeout: 500 }).toMatchObject({ gx: 8.5, gy: 5.5 });
  }).toPass();

  // Its page: hidden from the players, hurt by hand.
  await dm.tap(8.5, 5.5);
  await dm.pane.getByLabel("Hidden from the players").check();
  await expect.poll(() => wolf()?.hidden).toBe(true);
  await dm.pane.getByLabel("Hit points").fill("4");
  await dm.pane.getByRole("button", { name: "Damage" }).click();
  await expect.poll(() => wolf()?.hp).toBe(7);
  await dm.pane.getByLabel("Add a condition").selectOption("Prone");
  await expect.poll(() => wolf()?.conds?.map(({ id }) => id)).toEqual(["prone"]);

  await tool("Fog");
  await page.getByRole("button", { name: "Cover all", exact: true }).click();
  await dm.drag([4.5, 4.5], [9.5, 4.5]);
  await expect.poll(() => board().fog).toMatchObject({ on: true });
  const { fogCovers } = await import("../src/core/board/fog");
  await expect.poll(() => [fogCovers(board().fog, 7.5, 5.5), fogCovers(board().fog, 7.5, 7.5)]).toEqual([false, true]);

  await tool("Ground");
  await page.getByRole("button", { name: "Solid" }).click();
  await dm.drag([2.5, 2.5], [2.5, 4.5]);
  await expect.poll(() => board().map?.terrain?.s).toHaveLength(3);

  await tool("Areas");
  await page.getByRole("button", { name: "Cone" }).click();
  await dm.tap(10, 10);
  await page.getByRole("button", { name: "Turn it to the right" }).click();
  await expect.poll(() => board().fx.at(-1)).toMatchObject({ shape: "cone", gx: 10, gy: 10, rot: 15 });
  await page.locator(".ck-says").getByRole("button", { name: "Remove" }).click();
  await tool("Lights");
  await dm.tap(11.5, 6.5);
  await expect.poll(() => board().lights).toHaveLength(1);
  await page.locator(".ck-says").getByRole("button", { name: "Remove" }).click();
  await expect.poll(() => [board().fx.length, board().lights.length]).toEqual([0, 0]);

  // The keyboard does it too: the middle of the board, one square on, and a tap there.
  await tool("Tokens");
  await page.getByRole("searchbox", { name: "Search the bestiary" }).fill("wolf");
  await page.getByRole("button", { name: "Place Wolf", exact: true }).press("Enter");
  await page.locator(".ck-board canvas").focus();
  for (const key of ["ArrowRight", "ArrowRight", "Enter", "Escape"]) await page.keyboard.press(key);
  await expect.poll(() => board().minis.length).toBe(before + 3);
});

test("a fight that was begun by mistake is called off, and the phones are left in peace", async ({ open, table }) => {
  const { page: phone } = await playAtTable(open, table, heroOf("Ana", [["Fighter", 1]]));
  const { page, press, placeHero } = await openCockpit(open, table);
  await placeHero("Ana", [10, 10]);
  const start = page.getByRole("button", { name: "Start the fight" });
  await expect(start).toBeDisabled();
  const fallen = {
    id: "g",
    name: "Goblin",
    gx: 12,
    gy: 10,
    cells: 1 as const,
    color: "#aabbcc",
    monster: "Goblin",
    hp: 0,
  };
  await table.tell({ t: "mini:add", mini: { ...fallen, defeated: true } });
  await expect(page.getByRole("button", { name: "Clear the fallen" })).toBeVisible();
  await expect(start).toBeDisabled();
  await table.tell({ t: "mini:add", mini: { ...fallen, id: "h", gx: 13, hp: 7 } });
  await press("Start the fight");
  await expect(phone.locator(".call")).toContainText("Roll initiative");
  await table.tell({ t: "mini:del", id: "h" });
  await expect(page.getByRole("button", { name: "Begin anyway" })).toBeVisible();
  await press("Begin anyway");
  await expect(page.getByText("Nobody has rolled yet")).toBeVisible();
  await press("Cancel");
  await expect(phone.locator(".call")).toHaveCount(0);
  await expect(start).toBeDisabled();
});

test("a blow that killed a hero is undone, and she is up again", async ({ open, table }) => {
  const { page: phone } = await playAtTable(open, table, heroOf("Ines", [["Wizard", 1]]));
  const { page, pane, press, place, placeHero } = await openCockpit(open, table);
  await placeHero("Ines", [10.5, 10.5]);
  await place("Ogre", [[11.5, 10.5]]);
  await press("Start the fight");
  const card = phone.locator(".call");
  await card.getByRole("button", { name: "Roll", exact: true }).tap();
  await expect(card).toHaveCount(0);
  const now = page.locator(".ck-one.now b");
  await expect(now).toBeVisible();
  if ((await now.innerText()) === "Ines") await press(/^End turn/);
  await expect(now).toHaveText(/Ogre/);

  const before = await hitPoints(phone);
  await fixDice(page, 16);
  await pane.getByRole("button", { name: /^Greatclub/ }).click();
  await pane.getByRole("button", { name: /^Roll d20/ }).click();
  await card.getByRole("button", { name: /^Take \d+ damage/ }).tap();
  await phone.getByRole("tab", { name: "Fight" }).tap();
  const dead = phone.getByRole("heading", { name: "You are dead" });
  await expect(dead).toBeVisible();
  await expect(page.locator(".ck-one", { hasText: "Ines" })).toContainText("dead");

  await press(/^Undo: Ogre/);
  await expect(page.getByText(`Ines gets ${before} hit points back`)).toBeVisible();
  await expect.poll(() => hitPoints(phone)).toBe(before);
  await expect(dead).toHaveCount(0);
  await expect(card).toHaveCount(0);
  const ines = () => table.board.minis.find(({ name }) => name === "Ines");
  await expect.poll(() => [ines()?.hp, ines()?.conds ?? []]).toEqual([before, []]);
});

test("a second window takes over from one that is cut off, in the middle of a fight", async ({ open, table }) => {
  const dm = await openCockpit(open, table, { expects: [/ERR_INTERNET_DISCONNECTED/, /unreachable/, /ERR_NETWORK/] });
  await dm.place("Wolf", [
    [5.5, 5.5],
    [8.5, 5.5],
  ]);
  await dm.press("Start the fight");
  await expect.poll(() => table.board.combat?.active).toBe(true);
  const session = async () => (await (await dm.page.request.get("/api/session")).json()).data;
  await expect.poll(async () => (await session()).cockpit?.lead).toBeTruthy(); // whom the other window has to ask
  await dm.page.context().setOffline(true);

  const page = await open(`/index.html?key=${table.dmKey}`);
  const press = (name: string | RegExp) => page.getByRole("button", { name }).first().click();
  await press(/^End turn/);
  await expect(page.getByText("Another window of yours has the table in hand")).toBeVisible();
  await press("Your other window does not answer");
  await expect(page.getByText("Your other window does not answer")).toBeHidden();

  // Whoever falls in its own turn does nothing more.
  const deeds = page.locator(".ck-pane:visible .ck-deeds");
  await expect(deeds).toBeVisible();
  await page.getByText("Hit points, conditions, token").click();
  await page.getByLabel("Hit points", { exact: true }).fill("99");
  await press("Damage");
  await expect(deeds).toHaveCount(0);
  await expect.poll(() => table.board.minis.filter(({ defeated }) => defeated).length).toBe(1);
});

test("a handout, a quest and coins reach a player, and a message comes back", async ({ open, table }) => {
  const { page: phone, id } = await playAtTable(open, table, heroOf("Ana", [["Fighter", 1]]));
  const { page, pane, press } = await openCockpit(open, table);
  const room = (name: string) => page.getByRole("navigation", { name: "Rooms" }).getByRole("button", { name }).click();

  await room("Story");
  await pane.getByLabel("Title").fill("The customs lantern");
  await pane.getByLabel("Text").fill("Forty steps are dry.");
  await press("Show it");
  await expect(phone.locator(".ho-phone")).toContainText("Forty steps are dry.");
  await phone.locator(".ho-phone").getByRole("button", { name: "Close" }).tap();
  await expect(page.locator(".ck-says")).toContainText("On the table: The customs lantern");
  await press("Take it off");
  await expect(page.locator(".ck-says")).toHaveCount(0);

  await press("What players read");
  await page.getByLabel("New text").selectOption("Quest");
  await pane.getByLabel("Title").fill("Bring back the tide ledger");
  await pane.getByLabel("Only you read").fill("Oda has it.");
  await press("Share Bring back the tide ledger with the players");
  await phone.getByRole("tab", { name: "Story" }).tap();
  await expect(phone.locator("#pane-campaign")).toContainText("Bring back the tide ledger");
  const shared = await (await phone.request.get("/api/campaign/shared")).text();
  expect(shared).not.toContain("Oda has it");

  await room("Players");
  await press("Give to Ana");
  await pane.getByLabel("gp").fill("40");
  await press("Give coins");
  await expect(phone.locator(".arrival")).toContainText("40 gp");
  await table.tell({ t: "note:dm", id: "note:1", charId: id, text: "I keep the lantern" });
  await room("Players"); // its tab leads back to the list
  await expect(pane).toContainText("I keep the lantern");
});

test("a notice that nothing is saved covers none of the DM's buttons", async ({ open, table }) => {
  const { page, pane, press } = await openCockpit(open, table, { expects: [/500|session save failed/] });
  table.intercept(({ path, method }) =>
    path === "/api/session" && method === "POST" ? { refuse: { status: 500 } } : undefined,
  );
  await press("Table");
  await pane.getByRole("button", { name: "More" }).click();
  const bar = await page.getByRole("alert").boundingBox();
  const order = await page.getByRole("banner").boundingBox();
  expect(order?.y).toBe(bar?.height);
});

test("while phones drag their tokens, the DM's window draws once a frame, and only what has changed", async ({
  open,
  table,
}) => {
  const dm = await openCockpit(open, table);
  const phone = await openDevice(table.url, table.playerKey);
  const post = (path: string, body: object) => phone.fetch(path, { method: "POST", body: JSON.stringify(body) });
  const say = (msg: object) => post("/api/bus", { src: "cmira", msg });
  await post("/api/characters", { id: "mira", data: { name: "Mira" } });
  const wolf = { id: "wolf", name: "Wolf", cells: 1, color: "#fff", gx: 5, gy: 5, owner: "mira", monster: "Wolf" };
  await say({ t: "mini:add", summon: true, mini: wolf });
  for (let n = 0; n < 20; n++) await say({ t: "note:dm", id: `n${n}`, charId: "mira", text: `Hush ${n}` });
  await dm.press("Players");
  await dm.pane.getByText("Hush 19").waitFor();
  await dm.page.waitForTimeout(300);
  const seen = await dm.page.evaluateHandle(() => {
    const seen = { rows: 0, hidden: 0, paints: 0, frames: 0 };
    const { w } = __jwc!;
    const { paint } = w;
    w.paint = () => {
      seen.paints++;
      paint();
    };
    const frame = () => {
      seen.frames++;
      requestAnimationFrame(frame);
    };
    frame();
    new MutationObserver((changes) => {
      for (const { target, addedNodes } of changes) {
        if ((target as Element).closest("[hidden]")) seen.hidden++;
        for (const node of addedNodes) if (node.textContent?.includes("Hush")) seen.rows++;
      }
    }).observe(document.querySelector(".ck-side")!, { childList: true, subtree: true });
    return seen;
  });
  await Promise.all(Array.from({ length: 60 }, (_, n) => say({ t: "mini:move", id: "wolf", gx: 5 + n / 10, gy: 5 })));
  await expect.poll(async () => (await dm.minis()).find(({ id }) => id === "wolf")?.gx).toBeGreaterThan(9);
  const { rows, hidden, paints, frames } = await seen.jsonValue();
  expect([rows, hidden]).toEqual([0, 0]);
  expect(paints).toBeGreaterThan(0);
  expect(paints).toBeLessThanOrEqual(frames + 1);
});
