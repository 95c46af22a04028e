import type { Page } from "@playwright/test";
import type { AreaTemplate } from "../src/apps/player/spells/cast";
import type { TableProbe } from "../src/apps/player/table/mount";
import { PREGENS } from "../src/character/pregens";
import type { Option } from "../src/combat/options";
import { defaultState } from "../src/core/board/empty";
import type { BoardCombat, BoardState, GridPoint, Mini } from "../src/core/board/types";
import { expect, type Open, test } from "./page";
import type { BoardKit } from "./pages/board";
import { type Dm, heroOf, playAtTable, pointOn, sitAsDm } from "./phones";
import type { Table } from "./table";
import { type Fingers, fingersOn, type Point } from "./touch";

declare const kit: BoardKit;
declare const __jwp: { table: TableProbe };

const token = (id: string, gx: number, gy: number, more: Partial<Mini> = {}): Mini => {
  return { id, name: id, cells: 1, color: "#d9857b", gx, gy, ...more };
};

let rev = 0; // of the fight: a table outlives a flow

/** A phone at the table with its Table tab open, and the DM who has laid out the board. */
async function sitDown(open: Open, table: Table, dm: Dm, board: (id: string) => Partial<BoardState> = () => ({})) {
  const hero = heroOf("Mirel", [["Wizard", 5]]);
  const phone = await playAtTable(open, table, hero, {
    at: "/board.html",
    expects: [/403 for .*api\/bus/, /server refused/],
  });
  const { page, id } = phone;
  const { minis = [], combat = null, fog = { on: false, ops: [] } } = board(id);
  await dm.say({ t: "state:full", s: defaultState() });
  // It keeps what earlier flows put there, as this DM has not read that.
  await dm.say({ t: "mini:clear" });
  await dm.say({ t: "fx:clear" });
  await dm.say({ t: "fog:set", fog });
  for (const mini of minis) await dm.say({ t: "mini:add", mini });
  await dm.say({ t: "combat:set", combat: combat && { ...combat, rev: ++rev }, rev });
  if (combat) await page.locator("#turnBar").waitFor(); // its own turn opens the Fight tab first
  await page.getByRole("tab", { name: "Table" }).tap();
  await page.waitForFunction((count) => __jwp.table?.minis().length === count, minis.length);
  const fingers = await fingersOn(page);
  /** Where a square's centre is on the screen. */
  const at = (gx: number, gy: number): Promise<Point> => pointOn(page, { gx, gy });
  const whereIs = (mini: string): Promise<GridPoint | null> =>
    page.evaluate((wanted) => {
      const found = __jwp.table.minis().find(({ id }) => id === wanted);
      return found ? { gx: found.gx, gy: found.gy } : null;
    }, mini);
  return { ...phone, fingers, at, whereIs, bar: page.locator("#tvPlaceBar") };
}

/** The fight at a character's turn, with 30 feet to go. */
function turnOf(charId: string): BoardCombat {
  const miniId = `pc:${charId}`;
  const used = { action: 1, bonus: 1, extra: 0, attacks: 0, perAction: 1, interact: 1, slotSpell: false, laMax: 0 };
  const turn = { miniId, ...used, move: { speed: 30, used: 0, dash: 0 }, flags: {} };
  return { active: true, round: 1, turnIdx: 0, order: [{ miniId, name: "Mirel", init: 9 }], turn, rev: ++rev };
}

const toast = (page: Page) => page.locator("#toast");

/** Pulls a finger from one square to another in so many steps. */
async function drag(fingers: Fingers, from: Point, to: Point, steps: number, pauseMs = 0): Promise<void> {
  const way = Array.from({ length: steps + 1 }, (_, i) => ({
    x: from.x + ((to.x - from.x) * i) / steps,
    y: from.y + ((to.y - from.y) * i) / steps,
  }));
  await fingers.pull(way, pauseMs);
}

