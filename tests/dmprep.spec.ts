/*
 * Tells the stories of the DM app around the fight: heroes arriving from the Player app or typed
 * by hand, sessions and notebook entries, maps, and the way to the desktop table. Data mostly
 * enters through take, which pastes text into the Import dialog, and leaves through saved, which
 * reads the downloaded file. Several tests feed the output of one straight into the other. Pages
 * that must see the same data share a browser context, while open without one stands for another
 * device.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "@playwright/test";
import { setClassEntries } from "../src/character/charmodel";
import { characterFile } from "../src/character/file";
import type { LinkKind } from "../src/link/link";
import { openCockpit } from "./cockpit";
import { expect, test } from "./page";
import { APP, openCharacter, playAlone } from "./phones";

// Triples the time limit for the tests in this file.
test.slow(); // whole stories

const PAGE = "/dm.html";

/**
 * Dialogs can lie on top of each other; the last in the document is taken as the one in use.
 */
const dialog = (page: Page) => page.getByRole("dialog").last();
const toast = (page: Page) => page.locator("#jwToast");
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).last().click();
const tab = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Sections" }).getByRole("button", { name }).click();
/**
 * Reaches text fields only. Number fields have the role spinbutton and need a locator of their
 * own.
 */
const fill = (page: Page, name: string | RegExp, text: string) =>
  dialog(page).getByRole("textbox", { name }).last().fill(text);
/**
 * hasText looks at the whole section, body included, so a heading that is also mentioned inside
 * another section would match both.
 */
const part = (page: Page, heading: string) => dialog(page).locator("details", { hasText: heading });

/** Brings a text in by the menu. */
async function take(page: Page, text: string) {
  // Stops once Import is pressed. What comes next depends on the content: a party or a session
  // waits for the caller to confirm it, while a spell goes straight into the notebook.
  await press(page, "Menu");
  await press(page, /^Import/);
  await dialog(page).getByRole("textbox").fill(text);
  await press(page, "Import");
}

/**
 * The same envelope for every kind, so a test only supplies the payload. The empty title leaves
 * the app to name things from the payload.
 */
const linkOf = (kind: LinkKind, payload: object) =>
  JSON.stringify({ kestrelon: "link", v: 1, kind, title: "", payload });

/** What the open sheet saves to the device. */
async function saved(page: Page, way: string): Promise<string> {
  // Listening starts before the press so that a fast download isn't missed; the promise is awaited
  // afterwards.
  const download = page.waitForEvent("download");
  await press(page, way);
  return readFile(await (await download).path(), "utf8");
}

test("a Player's hero shows the numbers of its sheet, and a level later its card is brought up to date", async ({
  open,
}) => {
  const player = await playAlone(open, "Pellam", { at: APP, device: "desktop" });
  const plates = await player.locator("#plates .plate:visible").allTextContents();
  // Text content runs a plate's number and label together, hence "13DC" for 13 over DC.
  expect(plates).toEqual(["13DC", "+5ATK", "12AC", "8/8HP", "30SPEED"]);
  const saves = await player.getByRole("button", { name: /^Roll \w+ save/ }).evaluateAll((all) =>
    all.map((one) => {
      // Turns a label such as "Roll Dexterity save, +2" into "DEX +2", the form in which the DM
      // app lists saves. A label that doesn't fit yields "undefined" and fails the comparison
      // further down.
      const [, name = "", n] = /^Roll (\w+) save, ([+-]\d+)/.exec(one.ariaLabel ?? "") ?? [];
      return `${name.slice(0, 3).toUpperCase()} ${n}`;
    }),
  );
  // The hero's own record, kept on the Node side so that it can be raised a level and sent again
  // later.
  const hero = (await openCharacter(player))!;

  // The shared context is what lets the DM app offer the Player app's hero without a file.
  const page = await open(PAGE, { context: player.context() });
  await press(page, "Import a hero");
  await press(page, "Pellam Duskwright");
  await expect(dialog(page)).toContainText("Add Pellam Duskwright?");
  // An array demands exactly these figures in this order. Initiative and PP are matched by label
  // alone, so their values aren't fixed here.
  await expect(dialog(page).locator(".dm-figs > *")).toHaveText([
    "12AC",
    "8 / 8HP",
    "30Speed",
    /Init$/,
    /PP$/,
    "13Spell DC",
  ]);
  await expect(dialog(page)).toContainText(`Saves  ${saves.join("  ")}`);
  await expect(dialog(page)).toContainText("Spell save DC 13, spell attack +5.");
  await press(page, "Add to the party");
  await expect(toast(page)).toHaveText("1 hero added.");

  await press(page, /^Pellam Duskwright, .*level 1\. Open the card\.$/);
  await press(page, "Edit");
  // This note exists only on the DM's card, not in the hero's record. It is what the later update
  // must not overwrite.
  await fill(page, "Notes", "Owes the abbot a favour.");
  await press(page, "Save");
  // Changes hero in place, so the file made on the next line already carries level 2.
  setClassEntries(hero, [{ ...hero.classes[0]!, level: 2 }]);
  // The name changes along with the level, yet the dialog must still recognise Pellam Duskwright.
  // The match therefore can't rest on the name.
  await take(page, characterFile({ ...hero, name: "Pellam the Grey" }).text);
  await expect(dialog(page)).toContainText("Pellam Duskwright is already in the party.");
  await press(page, "Add");
  await expect(toast(page)).toHaveText("1 card updated.");
  await press(page, /^Pellam the Grey, .*level 2\. Open the card\.$/);
  await expect(dialog(page)).toContainText("Owes the abbot a favour.");
  await press(page, "Close");

  // The whole party on another device.
  await press(page, "Send the party");
  await expect(dialog(page)).not.toContainText("Send to Kestrelon DM"); // which is here
  const file = await saved(page, "Save to this device");
  // Opened without a context, so nothing is shared and the party can only arrive through the file.
  const other = await open(PAGE);
  await take(other, file);
  await expect(dialog(other)).toContainText('A party from "My campaign".');
  await press(other, "Add to the party");
  await press(other, /^Pellam the Grey/);
  await expect(dialog(other)).toContainText("from Kestrelon Player");
  await expect(dialog(other)).toContainText("Owes the abbot a favour.");
});

