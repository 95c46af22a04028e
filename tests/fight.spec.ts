import type { Page } from "@playwright/test";
import type { TableProbe } from "../src/apps/player/table/mount";
import type { CharacterRecord } from "../src/character/types";
import { defaultState } from "../src/core/board/empty";
import type { BoardCombat, Mini } from "../src/core/board/types";
import type { ActResult, MessageOf } from "../src/core/bus/types";
import { expect, type Open, test } from "./page";
import type { DmKit } from "./pages/desk";
import { APP, type Dm, heroOf, openCharacter, playAtTable, sitAsDm, squareOn } from "./phones";
import type { Table } from "./table";
import { fingersOn } from "./touch";

declare const __jwp: { table: TableProbe };
declare global {
  var dm: DmKit; // on the desk's page
}

const token = (id: string, gx: number, gy: number, more: Partial<Mini> = {}): Mini => {
  return { id, name: id, cells: 1, color: "#d9857b", gx, gy, nameShown: true, ...more };
};

let revisions = 0; // the table outlives a flow, and takes no older fight

/** The fight at the turn of whoever stands at that place in the order: the character, then a goblin. */
function fightOf(charId: string, turnIdx = 0): BoardCombat {
  const miniId = `pc:${charId}`;
  const used = { action: 1, bonus: 1, extra: 0, attacks: 0, perAction: 1, interact: 1, slotSpell: false, laMax: 0 };
  const turn = { miniId, ...used, move: { speed: 30, used: 0, dash: 0 }, flags: {} };
  const order = [
    { miniId, name: "Mirel", init: 15 },
    { miniId: "Goblin", name: "Goblin", init: 9 },
  ];
  revisions += 10;
  return { active: true, round: 1, turnIdx, order, rev: revisions, ...(turnIdx === 0 && { turn }) };
}

/** A wizard's phone at the table in a fight, with two goblins before her. */
async function fight(open: Open, table: Table, dm: Dm, more: Partial<CharacterRecord> = {}) {
  const spells = { cantrips: ["Fire Bolt"], known: [], prepared: ["Magic Missile", "Shield"] };
  const mirel = heroOf("Mirel", [["Wizard", 5]], { spells, ...more } as Partial<CharacterRecord>);
  const phone = await playAtTable(open, table, mirel, { at: APP, expects: [/403|server refused/] });
  const { page, id } = phone;
  await page.waitForFunction(() => document.querySelector(".inbox")); // all that a table needs listens
  const minis = [
    token(`pc:${id}`, 20.5, 12.5, { name: "Mirel", owner: id }),
    token("Goblin", 21.5, 10.5),
    token("Worg", 23.5, 12.5),
  ];
  /** The DM sets the table and begins the fight. */
  const begin = async (turnIdx = 0) => {
    await dm.say({ t: "state:full", s: defaultState() });
    await dm.say({ t: "mini:clear" });
    for (const mini of minis) await dm.say({ t: "mini:add", mini });
    await dm.say({ t: "combat:set", combat: fightOf(id, turnIdx) });
  };
  const answer = (
    msg: Omit<MessageOf<"act:res">, "t" | "charId" | "kind" | "results"> & Partial<MessageOf<"act:res">>,
  ) => dm.say({ t: "act:res", charId: id, kind: "attack", results: [], ...msg });
  /** A finger on that square of the board. */
  const tapAt = async (gx: number, gy: number) => {
    const at = await squareOn(page, { gx, gy });
    await (await fingersOn(page)).lookAndTap(at);
  };
  return { ...phone, begin, answer, tapAt, pane: page.locator("#pane-combat") };
}

// The table serves other flows too, which begin without a fight.
test.afterEach(async ({ request, table }) => {
  const dm = await sitAsDm(request, table);
  await dm.say({ t: "combat:set", combat: null });
});

const slots = async (page: Page) => (await openCharacter(page))!.slots;

