// Phones with the whole Player app, alone or at the table, and the DM's hand on them.
import type { APIRequestContext, Page, Request } from "@playwright/test";
import type { TableProbe } from "../src/apps/player/table/mount";
import { setClassEntries } from "../src/character/charmodel";
import { characterFile } from "../src/character/file";
import { blankCharacter } from "../src/character/record";
import type { CharacterRecord } from "../src/character/types";
import type { GridPoint } from "../src/core/board/types";
import type { GiftRequest } from "../src/core/bus/answers";
import type { BusMessage } from "../src/core/bus/types";
import { dice, expect, type Open, type OpenOptions } from "./page";
import type { SheetKit } from "./pages/sheet";
import type { Table } from "./table";
import type { Point } from "./touch";

declare const kit: SheetKit;
declare const __jwp: { table: TableProbe };

/** Where the flows find the app: with stand-ins behind its tabs. */
export const PLAYER = "/sheet.html";
/** The app as players get it. */
export const APP = "/";

type PhoneOptions = OpenOptions & { at?: string }; // the page, by its path

/** A page as far as it can be asked, in whatever browser. */
export type Scripted = Pick<Page, "evaluate">;

/** Whoever wonders what is open asks the app itself. */
export const openCharacter = (page: Scripted): Promise<CharacterRecord | null> =>
  page.evaluate(() => globalThis.__jwp?.char ?? null);

/** Gives the open character gold, as an edit on its sheet. */
export const earn = (page: Page, gp: number): Promise<void> =>
  page.evaluate((gp) => {
    const { char } = globalThis.__jwp ?? {};
    if (char) char.coins.gp += gp;
    kit.markDirty();
  }, gp);

/** A phone that plays alone, with one of the ready-made heroes open. */
export async function playAlone(open: Open, hero: string, options: PhoneOptions = {}): Promise<Page> {
  const page = await open(options.at ?? PLAYER, { device: "phone", ...options });
  await page.getByRole("button", { name: "Play a ready-made hero" }).click();
  await page.getByRole("button", { name: new RegExp(hero) }).click();
  await page.locator("#hdrHP").getByText(/\d/).waitFor();
  return page;
}

/** Hands a file to one of the ways under the open list of characters, and goes back there. */
async function bringFile(page: Page, way: string, { name, text }: { name: string; text: string }, news: string) {
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  const more = page.locator("details", { has: page.getByText("More", { exact: true }) });
  if ((await more.getAttribute("open")) === null) await more.locator("summary").click(); // it stands open under characters
  await press(way);
  const picking = page.waitForEvent("filechooser");
  await press("Choose a file");
  await (await picking).setFiles({ name, mimeType: "application/json", buffer: Buffer.from(text) });
  await page.getByText(news).waitFor();
  await press("Back");
}

/** Adds a content pack, in the open list of characters. */
export const addPack = (page: Page, pack: object): Promise<void> =>
  bringFile(page, "Content packs", { name: "pack.json", text: JSON.stringify(pack) }, "Added “");

/** A phone that plays alone, with a character that came as a file, and so may have a content pack. */
export async function openFromFile(
  open: Open,
  hero: CharacterRecord,
  pack?: object,
  options: OpenOptions = {},
): Promise<Page> {
  const page = await open(APP, { device: "phone", ...options });
  if (pack) await addPack(page, pack);
  await bringFile(page, "Export or import a file", characterFile(hero), `Imported ${hero.name}`);
  await page.getByRole("button", { name: `Open ${hero.name}`, exact: true }).click();
  return page;
}

/** A phone that the table has let in and that hears its messages, with its player's name given. */
export async function joinTable(open: Open, table: Table, name: string, options: PhoneOptions = {}): Promise<Page> {
  const page = await open(`${options.at ?? PLAYER}#jw-joined`, {
    device: "phone",
    ...options,
    before: async (page) => {
      await page.request.get(`/?key=${table.playerKey}`);
      if (name) await page.addInitScript((given) => localStorage.setItem("jwp_player_name", given), name);
      await options.before?.(page);
    },
  });
  await page.waitForFunction(() => globalThis.__jwp?.bus.linkState() === "up");
  return page;
}

/** A character of the 2014 rules with these classes, the first one first. */
export function heroOf(
  name: string,
  classes: [name: string, level: number, subclass?: string][],
  given: Partial<CharacterRecord> = {},
): CharacterRecord {
  const source = { ed: "classic", source: "PHB" } as const;
  return setClassEntries(
    { ...blankCharacter(name), edition: "classic", ...given },
    classes.map(([cls, level, subclass = ""]) => ({ cls, level, subclass, source })),
  );
}

/** A phone at the table that has claimed this character, and what it tells the table. It says yes to every question. */
export async function playAtTable(open: Open, table: Table, hero: CharacterRecord, options: PhoneOptions = {}) {
  const told: BusMessage[] = [];
  const hear = (request: Request) => {
    if (request.method() !== "POST" || !request.url().endsWith("/api/bus")) return;
    const { msg, msgs = [{ msg }] } = request.postDataJSON() as { msg: BusMessage; msgs?: { msg: BusMessage }[] };
    told.push(...msgs.map((one) => one.msg));
  };
  const id = `${hero.name}_${Math.random().toString(36).slice(2)}`;
  await table.characters.save(id, { ...hero, id }, "nobody", true);
  await table.characters.assign(id, null);
  const page = await joinTable(open, table, "Kim", {
    at: APP,
    ...options,
    before: async (page) => page.on("request", hear),
  });
  page.on("dialog", (question) => void question.accept());
  const claim = page.getByRole("button", { name: new RegExp(`^Claim ${hero.name}`) }).last();
  const again = page.getByRole("button", { name: "Try again" });
  // Where the machine is busy the list may come too late, and is asked for again as a player would.
  for (;;) {
    await claim.or(again).first().waitFor();
    if (await claim.isVisible()) break;
    await again.click();
  }
  // Its answer may come too late as well.
  await expect(async () => {
    if (await claim.isVisible()) await claim.click();
    await page.waitForFunction(() => globalThis.__jwp?.char, null, { timeout: 15_000 });
  }).toPass();
  await page.locator("#pane-character .card").first().waitFor();
  return { page, id, heard: (t: BusMessage["t"]) => told.filter((msg) => msg.t === t) };
}

