import { expect, test } from "vitest";
import { mergeLedgers, readLedger } from "../ledger";
import type { DmHere, Ledger } from "../types";
import { createLeadership, type Leadership } from "./lead";

/** Windows of one DM, whose words arrive at once unless they are cut off. */
function office(ledger: Partial<Ledger> = {}) {
  let now = 1_000_000_000;
  const windows = new Map<string, { lead: Leadership; ledger: Ledger; isOff: boolean }>();
  const open = (win: string) => {
    const own = { lead: null as unknown as Leadership, ledger: { ...readLedger(null), ...ledger }, isOff: false };
    windows.set(win, own);
    own.lead = createLeadership({
      win,
      now: () => now,
      isReady: () => true,
      send: (here: DmHere) => {
        for (const other of windows.values())
          if (other !== own && !other.isOff && !own.isOff) other.lead.hear(structuredClone(here));
      },
      ledger: () => own.ledger,
      write: (next) => {
        own.ledger = { ...own.ledger, rev: own.ledger.rev + 1, lead: next };
      },
      merge: (theirs) => {
        own.ledger = mergeLedgers(own.ledger, theirs);
      },
      onLead: () => {},
    });
    return own;
  };
  const wait = (seconds: number) => {
    for (let i = 0; i < seconds; i++) {
      now += 1000;
      for (const { lead, isOff } of windows.values()) if (!isOff) lead.check();
    }
  };
  const leading = () => [...windows].filter(([, { lead }]) => lead.leads()).map(([win]) => win);
  const sleep = (seconds: number) => {
    now += seconds * 1000;
  };
  return { open, wait, leading, sleep };
}

test("the window that the DM touched last leads, with all that the other one knew", () => {
  const { open, wait, leading } = office();
  const laptop = open("laptop");
  wait(3);
  const tablet = open("tablet");
  wait(3);
  expect(leading()).toEqual(["laptop"]);
  laptop.ledger = { ...laptop.ledger, rev: 9, closed: ["act"] };
  tablet.lead.touch();
  expect([leading(), tablet.ledger.closed]).toEqual([["tablet"], ["act"]]);
  wait(100);
  expect(leading()).toEqual(["tablet"]);
  tablet.lead.leave();
  expect(leading()).toEqual(["laptop"]);
});

test("a window that fell silent is replaced, and gives way when it is back", () => {
  const { open, wait, leading } = office();
  const laptop = open("laptop");
  wait(3);
  open("tablet");
  wait(30);
  laptop.isOff = true;
  wait(40);
  expect(leading()).toEqual(["laptop"]);
  wait(20);
  laptop.isOff = false;
  wait(25);
  expect(leading()).toEqual(["tablet"]);
});

test("a window that missed how the lead came to it asks for what the other one knew", () => {
  const { open, wait, leading } = office();
  const laptop = open("laptop");
  wait(3);
  const tablet = open("tablet");
  wait(65);
  laptop.ledger = { ...laptop.ledger, rev: 9, closed: ["act"] };
  tablet.isOff = true;
  laptop.lead.leave();
  tablet.isOff = false;
  const reloaded = open("laptop");
  reloaded.ledger = laptop.ledger;
  reloaded.lead.check(); // says who leads, and no more
  reloaded.isOff = true;
  wait(2);
  expect(leading()).toEqual([]);
  reloaded.isOff = false;
  wait(2);
  expect([leading(), tablet.ledger.closed]).toEqual([["tablet"], ["act"]]);
});

test("the DM need not wait for a window that is gone, and takes nothing from one that is there", () => {
  const { open, wait, leading } = office();
  const laptop = open("laptop");
  wait(3);
  const tablet = open("tablet");
  wait(3);
  laptop.isOff = true;
  wait(10);
  expect(tablet.lead.isUnheard()).toBe(false); // nobody uses it
  tablet.lead.touch();
  tablet.lead.takeOver();
  expect(leading()).toEqual(["laptop"]);
  wait(4);
  expect(tablet.lead.isUnheard()).toBe(true);
  tablet.lead.takeOver();
  laptop.isOff = false;
  wait(25);
  expect(leading()).toEqual(["tablet"]);
});

test("a new evening begins without a wait for yesterday's window, and one that slept asks first", () => {
  const { open, wait, leading, sleep } = office({ lead: { win: "gone", term: 7 } });
  open("laptop");
  wait(3);
  expect(leading()).toEqual([]);
  wait(4);
  expect(leading()).toEqual(["laptop"]);
  sleep(3600);
  wait(1);
  expect(leading()).toEqual([]);
  wait(6);
  expect(leading()).toEqual(["laptop"]);
});
