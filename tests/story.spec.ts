/*
 * Plays the DM and a player's phone against a running table and checks what the phone shows of the
 * campaign, handouts, notes and recording. The DM's side mostly acts without a page, by posting to
 * the API or through `dm.say`, and the assertions then wait for the phone to follow.
 * `table.intercept` stands between the two to refuse or delay single requests. A campaign save
 * names the revision it builds on in `_baseRev`, so saves have to pass the latest one along.
 */
import type { Page } from "@playwright/test";
import { openCockpit } from "./cockpit";
import { expect, test } from "./page";
import { APP, heroOf, openCharacter, playAtTable, sitAsDm } from "./phones";

const pane = (page: Page) => page.locator("#pane-campaign");
/**
 * `exact` holds for string names only; a regular expression matches as it is written.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).tap();
const card = (page: Page) => page.locator(".ho-phone");

/**
 * The quest links to `w1`, which is in the wiki, and to `gone`, which no entry has. The second
 * step has no `done`, and the empty lists are there to show which sections stay away.
 */
const CAMPAIGN = {
  campaign: { id: "harrowgate", name: "Harrowgate" },
  recaps: [],
  quests: [
    {
      id: "q1",
      kind: "quest",
      title: "Bring back the tide ledger",
      text: "The harbour master pays 200 gp.",
      state: "in_progress",
      steps: [{ text: "Find a boat", done: true }, { text: "Open the bell tower" }],
      links: ["w1", "gone"],
      shared: true,
    },
  ],
  wiki: [{ id: "w1", kind: "wiki", name: "Oda Fenwick", type: "npc", text: "Counts everything twice.", shared: true }],
  timeline: [],
  journal: [],
  sessions: [],
};

test("what the DM shares is read, followed by its links, searched, and there when the table is not", async ({
  open,
  table,
  request,
}) => {
  const { page } = await playAtTable(open, table, heroOf("Ana", [["Rogue", 1]]), { expects: [/ERR_/, /503|502|404/] });
  const dm = await sitAsDm(request, table);
  await page.getByRole("tab", { name: "Story" }).tap();
  await expect(pane(page).getByRole("status")).toHaveText("Nothing shared yet. The DM chooses what appears here.");
  // The save below has to build on the revision the server holds now, so it is asked for first.
  const { rev } = await (await request.get(`${table.url}/api/campaign`)).json();
  await request.post(`${table.url}/api/campaign`, { data: { ...CAMPAIGN, _baseRev: rev } });
  await expect(pane(page).getByRole("heading", { name: "Bring back the tide ledger" })).toBeVisible();
  // The labels of the buttons run together in one text. Timeline, journal, sessions and recaps are
  // empty and get no button, while Search is there besides the two filled sections.
  await expect(pane(page).getByRole("group", { name: "Sections" })).toHaveText("QuestsWikiSearch");
  await expect(pane(page).locator(".deeds")).toHaveText("☑ Find a boat☐ Open the bell tower");
  await press(page, "Oda Fenwick");
  await expect(pane(page).locator("details[open]")).toContainText("Counts everything twice.");

  await press(page, "Search");
  await page.getByLabel("Search the campaign").fill("ledger");
  await page.getByLabel("Search the campaign").press("Enter");
  await pane(page).getByRole("button", { name: "Bring back the tide ledger" }).tap();
  await expect(pane(page).getByRole("heading", { name: "Bring back the tide ledger" })).toBeInViewport();

  // Only the shared campaign is refused; other requests go through. After the reload the quest can
  // therefore come only from what the phone kept.
  table.intercept(({ path }) => (path === "/api/campaign/shared" ? { refuse: { status: 503 } } : undefined));
  await page.reload();
  await page.getByRole("tab", { name: "Story" }).tap();
  await expect(pane(page).getByRole("status")).toContainText("Offline - showing what the DM shared, received ");
  await expect(pane(page)).toContainText("Bring back the tide ledger");
  expect(dm).toBeTruthy();
});

