/*
 * Follows records as they travel between the apps: as a pasted code, as a file, through the inbox
 * one app leaves for another, and through the shell around the page on a phone. The frame page
 * offers the shared functions as a global `kit` and notes what it takes in. The tests either use
 * its sheets like a player or call `kit` directly, then read the toast, the browser's storage or
 * the messages posted to the shell. Browser features that a test cannot rely on are replaced
 * before they are called.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./page";
import type { Kit } from "./pages/frame";
import { addShell, postedBy, tellPage } from "./shell";

/**
 * Only a type for the compiler. The object exists in the browser, so it may be used only inside
 * callbacks given to `evaluate`.
 */
declare const kit: Kit;

/**
 * Sheets can lie over one another; the last in the page is taken as the open one.
 */
const dialog = (page: Page) => page.getByRole("dialog").last();
const status = (page: Page) => page.locator("#jwToast");
const codeOn = (page: Page) => page.evaluate(async () => (await kit.toCode(kit.adventure)).code ?? "");

async function paste(page: Page, text: string) {
  await dialog(page).getByRole("textbox").fill(text);
  await dialog(page).getByRole("button", { name: "Import" }).click();
}

test("the import sheet takes what the app can use and says where the rest belongs", async ({ open }) => {
  const page = await open("/frame.html", { device: "phone" });
  const code = await codeOn(page);
  await page.getByRole("button", { name: "Import" }).tap();
  const alert = dialog(page).getByRole("alert");

  await paste(page, "  ");
  await expect(alert).toHaveText("Paste a code or the text of a file first.");
  // The code is found in the middle of a sentence. It is whole and readable, but of a kind this
  // page does not take, so the answer names the app that does.
  await paste(page, `For Friday: ${code} - have fun!`);
  await expect(alert).toHaveText("This is an adventure - open it in Kestrelon Solo.");
  await paste(page, code.slice(0, -5));
  await expect(alert).toHaveText("That code is damaged - copy all of it and try again.");
  // The pasted text stays in the box after a refusal, so the player can mend it.
  await expect(dialog(page).getByRole("textbox")).toHaveValue(code.slice(0, -5));

  // A file is read as what it is, even when its notes hold a code.
  const file = await page.evaluate(
    (note) => JSON.stringify(kit.makeLink("prep", { name: "Session 4", note: `Then run ${note}` })),
    code,
  );
  // Begun before the tap and awaited after it; waiting only afterwards could miss the event.
  const chooser = page.waitForEvent("filechooser");
  await dialog(page).getByRole("button", { name: "Choose a file" }).tap();
  await (await chooser).setFiles({ name: "prep.json", mimeType: "application/json", buffer: Buffer.from(file) });
  await expect(status(page)).toHaveText("Took Session 4.");
  await expect(dialog(page)).toHaveCount(0);
});

test("the Player's characters on this device are offered first, and taken as copies", async ({ open }) => {
  const page = await open("/frame.html");
  // The name is a single blank on purpose. The list then falls back on the id, "tova", and the
  // toast on "A character".
  const hero = { id: "tova", name: " ", cls: "Barbarian", base: { STR: 15 } };
  // Stored through the Player's own store, the place from which the import sheet reads its offers.
  await page.evaluate(async (record) => (await kit.characters()).LocalStore.create(record as never), hero);
  await page.getByRole("button", { name: "Import" }).click();
  await dialog(page).getByRole("button", { name: "tova" }).click();
  await expect(status(page)).toHaveText("Took A character.");
  expect(await page.evaluate(() => kit.seen.at(-1)?.payload)).toMatchObject({ cls: "Barbarian" });
});

test("a record is sent as a file, as a code, or straight into another app", async ({ open }) => {
  const page = await open("/frame.html", { plain: true });
  // Each way of sending starts from a freshly opened sheet, so the one before has to be closed
  // first.
  const send = async (way: string) => {
    await page.getByRole("button", { name: "Send", exact: true }).click();
    await dialog(page).getByRole("button", { name: way }).click();
  };

  const download = page.waitForEvent("download");
  await send("Save to this device");
  expect((await download).suggestedFilename()).toBe("Old-Mill.kestrelon.json");
  await expect(status(page)).toHaveText("Saved Old-Mill.kestrelon.json.");

  // Over plain http there is no clipboard: the code stands ready to be copied by hand.
  await send("Copy a code to paste in a message");
  const box = page.getByRole("textbox", { name: "The code - select it and copy" });
  await expect(box).toHaveValue(await codeOn(page));
  // The length of the selection shows that the code is already marked, and the player only has to
  // copy.
  expect(await box.evaluate((area: HTMLTextAreaElement) => area.selectionEnd - area.selectionStart)).toBeGreaterThan(
    50,
  );
  await page.keyboard.press("Escape");

  // The hand-off leaves the page, and the Codex takes it in on arrival. It has no use for an
  // adventure either and answers with the same sentence.
  await send("Send to Kestrelon Codex");
  await page.waitForURL("**/codex.html");
  await expect(status(page)).toHaveText("This is an adventure - open it in Kestrelon Solo.");
});

