import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Page } from "@playwright/test";
import type { AxeResults } from "axe-core";
import type {} from "../src/apps/codex/main"; // what it puts on the page
import type { KindId } from "../src/reading/links";
import { expect, type OpenOptions, test } from "./page";

const AXE = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

// The whole corpus loads in each of them, on a phone that is slow on purpose.
test.describe.configure({ timeout: 90_000 });

const field = (page: Page) => page.getByRole("searchbox", { name: "Search the codex" });
const reader = (page: Page) => page.getByRole("region", { name: "Reading" });
const title = (page: Page) => reader(page).getByRole("heading", { level: 2 });
const status = (page: Page) => page.locator(".jw-pane:not([hidden]) .cx-status");
const toast = (page: Page) => page.locator("#jwToast");
const dialog = (page: Page) => page.getByRole("dialog").last();
const rows = (page: Page) => page.locator(".jw-pane:not([hidden]) .cx-row");
const tab = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Sections" }).getByRole("button", { name });

const ready = (page: Page) => page.waitForFunction(() => globalThis.__cx?.ready);

/** Opens an entry as a list does. */
async function show(page: Page, kind: KindId, name: string, group?: string) {
  await page.evaluate(
    async ([kind, name, group]) => {
      const { corpus, open } = globalThis.__cx!;
      open((await corpus.find(kind, name, group)) ?? -1, { from: true });
    },
    [kind, name, group] as const,
  );
  await expect(title(page)).toHaveText(name);
}

/** The app is opened with a link in its hands. */
const openedWith = (payload: object): OpenOptions => ({
  before: (page) =>
    page.addInitScript((payload) => {
      if (sessionStorage.getItem("sent")) return;
      sessionStorage.setItem("sent", "1");
      const text = JSON.stringify({ kestrelon: "link", v: 1, kind: "entry", title: "", payload });
      const item = { name: "a.kestrelon.json", mime: "application/json", text, at: Date.now() };
      localStorage.setItem("vnapp.suite.inbox.codex", JSON.stringify([item]));
    }, payload),
});

test("what is typed is found, with or without a typo, and read on Enter", async ({ open }) => {
  const page = await open("/codex.html", { device: "phone" });
  await field(page).fill("fireboll");
  await ready(page);
  await expect(rows(page).locator("b").nth(0)).toHaveText("Fireball");
  await expect(rows(page).locator("b").nth(1)).toHaveText("Delayed Blast Fireball");
  await field(page).fill("healers kit");
  await expect(rows(page).locator("b").first()).toHaveText("Healer's Kit");
  await field(page).fill("zzzz");
  await expect(status(page)).toHaveText("Nothing matches “zzzz”.");

  // Typed in one go, Enter opens what the whole word finds, and the next letter gives the results back.
  await field(page).fill("");
  await field(page).pressSequentially("shield gu");
  await page.keyboard.press("Enter");
  await expect(title(page)).toHaveText("Shield Guardian");
  await field(page).fill("shield");
  await expect(reader(page)).toBeHidden();
  await expect(status(page)).toHaveText(/^\d+ matches in \d+ kinds\.$/);
  await page.getByRole("button", { name: /^All \d+ items$/ }).tap();
  await rows(page).nth(12).scrollIntoViewIfNeeded();
  await field(page).fill("cover");
  await expect(rows(page).first().locator("b")).toHaveText("Cover");
  await expect(rows(page).first()).toBeInViewport();
  await page.getByRole("button", { name: "Clear the search" }).tap();
  await expect(field(page)).toBeFocused();
  await expect(page.getByRole("heading", { name: "Recent" })).toBeVisible();
  await expect(rows(page).first()).toContainText("Shield Guardian");
});

