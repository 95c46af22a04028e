// What only this app's screens are made of, beside the pieces of core/elements and core/fields. All text is set as text;
// asterisks in prose are the only formatting.
import { type Child, el, h } from "../../core/elements";
import { clamp } from "../../core/geo";
import { capital } from "../../core/words";
import type { D20Mode } from "./dice";
import type { EffectEvent } from "./run";

/** What the functions here read of a roll: a check, dice, or a line of a fight's report. */
export interface ShownRoll {
  expr?: string; // the dice as rolled
  rolls?: readonly number[]; // their faces
  mode?: D20Mode; // of a d20
  keep?: number; // the face that counts of two
  mod?: number; // added; else read from `expr`
  raw?: number; // damage before resistances
  total: number; // what counts
  dc?: number; // to reach
  ok?: boolean; // success
  parts?: readonly string[]; // what makes up the modifier
  why?: readonly string[]; // reasons for advantage, disadvantage or failure
  autoFail?: boolean; // it fails whatever the die shows
  forced?: "pass" | "fail" | null; // a playtest decided
}

// ---------------------------------------------------------------- prose

/** Two asterisks on either side go before one. */
const EMPHASIS = /\*\*([^*]+)\*\*|\*([^*]+)\*/g;

function emphasized(text: string): Child[] {
  const pieces: Child[] = [];
  let done = 0;
  for (const found of text.matchAll(EMPHASIS)) {
    const [whole, strong, slanted] = found;
    pieces.push(text.slice(done, found.index), strong ? el("strong", null, strong) : el("em", null, slanted));
    done = found.index + whole.length;
  }
  return [...pieces, text.slice(done)].filter((piece) => piece !== "");
}

/** Paragraphs with *emphasis* and **strong** words. */
export function prose(text: string | null | undefined, cls?: string): HTMLElement {
  const paragraphs = (text ?? "").split(/\n\s*\n/).map((paragraph) => paragraph.trim());
  return h(
    "div",
    { class: cls ? `jw-prose ${cls}` : "jw-prose" },
    paragraphs.filter(Boolean).map((paragraph) => h("p", null, emphasized(paragraph))),
  );
}

// ---------------------------------------------------------------- rolls

/** The number that stands at the end of an expression, with its sign. */
const LAST_NUMBER = /[+-]\d+$/;

/** A roll in one line: "1d20 14 + 5 = 19". */
export function rollLine(roll: ShownRoll): string {
  const { expr = "", rolls = [], mode, keep, total } = roll;
  const mod = roll.mod ?? Number(LAST_NUMBER.exec(expr)?.[0] ?? 0);
  const dice =
    mode && rolls.length === 2
      ? `${mode === "adv" ? "advantage" : "disadvantage"} ${rolls.join(" / ")} keep ${keep}`
      : rolls.length
        ? `${expr.replace(LAST_NUMBER, "")} ${rolls.join(" + ")}`
        : "";
  const added = mod ? ` ${mod < 0 ? "-" : "+"} ${Math.abs(mod)}` : "";
  return `${dice}${added} = ${roll.raw ?? total}`.trim();
}

/** What the reasons of a check speak for. */
function reasonsText({ mode, why = [], autoFail }: ShownRoll): string {
  if (!why.length) return "";
  const reasons = why.join(", ");
  if (autoFail) return capital(reasons);
  const effect = mode === "adv" ? "Advantage" : mode === "dis" ? "Disadvantage" : "Cancelled out";
  return `${effect}: ${reasons}`;
}

/** The card of a check. */
export function checkCard(name: string, roll: ShownRoll, hideDC = false): HTMLElement {
  const { total, dc, ok, parts = [], autoFail, forced } = roll;
  const verdict = autoFail && !ok ? "Automatic failure" : ok ? "Success" : "Failure";
  const reasons = reasonsText(roll);
  return h("div", { class: `so-check ${ok ? "ok" : "bad"}`, role: "status" }, [
    el("b", "so-total", total),
    el("b", null, name),
    el("span", null, hideDC || dc === undefined ? rollLine(roll) : `${rollLine(roll)}  vs DC ${dc}`),
    parts.length ? el("span", null, `Modifier: ${parts.join(", ")}`) : null,
    reasons ? el("span", null, reasons) : null,
    el("strong", null, forced ? `${verdict} (forced in playtest)` : verdict),
  ]);
}

const LOOKS = { gain: "told ok", loss: "told warn", flag: "told" } as const;

const OF_ITEMS = /^You (?:gain|lose): /;

/** The same said of several things at once is one line: "You gain: Measure of oil x6." */
export function gathered(events: readonly EffectEvent[]): EffectEvent[] {
  return events.flatMap((event) => {
    const same = events.filter(({ text, why }) => text === event.text && why === event.why);
    if (same.length < 2 || !OF_ITEMS.test(event.text)) return [event];
    if (event !== same.at(-1)) return [];
    return [{ ...event, text: event.text.replace(/\.$/, ` x${same.length}.`) }];
  });
}

/** Something that happened to the hero, its reason below it as a sentence of the story. */
export function told(event: EffectEvent): HTMLElement {
  const { text, kind = "flag", why, left } = event;
  const reason = why && (/[.!?…]["'”’]?$/.test(why) ? why : `${why}.`);
  return h("p", { class: LOOKS[kind] }, [
    left ? `${text} ${left} left.` : text,
    reason ? el("span", "so-why", reason) : null,
  ]);
}

/** A list of lines, such as `namedLine` makes. */
export function list(lines: readonly HTMLElement[]): HTMLElement {
  for (const line of lines) line.role = "listitem";
  return h("div", { role: "list" }, lines);
}

// ---------------------------------------------------------------- figures

/** At this share of its length a bar runs low. */
const LOW = 0.34;

/** A bar, marked when it runs low. */
export function meter(value: number, max: number, label?: string): HTMLElement {
  const share = max ? value / max : 0;
  return h("i", {
    class: max && share <= LOW ? "life low" : "life",
    style: `--hp:${clamp(share, 0, 1).toFixed(2)}`,
    role: "meter",
    "aria-label": label,
    "aria-valuemin": 0,
    "aria-valuemax": max,
    "aria-valuenow": value,
  });
}

/** What a press does, one at a time: a second tap would make a thing twice. */
export function once(work: () => Promise<void>): () => void {
  let isBusy = false;
  return () => {
    if (isBusy) return;
    isBusy = true;
    void work().finally(() => {
      isBusy = false;
    });
  };
}

/** A short date in the device's way; empty when there is none. */
export function dateText(iso: string | null | undefined): string {
  const date = new Date(iso || Number.NaN);
  if (Number.isNaN(date.getTime())) return "";
  return date.toLocaleDateString(undefined, { day: "numeric", month: "short", year: "numeric" });
}
