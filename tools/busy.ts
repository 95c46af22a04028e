// How long a page is kept busy by what a player does: the work of its main thread, from a trace that the browser writes.
// The thread's own time counts, though a machine that has much else to do makes that longer too.
import type { Browser, Page } from "@playwright/test";

/** What one deed costs a page, ms. */
export interface Busy {
  work: number; // script, style and layout until the new picture stands
  longest: number; // the longest task until then, with its painting
  next: number; // script, style and layout of the longest task that follows within `settle`
  later: number; // all that follows within `settle`, such as saving
}

interface TraceEvent {
  name: string;
  ph: string;
  pid: number;
  tid: number;
  ts: number; // µs
  dur?: number;
  tdur?: number; // µs of the thread's own time
  args: { data?: { type?: string } };
}

const CATEGORIES = ["devtools.timeline", "disabled-by-default-devtools.timeline"];

/** Script by what starts it, then style and layout. One may hold another. */
const WORK = new Set([
  "EventDispatch",
  "FunctionCall",
  "RunMicrotasks",
  "TimerFire",
  "FireAnimationFrame",
  "UpdateLayoutTree",
  "Layout",
]);

/** Does something that the page hears as an event of that type, and waits `settle` ms for what follows. */
export async function busyWith(
  browser: Browser,
  page: Page,
  type: "click" | "input",
  deed: () => Promise<void>,
  settle: number,
): Promise<Busy> {
  await browser.startTracing(page, { categories: CATEGORIES });
  await deed();
  await page.waitForTimeout(settle);
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { traceEvents: TraceEvent[] };
  return costOf(traceEvents, type);
}

const endOf = ({ ts, dur = 0 }: TraceEvent) => ts + dur;
const sum = (events: readonly TraceEvent[]) => events.reduce((all, { tdur = 0 }) => all + tdur / 1000, 0);

/** Without those that happen within another. */
function outermost(events: readonly TraceEvent[]): TraceEvent[] {
  let end = 0;
  return [...events]
    .sort((a, b) => a.ts - b.ts || endOf(b) - endOf(a))
    .filter((one) => {
      if (one.ts < end) return false;
      end = endOf(one);
      return true;
    });
}

function costOf(events: readonly TraceEvent[], type: string): Busy {
  const heard = events.find(({ name, args }) => name === "EventDispatch" && args.data?.type === type);
  if (!heard) throw new Error(`the page heard no ${type}`);
  const here = events.filter(({ pid, tid, ph }) => pid === heard.pid && tid === heard.tid && ph === "X");
  const pictures = here.filter(({ name, ts }) => name === "Commit" && ts > heard.ts).map(endOf);
  const until = Math.min(...pictures);
  const tasks = here.filter((one) => one.name === "RunTask" && endOf(one) > heard.ts);
  const before = tasks.filter(({ ts }) => ts < until);
  const from = Math.min(...before.map(({ ts }) => ts)); // what the same task did first is waited for as well
  const workIn = (start: number, end: number) =>
    sum(outermost(here.filter(({ name, ts }) => WORK.has(name) && ts >= start && ts < end)));
  const after = tasks.filter(({ ts }) => ts >= until);
  return {
    work: workIn(from, until),
    longest: Math.max(...before.map((task) => sum([task]))),
    next: Math.max(0, ...after.map((task) => workIn(task.ts, endOf(task)))),
    later: sum(after),
  };
}