test("a class's own feature is the one pinned and found again", async ({ open }) => {
  const page = await open("/codex.html");
  await ready(page);
  await show(page, "feature", "Extra Attack", "Fighter");
  await page.getByRole("button", { name: "Pin to a list" }).click();
  await dialog(page).getByRole("textbox", { name: "A new list" }).fill("Tonight");
  await page.keyboard.press("Enter");
  await expect(toast(page)).toHaveText("Pinned to Tonight.");
  await page.keyboard.press("Escape");
  await expect(page.getByRole("button", { name: "Pinned to 1 list - change" })).toBeFocused();

  await page.reload();
  await ready(page);
  await page.getByRole("button", { name: "Tonight 1 Extra Attack" }).click();
  await page.getByRole("button", { name: /^Extra Attack.*Fighter/ }).click();
  await expect(reader(page)).toContainText("Feature of the Fighter");
  await page.getByRole("button", { name: "Take Extra Attack off Tonight" }).click();
  await expect(page.getByText("Empty. Open a spell, monster or rule")).toBeVisible();
  await page.getByRole("button", { name: "Delete list" }).click();
  await dialog(page).getByRole("button", { name: "Delete", exact: true }).click();
  await expect(toast(page)).toHaveText("List deleted.");
  await expect(page.getByRole("heading", { name: "Your lists" })).toBeVisible();
});

test("a link opens the entry it means, or the copy it carries", async ({ open }) => {
  const monster = await open("/codex.html", openedWith({ kind: "monster", name: "aboleth" }));
  await ready(monster);
  await expect(toast(monster)).toHaveText("Opened aboleth from a link.");
  await expect(title(monster)).toHaveText("Aboleth");

  const text = "<img src=x onerror=alert(1)> It deals 2d6 damage and knocks you prone.";
  const mine = { kind: "spell", name: "Kettle Storm", record: { level: 2, description: text } };
  const page = await open("/codex.html", openedWith(mine));
  await ready(page);
  await expect(toast(page)).toHaveText("Showing Kettle Storm from a link.");
  await expect(reader(page).getByRole("alert")).toContainText("this entry is not in this Codex");
  await expect(reader(page)).toContainText("<img src=x");
  await expect(reader(page).getByRole("button", { name: "Roll 2d6 for Kettle Storm" })).toBeVisible();
  await expect(page.getByRole("button", { name: "Pin to a list" })).toBeHidden();

  const lost = await open("/codex.html", openedWith({ kind: "spell", name: "Kettle Storm" }));
  await ready(lost);
  await expect(toast(lost)).toContainText("Kettle Storm is not in this Codex");
});

test("an entry goes into a message and comes back out of it, at a table without a secure page", async ({ open }) => {
  const page = await open("/codex.html", { device: "phone", plain: true });
  await ready(page);
  await show(page, "spell", "Fireball");
  const shareBy = async (way: string) => {
    await page.getByRole("button", { name: "Share", exact: true }).tap();
    await expect(dialog(page)).toContainText("Save to notes in Kestrelon DM");
    await dialog(page).getByRole("button", { name: way }).tap();
  };
  await shareBy("Share as text");
  await expect(toast(page)).toHaveText("Copied as text. Paste it anywhere.");
  await shareBy("Copy a code to paste in a message");
  const code = await dialog(page).getByRole("textbox", { name: "The code - select it and copy" }).inputValue();
  await page.keyboard.press("Escape");

  await show(page, "spell", "Wish");
  await page.getByRole("button", { name: "Settings" }).tap();
  await dialog(page).getByRole("button", { name: "Open a Kestrelon link" }).tap();
  await dialog(page).getByRole("textbox").fill(`Look at this: ${code}`);
  await dialog(page).getByRole("button", { name: "Import" }).tap();
  await expect(toast(page)).toHaveText("Opened Fireball from a link.");
  await expect(dialog(page)).toHaveCount(0);
  await expect(title(page)).toHaveText("Fireball");
});

test("Back undoes one thing at a time on a phone", async ({ open }) => {
  const page = await open("/codex.html", { device: "phone" });
  await ready(page);
  const back = () => page.evaluate(() => globalThis.__jwBack?.());
  await field(page).fill("fireball");
  await rows(page).first().tap();
  await reader(page).getByRole("link", { name: "Sorcerer" }).tap();
  await expect(title(page)).toHaveText("Sorcerer");
  await page.getByRole("button", { name: "Settings" }).tap();
  await expect(page.getByRole("dialog")).toBeVisible();
  expect(await back()).toBe(true); // the sheet
  await expect(page.getByRole("dialog")).toHaveCount(0);
  expect(await back()).toBe(true);
  await expect(title(page)).toHaveText("Fireball");
  await expect(reader(page).getByRole("link", { name: "Sorcerer" })).toBeFocused();
  await reader(page)
    .getByRole("button", { name: /^Roll 8d6/ })
    .tap();
  await expect(page.locator("#cxRoll")).toContainText("Fireball 8d6");
  expect(await back()).toBe(true); // the card
  await expect(page.locator("#cxRoll")).toHaveText("");
  await expect(title(page)).toHaveText("Fireball");
  expect(await back()).toBe(true);
  await expect(rows(page).first()).toBeFocused();
  expect(await back()).toBe(true); // the query
  await expect(field(page)).toHaveValue("");
  expect(await back()).toBe(false);
});