export interface Dm {
  say: (msg: BusMessage) => Promise<void>;
  give: (gift: GiftRequest) => Promise<void>;
  /** Hands a character to the phone of that player, or to nobody. */
  assign: (id: string, player: string | null) => Promise<void>;
}

let dms = 0; // a table outlives a flow, and each flow's DM is somebody else to it

/** The DM of a table, at no screen. */
export async function sitAsDm(request: APIRequestContext, table: Table): Promise<Dm> {
  const src = `dm-of-the-flow-${++dms}`;
  await request.get(`${table.url}/?key=${table.dmKey}`);
  const post = async (path: string, data: unknown) => {
    const answer = await request.post(`${table.url}${path}`, { data });
    if (!answer.ok()) throw new Error(`${path}: ${await answer.text()}`);
  };
  /** The phone of that player, who tells its name as the page starts. */
  const deviceOf = async (player: string): Promise<string> => {
    for (;;) {
      const { players } = await (await request.get(`${table.url}/api/players`)).json();
      const phone = players.find((one: { name: string }) => one.name === player);
      if (phone) return phone.device;
      await new Promise((later) => setTimeout(later, 100));
    }
  };
  return {
    say: (msg) => post("/api/bus", { src, msg }),
    give: (gift) => post("/api/grant", gift),
    assign: async (id, player) => {
      const device = player && (await deviceOf(player));
      await post("/api/assign-character", { id, device });
    },
  };
}

// ---------------------------------------------------------------- in a fight

/** The last thing on a phone with that name: what was opened last lies on top. */
export const button = (phone: Page, name: string | RegExp) => phone.getByRole("button", { name }).last();

/** What a player chooses besides whom an option is for. */
interface Choice {
  level?: number; // of the slot
  draws?: number; // numbers to be drawn: the request's id takes some, too
}

/** Where a point of the board, in squares, is on the phone's screen at this moment. */
export const pointOn = (phone: Scripted, { gx, gy }: GridPoint): Promise<Point> =>
  phone.evaluate(
    ([gx, gy]) => {
      const { left = 0, top = 0 } = document.querySelector("#tableView canvas")?.getBoundingClientRect() ?? {};
      const { ox, oy, cell } = __jwp.table.geo();
      return { x: left + ox + gx * cell, y: top + oy + gy * cell };
    },
    [gx, gy] as const,
  );

/** The same once the board has glided to where the fight is. */
export async function squareOn(phone: Scripted, square: GridPoint): Promise<Point> {
  const now = () => pointOn(phone, square);
  let at = await now();
  await expect(async () => {
    const before = at;
    await new Promise((later) => setTimeout(later, 150));
    at = await now();
    expect(at).toEqual(before);
  }).toPass();
  return at;
}

/**
 * Picks an option of the Fight tab and taps the point that it is for: a creature's token, or the middle of an area. Dice fall on
 * about three quarters of their faces: 15 of 20, 8 of 10, 6 of 8, 5 of 6.
 */
export async function use(
  phone: Page,
  option: RegExp,
  target: { gx: number; gy: number },
  { level, draws = 6 }: Choice = {},
): Promise<void> {
  const bar = phone.locator("#tvPlaceBar");
  const cancel = bar.getByRole("button", { name: "Cancel" });
  // While the answer to the last deed is on its way, a row does nothing: whoever meets that taps again.
  await expect(async () => {
    if (await cancel.isVisible()) return;
    await phone.locator("#pane-combat").getByRole("button", { name: option }).first().tap({ timeout: 3000 });
    if (level) await button(phone, new RegExp(`^Cast at level ${level}`)).tap({ timeout: 3000 });
    await cancel.waitFor({ timeout: 4000 });
  }).toPass();
  const isArea = await bar.getByRole("button", { name: "Place" }).isVisible();
  const at = await squareOn(phone, target);
  const fall = () => dice(phone, ...Array(draws).fill([15, 20]));
  if (!isArea) await fall();
  await phone.touchscreen.tap(at.x, at.y);
  if (!isArea) return;
  await fall();
  await bar.getByRole("button", { name: "Place" }).tap();
}

/** Ends the turn, whatever is left of it: the phone asks once more, and not for long. */
export async function endTurn(phone: Page): Promise<void> {
  const end = button(phone, /^End my turn|tap again/);
  const again = button(phone, /tap again/);
  const isOver = phone.locator("#turnBar", { hasNotText: "YOUR TURN" });
  await expect(async () => {
    if (await isOver.isVisible()) return;
    await end.tap({ timeout: 3000 });
    await again.or(isOver).first().waitFor({ timeout: 3000 });
    if (await again.isVisible()) await again.tap({ timeout: 3000 });
    await isOver.waitFor({ timeout: 5000 });
  }).toPass();
}
