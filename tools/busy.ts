// How long a page is kept busy by what a player does: the tasks of its main thread, from a trace that the browser writes.
// The thread's own time counts: whatever else the machine does adds nothing to it.
import type { Browser, Page } from "@playwright/test";

/** What one deed costs a page, ms. */
export interface Busy {
  longest: number; // the longest task until the new picture stands
  shown: number; // all work until then
  later: number; // what follows within `settle`, such as saving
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

const CATEGORIES = ["toplevel", "devtools.timeline", "disabled-by-default-devtools.timeline"];

/** Does something that the page hears as an event of that type, such as a click, and waits `settle` ms for what follows. */
export async function busyWith(
  browser: Browser,
  page: Page,
  type: "click" | "input",
  deed: () => Promise<void>,
  settle = 1100,
): Promise<Busy> {
  await browser.startTracing(page, { categories: CATEGORIES });
  await deed();
  await page.waitForTimeout(settle);
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { traceEvents: TraceEvent[] };
  return costOf(traceEvents, type);
}

const endOf = ({ ts, dur = 0 }: TraceEvent) => ts + dur;

function costOf(events: readonly TraceEvent[], type: string): Busy {
  const heard = events.find(({ name, args }) => name === "EventDispatch" && args.data?.type === type);
  if (!heard) throw new Error(`the page heard no ${type}`);
  const here = events.filter(({ pid, tid, ts }) => pid === heard.pid && tid === heard.tid && ts >= heard.ts - 1e6);
  const picture = here.filter(({ name, ts }) => name === "Commit" && ts > heard.ts).sort((a, b) => a.ts - b.ts)[0];
  const until = picture ? endOf(picture) : Number.POSITIVE_INFINITY;
  const tasks = here.filter((one) => one.name === "RunTask" && one.ph === "X" && endOf(one) > heard.ts);
  const costs = (list: readonly TraceEvent[]) => list.map(({ tdur = 0 }) => tdur / 1000);
  const sum = (list: readonly number[]) => list.reduce((all, one) => all + one, 0);
  const before = costs(tasks.filter(({ ts }) => ts < until));
  return { longest: Math.max(...before), shown: sum(before), later: sum(costs(tasks.filter(({ ts }) => ts >= until))) };
}