test("a phone's own Back keeps the search, and leaves when nothing is open", async ({ open }) => {
  const page = await open("/player.html", { device: "phone" });
  await page.goto(new URL("/codex.html", page.url()).href);
  await ready(page);
  await field(page).fill("fireball");
  await rows(page).first().tap();
  await reader(page).getByRole("link", { name: "Sorcerer" }).tap();
  await expect(title(page)).toHaveText("Sorcerer");
  await page.goBack();
  await expect(title(page)).toHaveText("Fireball");
  await page.goBack();
  await expect(reader(page)).toBeHidden();
  await expect(field(page)).toHaveValue("fireball");
  await tab(page, "Spells").tap();
  await rows(page).first().tap();
  await reader(page).getByRole("button", { name: "Back to the list" }).tap();
  await page.goBack();
  await expect(field(page)).toHaveValue("fireball");
  await expect(status(page)).toContainText("match");
  await page.goBack();
  await expect(field(page)).toHaveValue("");
  await page.goBack();
  await expect(page).toHaveURL(/player\.html/);
});

test("a roll on a table marks its row", async ({ open }) => {
  const page = await open("/codex.html", {
    before: (page) =>
      page.addInitScript(() => {
        crypto.getRandomValues = (numbers) => {
          (numbers as unknown as Uint32Array)[0] = 96;
          return numbers;
        };
      }),
  });
  await ready(page);
  await show(page, "table", "Short-Term Madness");
  await page.getByRole("button", { name: "Roll 1d100 on this table" }).click();
  await expect(reader(page).locator("tr[aria-current]")).toHaveText(/^91–00/);
  await expect(page.locator("#cxRoll")).toContainText("97");
});

test("lists are narrowed by filters and names", async ({ open }) => {
  const page = await open("/codex.html", { device: "phone" });
  await tab(page, "Spells").tap();
  await ready(page);
  await tab(page, "Search").tap();
  await expect(status(page)).toHaveText(""); // and not "Still loading"
  await tab(page, "Spells").tap();
  await expect(page.getByRole("heading", { name: /^Cantrips/ })).toBeVisible();

  // Drawn as far as it is scrolled.
  const before = await rows(page).count();
  expect(before).toBeLessThan(40);
  await rows(page).last().scrollIntoViewIfNeeded();
  await expect.poll(() => rows(page).count()).toBeGreaterThan(before);

  await page.getByRole("button", { name: "Filter" }).tap();
  await dialog(page).getByRole("button", { name: "Cantrip", exact: true }).tap();
  await dialog(page).getByRole("button", { name: "Fire", exact: true }).tap();
  await expect(dialog(page).getByRole("status")).toHaveText(/^\d spells match\.$/);
  await dialog(page)
    .getByRole("button", { name: /^Show \d spells$/ })
    .tap();
  await expect(page.getByRole("button", { name: "Filter, 2 in use" })).toBeVisible();
  await expect(page.getByText("Cantrips · Fire damage")).toBeVisible();
  await page.getByRole("searchbox", { name: "Find a spell by name" }).fill("wish");
  await expect(page.getByText("No spells fit “wish” and these filters.")).toBeVisible();
  await page.getByRole("button", { name: "Clear the filters" }).tap();
  await expect(status(page)).toHaveText(/^\d{3} spells\.$/);
});