test("missiles of a higher slot fly at two creatures, and the slot is spent once", async ({ open, table, request }) => {
  const dm = await sitAsDm(request, table);
  const { page, heard, begin, answer, pane, tapAt } = await fight(open, table, dm);
  await expect(page.getByRole("tab", { name: "Fight" })).toBeHidden();
  await begin();
  await expect(page.locator("#turnBar")).toContainText("YOUR TURN · Action ● Bonus ● Move 30 ft");
  await pane.getByRole("button", { name: /^Magic Missile/ }).tap(); // the tab has opened by itself
  await page.getByRole("button", { name: /^Cast at level 3/ }).tap();
  const bar = page.locator("#tvPlaceBar");
  await expect(bar).toContainText("Tap a target on the board.");
  await tapAt(21.5, 10.5);
  await tapAt(21.5, 10.5);
  await bar.getByRole("button", { name: "Take back" }).tap();
  await tapAt(23.5, 12.5);
  await expect(bar).toContainText("Targets 2/5: Goblin, Worg");
  await bar.getByRole("button", { name: "Confirm" }).tap();
  await expect.poll(() => heard("act:req").length).toBe(1);
  const sent = heard("act:req")[0] as MessageOf<"act:req">;
  expect(sent).toMatchObject({ optId: "s:magic-missile", targets: ["Goblin", "Worg"], upcast: 3, roll: { atk: [] } });
  expect(sent.roll?.dmg.map(({ faces }) => faces.length)).toEqual([3, 2]);
  await expect(pane.getByRole("button", { name: /^Fire Bolt/ })).toContainText("waiting for the DM");

  const results: ActResult[] = ["Goblin", "Worg"].map((target) => ({ target, hit: true, crit: false }));
  expect(await slots(page)).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 0]);
  for (let i = 0; i < 2; i++) await answer({ id: sent.id, state: "resolved", results });
  const line = pane.getByRole("status").getByRole("listitem");
  await expect(line).toContainText(
    /Magic Missile - Goblin: Hit! — \d+ force; Worg: Hit! — \d+ force - damage sent to the DM/,
  );
  await answer({ id: sent.id, state: "applied", results });
  await expect(line).toContainText(" - the DM applied it");
  expect(await slots(page)).toEqual([0, 0, 1, 0, 0, 0, 0, 0, 0]);
  expect(heard("act:req")).toHaveLength(1);
});

test("aiming begins where the nearest creature is in view, and can be done by keyboard", async ({
  open,
  table,
  request,
}) => {
  const dm = await sitAsDm(request, table);
  const { page, heard, begin, pane } = await fight(open, table, dm);
  await begin();
  for (const [id, gx] of Object.entries({ Goblin: 32.5, Worg: 35.5 }))
    await dm.say({ t: "mini:move", id, gx, gy: 12.5 });
  await pane.getByRole("button", { name: /^Fire Bolt/ }).press("Enter");
  await expect(page.locator("#tvPlaceBar")).toContainText("Tap a target on the board.");
  const left = () => page.evaluate(() => __jwp.table.screenPos("Goblin")?.x ?? Number.NaN);
  await expect.poll(left).toBeLessThan(page.viewportSize()!.width);
  await expect(page.getByRole("button", { name: "Goblin, 60 ft" })).toBeFocused();
  await page.keyboard.press("Enter");
  await expect.poll(() => heard("act:req").map((sent) => (sent as MessageOf<"act:req">).targets)).toEqual([["Goblin"]]);
});

