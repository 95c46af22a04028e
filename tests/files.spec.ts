/*
 * Sends characters, backups and content packs through real downloads and file choosers, then
 * checks what the device's store, the open sheet and the table hold. Most stories start a hero
 * with playAlone, reach a tool with openTools and hand over files with choose, which keeps their
 * content in memory. Code given to page.evaluate runs in the browser, so results come back to the
 * test as plain values such as a list of ids. The steps of a story depend on their order: stored
 * copies and the dialog on top are left over from the step before.
 */
import { readFile } from "node:fs/promises";
import type { Download, Page } from "@playwright/test";
import { PREGENS } from "../src/character/pregens";
import { expect, test } from "./page";
import type { SheetKit } from "./pages/sheet";
import { openCharacter, PLAYER, playAlone } from "./phones";
import { addShell, postedBy } from "./shell";

/**
 * Only a type for the compiler: the object lives in the page, so it may be used only inside
 * functions passed to page.evaluate. Named on the Node side, it would throw a ReferenceError.
 */
declare const kit: SheetKit;

test.slow(); // whole stories

const toast = (page: Page) => page.locator("#toast");
/**
 * With several dialogs open, this takes the last in the document. The locator is looked up anew at
 * each use, so it follows along as dialogs open and close.
 */
const dialog = (page: Page) => page.getByRole("dialog").last();
/**
 * A string name matches any part of a button's name, whatever its case, and the click fails if two
 * buttons match. Names that may clash need a regular expression or a narrower locator.
 */
const press = (page: Page, name: string | RegExp) => dialog(page).getByRole("button", { name }).click();
/**
 * path() waits until the download has finished, so the text is complete when it is read.
 */
const textOf = async (file: Download) => readFile(await file.path(), "utf8");
const ids = (page: Page) => page.evaluate(async () => (await kit.LocalStore.list()).map((row) => row.id));

async function openTools(page: Page, tool: string): Promise<void> {
  await page.getByRole("button", { name: "Switch character" }).click();
  await press(page, tool);
}

async function choose(page: Page, button: string, name: string, text: string): Promise<void> {
  // Must start before the press and stay unawaited until after it. Awaiting it here would wait
  // forever for a click that has not been made, and starting it later could miss the chooser.
  const picking = page.waitForEvent("filechooser");
  await press(page, button);
  await (await picking).setFiles({ name, mimeType: "application/json", buffer: Buffer.from(text) });
}