test("what the Settings say holds, here and the next time", async ({ open }) => {
  const page = await open("/codex.html");
  await ready(page);
  await show(page, "spell", "Acid Splash");
  await expect(reader(page)).toContainText("Evocation cantrip");
  await page.getByRole("button", { name: "Settings" }).click();
  await dialog(page).getByRole("button", { name: "The 2014 rules (SRD 5.1)" }).click();
  await dialog(page).getByRole("button", { name: "High contrast" }).click();
  await dialog(page).getByRole("button", { name: "Light" }).click();
  await expect(reader(page)).toContainText("Conjuration cantrip");

  await page.reload();
  await ready(page);
  await expect(page.locator("html")).toHaveAttribute("data-contrast", "high");
  await expect(page.locator("html")).toHaveAttribute("data-theme", "light");
  await show(page, "spell", "Acid Splash");
  await expect(page.getByRole("button", { name: "SRD 5.1 (2014)" })).toHaveAttribute("aria-pressed", "true");
  await page.getByRole("button", { name: "SRD 5.2.1 (2024)" }).click();
  await expect(reader(page)).toContainText("Evocation cantrip");
});

test("a data file that does not load is told, and tried again", async ({ open }) => {
  let isGone = true;
  const page = await open("/codex.html", {
    plain: true, // where no offline copy answers in the table's place
    expects: [/404 for GET .*monsters\.json/],
    before: async (page) => {
      await page.addInitScript(() => Reflect.deleteProperty(globalThis, "Worker")); // an old web view
      await page.route("**/data/monsters.json", (route) =>
        isGone ? route.fulfill({ status: 404 }) : route.continue(),
      );
    },
  });
  const note = page.getByRole("alert").filter({ hasText: "did not load on this device (monsters)" });
  await ready(page);
  await expect(note).toBeVisible();
  await expect(status(page)).toHaveText("");
  await field(page).fill("zzzz");
  await expect(status(page)).toHaveText("Nothing matches “zzzz”.");
  await expect(note).toBeVisible();
  await tab(page, "Monsters").click();
  await expect(note).toBeVisible();
  isGone = false;
  await note.getByRole("button", { name: "Try again" }).click();
  await page.waitForFunction(() => globalThis.__cx?.counts.monster);
  await expect(status(page)).toHaveText(/^\d{3} monsters\.$/);
  await tab(page, "Search").click();
  await expect(note).toBeHidden();
  await field(page).fill("aboleth");
  await expect(rows(page).first()).toContainText("CR 10");
});