test("a request goes out until the DM answers, and again when the DM is back", async ({ open, table, request }) => {
  test.setTimeout(90_000);
  const dm = await sitAsDm(request, table);
  const { page, heard, begin, pane } = await fight(open, table, dm);
  await begin();
  await pane.getByText(/^More actions/).tap();
  await pane.getByRole("button", { name: /^Dash/ }).tap();
  const at = Date.now();
  const line = pane.getByRole("status").getByRole("listitem");
  await expect(line).toContainText("Dash - sent to the DM");
  await expect(line).toContainText("Dash - waiting for the DM");
  expect(Date.now() - at).toBeGreaterThan(2500);
  await expect(line).toContainText("Dash - the DM screen hasn't answered", { timeout: 30_000 });
  const sent = heard("act:req");
  expect([sent.length, new Set(sent.map((msg) => (msg as MessageOf<"act:req">).id)).size]).toEqual([4, 1]);
  expect(new Set(sent.map(({ _mid }) => _mid)).size).toBe(4);
  await expect(line.getByRole("button")).toHaveText(["Try again", "Cancel"]);
  await dm.say({ t: "hello", role: "dm" });
  await expect.poll(() => heard("act:req").length).toBe(5);

  // It outlives the page, and is over once the DM says so.
  await page.reload();
  await expect.poll(() => heard("act:req").length, { timeout: 20_000 }).toBe(6);
  expect(heard("act:req").at(-1)).toMatchObject({ id: (sent[0] as MessageOf<"act:req">).id });
  await page.getByRole("tab", { name: "Fight" }).tap();
  await line.getByRole("button", { name: "Cancel" }).tap();
  await expect(line).toContainText("Dash - cancelling…");
  await expect(line).toContainText("Dash - cancelled");
  expect(heard("act:cancel")).toHaveLength(1);
});

test("damage that was put off is counted, kept and taken", async ({ open, table, request }) => {
  const dm = await sitAsDm(request, table);
  const { page, heard, begin, id, pane } = await fight(open, table, dm);
  await begin(1);
  await dm.say({ t: "mini:update", id: `pc:${id}`, conds: [{ id: "grappled", rounds: null, save: null }] });
  await expect(page.getByLabel("Speed 0 ft - grappled")).toBeVisible();
  await dm.say({ t: "hit:note", id: "hit:miss", charId: id, kind: "miss", n: 0, from: "Goblin", src: "Scimitar" });
  await page.getByRole("tab", { name: "Fight" }).tap();
  await expect(pane.getByRole("listitem")).toContainText("Goblin missed you (Scimitar)"); // once its toast has gone, too
  const hit = (n: number) =>
    dm.say({
      t: "hit:note",
      id: `hit:${n}`,
      charId: id,
      kind: "hit",
      n,
      type: "slashing",
      from: "Goblin",
      src: "Scimitar",
    });
  const card = page.getByRole("dialog", { name: /^You were hit/ });
  const hp = await page.locator("#hdrHP").textContent();
  const undo = (note: string) =>
    dm.say({ t: "hit:note", id: note, charId: id, kind: "miss", n: 0, from: "Goblin", undoes: note });
  await undo("hit:miss");
  await expect(pane.getByRole("listitem")).toHaveCount(0);
  for (const n of [8, 5, 4]) {
    await hit(n);
    await expect(card).toContainText(`You were hit: ${n} slashing damageGoblin - Scimitar`);
    await card.getByRole("button", { name: "Not now" }).tap();
    await expect(card).toBeHidden();
  }
  await undo("hit:4");
  const chip = page.getByRole("button", { name: "Damage to take: 13 - open" });
  await expect(chip).toHaveText("Damage to take: 13");
  await expect(page.locator("#hdrHP")).toHaveText(hp!);

  await page.reload();
  await chip.tap();
  await card.getByRole("button", { name: "Take 8 damage" }).tap();
  await expect(page.locator("#toast")).toHaveText("You took 8 damage");
  const took = (n: number) =>
    heard("hit:ack").flatMap((msg) => ("took" in msg && msg.id === `hit:${n}` ? [msg.took] : []));
  await expect.poll(() => took(8)).toEqual([0, 8]);
  await hit(8); // its answer got lost
  await expect.poll(() => took(8)).toEqual([0, 8, 8]);
  await expect(card).toContainText("5 slashing");
  await page.reload(); // what the chip brought back is still to be taken
  await expect(page.getByRole("button", { name: "Damage to take: 5 - open" })).toBeVisible();

  await hit(300);
  await card.getByRole("button", { name: "Take 300 damage" }).tap();
  await expect(page.locator("#toast")).toHaveText("You took 300 damage - massive damage: you are dead");
  await expect.poll(() => took(5)).toEqual([0, 0]); // the dead take nothing more
  expect(took(300)).toEqual([300]);
});