test("an app takes what another one left for it, once, and past an unreadable inbox", async ({ open }) => {
  const page = await open("/frame.html");
  const inbox = "vnapp.suite.inbox.dm";
  const character = { name: "Tova", cls: "Barbarian", base: { STR: 15 } };
  // Unreadable JSON lies in the inbox before anything is handed over. The hand-off must get past
  // it instead of failing on it.
  await page.evaluate(([key]) => localStorage.setItem(key ?? "", "{broken"), [inbox]);
  // The DM app would take it first; this page is of the same space.
  await page.route("**/dm.html", (route) => route.fulfill({ status: 302, headers: { location: "/frame.html" } }));
  await page.evaluate(async (text) => {
    await kit.handOff("dm", { name: "a.json", text });
  }, JSON.stringify(character));
  await expect(status(page)).toHaveText("Took Tova.");
  // An emptied inbox is what keeps the same record from being taken again at the next visit.
  expect(await page.evaluate((key) => localStorage.getItem(key), inbox)).toBe(null);
  // A battle map is larger than what browsers keep in an inbox.
  await page.evaluate(
    async (text) => {
      // Twelve million blanks go beyond what local storage usually holds, while JSON ignores
      // blanks after the value. The record stays valid, and only its size forces another way.
      await kit.handOff("dm", { name: "b.json", text: text + " ".repeat(12_000_000) });
    },
    JSON.stringify({ ...character, name: "Brin" }),
  );
  await expect(status(page)).toHaveText("Took Brin.");
  // An unknown app is reported in the result and not thrown.
  expect(await page.evaluate(() => kit.handOff("table", { name: "a", text: "" }))).toEqual({
    ok: false,
    error: "that is not a part of Kestrelon",
  });
});

test("a hero that is sent to the DM app waits there, and its sheet is open when the player comes back", async ({
  open,
}) => {
  const page = await open("/player.html", { device: "phone" });
  const press = (name: string | RegExp) => page.getByRole("button", { name }).click();
  await press("Play a ready-made hero");
  await press(/Pellam/);
  await expect(page.locator("#charName")).toHaveText(/Pellam/);
  await page.locator("#charName").click();
  await press(/^Select a character/);
  await press(/^Export or import a file/);
  await press("Send to Kestrelon DM");
  await press("Add to the party");
  // Coming back by the link must show Pellam at once, without another choice from the list.
  await page.getByRole("link", { name: "Open Kestrelon Player" }).click();
  await expect(page.locator("#charName")).toHaveText(/Pellam/);
});

test("a text is copied also where there is no clipboard", async ({ open }) => {
  const page = await open("/frame.html", { plain: true });
  await page.evaluate(() => {
    // Notes what was selected at the moment of copying. This is how the test sees the text, since
    // over plain http the page has no clipboard to read.
    addEventListener("copy", () => document.body.setAttribute("data-copied", String(document.getSelection())));
  });
  expect(await page.evaluate(() => kit.share({ text: "Shield: +5 to AC" }))).toEqual({ ok: true, via: "clipboard" });
  await expect(page.locator("body")).toHaveAttribute("data-copied", "Shield: +5 to AC");
});