test("every record of the codex is typeset whole", async ({ open }) => {
  const page = await open("/codex.html");
  await ready(page);
  await show(page, "spell", "Wish");
  const seen = await page.evaluate(async () => {
    const { corpus, counts, history, redraw } = globalThis.__cx!;
    const faults: string[] = [];
    const links = new Set<number>();
    let records = 0;
    const STRAY = /\{@|undefined|\bnull\b|NaN|\[object|\||\(\)|[^.]\.\.(?!\.)|\s[,.;](\s|$)|\*\*|&\w+;|[,;:]{2}/;
    for (const kind of Object.keys(counts) as KindId[]) {
      const list = await corpus.list(kind, null, "name");
      for (const { id, name, src } of list?.rows ?? []) {
        for (const printing of src) {
          // Through the reader, but without the ceremony of opening each.
          history[0]!.got = await corpus.get(id, printing);
          redraw();
          const shown = document.querySelector(".cx-scroll article");
          const stray = STRAY.exec(shown?.textContent ?? "undefined");
          if (stray)
            faults.push(`${kind} ${name} ${printing}: ${stray.input.slice(stray.index - 20, stray.index + 20)}`);
          for (const link of shown?.querySelectorAll("a") ?? []) links.add(Number(link.dataset.id));
          records++;
        }
      }
    }
    for (const id of links) if (!(await corpus.get(id))) faults.push(`nothing at a link to ${id}`);
    return { records, links: links.size, faults };
  });
  expect(seen.faults).toEqual([]);
  expect(seen.records).toBeGreaterThan(2500);
  expect(seen.links).toBeGreaterThan(400);
});

test("a record tells all that it holds, and leads on only where that is meant", async ({ open }) => {
  const page = await open("/codex.html");
  await ready(page);
  await show(page, "monster", "Vampire");
  await expect(reader(page).locator("p", { hasText: /^Running Water\. The vampire/ })).toBeVisible();
  await expect(reader(page).getByRole("link", { name: "Forbiddance" })).toHaveCount(0);
  await show(page, "monster", "Adult Red Dragon");
  await expect(reader(page).getByRole("button", { name: "Roll 1d6 for" })).toHaveText("5–6"); // its breath's recharge
  await show(page, "item", "Dagger");
  await expect(reader(page)).toContainText("Finesse, Light, Thrown");
  await expect(reader(page).getByRole("link", { name: "Light" })).toHaveCount(0);
  await show(page, "background", "Soldier");
  await expect(reader(page)).toContainText("any gaming set, Healer's Kit");
  await reader(page).getByRole("link", { name: "Savage Attacker" }).click();
  await expect(title(page)).toHaveText("Savage Attacker");
});

test("the keyboard alone finds, reads, follows, rolls and pins", async ({ open }) => {
  const page = await open("/codex.html");
  await ready(page);
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  /** Walks on with the Tab key to a control of that name. */
  const reach = async (name: string | RegExp) => {
    for (let step = 0; step < 80; step++) {
      await press("Tab");
      const focused = page.locator(":focus");
      if (await focused.and(page.getByRole("button", { name }).or(page.getByRole("link", { name }))).count()) return;
    }
    throw new Error(`the Tab key never reaches ${name}`);
  };
  await field(page).focus();
  await page.keyboard.type("fireball");
  await press("Enter");
  await expect(title(page)).toBeFocused();
  await reach("Pin to a list");
  await reach(/^Roll 8d6/);
  await press("Enter");
  await expect(page.locator("#cxRoll")).toContainText("8d6");
  await press("Escape");
  await reach("Sorcerer");
  await press("Enter");
  await expect(title(page)).toHaveText("Sorcerer");
  await press("End");
  await expect.poll(() => page.locator(".cx-scroll").evaluate((scroll) => scroll.scrollTop)).toBeGreaterThan(500);
  await press("Escape");
  await expect(page.getByRole("link", { name: "Sorcerer" })).toBeFocused();
});

for (const [device, theme] of [
  ["phone", "dark"],
  ["desktop", "light"],
] as const) {
  test(`no screen shuts anyone out, on a ${device}`, async ({ open }) => {
    const check = async (page: Page, screen: string) => {
      const found = await page.evaluate(async () => {
        const { axe } = globalThis as unknown as { axe: { run: () => Promise<AxeResults> } };
        return (await axe.run()).violations.map(({ id, impact, nodes }) => ({
          id,
          impact,
          at: nodes.slice(0, 3).map(({ html, failureSummary }) => `${html.slice(0, 160)} ${failureSummary}`),
        }));
      });
      const grave = found.filter(({ impact }) => impact === "serious" || impact === "critical");
      expect(grave, screen).toEqual([]);
    };
    const page = await open("/codex.html", { device, theme });
    await ready(page);
    await page.evaluate(AXE);
    await check(page, "home");
    await field(page).fill("shield");
    await expect(rows(page).first()).toBeVisible();
    await check(page, "results");
    const entries: [KindId, string][] = [
      ["spell", "Teleport"],
      ["monster", "Lich"],
      ["item", "Longsword"],
      ["class", "Wizard"],
      ["subclass", "Champion"],
      ["species", "Elf"],
      ["table", "Short-Term Madness"],
      ["condition", "Exhaustion"],
    ];
    for (const [kind, name] of entries) {
      await show(page, kind, name);
      await check(page, name);
    }
    for (const name of ["Pin to a list", "Share", "Settings"]) {
      await page.getByRole("button", { name, exact: true }).click();
      await page.getByRole("dialog").waitFor();
      await check(page, name);
      await page.keyboard.press("Escape");
    }
    for (const name of ["Spells", "Monsters", "Items"]) {
      await tab(page, name).click();
      await expect(rows(page).first()).toBeVisible();
      await check(page, name);
      await page.getByRole("button", { name: "Filter" }).click();
      await page.getByRole("dialog").waitFor();
      await check(page, `${name}, filters`);
      await page.keyboard.press("Escape");
    }
    await tab(page, "Rules").click();
    await check(page, "Rules");
    await rows(page).filter({ hasText: "Class features" }).click();
    await expect(rows(page).first()).toBeVisible();
    await check(page, "a chapter");
  });
}
