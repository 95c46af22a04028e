// What players are promised about their characters, tried with the real app at the real table.
import type { Page } from "@playwright/test";
import { PREGENS } from "../src/character/pregens";
import type { CharacterRecord } from "../src/character/types";
import { expect, test } from "./page";
import type { SheetKit } from "./pages/sheet";
import { earn, joinTable, openCharacter, PLAYER, playAlone, sitAsDm } from "./phones";

declare const kit: SheetKit;

test.slow(); // whole stories

const toast = (page: Page) => page.locator("#toast");
const dialog = (page: Page) => page.getByRole("dialog").last();
const hero = (n: number, given: Partial<CharacterRecord>): CharacterRecord => ({ ...PREGENS[n]!.sheet, ...given });

/** Begins a character of that species and gives it its name. */
async function create(page: Page, race: string, name: string): Promise<void> {
  await page.evaluate(
    async ([race, name]) => {
      kit.startLocalCharacter();
      const { char } = globalThis.__jwp ?? {};
      if (char) char.race = race;
      kit.markDirty();
      await kit.nameCharacter(name);
    },
    [race, name] as const,
  );
}

test("a new character never becomes another player's of the same name", async ({ open, table, request }) => {
  const ana = hero(1, { id: "Ana", name: "Ana" });
  await table.characters.save("Ana", ana, "another phone", true);
  const dm = await sitAsDm(request, table);
  const page = await joinTable(open, table, "Ida", { device: "desktop", expects: [/^409 /] });
  await expect(dialog(page)).toBeVisible();
  await create(page, "Gnome", "Ana");
  await expect.poll(async () => (await openCharacter(page))?.id).toBe("Ana_2");

  await dm.assign("Ana", "Ida");
  await expect(toast(page)).toHaveText("The DM gave you Ana");
  const { race, cls, base } = ana;
  expect(await openCharacter(page)).toMatchObject({ id: "Ana", race, cls, base });
  await page.waitForTimeout(1500); // a save that should not come
  const stored = async (id: string) => (await page.request.get(`/api/characters?id=${id}`)).json();
  expect(await stored("Ana")).toMatchObject({ race, cls, base });
  expect(await stored("Ana_2")).toMatchObject({ name: "Ana", race: "Gnome" });
});

test("alone, two characters of one name are two, and nothing unnamed is left", async ({ open }) => {
  const page = await open(PLAYER);
  await expect(dialog(page)).toBeVisible();
  await create(page, "Elf", "Ana");
  await create(page, "Gnome", "Ana");
  await expect(toast(page)).toContainText("You already have a character called Ana");
  const ids = () => page.evaluate(async () => (await kit.LocalStore.list()).map((row) => row.id));
  await expect.poll(ids).toEqual(["Ana", "Ana_2"]);

  // One that was never begun is gone with the page.
  await page.evaluate(() => kit.startLocalCharacter());
  await expect.poll(ids).toEqual(["Ana", "Ana_2", "unnamed"]);
  await page.reload();
  await expect(dialog(page)).toContainText("Your characters");
  await expect.poll(ids).toEqual(["Ana", "Ana_2"]);
});

test("edits that the table did not take are there when their sheet opens again", async ({ open, table, request }) => {
  await table.characters.save("Rook", hero(0, { id: "Rook", name: "Rook" }), "another phone", true);
  await table.characters.save("Wren", hero(2, { id: "Wren", name: "Wren" }), "another phone", true);
  const dm = await sitAsDm(request, table);
  const page = await joinTable(open, table, "Uma", { device: "desktop", expects: [/character/] });
  page.on("dialog", (question) => void question.accept());
  await dm.assign("Wren", "Uma");
  await dm.assign("Rook", "Uma");
  await expect(page.locator("#charNameText")).toHaveText("Rook");
  const before = (await openCharacter(page))?.coins.gp ?? 0;

  table.intercept(({ path, method }) =>
    method === "POST" && path === "/api/characters" ? { lose: "request" } : undefined,
  );
  await earn(page, 5);
  const openFromChooser = async (name: string) => {
    await page.getByRole("button", { name: "Switch character" }).click();
    await dialog(page)
      .getByRole("button", { name: `Open ${name}` })
      .click();
    await expect(page.locator("#charNameText")).toHaveText(name);
  };
  await openFromChooser("Wren");
  table.intercept(null);
  await openFromChooser("Rook");
  expect((await openCharacter(page))?.coins.gp).toBe(before + 5);
  const stored = async () => (await (await page.request.get("/api/characters?id=Rook")).json()).coins.gp;
  await expect.poll(stored, { timeout: 20_000 }).toBe(before + 5);
  await page.waitForTimeout(1500);
  expect([await stored(), (await openCharacter(page))?.coins.gp]).toEqual([before + 5, before + 5]);
});

test("edits in a row are one save, and a table that fails is asked less and less often", async ({
  open,
  table,
  request,
}) => {
  await table.characters.save("Lark", hero(0, { id: "Lark", name: "Lark" }), "another phone", true);
  const dm = await sitAsDm(request, table);
  const page = await joinTable(open, table, "Eve", { device: "desktop", expects: [/character/] });
  await dm.assign("Lark", "Eve");
  await expect(page.locator("#charNameText")).toHaveText("Lark");
  await page.waitForTimeout(1500);

  const saves: number[] = [];
  let fails = false;
  table.intercept(({ path, method }) => {
    if (method !== "POST" || path !== "/api/characters") return undefined;
    saves.push(Date.now());
    return fails ? { lose: "request" } : undefined;
  });
  await page.evaluate(async () => {
    for (let n = 0; n < 10; n++) {
      kit.markDirty();
      await new Promise((later) => setTimeout(later, 100));
    }
  });
  await page.waitForTimeout(2500);
  expect(saves).toHaveLength(1);

  fails = true;
  saves.length = 0;
  await earn(page, 1);
  await expect.poll(() => saves.length, { timeout: 40_000 }).toBe(4);
  for (const [n, seconds] of [4, 8, 16].entries()) {
    const waited = (saves[n + 1]! - saves[n]!) / 1000;
    expect(Math.abs(waited - seconds)).toBeLessThan(2); // the machine may be busy
  }
});

test("Back closes one sheet at a time and never the page", async ({ open }) => {
  const page = await playAlone(open, "Torva", { device: "desktop" });
  const length = () => page.evaluate(() => history.length);
  const before = await length();
  for (let n = 0; n < 5; n++) {
    await page.locator("#charName").click();
    await dialog(page).getByRole("button", { name: "Close" }).click();
    await expect(page.locator("#sheetHost.open")).toHaveCount(0);
  }
  expect((await length()) - before).toBeLessThanOrEqual(1);

  await page.getByRole("button", { name: "Switch character" }).click();
  await dialog(page).getByRole("button", { name: "About & licences" }).click();
  await expect(dialog(page)).toHaveAccessibleName("About & licences");
  await page.goBack();
  await expect(dialog(page)).toHaveAccessibleName("Characters");
  await page.goBack();
  await expect(page.locator("#sheetHost.open")).toHaveCount(0);
  await expect(page.locator("#charNameText")).toHaveText("Torva Redmane");
});