test("in the phone's shell, files and sharing go through it", async ({ open }) => {
  const prep = JSON.stringify({ kestrelon: "link", v: 1, kind: "prep", title: "Session 5", payload: {} });
  const page = await open("/frame.html", {
    device: "phone",
    // The shell has to be there before the page's own scripts, because the page asks for the inbox
    // as it loads. Each operation gets its answer here in advance.
    before: (page) =>
      addShell(page, {
        save: { ok: false, error: "busy", after: 50 },
        share: { ok: false, cancelled: true },
        screen: { ok: false, error: "odd" },
        inbox: { items: [{ name: "p.json", mime: "application/json", text: prep }] },
      }),
  });
  await expect(status(page)).toHaveText("Took Session 5.");

  // Three requests are under way at once, so each answer has to find its way back to the call it
  // belongs to.
  const answers = await page.evaluate(async () =>
    Promise.all([kit.saveFile("a.txt", "x", "text/plain"), kit.share({ text: "x" }), kit.screenMode({ keepOn: true })]),
  );
  // A known code such as "busy" becomes a full sentence, and an unknown one such as "odd" is
  // quoted in a general one. A cancelled share is no success, but no error either.
  expect(answers).toMatchObject([
    { ok: false, code: "busy", error: "another save is still waiting for you to choose where it goes" },
    { ok: false, cancelled: true, error: null, via: "native" },
    { ok: false, code: "odd", error: "it did not work (odd)" },
  ]);
  const [, save] = await postedBy(page);
  expect(save).toMatchObject({ op: "save", name: "a.txt", mime: "text/plain", text: "x" });
  expect(save?.id).toMatch(/^save2-\d+$/);

  // An answer to a question nobody asked must be ignored without upsetting the page.
  await tellPage(page, { id: "nobody-asked" });
  await tellPage(page, { op: "incoming" });
  // The page asked for the inbox once on loading; the "incoming" message makes it ask a second
  // time.
  await expect.poll(async () => (await postedBy(page)).filter(({ op }) => op === "inbox").length).toBe(2);
  // The shell's own Back button answers for Escape.
  await page.getByRole("button", { name: "About" }).tap();
  // Inside the shell the page leaves Escape alone, so the dialog has to stay open.
  await page.keyboard.press("Escape");
  await expect(dialog(page)).toBeVisible();
});

test("a browser's screen stays on only as long as asked, and turns once it is filled", async ({ open }) => {
  const page = await open("/frame.html");
  const done = await page.evaluate(async () => {
    const log: string[] = [];
    const release = async () => log.push("may sleep");
    const request = async () => {
      log.push("stays on");
      // Stands in for the browser's wake lock, which is an event target with a `release` method,
      // so code that listens for its events works too.
      return Object.assign(new EventTarget(), { release });
    };
    // `navigator.wakeLock` is a getter and cannot simply be assigned, so a property on the object
    // itself covers it.
    Object.defineProperty(navigator, "wakeLock", { value: { request } });
    Object.defineProperty(screen.orientation, "lock", { value: async (to: string) => log.push(to) });
    document.documentElement.requestFullscreen = async () => {
      // Filling the screen takes a moment here. If the orientation were locked without waiting for
      // it, "landscape" would come before "filled" in the log.
      await new Promise((filled) => setTimeout(filled, 20));
      log.push("filled");
    };
    // Deliberately not awaited: the second call arrives while the first may still be waiting for
    // its lock. That lock must be let go all the same, or the screen would stay on.
    void kit.screenMode({ keepOn: true });
    await kit.screenMode({ keepOn: false, immersive: true, orientation: "landscape" });
    return log;
  });
  expect(done).toEqual(["stays on", "may sleep", "filled", "landscape"]);
});

/** Notes how the transition that opened a page went: the browser drops it when two elements share a name in it. */
function noteTransition() {
  // The function is handed to the browser as an init script and runs anew in each document, so it
  // may use nothing from outside itself. The event comes before the page is first drawn and
  // carries the transition if there is one.
  addEventListener("pagereveal", (event) => {
    const { viewTransition } = event as Event & { viewTransition?: ViewTransition };
    const note = (how: string) => document.documentElement.setAttribute("data-slid", how);
    // `ready` resolves when the transition can begin, which notes "yes". If it is dropped, `note`
    // receives the error, and its text ends up in the attribute and in the failed check.
    viewTransition?.ready.then(() => note("yes"), note);
  });
}

test("a switch between apps slides, and hands the strip over", async ({ open }) => {
  const page = await open("/frame.html", { before: (page) => page.addInitScript(noteTransition) });
  await page.getByRole("link", { name: "Open Kestrelon Codex" }).click();
  await page.waitForURL("**/codex.html");
  const root = page.locator("html");
  // A string must match the whole class attribute, so a missing or extra class fails.
  await expect(root).toHaveClass("jw-nav jw-dir-fwd jw-suite-on");
  await expect(root).toHaveAttribute("data-slid", "yes");
  await expect(page.locator("#jwSkel")).toHaveCount(0);
  // Exactly one strip may be left, because it bears a transition name and two elements with the
  // same name would cancel the slide.
  await expect(page.locator(".jw-suite")).toHaveCount(1);
  await expect(page.locator(".jw-suite")).toHaveCSS("view-transition-name", "jw-suite");
  await expect(page.locator("[aria-current=page][data-space]")).toHaveAccessibleName("Kestrelon Codex, open now");
  await page.reload();
  // A reload is no switch between apps, so the classes for the slide and its direction are gone.
  await expect(root).toHaveClass("jw-suite-on");
});