test("a hero made by hand, with fields left empty, and two who arrive for the same card", async ({ open }) => {
  const page = await open(PAGE);
  await press(page, "Add by hand");
  // Pressed with the form still empty: the app must refuse and keep the dialog open for the fields
  // that follow.
  await press(page, "Add to the party");
  await expect(dialog(page).getByRole("alert")).toHaveText("Give the hero a name first.");
  // The surrounding spaces have to go, as the messages and the card name say plain "Tova".
  await fill(page, "Name", " Tova ");
  await fill(page, /^Class and level/, "Barbarian 3 / Fighter 2");
  // Empty fields fall back: current HP takes the maximum of 52, and AC becomes 10. The spell
  // attack bonus is the one spellcasting value given, and by itself it must not bring up a
  // Spellcasting section.
  for (const [name, value] of [
    ["Max HP", "52"],
    ["Current HP", ""],
    ["AC", ""],
    ["Spell attack bonus", "5"],
  ] as const) {
    await dialog(page).getByRole("spinbutton", { name, exact: true }).fill(value);
  }
  await press(page, "Add to the party");
  await expect(toast(page)).toHaveText("Tova joins the party.");
  // The level is the sum of the class text: 3 and 2 make 5.
  await press(page, "Tova, Barbarian 3 / Fighter 2 · level 5. Open the card.");
  await expect(dialog(page).locator(".dm-big > *")).toHaveText(["10AC", "52 / 52HP", "0Temp", "30 ftSpeed", "+0Init"]);
  await expect(dialog(page)).not.toContainText("Spellcasting");
  await press(page, "Close");

  // Names match whatever their case, but a card is updated only once per import. One of the two
  // takes Tova's card, the other becomes a hero of its own, and the empty entry is dropped. Levels
  // 6 and 7 average 6.5.
  await take(page, linkOf("party", { heroes: [{ name: "tova", level: 6 }, { name: "TOVA", level: 7 }, {}] }));
  await press(page, "Add them");
  await expect(toast(page)).toHaveText("1 hero added, 1 card updated.");
  await expect(page.getByRole("region", { name: "Party summary" })).toContainText("2 heroes · average level 6.5");
});

