import type { Page } from "@playwright/test";
import { PREGENS } from "../src/character/pregens";
import type { CharacterRecord } from "../src/character/types";
import { expect, test } from "./page";
import type { SheetKit } from "./pages/sheet";
import { APP, earn, joinTable, openCharacter, PLAYER, playAlone, sitAsDm } from "./phones";

declare const kit: SheetKit;

const toast = (page: Page) => page.locator("#toast");
const dialog = (page: Page) => page.getByRole("dialog").last();
const hero = (n: number, given: Partial<CharacterRecord> = {}): CharacterRecord => ({ ...PREGENS[n]!.sheet, ...given });

test.slow(); // whole stories, most of them on a slow phone

/** A finger over the panes, from one point to another, in so many milliseconds. */
async function swipe(page: Page, [x, y]: [number, number], dx: number, dy = 0, ms = 100): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  const at = Date.now() / 1000;
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", x: number, y: number, after: number) =>
    devtools.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: type === "touchEnd" ? [] : [{ x, y }],
      timestamp: at + after / 1000,
    });
  await touch("touchStart", x, y, 0);
  await touch("touchMove", x + dx, y + dy, ms / 2);
  await touch("touchEnd", x + dx, y + dy, ms);
  await devtools.detach();
}

test("alone: a hero opens from the chooser, and a reload brings it back", async ({ open }) => {
  const asked: string[] = [];
  const page = await playAlone(open, "Pellam", {
    before: async (page) => {
      page.on("request", (request) => asked.push(new URL(request.url()).pathname));
      await page.exposeFunction("persist", () => asked.push("to keep the characters") > 0);
      await page.addInitScript(() =>
        Object.assign(StorageManager.prototype, { persist: Reflect.get(window, "persist") }),
      );
    },
  });
  await expect(page.locator("#charNameText")).toHaveText("Pellam Duskwright");
  expect(asked.filter((what) => what === "to keep the characters")).toHaveLength(1);
  await expect(page.locator("#plates .plate:visible")).toHaveText(["13DC", "+5ATK", "12AC", "8/8HP", "30SPEED"]);
  await expect(page.locator("#hdrSpeedPlate")).toHaveAttribute("aria-label", "Speed 30 ft");
  await page.locator("#hdrAC").tap();
  await expect(page.locator("#toast")).toHaveText("AC, armor class: what an attack must roll to hit you");
  await page.reload();
  await expect(page.locator("#hdrHP")).toHaveText("8/8");
  expect(asked.filter((path) => path.startsWith("/api/"))).toEqual([]);

  // Asked for, the chooser also comes back after a reload.
  await page.getByRole("button", { name: "Switch character" }).tap();
  await expect(dialog(page)).toContainText("Your characters");
  await page.reload();
  await expect(dialog(page)).toContainText("Your characters");
  await expect(page.locator("#charNameText")).toHaveText("Kestrelon");
});

test("alone: two windows of a device have each other's edits, the last before a reload too", async ({ open }) => {
  const first = await playAlone(open, "Torva", { device: "desktop" });
  const second = await open(PLAYER, { context: first.context() });
  const gold = async (page: Page) => (await openCharacter(page))?.coins.gp;
  await second.locator("#hdrHP").getByText("14/14").waitFor();
  const before = (await gold(second)) ?? 0;

  await earn(first, 1);
  await expect.poll(() => gold(second)).toBe(before + 1);
  await Promise.all([earn(first, 10), earn(second, 100)]);
  await expect.poll(() => Promise.all([gold(first), gold(second)])).toEqual([before + 111, before + 111]);
  await expect(first.locator("#charName")).not.toHaveClass(/dirty/);

  await earn(second, 1000);
  await second.reload();
  await second.locator("#hdrHP").getByText("14/14").waitFor();
  await expect.poll(() => Promise.all([gold(first), gold(second)])).toEqual([before + 1111, before + 1111]);
});

const dropLast = () => {
  const drop = () => {
    throw new DOMException("as Safari has it", "AbortError");
  };
  addEventListener("pagehide", () => Object.assign(IDBDatabase.prototype, { transaction: drop }), { capture: true });
};

const HINDRANCES = {
  "the browser drops a leaving page's writes, as Safari does": dropLast,
  "the page's small storage is full": () => {
    const refuse = () => {
      throw new DOMException("no room", "QuotaExceededError");
    };
    addEventListener("pagehide", () => Object.assign(Storage.prototype, { setItem: refuse }), { capture: true });
  },
};

