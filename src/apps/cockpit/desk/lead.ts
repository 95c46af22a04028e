// Which window of the DM decides. Two that did would pay an act twice, so the one that leads hands that over itself, with all
// that it knows, to the window that the DM has touched last. A window that fell silent is replaced.
import { record } from "../../../core/read";
import type { DmHere, Lead, Ledger } from "../types";

/** How often every window says that it is there, and after which silence it is gone, in ms. */
const BEAT_MS = 20_000;
const GONE_MS = 50_000;

/** How often it is asked, once it should have been heard, in ms. At a new table nobody waits longer. */
const ASK_MS = 2000;

/** A window that was just opened waits no longer than this for one that decided nothing for so long, in ms. */
const FIRST_MS = 5000;
const QUIET_MS = 600_000;

/** How long the DM waits for the window that leads before this one may be given the lead by hand, in ms. */
const ANSWER_MS = 4000;

/** Timers that did not run for this long stood still, and with them the whole computer: another window may lead by now. */
const SLEPT_MS = 90_000;

export interface LeadOptions {
  win: string; // this window
  now: () => number;
  isReady: () => boolean; // the session was read, or cannot be
  send: (here: DmHere) => void; // to the DM's other windows
  ledger: () => Ledger;
  write: (lead: Lead) => void; // writes down who leads, before anybody hears of it
  merge: (theirs: unknown) => void; // takes another window's ledger in
  onLead: () => void; // this window leads from now on
}

export interface Leadership {
  leads: () => boolean;
  touch: () => void; // the DM uses this window
  isUnheard: () => boolean; // it has asked for the lead, and the window that has it does not answer
  takeOver: () => void; // leads from now on, if it is unheard: only the DM knows that the other window is gone
  hear: (msg: unknown) => void; // another window's DmHere
  greet: () => void; // says who leads, to a window that has just come
  check: () => void; // call it every second or so, and when the ledger came from elsewhere
  leave: () => void; // this page closes
}

export function createLeadership(o: LeadOptions): Leadership {
  const { win, now, ledger } = o;
  const others = new Map<string, { touched: number; heard: number }>();
  const began = now();
  let touched = 0;
  let wants = false;
  let wantsSince = 0;
  let seen: Lead | null = null; // the newest that another window spoke of
  let named = began; // when another window said that this one leads: what that one knows is on its way
  let checked = began;
  let said = 0; // when this window last said something of itself
  let doubts = 0; // until then another window may say that it leads
  let led = false;

  /** Who leads: of two that began at once the one whose name comes first. */
  const current = (): Lead | null => {
    const { lead } = ledger();
    if (!lead || !seen) return lead ?? seen;
    return seen.term > lead.term || (seen.term === lead.term && seen.win < lead.win) ? seen : lead;
  };

  const leads = () => current()?.win === win && ledger().lead?.win === win && now() >= doubts && o.isReady();

  const say = (more: Partial<DmHere> = {}) => {
    said = now();
    o.send({ win, idle: now() - touched, wants, lead: ledger().lead, ...more });
  };

  const notice = () => {
    const isNew = leads() && !led;
    led = leads();
    if (!isNew) return;
    wants = false;
    say();
    o.onLead();
  };

  /** What the session keeps anyway stays at home. */
  const handOver = () => {
    const { steps, ...rest } = ledger();
    say({ ledger: { ...rest, said: [], rolls: [], steps: steps.filter(({ at }) => now() - at < GONE_MS + BEAT_MS) } });
  };

  const give = (to: string) => {
    o.write({ win: to, term: (current()?.term ?? 0) + 1 });
    led = false;
    handOver();
  };

  const take = () => {
    o.write({ win, term: (current()?.term ?? 0) + 1 });
    notice();
  };

  const isUnheard = () => {
    const lead = current();
    if (!wants || !lead || lead.win === win || now() < doubts || !o.isReady()) return false;
    return now() - wantsSince >= ANSWER_MS && (others.get(lead.win)?.heard ?? 0) < wantsSince;
  };

  /** For how long whoever leads has to be silent until it counts as gone. */
  const patience = () => {
    const { steps, answers } = ledger();
    const lead = current();
    if (!lead) return ASK_MS;
    const isKnown = others.has(lead.win);
    const last = Math.max(steps.at(-1)?.at ?? 0, answers.at(-1)?.at ?? 0);
    return !isKnown && now() - last > QUIET_MS ? FIRST_MS : GONE_MS;
  };

  return {
    leads,
    touch: () => {
      touched = now();
      if (leads() || wants) return;
      wants = true;
      wantsSince = touched;
      say();
    },
    isUnheard,
    takeOver: () => isUnheard() && take(),
    hear: (msg) => {
      const here = record(msg) as Partial<DmHere>;
      if (typeof here.win !== "string" || here.win === win) return;
      const theirs = { touched: now() - (Number(here.idle) || 0), heard: now() };
      others.set(here.win, theirs);
      const { win: theirLead, term } = record(here.lead);
      const known = typeof term === "number" ? term : 0;
      if (typeof theirLead === "string" && known >= (seen?.term ?? 0)) {
        if (theirLead === win && known > (seen?.term ?? 0)) named = now();
        seen = { win: theirLead, term: known };
      }
      if (here.ledger) o.merge(here.ledger);
      if (theirs.touched > touched) wants = false;
      notice();
      const { lead } = ledger();
      if (lead?.win === here.win) {
        if (known < lead.term) handOver(); // it has not heard yet
      } else if (leads()) {
        if (here.wants && theirs.touched > touched) give(here.win);
        else if (theirLead !== here.win) say();
      }
    },
    greet: () => leads() && say(),
    check: () => {
      if (now() - checked > SLEPT_MS) doubts = now() + FIRST_MS;
      checked = now();
      notice();
      if (now() - said >= BEAT_MS) say();
      if (leads()) return;
      const lead = current();
      const isOurs = lead?.win === win;
      const heard = isOurs ? named : (others.get(lead?.win ?? "")?.heard ?? began);
      const isSilent = isOurs || now() - heard > BEAT_MS + ASK_MS || heard === began;
      if ((wants || isSilent) && now() - said >= ASK_MS) say();
      if (now() - heard > (isOurs ? FIRST_MS : patience()) && now() >= doubts && o.isReady()) take();
    },
    leave: () => {
      const [next] = [...others]
        .filter(([, { heard }]) => now() - heard < GONE_MS)
        .sort(([, a], [, b]) => b.touched - a.touched);
      if (next && leads()) give(next[0]);
    },
  };
}