test("a session is written, survives a stray Back, and is read at the table", async ({ open }) => {
  const page = await open(PAGE, { device: "phone" });
  await tab(page, "Prep");
  await press(page, "New session");
  await fill(page, "Title", "Low tide");
  await press(page, "Add a hook");
  await fill(page, "If the party...", "Follow the lamp");
  // Sections are collapsed at first, and their buttons can't be pressed until the summary is
  // opened.
  await part(page, "Cast").locator("summary").click();
  await press(page, "Add a cast card");
  await fill(page, "Voice tic", "hums to [[Abbot Hale]]");
  // The part after the bar is the text to show; the part before it is the entry that the link
  // leads to.
  await fill(page, /^DCs/, "Swim: 13. Ask [[Abbot Hale|the abbot]].");

  // Back with unsaved text asks first. A second Back answers "keep writing", so the title must
  // still be there, and the third brings the question up again for Save.
  await page.goBack();
  await expect(dialog(page)).toContainText("Save what you changed?");
  await page.goBack(); // a second one goes on writing
  await expect(page.getByText("Save what you changed?")).toHaveCount(0);
  await expect(dialog(page).getByRole("textbox", { name: "Title" })).toHaveValue("Low tide");
  await page.goBack();
  await press(page, "Save");
  await expect(toast(page)).toHaveText('Saved "Low tide". Four to eight hooks give the table room to wander.');

  await press(page, /Low tide 1 cast card · 1 hook$/);
  // A linked name without an entry offers to create one.
  await press(page, "Create Abbot Hale");
  await press(page, "Make it");
  await fill(page, /^Notes/, "Asks the hour.");
  await press(page, "Save");
  await part(page, "Cast").locator("summary").click();
  await expect(part(page, "Cast")).toContainText("Voice hums to Abbot Hale");
  await part(page, "After-Play Notes").locator("summary").click();
  await dialog(page).getByRole("textbox", { name: "For next session" }).fill("The bell rings");
  // Typed letter by letter, unlike fill, so the notes are saved as they would be at the table. No
  // Save button is pressed before the reload.
  await dialog(page).getByRole("textbox", { name: "Diverged" }).pressSequentially("They swam");
  await page.waitForTimeout(400); // the store waits a moment for the next letter
  await page.reload();

  await tab(page, "Prep");
  await press(page, "Notebook");
  // Neither case nor order matters, and the words may come from different fields: "hour" is in the
  // notes, "abbot" in the name.
  await page.getByRole("searchbox").fill("HOUR abbot");
  await press(page, /^NPC Abbot Hale/);
  // The entry points back to the session whose text links to it.
  await expect(dialog(page)).toContainText('the session "Low tide"');
  await press(page, "Close");
  await press(page, "Sessions");
  await press(page, /Low tide 1 cast card/);
  await press(page, "Export or send");
  const text = await saved(page, "Save as Markdown");
  // Export keeps the double brackets that the sheet itself hides, so the link isn't lost in
  // Markdown.
  expect(text).toContain("- Voice tic: hums to [[Abbot Hale]]\n");
  expect(text).toContain("- Diverged: They swam\n");

  await press(page, "Edit");
  await fill(page, /^DCs/, "Swim: 15");
  // Save wasn't pressed, and the change to 15 must be there all the same. Back asks about unsaved
  // text, but a page that is simply ended can't.
  await page.reload(); // as a phone ends an app that is out of sight
  await tab(page, "Prep");
  await press(page, /Low tide 1 cast card/);
  await expect(dialog(page)).toContainText("Swim: 15");
  await press(page, "Close");
  await press(page, "New session");
  await expect(dialog(page)).toContainText('noted after "Low tide"The bell rings');
});

test("the cockpit opens with the address and the key that the server prints, and Back returns", async ({
  open,
  table,
}) => {
  const page = await open(PAGE);
  await press(page, "Menu");
  await press(page, /^Open the desktop table/);
  await fill(page, "Address or DM link", `localhost:${table.port}`);
  await expect(dialog(page)).toContainText(`Will open http://localhost:${table.port} (no key yet).`);
  await press(page, "Open the cockpit");
  // Without a key the app must stay where it is and ask, rather than open a table that can't be
  // used.
  await expect(dialog(page).getByRole("alert")).toContainText("Add the DM key");
  await fill(page, /^DM key/, table.dmKey);
  await press(page, "Open the cockpit");
  await expect(page).toHaveTitle(/DM/);
  await page.waitForURL("**/index.html**");
  await page.goBack();
  // The menu exists in the DM app, so being able to press it shows that Back really returned
  // there.
  await press(page, "Menu");
});