for (const [what, hinder] of Object.entries(HINDRANCES))
  test(`alone: the last edit before a reload holds where ${what}`, async ({ open }) => {
    const page = await playAlone(open, "Torva", { before: (page) => page.addInitScript(hinder) });
    await expect(page.locator("#charName")).not.toHaveClass(/dirty/);
    const before = (await openCharacter(page))?.coins.gp ?? 0;
    for (const gp of [before + 1000, before + 2000]) {
      await earn(page, 1000);
      await page.reload();
      await expect.poll(async () => (await openCharacter(page))?.coins.gp).toBe(gp);
    }
  });

test("alone: an edit is stored at once where a closing page could note and write nothing", async ({ open }) => {
  const page = await playAlone(open, "Torva", { before: (page) => page.addInitScript(dropLast) });
  await expect(page.locator("#charName")).not.toHaveClass(/dirty/);
  const before = (await openCharacter(page))?.coins.gp ?? 0;
  await page.evaluate(() => {
    for (let size = 2 ** 20; size >= 1; size /= 2)
      try {
        while (true) localStorage.setItem(crypto.randomUUID(), "x".repeat(size));
      } catch {
        // a smaller piece may fit
      }
  });
  await page.addInitScript(() => {
    const later = setTimeout;
    // The pause that follows an edit never ends.
    Object.assign(globalThis, { setTimeout: (fn: () => void, ms = 0) => later(fn, ms === 900 ? 1e9 : ms) });
  });
  await page.reload();
  await page.locator("#hdrHP").getByText(/\d/).waitFor();
  const revision = async () => (await openCharacter(page))?._rev;
  for (const gp of [1, 1000]) {
    const last = await revision();
    await earn(page, gp); // the first shows the page how it stands
    await expect.poll(revision).not.toBe(last);
  }
  await page.reload();
  await expect.poll(async () => (await openCharacter(page))?.coins.gp).toBe(before + 1001);
});

test("tabs open by press and by swipe, and only those that are there", async ({ open }) => {
  const page = await playAlone(open, "Torva");
  const tabs = page.locator("#tabs > .tab:visible");
  const shown = page.locator(".pane.active");
  const last = tabs.last();
  const beforeLast = tabs.nth(-2);
  await expect(tabs.first()).toContainText("Sheet");
  await expect(page.locator("#tabs > .tab").filter({ hasText: "Story" })).toBeHidden(); // only at a table
  await tabs.nth(1).tap();
  await expect(shown).toContainText("drawn 1");
  await tabs.nth(1).tap();
  await expect(shown).toContainText("drawn 2");
  await expect(tabs.nth(1)).toHaveAttribute("aria-selected", "true");

  const middle: [number, number] = [200, 400];
  await beforeLast.tap();
  await swipe(page, middle, -80);
  await expect(last).toHaveAttribute("aria-selected", "true");
  const still: [start: [number, number], dx: number, dy: number, ms: number][] = [
    [middle, -80, 0, 100], // nothing lies further on
    [middle, 69, 0, 100],
    [middle, 80, 46, 100],
    [middle, 80, 0, 700],
    [[15, 400], 80, 0, 100], // the phone's own gesture
  ];
  for (const [start, dx, dy, ms] of still) await swipe(page, start, dx, dy, ms);
  await expect(last).toHaveAttribute("aria-selected", "true");
  await swipe(page, middle, 80, 40, 500);
  await expect(beforeLast).toHaveAttribute("aria-selected", "true");
  await page.getByRole("button", { name: "Switch character" }).tap();
  await expect(dialog(page)).toBeVisible();
  await swipe(page, [200, 130], 80);
  await expect(beforeLast).toHaveAttribute("aria-selected", "true");
});