test("a summoned owl goes where the finger taps, and is owed again when the table refuses it", async ({
  open,
  table,
  request,
}) => {
  const { page, heard, fingers, at, bar, id } = await sitDown(open, table, await sitAsDm(request, table), () => ({
    fog: { on: true, ops: [{ m: "r", x: 17, y: 9, w: 6, h: 6 }] },
  }));
  expect((await at(20, 12)).x).toBeCloseTo(195, 0); // it opens on what the player sees
  const summon = async () => {
    await page.evaluate(() => kit.openSummon("Find Familiar", "classic"));
    await expect(page.getByPlaceholder("search")).not.toBeFocused(); // or the phone's keyboard would cover the creatures
    await page.getByPlaceholder("search").fill("OW");
    await expect(page.locator(".summons .way")).toHaveCount(1);
    await page.getByRole("button", { name: /^Owl/ }).first().tap();
    await expect(bar).toContainText("Tap the board to place Owl");
  };
  await summon();
  await fingers.tap(await at(20.2, 12.7));
  await expect(bar).toBeHidden();
  await expect.poll(() => heard("mini:add")).toHaveLength(1);
  expect(heard("mini:add")[0]).toMatchObject({
    summon: true,
    mini: { name: "Owl", monster: "Owl", owner: id, gx: 20.5, gy: 12.5 },
  });
  await expect(toast(page)).toHaveText("Owl placed");

  await summon();
  const refuse = { status: 403, body: { error: "it was refused: no owls today" } };
  table.intercept(({ path, body }) => (path === "/api/bus" && body.includes("mini:add") ? { refuse } : undefined));
  await fingers.tap(await at(22.5, 12.5));
  await expect(toast(page)).toContainText("your token did not reach the table — ");
  await expect(bar).toContainText("Tap the board to place Owl");
  expect(await page.evaluate(() => __jwp.table.minis().length)).toBe(1);
  await bar.getByRole("button", { name: "done" }).tap();
  await expect(bar).toBeHidden();
});

test("a token follows the finger, the table hears of few squares and of the last, and in a fight of none", async ({
  open,
  table,
  request,
}) => {
  const dm = await sitAsDm(request, table);
  const { page, heard, fingers, at, whereIs, id } = await sitDown(open, table, dm, (owner) => ({
    minis: [
      token("wolf", 20.5, 12.5, { owner }),
      token("bear", 20, 16, { owner, cells: 2 }),
      token(`pc:${owner}`, 18.5, 13.5, { owner, name: "Mirel" }),
    ],
  }));
  await drag(fingers, await at(20.5, 12.5), await at(25.5, 12.5), 10, 8);
  await expect.poll(() => heard("mini:move").at(-1)).toMatchObject({ id: "wolf", gx: 25.5, gy: 12.5 });
  expect(heard("mini:move").length).toBeLessThan(5);

  // A refusal that comes late puts back the token that it is about.
  let refused = 0;
  table.intercept(({ path, body }) => {
    if (path !== "/api/bus" || !body.includes('"wolf"')) return undefined;
    refused++;
    return { wait: 1000, refuse: { status: 403, body: { error: "stay" } } };
  });
  await drag(fingers, await at(25.5, 12.5), await at(25.5, 13.5), 2);
  await drag(fingers, await at(20, 16), await at(22, 16), 4);
  await expect(toast(page)).toContainText("that move did not reach the table — ");
  expect(refused).toBeGreaterThan(0);
  await expect.poll(() => whereIs("wolf")).toEqual({ gx: 25.5, gy: 12.5 });
  expect(await whereIs("bear")).toEqual({ gx: 22, gy: 16 });

  // The DM moves it under the finger, which has the last word.
  table.intercept(null);
  const atTable = (id: string) => table.board.minis.find((mini) => mini.id === id);
  const bear = await at(22, 16);
  await fingers.touch(bear);
  await fingers.touch(await at(20, 16));
  await expect.poll(() => atTable("bear")?.gx).toBe(20);
  await dm.say({ t: "mini:move", id: "bear", gx: 24, gy: 18 });
  await expect.poll(() => whereIs("bear")).toEqual({ gx: 24, gy: 18 });
  await fingers.touch();
  await expect.poll(() => atTable("bear")).toMatchObject({ gx: 20, gy: 16 });

  // A fight begins under the finger: the token is where the table has it.
  const from = await at(25.5, 12.5);
  await fingers.touch(from);
  await fingers.touch({ x: from.x - 40, y: from.y });
  await dm.say({ t: "combat:set", combat: { ...turnOf(id), order: [{ miniId: "wolf", name: "Wolf", init: 3 }] } });
  await page.locator("body.in-fight").waitFor();
  const sent = heard("mini:move").length;
  await fingers.touch({ x: from.x - 90, y: from.y });
  await fingers.touch();
  await expect.poll(async () => ({ ...atTable("wolf"), ...(await whereIs("wolf")) })).toEqual(atTable("wolf"));
  const wolf = await whereIs("wolf");
  await drag(fingers, await at(wolf!.gx, wolf!.gy), await at(wolf!.gx + 3, wolf!.gy), 6);
  await expect(toast(page)).toHaveText("Use Move on your turn - in a fight a token moves by Move");
  expect(await whereIs("wolf")).toEqual(wolf);
  expect(heard("mini:move")).toHaveLength(sent);
  await fingers.tap(await at(18.5, 13.5));
  await expect(toast(page)).toHaveText("Mirel"); // nobody's summon
});