test("a map is sent with its grid, unless the Map app would refuse it", async ({ open }) => {
  const page = await open(PAGE);
  await press(page, "Menu");
  await press(page, /^Send a map/);
  const choose = async (w: number, h: number) => {
    // The picture is drawn in the browser, which has a canvas, and comes back as base64 because
    // evaluate returns serialisable values. The split removes the data URL's prefix.
    const letters = await page.evaluate(
      ([w, h]) => {
        const canvas = Object.assign(document.createElement("canvas"), { width: w, height: h });
        return canvas.toDataURL("image/png").split(",")[1] ?? "";
      },
      [w, h] as const,
    );
    // Not awaited yet: the chooser only appears after the press on the next line.
    const picking = page.waitForEvent("filechooser");
    await press(page, "Choose a picture");
    const buffer = Buffer.from(letters, "base64");
    await (await picking).setFiles({ name: "old_mill-2.png", mimeType: "image/png", buffer });
  };
  await press(page, "Send");
  await expect(dialog(page).getByRole("status")).toHaveText("Choose a picture first.");
  // One pixel over the limit in width; a height of 2 keeps the picture small.
  await choose(8193, 2);
  await expect(dialog(page).getByRole("status")).toContainText("Maps can be up to 8192 px a side");
  await choose(70, 30);
  await expect(dialog(page).getByRole("status")).toHaveText("old_mill-2.png · 70 x 30 pixels");
  await press(page, "Hexes, flat top");
  await dialog(page).getByRole("spinbutton").fill("35");
  await press(page, "Send");
  const { kind, payload } = JSON.parse(await saved(page, "Save to this device"));
  // The map is named after the file: the extension goes, and underscore and hyphen become spaces.
  expect([kind, payload.name]).toEqual(["map", "old mill 2"]);
  // Only the shape and the 35 pixels were entered; the zero offsets and the 5 feet are the app's
  // defaults.
  expect(payload.grid).toEqual({ type: "hex-flat", cellPx: 35, offsetX: 0, offsetY: 0, feet: 5 });
});

test("a session sent into its own campaign runs the encounter that came along, also at the table", async ({
  open,
  table,
}) => {
  const page = await open(PAGE);
  const fight = {
    id: "e1",
    name: "Toll at the causeway",
    monsters: [{ name: "Bandit", count: 2 }],
    exit: "They flee.",
  };
  // The toolbox refers to the encounter by its id, so the two have to stay linked through each
  // import.
  const session = { id: "s1", title: "Low tide", date: "2026-12-05", sections: { toolbox: ["e1"] } };
  await take(page, linkOf("prep", { sessions: [session], encounters: [fight] }));
  await press(page, "Add");
  await press(page, /Low tide 0 cast cards/);
  await press(page, "Export or send");
  await press(page, "Send as a Kestrelon file");
  const file = await saved(page, "Save to this device");
  await press(page, "Close");
  // The campaign already holds this session, so it must arrive beside the first as "(copy)" and
  // not replace it. Running the copy's encounter then shows that its toolbox still leads
  // somewhere.
  await take(page, file);
  await press(page, "Add");
  await press(page, /Low tide \(copy\) 0 cast cards/);
  await part(page, "Encounter Toolbox").locator("summary").click();
  await press(page, "Run in Fight");
  await expect(page.locator("#pane-fight")).toContainText("Bandit 2");
  // Shares the context, so the cockpit can offer the encounter that was just imported.
  const dm = await openCockpit(open, table, { context: page.context() });
  await dm.press("Place Toll at the causeway");
  await dm.tap(4.5, 4.5);
  // Polled, because the minis may appear a moment after the tap.
  await expect.poll(async () => (await dm.minis()).map(({ name }) => name)).toEqual(["Bandit", "Bandit 2"]);
  await dm.page.close();

  // What the Codex sends finds its place too.
  await take(page, linkOf("entry", { kind: "Monster", name: "goblin" }));
  await press(page, /^Add to the fight/);
  await expect(page.locator("#pane-fight")).toContainText("Goblin");
  // The description mixes a plain string with a named block, which must come out as "Later. It
  // fades." The components aren't among the lines expected below, and the array there allows no
  // extra paragraph.
  const spell = {
    level: 0,
    casting_time: "1 action",
    components: ["V"],
    description: ["It glows.", { name: "Later", text: "It fades." }],
  };
  await take(page, linkOf("entry", { kind: "spell", name: "Glow", source: "SRD51", record: spell }));
  await expect(toast(page)).toHaveText('"Glow" is in the notebook.');
  await press(page, /^Rule Glow/);
  await expect(dialog(page).locator("p")).toHaveText([
    "RULE · spell from Codex",
    "Level: 0",
    "Time: 1 action",
    "It glows.",
    "Later. It fades.",
    "Source: SRD51",
  ]);
  await press(page, "Close");
  // A creature that isn't in the bestiary has no statistics to fight with, so the app answers with
  // an alert and no offer.
  await take(page, linkOf("entry", { kind: "monster", name: "Snark" }));
  await expect(dialog(page).getByRole("alert")).toContainText("Snark is not in the SRD bestiary");
});