test("links and what was found lead to their text among many, and news leave the reader alone", async ({
  open,
  table,
  request,
}) => {
  const { page } = await playAtTable(open, table, heroOf("Ana", [["Rogue", 1]]));
  await sitAsDm(request, table);
  const people = Array.from({ length: 40 }, (_, i) => ({ id: `p${i}`, name: `Person ${i}`, text: "Sells rope." }));
  // Zoë comes after forty others, so her text is in view only if the page went to it. She links to
  // `q1` and the quest links to `w1`, which gives a way in both directions.
  const doc = {
    ...CAMPAIGN,
    wiki: [...people, { id: "w1", name: "Zoë", text: "Keeps the inn.", links: ["q1"] }],
    recaps: [{ id: "r1", title: "How it began", sections: [{ text: "You met at the inn." }] }],
  };
  // Each save sends the whole campaign, with `changed` laid over `doc`, and returns the new
  // revision for the save after it.
  const save = async (changed: object, _baseRev: string) => {
    const answer = await request.post(`${table.url}/api/campaign`, { data: { ...doc, ...changed, _baseRev } });
    return String((await answer.json()).rev);
  };
  const rev = await save({}, "0");
  await page.getByRole("tab", { name: "Story" }).tap();
  await press(page, "Search"); // the keyboard comes along
  await page.keyboard.type("inn");
  await page.keyboard.press("Enter");
  await pane(page)
    .getByRole("button", { name: /^How it began/ })
    .tap();
  await expect(pane(page).getByRole("heading", { name: "How it began" })).toBeInViewport();
  await press(page, "Search");
  await pane(page).getByRole("button", { name: /^Zoë/ }).tap();
  const text = pane(page).getByText("Keeps the inn.");
  await expect(text).toBeInViewport();

  await save({ journal: [{ id: "j1", title: "House rules" }] }, rev);
  // Waiting for the new section first makes sure that the news has arrived; only then does it mean
  // something that the text is still in view.
  await expect(pane(page).getByRole("group", { name: "Sections" })).toContainText("Journal");
  await expect(text).toBeInViewport();
  await press(page, "Bring back the tide ledger");
  await expect(pane(page).getByRole("heading", { name: "Bring back the tide ledger" })).toBeInViewport();
  // Going back to the section by its button, not by a link, must lead to the place where the
  // reader left it.
  await press(page, "Wiki");
  await expect(text).toBeInViewport();
});

test("what the DM was writing is there after a reload", async ({ open, table }) => {
  const { page, press, ready } = await openCockpit(open, table);
  await press("Story");
  await press("What players read");
  await page.getByLabel("New text").selectOption("Quest");
  await page.getByLabel("Players read", { exact: true }).pressSequentially("Ask Oda about the bell.");
  // The reload follows the last key directly, so a draft that was kept only in the page would be
  // lost here.
  await page.reload();
  await ready();
  // This asks the server and not the page, so the text must have got there. It is polled because
  // the save may come some time after `ready`.
  const texts = async () => JSON.stringify(await (await page.request.get("/api/campaign")).json());
  await expect.poll(texts).toContain("Ask Oda about the bell.");
});

test("handouts come one at a time, wait in a list, and are taken back", async ({ open, table, request }) => {
  const { page, id } = await playAtTable(open, table, heroOf("Ana", [["Rogue", 1]]));
  const dm = await sitAsDm(request, table);
  const opener = page.getByRole("button", { name: /^Handouts/ });
  // The handouts are sent only once the page has its inbox.
  await page.waitForFunction(() => document.querySelector(".inbox"));
  // `more` is spread last so that a call can replace `to`; otherwise a handout goes to all phones.
  // The title is also the id, which is what a revoke names.
  const show = (title: string, more: object = {}) =>
    dm.say({ t: "handout:show", id: title, title, text: `${title}: words`, to: "phones", ...more } as never);
  for (const title of ["Letter", "Map", "List"]) await show(title);
  // Three were sent and Letter is open, so Map and List are the two that wait.
  await expect(card(page)).toContainText("2 more handouts - they open when you close this one");
  await press(page, "Close");
  await expect(card(page)).toContainText("Map: words");
  await press(page, "Later (1 in Handouts)");
  // Letter and Map have both been on the screen and count as read, even though Map was put off.
  // The one unread is List.
  await expect(opener).toHaveAccessibleName("Handouts, 1 unread");
  // Clearing the table's screen must leave the phone's list alone: all three are still there
  // below, the newest first.
  await dm.say({ t: "handout:clear", to: "table" } as never);
  await opener.tap();
  await expect(page.locator(".note-row")).toHaveText([/^List/, /^Map/, /^Letter/]);
  await page.locator(".note-row").first().tap();
  await press(page, "Close");
  // Secret is sent before Yours, so if this phone took it, its card would be the one that opens
  // and the next check would fail.
  await show("Secret", { to: "char", char: "somebody else" });
  await show("Yours", { to: "char", char: id });
  await expect(card(page)).toContainText("Yours: words");
  await dm.say({ t: "handout:revoke", id: "Yours" } as never);
  await expect(card(page)).toHaveCount(0);
  // The name must match in full, so a leftover count for the revoked handout would fail here.
  await expect(opener).toHaveAccessibleName("Handouts");
});