test("a round against the DM's desk: a reaction, a hit, an attack, a move taken back, the end", async ({
  open,
  table,
  request,
}) => {
  const dm = await sitAsDm(request, table);
  const { page, id, pane, tapAt } = await fight(open, table, dm);
  const desk = await open("/desk.html", {
    before: async (page) => void (await page.request.get(`/?key=${table.dmKey}`)),
  });
  await desk.waitForFunction(() => globalThis.dm?.desk.leads());
  await desk.evaluate((id) => {
    const { random } = Math;
    Math.random = () => 0.5 + random() / 10; // every d20 shows 11 or 12
    const place = (mini: object) => ({ t: "mini:add", mini: { cells: 1, color: "#d9857b", ...mini } }) as never;
    const { desk } = globalThis.dm;
    desk.commit({ board: [{ t: "mini:clear" }] });
    const goblin = { monster: "Goblin Warrior", hp: 99, maxHp: 99, gx: 22.5, gy: 12.5, nameShown: true };
    const mirel = { id: `pc:${id}`, name: "Mirel", gx: 20.5, gy: 12.5, owner: id };
    desk.commit({ board: [place(mirel), place({ id: "Goblin", name: "Goblin", ...goblin })] });
  }, id);
  await desk.waitForFunction((id) => {
    const { heroes, beasts } = globalThis.dm.desk.scene();
    return heroes.has(id) && beasts.size > 0;
  }, id);
  await expect.poll(() => desk.evaluate((id) => globalThis.dm.fight({ Goblin: 20, [`pc:${id}`]: 10 }), id)).toBe("");
  await expect(page.locator("#turnBar")).toContainText("You're up next");

  // While the desk reads a sheet again it asks for a moment.
  await expect.poll(() => desk.evaluate((id) => globalThis.dm.use("Goblin", "Shortbow", `pc:${id}`), id)).toBe("");
  const prompt = page.getByRole("dialog", { name: "You are hit - use a reaction?" });
  await prompt.getByRole("button", { name: /^Shield.*\+5 AC against this hit/ }).tap();
  await expect(prompt).toContainText("Shield - used.");
  expect((await slots(page))[0]).toBe(1);
  await prompt.getByRole("button", { name: "Done" }).tap();
  await expect(page.getByRole("button", { name: "Reaction used - open your reactions" })).toBeVisible();
  await page.getByRole("button", { name: "Take 6 damage" }).tap(); // 15 or 16 hit a shielded wizard too
  await expect(page.locator("#hdrHP")).toHaveText("16/22");

  await expect.poll(() => desk.evaluate(() => globalThis.dm.next())).toBe("");
  await pane.getByRole("button", { name: /^Fire Bolt/ }).tap();
  const bar = page.locator("#tvPlaceBar");
  await expect(bar).toContainText("Tap a target on the board.");
  await tapAt(22.5, 12.5);
  const line = pane.getByRole("status").getByRole("listitem").first();
  await expect(line).toContainText(/Fire Bolt - Goblin: (?:Hit|Critical hit|Miss)/);
  await expect(pane).toContainText("no action left");
  await pane.getByRole("button", { name: /^Move on the map/ }).tap();
  await tapAt(20.5, 14.5);
  await expect(bar).toContainText("20 ft left");
  await bar.getByRole("button", { name: "Undo move" }).tap();
  await expect(bar).toContainText("30 ft left");
  await bar.getByRole("button", { name: "Done" }).tap();
  await expect(line).toContainText("Undo move - you are back where you stood, with the feet.");
  await pane.getByRole("button", { name: "End my turn" }).tap();
  await pane.getByRole("button", { name: "End turn? You still have 30 ft of movement - tap again" }).tap();
  await expect(line).toContainText("End my turn - your turn ended.");
  await expect(page.locator("#turnBar")).toContainText("You're up next");
});
