import { expect, test } from "vitest";
import type { CharacterRecord } from "../../character/types";
import type { Outcome } from "../../core/outcome";
import { createSheets } from "./sheets";
import type { Hero } from "./types";

test("a failed read keeps the sheet and is tried again; one saved meanwhile is read after it", async () => {
  const answers: ((found: Outcome<{ ch: CharacterRecord }>) => void)[] = [];
  const timers: (() => void)[] = [];
  const sheets = createSheets({
    read: () => new Promise((done) => void answers.push(done)),
    after: (_, fn) => {
      timers.push(fn);
      return () => {};
    },
    hero: async (ch) => ({ ch }) as Hero,
    spells: async () => [],
  });
  const heard: (string | null)[] = [];
  sheets.onRead((id) => void heard.push(id));
  const answer = async (rev: number | null) => {
    answers.shift()!(
      rev === null ? { ok: false, error: "lost" } : { ok: true, ch: { id: "Mira", _rev: rev } as CharacterRecord },
    );
    for (let i = 0; i < 9; i++) await null;
    return [sheets.heroes.get("Mira")?.ch._rev, sheets.isFailed("Mira"), sheets.isSettled(), answers.length];
  };

  sheets.want(["Mira"], []);
  sheets.want(["Mira"], []);
  expect([answers.length, sheets.isSettled()]).toEqual([1, false]);
  expect(await answer(null)).toEqual([undefined, true, true, 0]);
  timers.shift()!();
  sheets.saved("Mira", 2); // while it is read
  expect(await answer(1)).toEqual([1, false, true, 1]);
  expect(await answer(2)).toEqual([2, false, true, 0]);
  sheets.saved("Mira", 2);
  sheets.saved("Tam", 1); // nobody wants it
  expect(answers).toEqual([]);
  sheets.saved("Mira", 3);
  expect(await answer(null)).toEqual([2, true, true, 0]);
  expect(heard).toEqual(["Mira", "Mira", "Mira", "Mira"]);
});