test("a character leaves as a file and comes back without writing over anything unasked", async ({ open }) => {
  const page = await playAlone(open, "Torva", { device: "desktop", expects: [/import refused/] });
  await openTools(page, "Export or import a file");
  const saving = page.waitForEvent("download");
  await press(page, "Export this character");
  const file = await saving;
  expect(file.suggestedFilename()).toBe("Torva_Redmane.json");
  const text = await textOf(file);
  // The size is counted in UTF-8 bytes, not in characters: an "é" counts as two.
  await expect(dialog(page)).toContainText(`Wrote Torva_Redmane.json, ${Buffer.byteLength(text)} bytes.`);

  // Keeps the id, so that the file clashes with the stored character, and marks its content with
  // 777 gp. The spread is shallow: the new coins object replaces the old one whole.
  const older = JSON.stringify({ ...JSON.parse(text), coins: { gp: 777 } });
  await page.setViewportSize({ width: 375, height: 667 }); // the question must not end below a small screen
  await choose(page, "Choose a file", "Torva.json", older);
  await expect(dialog(page)).toContainText('a character called "Torva Redmane" is already on this device.');
  // While the question is still open, the store must hold the one character it had before.
  expect(await ids(page)).toEqual(["Torva_Redmane"]);
  // Being visible is not enough, as a button below the fold counts as visible too. At least nine
  // tenths of its area must lie within the 375 by 667 window.
  await expect(dialog(page).getByRole("button", { name: "Keep both" })).toBeInViewport({ ratio: 0.9 });
  await press(page, "Keep both");
  await expect(dialog(page)).toContainText('Imported Torva Redmane as "Torva_Redmane_2".');

  // The open sheet has an edit that is about to be saved when the file takes its place.
  await page.evaluate(() => {
    const { char } = globalThis.__jwp ?? {};
    // Now the sheet in memory says 1 gp and the file says 777. A pending save that ran after the
    // import would put the 1 back, and the checks below would find it.
    if (char) char.coins.gp = 1;
    kit.markDirty();
  });
  await choose(page, "Choose a file", "Torva.json", older);
  await press(page, "Replace it");
  await expect(dialog(page)).toContainText('Imported Torva Redmane as "Torva_Redmane".');
  // A save that must not win gives no sign to wait for, so this simply leaves it time to strike.
  // Checking at once could pass before a late save had done its damage.
  await page.waitForTimeout(1200);
  expect((await openCharacter(page))?.coins.gp).toBe(777);
  // The check before this read the open sheet in memory; after a reload the 777 has to come from
  // what was stored.
  await page.reload();
  await page.locator("#hdrHP").getByText(/\d/).waitFor();
  expect((await openCharacter(page))?.coins.gp).toBe(777);

  // Once renamed, it goes by its old name nowhere but in its id.
  const renamed = JSON.stringify({ ...JSON.parse(older), name: "Ketta" });
  await openTools(page, "Export or import a file");
  // The file still has the id Torva_Redmane and only the name differs, so it clashes with the
  // stored character all the same.
  await choose(page, "Choose a file", "Torva.json", renamed);
  await press(page, "Replace it");
  await expect(dialog(page)).toContainText("Imported Ketta.");
  // The same file again: the question must now quote the name stored by the last import, not one
  // derived from the id.
  await choose(page, "Choose a file", "Torva.json", renamed);
  await expect(dialog(page)).toContainText('a character called "Ketta" is already on this device.');

  // This is valid JSON, a bare string, so the refusal has to come from a check of its shape and
  // not from a parsing error.
  await choose(page, "Choose a file", "shopping.json", '"eggs"');
  await expect(toast(page)).toHaveText("import refused — nothing was changed");
});

test("a backup holds what is open as it stands, and is added again beside what is there", async ({ open }) => {
  const page = await playAlone(open, "Torva", { device: "desktop", expects: [/import refused/] });
  await page.evaluate(async () => {
    const [, marget] = kit.heroes;
    // Stores a second hero beside the open one, which makes the two characters that the backup
    // reports.
    if (marget) await kit.LocalStore.save(marget.sheet);
    const { char } = globalThis.__jwp ?? {};
    // Changed in memory just before the backup, with no wait for a save. Finding 42 in the file
    // shows that the backup did not settle for an older stored copy.
    if (char) char.coins.gp = 42;
    kit.markDirty();
  });
  await page.getByRole("button", { name: "Switch character" }).click();
  const saving = page.waitForEvent("download");
  await press(page, "Back up every character");
  const text = await textOf(await saving);
  await expect(toast(page)).toHaveText("backed up 2 characters");
  const backup = JSON.parse(text);
  // Object.keys follows the order of insertion, so this fixes the order of the fields in the file
  // as well as their names.
  expect(Object.keys(backup)).toEqual(["kestrelon", "v", "made", "characters"]);
  expect(backup.characters.map((c: { id: string; coins: { gp: number } }) => [c.id, c.coins.gp])).toContainEqual([
    "Torva_Redmane",
    42,
  ]);

  // One unreadable entry among three: the other two must still be restored, and the message has to
  // count the one left out.
  backup.characters.push({ no: "character" });
  await choose(page, "Restore a backup", "backup.json", JSON.stringify(backup));
  await expect(toast(page)).toHaveText("restored 2 characters - 1 could not be read");
  await expect(dialog(page).getByRole("button", { name: /^Open Torva Redmane/ })).toHaveCount(2);
  await choose(page, "Restore a backup", "notes.json", "{}");
  await expect(toast(page)).toContainText("That file is not a Kestrelon backup.");
  // Two characters before the restore and two added by it make four. The refused notes.json must
  // not have changed that.
  expect(await ids(page)).toHaveLength(4);
  await press(page, /^Export or import a file/);
  await choose(page, "Choose a file", "backup.json", text);
  await expect(dialog(page)).toContainText("That is a Kestrelon backup. Open it with Restore a backup");
});