test("the DM hands over a character, gifts and a fight, and takes the character back", async ({
  open,
  table,
  request,
}) => {
  const torva = hero(0, { id: "Torva", concentration: "Bless" });
  await table.characters.save("Torva", torva, "another phone", true);
  const dm = await sitAsDm(request, table);
  const page = await joinTable(open, table, "Ren", { device: "desktop" });
  await expect(dialog(page)).toContainText("tied to another device.");

  await dm.assign("Torva", "Ren");
  await expect(toast(page)).toHaveText("The DM gave you Torva Redmane");
  await expect(page.locator("#hdrHP")).toHaveText("14/14");
  await expect(page.locator("#sheetHost.open")).toHaveCount(0);

  await dm.say({ t: "insp:give", charId: "Torva" });
  await expect(toast(page)).toHaveText(/^the DM gave you (Heroic )?Inspiration - it is on your Sheet tab$/);
  const rope = { to: "Torva", gid: "g1", item: { name: "Rope" }, qty: 2, coins: { gp: 5 } };
  const before = (await openCharacter(page))?.coins.gp ?? 0;
  await dm.give(rope);
  await dm.give(rope);
  await expect(toast(page)).toHaveText("The DM gave you Rope ×2 - you were paid 5 gp");
  expect(await openCharacter(page)).toMatchObject({ inspiration: true, coins: { gp: before + 5 }, _grants: ["g1"] });

  const token = { id: "pc:Torva", name: "Torva", gx: 1, gy: 1, cells: 1 as const, color: "#aabbcc" };
  const order = [
    { miniId: "wolf", name: "Wolf", init: 12 },
    { miniId: "pc:Torva", name: "Torva", init: 9, charId: "Torva" },
  ];
  await dm.say({ t: "mini:add", mini: { ...token, conc: true, marks: ["Shield of Faith"] } });
  await expect(page.locator("#hdrAC")).toHaveText("15");
  await expect(page.locator("#hdrConds")).toContainText("Concentrating: Bless");
  const save = { abil: "CON" as const, dc: 13 };
  const poisoned = { id: "poisoned" as const, rounds: 2, save, note: "from the dart" };
  await dm.say({ t: "mini:update", id: "pc:Torva", conc: false, conds: [poisoned] });
  await expect(toast(page)).toHaveText("you lost concentration on Bless");
  await page.getByRole("button", { name: "Poisoned · 2 rounds · CON 13 save" }).click();
  await expect(dialog(page)).toContainText("Ends with a CON save (DC 13)");
  await expect(dialog(page)).toContainText("The DM’s note: from the dart");
  await page.keyboard.press("Escape");

  await dm.say({ t: "mini:add", mini: { ...token, id: "wolf", name: "Wolf", gx: 3 } });
  await dm.say({ t: "combat:set", combat: { active: true, round: 1, turnIdx: 0, order: order.slice(0, 1) } });
  await expect(toast(page)).toHaveText("A fight has started");
  await expect(page.locator("#hdrTurn")).toHaveText("Round 1 · Waiting…Roll initiative");
  await dm.say({ t: "combat:set", combat: { active: true, round: 2, turnIdx: 1, order } });
  await expect(page.locator("#hdrTurn")).toHaveText("Round 2");

  await expect(page.locator("#charName")).not.toHaveClass(/dirty/); // else its last edits are offered as a file
  await dm.assign("Torva", null);
  await expect(toast(page)).toHaveText("Torva Redmane was moved to another device by the DM");
  await expect(dialog(page)).toContainText("Pick another character, or ask the DM.");
  await expect(page.locator("#charNameText")).toHaveText("Kestrelon");
});

test("two phones at one table take the same ready-made hero, each its own", async ({ open, table }) => {
  const take = async (player: string) => {
    const page = await joinTable(open, table, player);
    await page.getByRole("button", { name: "Play a ready-made hero" }).click();
    await page.getByRole("button", { name: /^Pellam/ }).click();
    await page.locator("#hdrHP").getByText(/\d/).waitFor();
    return (await openCharacter(page))!;
  };
  const [first, second] = [await take("Kim"), await take("Lou")];
  expect([second.name, second.id === first.id]).toEqual([first.name, false]);
});

test("a phone that nobody has named asks who is playing, and tells the table", async ({ open, table, request }) => {
  const page = await joinTable(open, table, "");
  const gate = page.getByRole("dialog", { name: "Who is playing?" });
  const field = gate.getByRole("textbox", { name: "your name" });
  await expect(field).toBeFocused();
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  const beneath = page.getByRole("dialog", { includeHidden: true }).filter({ hasText: "ready-made hero" });
  await expect(beneath).toHaveCount(1);
  await page.evaluate(() => history.back());
  await page.waitForTimeout(300);
  await expect(beneath).toHaveCount(1);
  await field.fill("   ");
  await gate.getByRole("button", { name: "Join the table" }).tap();
  await expect(gate.getByRole("alert")).toHaveText("type a name first");
  await field.fill("  Ana   Maria ");
  await field.press("Enter");
  await expect(gate).toHaveCount(0);
  await request.get(`${table.url}/?key=${table.dmKey}`);
  const names = async () => {
    const { players } = await (await request.get(`${table.url}/api/players`)).json();
    return players.map((one: { name: string }) => one.name);
  };
  expect(await names()).toContain("Ana Maria");
  await dialog(page).getByText("More", { exact: true }).tap();
  await expect(dialog(page).getByRole("button", { name: "Change my name (Ana Maria)" })).toBeVisible();

  await page.keyboard.press("Escape");
  await page.locator("#charName").tap();
  await expect(dialog(page)).toContainText('The DM sees this phone as "Ana Maria".');
  await page.getByRole("button", { name: "Change my name" }).tap();
  await page.getByRole("textbox", { name: "your name" }).fill("Ana");
  await page.getByRole("button", { name: "Save" }).tap();
  await expect(toast(page)).toHaveText("The DM now sees this phone as Ana");
});

