import { expect, test } from "./page";

test("says under the box where its text leads", async ({ open }) => {
  const page = await open("/connect.html", { device: "phone" });
  const hint = page.locator("#resolvedHint");
  for (const [typed, says] of [
    ["localhost", "Will connect to http://localhost:8137"],
    ["abc123", "Join code ABC123 — the table's address is looked up first"],
    ["http://example.com", /^That address is not on this network, so it has to start with https:\/\//],
    ["  ", ""],
  ] as const) {
    await page.locator("#hostInput").fill(typed);
    await expect(hint).toHaveText(says);
  }
});

test("leads to the Player page on this device and back", async ({ open }) => {
  const page = await open("/connect.html", { device: "phone" });
  await page.getByRole("link", { name: "Use this device instead" }).click();
  await page.waitForURL("**/player.html");
  await page.getByRole("button", { name: "Join a table" }).click();
  await expect(page.getByLabel("Join code or link")).toBeVisible();
});

/** The table under the name by which its own page may ask it. */
const origin = (port: number) => `http://localhost:${port}`;

test("joins a table, and offers it to a player who comes back", async ({ open, table }) => {
  test.slow(); // loads the Player app twice
  const page = await open("/connect.html", { device: "phone" });
  const box = page.getByLabel("Join code or link");
  const status = page.locator("#statusMsg");
  await box.fill(`${origin(table.port)}/?key=${table.playerKey}`);
  await box.press("Enter");
  await page.waitForFunction(() => !location.pathname.includes("connect"));
  expect(await page.evaluate(async () => (await fetch("/api/whoami")).json())).toEqual({ role: "player" });
  await page.goto("/connect.html"); // in the same tab: to the page this is what Back brings
  await expect(status).toHaveText(
    `Last table: ${origin(table.port)}. Press Join to go back, or enter another code or link.`,
  );
  const kept = await page.evaluate(() => localStorage.getItem("jw_player_key"));
  expect(kept).toMatch(/^sealed:/);
  expect(kept).not.toContain(table.playerKey);
  await page.getByRole("button", { name: "Join" }).click();
  await page.waitForFunction(() => !location.pathname.includes("connect"));
});

test("tells a wrong key from a table that is away, and lets the player go there all the same", async ({
  open,
  table,
}) => {
  const page = await open("/connect.html", { device: "phone", expects: [/whoami/, /403 for/] });
  const box = page.getByLabel("Join code or link");
  const join = page.getByRole("button", { name: "Join", exact: true });
  const anyway = page.getByRole("button", { name: "Join anyway" });
  const status = page.locator("#statusMsg");
  await box.fill(`${origin(table.port)}/?key=wrong`);
  await join.click();
  await expect(status).toHaveText(
    "The table did not accept that. Ask your DM for their link, QR code or current join code.",
  );
  await expect(status).toHaveClass("status bad");
  await expect(anyway).toBeHidden();
  await expect(box).toHaveValue(origin(table.port));
  table.intercept(({ path }) => (path === "/api/whoami" ? { lose: "request" } : undefined));
  await join.click();
  await expect(status).toHaveText(/^Can't reach the table at /);
  await expect(anyway).toBeVisible();
  await box.fill("");
  await expect(anyway).toBeHidden();
  await expect(status).toBeHidden();

  // The browser keeps this page from reading another address's answer: that table speaks for itself.
  table.intercept(null);
  await box.fill(`http://127.0.0.1:${table.port}/?key=wrong`);
  await join.click();
  await page.waitForURL(/127\.0\.0\.1.*connect\.html/);
  await expect(status).toHaveText(/^The table did not accept that\. Ask your DM for their link/);
  await expect(page.getByLabel("Join code or link")).toHaveValue("");
});