test("content packs come in whole, once or beside each other, and go again", async ({ open }) => {
  const page = await playAlone(open, "Pellam", { device: "desktop" });
  // Listens for the browser's own confirm boxes, not for the page's elements with the dialog role.
  // Without a listener Playwright dismisses such boxes, which answers no.
  page.on("dialog", (question) => void question.accept());
  await openTools(page, "Content packs");
  await expect(dialog(page)).toContainText("No content packs yet.");
  const zap = { name: "Zap", level: 1, school: "Evocation", description: "It zaps.", classes: ["Wizard"] };
  const pack = JSON.stringify({ name: "Sparks", spells: [zap, { ...zap, name: "Zip" }] });
  await choose(page, "Choose a file", "sparks.json", pack);
  await expect(dialog(page)).toContainText("Added “Sparks” — 2 spells.");
  await choose(page, "Choose a file", "sparks.json", pack);
  await press(page, "Keep both");
  await expect(dialog(page)).toContainText("Added “Sparks (copy)”");
  // Evaluated afresh at each use, so the same locator finds two lines here and one after the
  // removal.
  const lines = dialog(page).locator(".line");
  await expect(lines).toHaveCount(2);

  const saving = page.waitForEvent("download");
  // Relies on the first pack being listed before its copy; the file name Sparks.json confirms
  // which one was taken.
  await lines.first().getByRole("button", { name: "Export" }).click();
  expect((await saving).suggestedFilename()).toBe("Sparks.json");
  await lines.first().getByRole("button", { name: "Remove" }).click();
  await expect(toast(page)).toHaveText("removed “Sparks” — characters untouched");
  await expect(lines).toHaveCount(1);
  // The only spell has no fields at all. A pack with such a spell is refused, whereas a backup
  // skips a bad entry and restores the rest.
  await choose(page, "Choose a file", "broken.json", '{"spells": [{}]}');
  await expect(toast(page)).toHaveText("pack refused — nothing was changed");
});

test("characters of this device come along to a table, never over somebody else's", async ({ open, table }) => {
  const [torva, marget, pellam] = PREGENS.map(({ sheet }) => sheet);
  if (!torva || !marget || !pellam) throw new Error("three heroes");
  // Sets up the three cases: Marget's id belongs to another phone, Pellam's is there but assigned
  // to nobody, and Torva's is left alone.
  await table.characters.save(marget.id, { ...marget, name: "Theirs" }, "another phone", true);
  await table.characters.save(pellam.id, { ...pellam, name: "Nobody's" }, "another phone", true);
  await table.characters.assign(pellam.id, null);
  const page = await open(PLAYER, {
    // page.request shares its cookies with the page's browser context, so whatever cookie the
    // answer to the key sets goes along when the page loads.
    before: (page) => page.request.get(`/?key=${table.playerKey}`),
    expects: [/^(403|404|409) /, /characters/],
  });
  await expect(dialog(page)).toBeVisible();
  await page.keyboard.press("Escape");
  await page.evaluate(async () => {
    for (const hero of kit.heroes) await kit.LocalStore.save(hero.sheet);
  });
  await openTools(page, "Join a table");
  const upload = (name: string) =>
    dialog(page).locator(".line", { hasText: name }).getByRole("button", { name: "Upload" }).click();

  await upload("Torva");
  await expect(dialog(page)).toContainText('Uploaded "Torva_Redmane" to the DM\'s table.');
  await upload("Marget");
  await expect(dialog(page)).toContainText("it belongs to another player.");
  // A count of zero would also pass before the answer has arrived, so the wait for its text has to
  // come first.
  await expect(dialog(page).getByRole("button", { name: "Replace it" })).toHaveCount(0);
  await press(page, "Keep both");
  await expect(dialog(page)).toContainText(`Uploaded "${marget.id}_2" to the DM's table.`);
  await upload("Pellam");
  await expect(dialog(page)).toContainText("nobody has claimed it.");
  await press(page, "Replace it");
  await expect(dialog(page)).toContainText(`Uploaded "${pellam.id}" to the DM's table.`);

  // One outcome for each case: the other player's character is untouched, the copy has Marget's
  // own name, and the unclaimed "Nobody's" has been replaced.
  expect([marget.id, `${marget.id}_2`, pellam.id].map(table.characters.name)).toEqual([
    "Theirs",
    marget.name,
    pellam.name,
  ]);
  // Uploading copies: all three heroes are still in the device's own store.
  expect(await ids(page)).toHaveLength(3);

  await press(page, "Join the table");
  await page.getByRole("textbox", { name: "your name" }).fill("Kim");
  await page.keyboard.press("Enter");
  // The story has put four ids on the table, but Kim is offered three to open.
  await expect(dialog(page).getByRole("button", { name: /^Open / })).toHaveCount(3);
});