test("an edit made while the table is away outlives a reload, and arrives once", async ({ open, table, request }) => {
  await table.characters.save("Mara", hero(2, { id: "Mara" }), "another phone", true);
  const dm = await sitAsDm(request, table);
  const page = await joinTable(open, table, "Lou", { device: "desktop", expects: [/./] });
  await dm.assign("Mara", "Lou");
  await expect(page.locator("#hdrHP")).toHaveText("8/8");
  const gold = (await openCharacter(page))?.coins.gp ?? 0;

  table.intercept(({ path }) => (path.startsWith("/api/") ? { lose: "request" } : undefined));
  await page.evaluate(() => {
    const { char } = globalThis.__jwp ?? {};
    if (char) char.coins.gp += 5;
    kit.markDirty();
  });
  await page.reload();
  await expect(page.locator("#hdrOffline")).toHaveText(
    "Not connected to the table - reconnecting. Your changes are kept on this phone.",
  );
  expect((await openCharacter(page))?.coins.gp).toBe(gold + 5);

  table.intercept(null);
  const stored = async () => {
    const answer = await page.request.get("/api/characters?id=Mara");
    return ((await answer.json()) as CharacterRecord).coins?.gp;
  };
  await expect.poll(stored, { timeout: 20_000 }).toBe(gold + 5);
  await expect(page.locator("#hdrOffline")).toBeHidden();
  await page.waitForTimeout(1500);
  expect(await stored()).toBe(gold + 5);

  // Deleted by the DM meanwhile, it opens with what this phone has of it.
  table.intercept(({ method, query }) =>
    method === "POST" ? { lose: "request" } : query.has("id") ? { refuse: { status: 404 } } : undefined,
  );
  await page.evaluate(() => {
    const { char } = globalThis.__jwp ?? {};
    if (char) char.coins.gp += 5;
    kit.markDirty();
  });
  await page.reload();
  await expect.poll(async () => (await openCharacter(page))?.coins.gp).toBe(gold + 10);
  table.intercept(null);
});

test("a phone that the table no longer knows finds the way back, and its last edits with it", async ({
  open,
  table,
  request,
}) => {
  await table.characters.save("Mara", hero(2, { id: "Mara" }), "another phone", true);
  const dm = await sitAsDm(request, table);
  const page = await joinTable(open, table, "Lou", { at: APP, expects: [/./] });
  await dm.assign("Mara", "Lou");
  await expect(page.locator("#hdrHP")).toHaveText("8/8");
  await page.context().clearCookies();
  await page.getByRole("button", { name: /^Hit points/ }).tap();
  await dialog(page).getByRole("button", { name: "−5" }).tap();
  await expect(toast(page)).toContainText("the table did not save this sheet");

  await page.addInitScript(() => localStorage.setItem("jwp_player_name", "Lou again"));
  await page.reload();
  await expect(page.locator("#hdrOffline")).toContainText("rejoin from the Table tab");
  await dialog(page).getByRole("button", { name: "Close" }).tap();
  await page.getByRole("tab", { name: "Table" }).tap();
  await page.getByRole("button", { name: "Join again" }).tap();
  await page
    .getByRole("textbox", { name: "Join code or link" })
    .fill(`${new URL(page.url()).origin}/?key=${table.playerKey}`);
  await page.getByRole("button", { name: "Join", exact: true }).tap();

  // Another device has the character now, as far as the table knows.
  await expect(dialog(page)).toContainText("Write your copy to a file so your changes are not lost.");
  await dm.assign("Mara", "Lou again");
  await expect(page.locator("#hdrHP")).toHaveText("3/8");
});