test("two fingers hold the map between them, and are never a tap", async ({ open, table, request }) => {
  const dm = await sitAsDm(request, table);
  const { page, fingers, at } = await sitDown(open, table, dm, () => ({
    minis: [token("ogre", 20.5, 12.5), token("lurker", 60.5, 52.5)],
    fog: { on: true, ops: [{ m: "r", x: 0, y: 0, w: 40, h: 40 }] },
  }));
  expect((await at(20.5, 12.5)).x).toBeCloseTo(195, 0); // nobody in the fog draws the eye
  const geo = () => page.evaluate(() => __jwp.table.geo());
  const under = async ({ x, y }: Point) => {
    const { ox, oy, cell } = await geo();
    return [(x - ox) / cell, (y - oy) / cell];
  };
  const [a, b] = [await at(18, 12), await at(22, 12)];
  await fingers.touch(a);
  await fingers.touch(a, b);
  await fingers.touch();
  await expect(toast(page)).not.toContainText("Creature");
  const before = await geo();
  const top = (await page.locator("#tableView").boundingBox())!.y;
  const held = await under({ x: a.x, y: a.y - top });
  await fingers.touch(a);
  await fingers.touch(a, b);
  const far = { x: b.x + (b.x - a.x), y: b.y };
  for (let i = 1; i <= 8; i++) await fingers.touch(a, { x: b.x + ((far.x - b.x) * i) / 8, y: b.y });
  await expect.poll(async () => (await geo()).cell / before.cell).toBeCloseTo(2, 3);
  const zoomed = await geo();
  for (const [i, place] of (await under({ x: a.x, y: a.y - top })).entries()) expect(place).toBeCloseTo(held[i]!, 3);
  await dm.say({ t: "ping", gx: 20.5, gy: 12.5 });
  const mark = page.getByRole("status", { name: "DM ping" });
  await mark.waitFor();
  // One finger stays, and goes on pulling the map from where it is.
  await fingers.touch(a);
  await fingers.touch({ x: a.x + 30, y: a.y });
  await fingers.touch();
  expect((await geo()).ox - zoomed.ox).toBeCloseTo(30, 3);
  // What the DM points at stays under the mark.
  const ogre = await at(20.5, 12.5);
  await expect.poll(async () => Math.abs((await mark.boundingBox())!.x + 20 - ogre.x)).toBeLessThan(1);
  await page.getByRole("button", { name: "fit the board" }).tap();
  await expect.poll(async () => (await geo()).scale).toBeCloseTo(390 / 1920, 3);
  // Nor does a finger whose lifting nobody heard of spoil the next tap.
  await page.locator("#tableView canvas").dispatchEvent("pointerdown", { pointerId: 99, isPrimary: true });
  await fingers.tap(await at(20.5, 12.5));
  await expect(toast(page)).toContainText("Creature");
});

test("the squares of a move are shown, and only those can be tapped", async ({ open, table, request }) => {
  const dm = await sitAsDm(request, table);
  const { page, heard, fingers, at, bar } = await sitDown(open, table, dm, (id) => ({
    minis: [token(`pc:${id}`, 20.5, 12.5, { owner: id }), token("ogre", 22, 14, { cells: 2 })],
    combat: turnOf(id),
  }));
  await page.evaluate(() => {
    kit.startMove({ send: (...move) => void kit.sent.push(move), dash: () => null, undo: () => null });
  });
  const drawn = () => heard("aim:pc").at(-1);
  await expect.poll(drawn).toMatchObject({ cells: { length: 169 } });
  await expect(bar).toContainText("Move 30 ft left");
  await expect(page.locator("#plates")).toBeHidden();
  await expect(async () => {
    await fingers.tap(await at(20.5, 5.5)); // the board may still be finding its place
    await expect(bar).toContainText("too far - 30 ft left", { timeout: 1000 });
  }).toPass();
  await bar.getByLabel("Difficult terrain").tap();
  await expect.poll(drawn).toMatchObject({ cells: { length: 49 } });
  await fingers.tap(await at(20.5, 10.5));
  await expect(bar).toContainText("moving…");
  expect(await page.evaluate(() => kit.sent)).toEqual([
    [{ x: expect.closeTo(20.5, 1), y: expect.closeTo(10.5, 1) }, true],
  ]);
  await bar.getByRole("button", { name: "Done" }).tap();
  await expect(page.locator("#pane-combat")).toHaveClass(/active/);
  await expect(page.locator("#plates")).toBeVisible();
  await expect.poll(() => heard("aim:pc").filter((msg) => "clear" in msg && msg.clear)).toHaveLength(1);

  // A tap on the own token begins as well, and Back gives up.
  await page.locator("#tabs [data-tab=table]").tap();
  await expect(async () => {
    await fingers.tap(await at(20.5, 12.5));
    await expect(bar).toContainText("Move 30 ft left", { timeout: 1000 });
  }).toPass();
  await page.goBack();
  await expect(page.locator("#pane-combat")).toHaveClass(/active/);
});

const bolt: Option = {
  id: "s:bolt",
  name: "Fire Bolt",
  slot: "action",
  kind: "attack",
  range: { normal: 30 },
  dmg: [],
  text: "",
};

