import type { Page } from "@playwright/test";
import { expect, test } from "./page";
import type { CoreKit } from "./pages/core";

type WithKit = typeof globalThis & { kit: CoreKit };

const roll = (page: Page, exprs: string[], opts: object = {}) =>
  page.evaluate(([exprs, opts]) => (globalThis as WithKit).kit.roll(exprs, opts), [exprs, opts] as const);
const lastRoll = (page: Page) => page.evaluate(() => (globalThis as WithKit).kit.rolled.at(-1));

test("real dice are typed, many of them as one sum", async ({ open }) => {
  const page = await open("/core.html", { device: "phone" });
  await roll(page, ["8d6"], { label: "Fireball" });
  const box = page.getByRole("dialog", { name: "Fireball · 8d6" });
  const field = box.getByRole("textbox", { name: "sum of 8d6, 8 to 48" });
  await expect(field).toBeFocused();
  await page.keyboard.type("7");
  await page.keyboard.press("Enter");
  await expect(box.locator(".pd-err")).toHaveText("One field needs a whole number - sum of 8d6 takes 8 to 48.");
  await expect(field).toHaveAttribute("aria-invalid", "true");
  await field.fill("30");
  await expect(box.locator(".pd-err")).toBeEmpty();
  await box.getByRole("button", { name: "OK" }).tap();
  await expect(box).toHaveCount(0);
  await expect(page.getByRole("button", { name: "Roll" })).toBeFocused();
  expect(await lastRoll(page)).toEqual([{ faces: [[4, 4, 4, 4, 4, 4, 3, 3]], phys: true, summed: [0], rest: false }]);
});

test("the app rolls what is left, and a cancelled box ends all", async ({ open }) => {
  const page = await open("/core.html");
  await roll(page, ["1d20", "2d6", "1d4"], { adv: true });
  await expect(page.getByText("Roll two d20s - the higher one counts.")).toBeVisible();
  await page.getByRole("button", { name: "Roll the rest for me" }).click();
  await expect
    .poll(() => lastRoll(page))
    .toMatchObject([{ phys: false, rest: true }, { phys: false }, { phys: false }]);

  await roll(page, ["1d4", "1d6"]);
  await page.keyboard.type("3");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("textbox", { name: "d6, 1 to 6" })).toBeFocused();
  await page.keyboard.press("Shift+Tab");
  await expect(page.getByRole("button", { name: "Cancel" })).toBeFocused();
  await page.keyboard.press("Escape");
  await expect.poll(() => lastRoll(page)).toBe(null);
});

test("Enter walks through the fields and saves nothing", async ({ open }) => {
  const page = await open("/core.html", { device: "phone" });
  const field = (name: string) => page.getByRole("textbox", { name });
  await field("Name").focus();
  await page.keyboard.press("Enter");
  await expect(field("Age")).toBeFocused();
  await page.keyboard.type("32"); // over the selected text
  await expect(field("Age")).toHaveValue("32");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Enter");
  await expect(field("Story")).toHaveValue("\n");
  await field("Home").focus();
  await page.keyboard.press("Enter");
  await expect(field("Home")).not.toBeFocused();
  expect(new URL(page.url()).search).toBe("");
  expect(await page.evaluate(() => document.documentElement.style.getPropertyValue("--vvh"))).toBe("844px");
});

test("icons take the size and colour of their text, and a bad name does no harm", async ({ open }) => {
  const page = await open("/core.html", { expects: [/unknown icon name: toString/] });
  const drawn = await page.evaluate(() => {
    const { icon } = (globalThis as WithKit).kit;
    const line = document.createElement("p");
    line.style.cssText = "font-size: 20px; color: rgb(1, 2, 3)";
    line.append(icon("d20"), icon("d20"), icon("toString"));
    document.body.append(line);
    const [first, second, none] = line.children;
    const box = first?.getBoundingClientRect();
    const stroke = first && getComputedStyle(first).stroke;
    return [box?.width, box?.height, stroke, first !== second, none?.childElementCount];
  });
  expect(drawn).toEqual([20, 20, "rgb(1, 2, 3)", true, 0]);
});

test("fog hides the board but for its holes, without seams between them", async ({ open }) => {
  const page = await open("/core.html");
  const shades = await page.evaluate(() => {
    const ctx = document.querySelector("canvas")?.getContext("2d", { willReadFrequently: true });
    if (!ctx) return null;
    ctx.fillStyle = "#fff";
    ctx.fillRect(0, 0, 400, 200);
    const geo = { cell: 33.3, ox: 5.17, oy: 3.3, scale: 1 };
    const holes = [0, 1, 2, 3].map((x) => ({ m: "r" as const, x, y: 0, w: 1, h: 5 }));
    const ops = [...holes, { m: "c" as const, x: 1, y: 1, w: 1, h: 1 }];
    (globalThis as WithKit).kit.drawFog(ctx, { on: true, ops }, geo, 400, 200);
    const shade = (x: number, y: number) => ctx.getImageData(x, y, 1, 1).data[0];
    const row = new Set(Array.from({ length: 130 }, (_, x) => shade(x + 7, 20)));
    return { row: [...row], covered: shade(55, 53), beyond: shade(300, 20) };
  });
  expect(shades).toEqual({ row: [255], covered: 0, beyond: 0 });
});

test("a repaint leaves alone what the user is at, and comes with the frame of the tap", async ({ open }) => {
  const page = await open("/core.html", { device: "phone" });
  const shown = () => page.evaluate(() => (globalThis as WithKit).kit.shown);
  await page.evaluate(() => Object.assign(globalThis, { repaint: (globalThis as WithKit).kit.openCard() }));
  const repaint = () => page.evaluate(() => (globalThis as unknown as { repaint: () => void }).repaint());
  const field = page.getByRole("textbox", { name: "Character" });

  await page.getByText("Rules", { exact: true }).tap();
  await field.focus();
  await page.keyboard.press("Home");
  await page.keyboard.type("Old ");
  await repaint();
  await expect(field).toBeFocused();
  await page.keyboard.type("Aunt ");
  await repaint();
  await expect(field).toHaveValue("Old Aunt Mira");
  await field.blur(); // nothing was typed into this very element
  expect((await shown()).name).toBe("Old Aunt Mira");
  await expect(page.getByText("Roll high.")).toBeVisible();

  const { paints } = await shown();
  const box = (await page.getByRole("button", { name: "Tapped 0" }).boundingBox())!;
  await page.mouse.move(box.x + 5, box.y + 5);
  await page.mouse.down();
  await repaint(); // news from elsewhere
  expect((await shown()).paints).toBe(paints);
  await page.mouse.up();
  expect(await shown()).toMatchObject({ taps: 1, paints: paints + 1 });

  const next = await page.evaluate(async () => {
    const tapped = () => document.querySelector<HTMLElement>("body > div > button");
    tapped()?.click();
    await Promise.resolve().then(() => {});
    return tapped()?.textContent;
  });
  expect(next).toBe("Tapped 2");
});