test("a hero played alone is played on at the table", async ({ open, table }) => {
  const page = await playAlone(open, "Torva", { device: "desktop", expects: [/404 /] });
  await page.goto(`/?key=${table.playerKey}`);
  await page.getByRole("textbox", { name: "your name" }).fill("Kim");
  await page.keyboard.press("Enter");
  await press(page, "Bring one from this phone");
  // Only one hero is stored on this device, so a single Upload button matches and no line has to
  // be picked.
  await press(page, "Upload");
  await press(page, "Play Torva Redmane");
  await expect(dialog(page)).toBeHidden();
  await expect(page.locator("#hdrHP")).toHaveText("14/14");
});

test("a table that does not know this device is not joined", async ({ open }) => {
  const page = await playAlone(open, "Torva", { device: "desktop" });
  await openTools(page, "Join a table");
  await press(page, "Join the table");
  await expect(toast(page)).toContainText("to join, open the link that the DM shares");
  // The failed attempt must not stick: after a reload the device still offers its own hero.
  await page.reload();
  await expect(dialog(page).getByRole("button", { name: "Open Torva Redmane" })).toBeVisible();
});

test("what other apps hand over opens one after the other", async ({ open }) => {
  const hero = JSON.stringify(PREGENS[0]?.sheet);
  const map = JSON.stringify({ kestrelon: "link", v: 1, kind: "map", title: "Old Mill", payload: {} });
  const item = (text: string) => ({ name: "a.json", mime: "application/json", text });
  const page = await open(PLAYER, {
    before: (page) =>
      addShell(page, { inbox: { items: [item(map), item(hero)] }, save: { ok: false, error: "busy", after: 20 } }),
  });
  await expect(dialog(page)).toContainText("This is a map - open it in Kestrelon Map.");
  // The hero's import is looked for only after the map's message has been dismissed, which shows
  // that the second item waits its turn.
  await press(page, "Back");
  await expect(dialog(page)).toContainText('Imported Torva Redmane as "Torva_Redmane".');
  await press(page, "Open Torva Redmane");
  await expect(page.locator("#hdrHP")).toHaveText("14/14");

  // In the phone's shell, files go through its own dialog.
  await openTools(page, "Export or import a file");
  await press(page, "Export this character");
  await expect(toast(page)).toHaveText("another save is still waiting for you to choose where it goes");
  expect((await postedBy(page)).at(-1)).toMatchObject({ op: "save", name: "Torva_Redmane.json" });
  await page.evaluate(() => {
    const shell = globalThis.KestrelonNative;
    if (!shell) return;
    // Now the call itself throws, where before the shell answered with an error. Both ways of
    // failing must end in a message, this one quoting the error's text.
    shell.postMessage = () => {
      throw new Error("it has gone");
    };
  });
  await press(page, "Export this character");
  await expect(toast(page)).toHaveText("the app would not save the file (it has gone)");
});