test("a handout that was read or taken back stays so, over a slow wire and in a second window", async ({
  open,
  table,
  request,
}) => {
  const { page } = await playAtTable(open, table, heroOf("Ana", [["Rogue", 1]]));
  const dm = await sitAsDm(request, table);
  const show = (id: string) => dm.say({ t: "handout:show", id, title: id, text: "", to: "phones" } as never);
  await page.waitForFunction(() => document.querySelector(".inbox"));
  await show("Letter");
  await expect(card(page)).toContainText("Letter");
  // From here on, the answer to what a window missed takes two seconds. The second window asks
  // while Letter is still valid and hears of the revoke before that answer.
  table.intercept(({ path }) => (path === "/api/handouts/mine" ? { late: 2000 } : undefined));
  // The same context gives both windows one browser storage, as two tabs on one phone have.
  const other = await open("/#jw-joined", { device: "phone", context: page.context() });
  await other.waitForFunction(() => document.querySelector(".inbox")); // which has asked what it missed
  await other.waitForTimeout(500);
  await dm.say({ t: "handout:revoke", id: "Letter" } as never);
  await show("Map");
  await expect(card(other)).toContainText("Map");
  await card(page).getByRole("button", { name: "Close" }).tap();
  // Map was closed in the first window only; the second must follow without a tap of its own.
  await expect(card(other)).toHaveCount(0);
  await other.waitForTimeout(2000); // until the late answer is there
  await other.getByRole("button", { name: "Handouts", exact: true }).tap();
  // The late answer must not bring Letter back, so Map alone is listed.
  await expect(other.locator(".note-row")).toHaveText([/^Map/]);
});

test("notes are saved as they are typed, and a lost message to the DM comes back", async ({ open, table }) => {
  const { page, heard } = await playAtTable(open, table, heroOf("Ana", [["Rogue", 1]], { background: "Acolyte" }), {
    at: APP,
    expects: [/400|403|note:dm|api\/bus/],
  });
  await page.getByRole("tab", { name: "Traits" }).tap();
  const notes = page.getByLabel("Notes", { exact: true });
  await notes.fill("Perrin owes us a crossing.");
  // No blur or button comes between typing and this check, so the input itself has to save.
  expect((await openCharacter(page))!.notes).toBe("Perrin owes us a crossing.");
  const line = page.getByLabel("Message the DM");
  await line.fill("I pocket the gem");
  await notes.tap(); // a repaint between the two keeps what was written
  await expect(line).toHaveValue("I pocket the gem");
  await press(page, "Send to the DM");
  await expect(page.locator("#toast")).toHaveText("sent to the DM");
  await expect(line).toHaveValue("");
  await expect.poll(() => heard("note:dm").length).toBe(1);

  // The body is checked as well as the path, because other messages use the same bus and have to
  // pass.
  table.intercept(({ path, body }) =>
    path === "/api/bus" && body.includes("note:dm")
      ? { refuse: { status: 403, body: { error: "not now" } } }
      : undefined,
  );
  await line.fill("Me too");
  await press(page, "Send to the DM");
  await expect(page.locator("#toast")).toContainText("your message did not reach the DM - ");
  // A sent message empties the field, as above; a refused one has to be there again to be sent
  // once more.
  await expect(line).toHaveValue("Me too");
});

test("a phone says that the session is recorded, and asks for an OK once", async ({ open, table, request }) => {
  const { page } = await playAtTable(open, table, heroOf("Ana", [["Rogue", 1]]));
  await sitAsDm(request, table);
  const record = (state: string) => request.post(`${table.url}/api/recording`, { data: { state } });
  const badge = page.locator("#ccRecBadge");
  const notice = page.getByText("The DM is recording this session.");
  await record("recording");
  await expect(badge.locator("#ccRecPill")).toHaveText("● REC");
  await expect(badge.locator("#ccRecPill")).toBeInViewport();
  await press(page, "OK");
  await record("paused");
  await expect(badge.locator("#ccRecPill")).toHaveText("REC paused");
  await page.reload();
  await expect(badge.locator("#ccRecPill")).toHaveText("REC paused");
  // The badge was awaited first, so the notice is not hidden merely because the page is still
  // loading. The OK given before the reload still holds, though the recording is only paused.
  await expect(notice).toBeHidden();
  await record("stopped");
  await expect(badge).toBeHidden();
});
