// A DM at a table, with the real desk and no screen: whoever holds `dm` plays the creatures.
import { createDesk } from "../../src/apps/cockpit/desk";
import { mergeLedgers } from "../../src/apps/cockpit/ledger";
import { readCharacter } from "../../src/apps/cockpit/requests";
import { createSheets } from "../../src/apps/cockpit/sheets";
import { nextTurn, startFight } from "../../src/apps/cockpit/turns";
import { createBus } from "../../src/core/bus/bus";
import { sessionSection } from "../../src/core/bus/session";
import { newId } from "../../src/core/chance";

const die = (sides: number) => 1 + Math.floor(sides * Math.random());

const desk = createDesk({
  win: newId(),
  bus: createBus("dm"),
  section: sessionSection("cockpit", "cockpit", { merge: mergeLedgers }),
  sheets: createSheets({ read: readCharacter }),
  die,
  now: Date.now,
  after: (ms, fn) => {
    const timer = setTimeout(fn, ms);
    return () => clearTimeout(timer);
  },
  onChange: () => {},
});
desk.start();

const dm = {
  desk,
  /** Begins a fight of these tokens, each with its initiative. */
  fight: (seats: Record<string, number>) =>
    desk.commit(
      startFight(
        Object.entries(seats).map(([miniId, init]) => ({ miniId, init })),
        desk.scene(),
        Date.now(),
      ),
    ),
  next: () => desk.commit(nextTurn(desk.scene(), die, Date.now())),
  /** Has a creature do the option of that name to these tokens. */
  use: (by: string, name: string, ...targets: string[]) => {
    const monster = desk.board.minis.find(({ id }) => id === by)?.monster ?? "";
    const opt = desk
      .scene()
      .beasts.get(monster)
      ?.options.find((one) => one.name === name);
    return opt ? desk.use({ by, opt, targets, area: null }) : `no ${name}`;
  },
};
export type DmKit = typeof dm;
Object.assign(globalThis, { dm });
