// The DM's own window at a table, as flows use it.

import type { Page } from "@playwright/test";
import type { CockpitHandle } from "../src/apps/cockpit/main";
import type { CharacterRecord } from "../src/character/types";
import type { Mini } from "../src/core/board/types";
import { expect, type Open, type OpenOptions } from "./page";
import type { Table } from "./table";

declare const __jwc: CockpitHandle;

/** Puts a character onto the table without a phone; answers its id. */
export async function seatHero(table: Table, hero: CharacterRecord): Promise<string> {
  const id = `${hero.name}_${Math.random().toString(36).slice(2)}`;
  await table.characters.save(id, { ...hero, id }, "nobody", true);
  await table.characters.assign(id, null);
  return id;
}

/** Makes every die of the DM's window fall on this face, or on what is left of it on a smaller one. */
export const fixDice = (dm: Page, face: number) =>
  dm.evaluate((face) => {
    const real = Crypto.prototype.getRandomValues;
    crypto.getRandomValues = (into) => {
      if (!(into instanceof Uint32Array) || into.length !== 1) return real.call(crypto, into) as typeof into;
      into[0] = face - 1;
      return into;
    };
  }, face);

/** Opens the DM's window, once it has the table in hand. */
export async function openCockpit(open: Open, table: Table, options: OpenOptions = {}) {
  const page = await open(`/index.html?key=${table.dmKey}`, {
    ...options,
    before: async (page) => {
      // It goes on where the window of the flow before left off, as on one device.
      await page.addInitScript(() => localStorage.setItem("kestrelon_window", "the-dm"));
      await options.before?.(page);
    },
  });
  const ready = () => page.waitForFunction(() => "__jwc" in globalThis && __jwc.w.desk.leads());
  await ready();
  const minis = (): Promise<Mini[]> => page.evaluate(() => __jwc.w.desk.board.minis);

  /** Where a square's centre is on the screen. */
  const at = (gx: number, gy: number) =>
    page.evaluate(
      ([gx, gy]) => {
        const { left, top } = document.querySelector(".ck-board canvas")!.getBoundingClientRect();
        const { ox, oy, cell } = __jwc.board.geo();
        return { x: left + ox + gx * cell, y: top + oy + gy * cell };
      },
      [gx, gy] as const,
    );
  const tap = async (gx: number, gy: number) => {
    const { x, y } = await at(gx, gy);
    await page.mouse.click(x, y);
  };
  const drag = async (from: readonly [number, number], to: readonly [number, number]) => {
    const [start, end] = [await at(...from), await at(...to)];
    await page.mouse.move(start.x, start.y);
    await page.mouse.down();
    await page.mouse.move(end.x, end.y, { steps: 8 });
    await page.mouse.up();
  };

  return {
    page,
    ready, // waits until it has the table in hand
    minis,
    at,
    tap,
    drag,
    pane: page.locator(".ck-pane:visible"),
    press: (name: string | RegExp) => page.getByRole("button", { name }).first().click(),
    /** Puts creatures of the bestiary down, one on each square. */
    place: async (monster: string, squares: readonly (readonly [number, number])[]) => {
      await page.getByRole("searchbox", { name: "Search the bestiary" }).fill(monster);
      await page.getByRole("button", { name: `Place ${monster}`, exact: true }).click();
      const before = (await minis()).length;
      for (const [i, square] of squares.entries()) {
        await tap(...square);
        await expect.poll(async () => (await minis()).length).toBe(before + i + 1);
      }
      await page.getByRole("button", { name: "Done" }).click();
    },
    /** Puts a character down. */
    placeHero: async (name: string, square: readonly [number, number]) => {
      await page.getByRole("button", { name: `Place ${name}`, exact: true }).click();
      await page.locator(".ck-says").waitFor();
      await tap(...square);
      await expect.poll(async () => (await minis()).some((mini) => mini.name === name)).toBe(true);
    },
  };
}