test("a target is taken with one tap, whose click presses nothing on the Fight tab", async ({
  open,
  table,
  request,
}) => {
  const dm = await sitAsDm(request, table);
  const { page, fingers, at, bar } = await sitDown(open, table, dm, (id) => ({
    minis: [token(`pc:${id}`, 20.5, 12.5, { owner: id }), token("ogre", 22, 14, { cells: 2 }), token("bat", 20.5, 4.5)],
  }));
  // An area begins around its user, wherever the player looked last.
  await drag(fingers, await at(18, 10), await at(22, 16), 5, 20);
  await page.evaluate((opt) => void kit.startAim(opt, () => {}), {
    ...bolt,
    area: { shape: "radius", ft: 10 },
  } as const);
  await expect(bar).toContainText("Drag to move.");
  expect(await page.evaluate(() => __jwp.table.template())).toMatchObject({ gx: 20.5, gy: 12.5 });

  await page.evaluate((opt) => void kit.startAim(opt, (...got) => void kit.sent.push(got)), bolt);
  await expect(bar).toContainText("Tap a target on the board.");
  await fingers.tap(await at(20.5, 4.5));
  await expect(bar).toContainText("Creature is out of range (40 ft)");
  await fingers.tap(await at(22, 14));
  await expect(page.locator("#pane-combat")).toHaveClass(/active/);
  await page.waitForTimeout(500);
  expect(await page.evaluate(() => [kit.sent, kit.pressed])).toEqual([[[[{ id: "ogre", band: "in" }], null]], 0]);
  await page.getByRole("button", { name: "A row of the Fight tab" }).tap();
  expect(await page.evaluate(() => kit.pressed)).toBe(1);
});

const web: AreaTemplate = {
  spell: "Web",
  shape: "cube",
  sizeFt: 20,
  style: "fog",
  self: false,
  conc: true,
  how: "A 20-foot cube",
};

test("an area is steered and placed, and leaves with the concentration, also after a reload", async ({
  open,
  table,
  request,
}) => {
  const dm = await sitAsDm(request, table);
  const { page, heard, fingers, at, bar, id } = await sitDown(open, table, dm, () => ({
    minis: [token("ogre", 22, 14, { cells: 2 })],
  }));
  await page.evaluate((spec) => {
    kit.concentrate("Web");
    kit.armTemplate(spec);
  }, web);
  await expect(bar).toContainText("A 20-foot cube. Drag to move.");
  await drag(fingers, await at(19, 10), await at(22, 13), 5, 20);
  await expect(bar).toContainText("Covers 1 creature.");
  // At once: a browser may take a tap after a swift drag for the end of a fling.
  await bar.getByRole("button", { name: "Place" }).tap();
  await expect(bar).toBeHidden();
  await expect.poll(() => heard("fx:add")).toHaveLength(1);
  expect(heard("fx:add")[0]).toMatchObject({ owner: id, fx: { shape: "cube", sizeFt: 20, gx: 22, gy: 13 } });
  await expect(toast(page)).toHaveText("Placed Web — tap it to remove");
  await fingers.tap(await at(20.5, 11.5));
  await expect(bar).toContainText("Web —");
  await expect(page.locator("#charName")).not.toHaveClass(/dirty/);

  const hellos = heard("hello").length;
  await page.reload();
  await expect.poll(() => heard("hello").length).toBeGreaterThan(hellos); // it says so when all is there to listen
  await page.waitForFunction(() => kit.board.fx.length === 1);
  await page.evaluate(() => kit.concentrate(undefined));
  await expect.poll(() => heard("fx:del")).toHaveLength(1);

  // What starts at the caster brings the caster into view.
  await dm.say({ t: "mini:add", mini: token(`pc:${id}`, 60.5, 12.5) });
  await page.waitForFunction(() => kit.board.minis.length === 2);
  await page.evaluate((spec) => kit.armTemplate({ ...spec, self: true }), web);
  await expect(bar).toContainText("Drag to aim.");
  await expect.poll(async () => Math.round((await at(60.5, 12.5)).x)).toBe(195);
});

test("a phone without a table has the Table Kit there, and the way to a table", async ({ open }) => {
  const page = await open("/", { device: "phone" });
  await page.getByRole("button", { name: "Play a ready-made hero" }).click();
  await page.getByRole("button", { name: new RegExp(PREGENS[0]!.sheet.name) }).click();
  await page.getByRole("tab", { name: "Table" }).tap();
  await expect(page.locator("#tvJoin > #kit")).toBeVisible();
  await expect(page.locator("#tvJoin canvas")).toHaveCount(0);
  await page.getByRole("button", { name: "Join a table" }).tap();
  await expect(page.getByRole("dialog")).toContainText("A table is a DM running Kestrelon");
});