test("what a table did not take is there again from the chooser, once", async ({ open, table, request }) => {
  const dm = await sitAsDm(request, table);
  const page = await joinTable(open, table, "Max", { device: "desktop", expects: [/./] });
  for (const [n, id] of ["Torva_M", "Mara_M"].entries()) {
    await table.characters.save(id, hero(n, { id }), "another phone", true);
    await dm.assign(id, "Max");
    await expect.poll(async () => (await openCharacter(page))?.id).toBe(id);
  }
  const gold = (await openCharacter(page))?.coins.gp ?? 0;
  const questions: string[] = [];
  page.on("dialog", (question) => {
    questions.push(question.message());
    void question.accept();
  });

  const earnUnsaved = async () => {
    table.intercept(({ method, path }) =>
      method === "POST" && path === "/api/characters" ? { lose: "request" } : undefined,
    );
    await page.evaluate(() => {
      const { char } = globalThis.__jwp ?? {};
      if (char) char.coins.gp += 5;
      kit.markDirty();
    });
    await expect(toast(page)).toHaveText("save failed - kept on this phone, will retry");
  };
  await earnUnsaved();
  const choose = async (name: RegExp, id: string) => {
    await page.getByRole("button", { name: "Switch character" }).click();
    await dialog(page).getByRole("button", { name }).click();
    await expect.poll(async () => (await openCharacter(page))?.id).toBe(id);
  };
  await choose(/^Open Torva/, "Torva_M");
  expect(questions).toEqual([expect.stringMatching(/^The latest changes to .+ were not saved\. Switch anyway\?/)]);
  await page.reload();
  await expect.poll(async () => (await openCharacter(page))?.id).toBe("Torva_M");
  table.intercept(null);
  await choose(/^Open Marget/, "Mara_M");
  expect((await openCharacter(page))?.coins.gp).toBe(gold + 5);
  const stored = async () => (await (await page.request.get("/api/characters?id=Mara_M")).json()).coins?.gp;
  await expect.poll(stored).toBe(gold + 5);

  // Taken away by the DM, it leaves what the table does not have as a file.
  await expect(page.locator("#charName")).not.toHaveClass(/dirty/);
  await earnUnsaved();
  await dm.assign("Mara_M", null);
  await expect(dialog(page)).toContainText(
    "its last changes had not reached the table. Write your copy to a file now.",
  );
  table.intercept(null);
});

test("a table that does not answer keeps nobody at the start", async ({ open, table }) => {
  table.intercept(({ path }) => (path === "/api/characters" ? { wait: 60_000 } : undefined));
  const page = await joinTable(open, table, "Kim", { device: "desktop", expects: [/characters/] });
  await expect(dialog(page)).toContainText("Could not read this table's character list.", { timeout: 20_000 });
  await expect(page.locator("#jwBoot")).toHaveCount(0);
});

test("a tab that fails says so, and comes with the next try", async ({ open }) => {
  const page = await open(`${PLAYER}?broken`, { expects: [/tab failed/] });
  const pane = page.locator("#pane-character");
  await expect(pane).toContainText("character unavailable");
  await expect(page.locator("#jwBoot")).toHaveCount(0);
  await page.keyboard.press("Escape");
  await pane.getByRole("button", { name: "Retry" }).click();
  await expect(pane).toContainText("No character");
});

test("the keyboard stays in a sheet that ends in a closed section", async ({ open }) => {
  const page = await open(PLAYER);
  await page.getByText("free, offline, no account").waitFor(); // which brings the focus with it
  const stops = [
    /^Create a character/,
    /^Play a ready-made hero/,
    /^I have one as a file/,
    /^Join a table/,
    /^More/,
    /^Close/,
    /^Create/,
  ];
  for (const name of stops) {
    await expect(page.locator(":focus")).toHaveAccessibleName(name);
    await page.keyboard.press("Tab");
  }
});

test("a version that takes over the open page offers to reload, the first one does not", async ({ open }) => {
  const page = await open(PLAYER, {
    before: (page) =>
      page.addInitScript(() => {
        const offline = Object.assign(new EventTarget(), { controller: null });
        Object.defineProperty(navigator, "serviceWorker", { value: offline });
      }),
  });
  const takeOver = () =>
    page.evaluate(() => {
      Object.assign(navigator.serviceWorker, { controller: {} });
      navigator.serviceWorker.dispatchEvent(new Event("controllerchange"));
    });
  const bar = page.locator(".update-bar");
  await page.waitForFunction(() => globalThis.__jwp);
  await takeOver();
  await expect(bar).toHaveCount(0);
  await takeOver();
  await takeOver();
  await expect(bar).toHaveText(/^Kestrelon was updated\. Reload to use the new version\./);
  await page.getByText("free, offline, no account").waitFor();
  await page.keyboard.press("Escape");
  const reloaded = page.waitForEvent("load");
  await bar.getByRole("button", { name: "Reload" }).click();
  await reloaded;
});

test("screens come by another address where the browser remembers that they did not load", async ({ open }) => {
  const page = await open(PLAYER, {
    before: (page) => page.route("**/screens.js", (route) => route.abort()),
    expects: [/screens\.js/],
  });
  await expect(dialog(page)).toContainText("Play a ready-made hero");
});
