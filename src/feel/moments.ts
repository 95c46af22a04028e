// Small moments that make a change felt: hit points that count, a rest in one line, a word across the screen.
import { lerp } from "../core/geo";
import { counted } from "../core/words";
import { feel } from "./feel";
import { motionOK } from "./prefs";
import { whenSettled } from "./tray";

/** How long a word stays, ms. The style sheet's animation takes as long. */
const MOMENT = 1900;

const pulses = new WeakMap<Element, Map<string, ReturnType<typeof setTimeout>>>();

/** Puts a class on an element for a while and starts its animation, also when it is there already. */
function pulse(node: HTMLElement, cls: string, ms: number): void {
  const own = pulses.get(node) ?? new Map();
  pulses.set(node, own);
  clearTimeout(own.get(cls));
  if (node.classList.contains(cls)) {
    node.classList.remove(cls);
    void node.offsetWidth; // the browser takes note
  }
  node.classList.add(cls);
  own.set(
    cls,
    setTimeout(() => node.classList.remove(cls), ms),
  );
}

const counts = new WeakMap<Element, number>();

/**
 * Flashes the header's hit point plate, with a buzz and a sound, and counts the figure up or down. The final text must
 * stand in `value` already; `text` words the figures on the way. Nothing unless both hit points are numbers and differ.
 */
export function hpChanged(
  plate: HTMLElement | null,
  value: HTMLElement | null,
  from: number | null | undefined,
  to: number | null | undefined,
  text: (n: number) => string,
): void {
  if (typeof from !== "number" || typeof to !== "number" || from === to) return;
  const fell = to < from;
  if (plate) pulse(plate, fell ? "hp-dmg" : "hp-heal", 760);
  feel(fell ? (to <= 0 && from > 0 ? "heartbeat" : "damage") : "heal");
  if (!value || !motionOK()) return;

  stopCount(value);
  const final = value.textContent;
  const lasts = Math.min(520, 160 + 30 * Math.abs(to - from));
  const start = performance.now();
  const step = (now: number) => {
    const k = Math.min(1, Math.max(0, now - start) / lasts);
    value.textContent = k < 1 ? text(Math.round(lerp(from, to, 1 - (1 - k) ** 3))) : final;
    if (k < 1) counts.set(value, requestAnimationFrame(step));
    else counts.delete(value);
  };
  counts.set(value, requestAnimationFrame(step));
}

/** Stops a count, so that it cannot write over a newer figure. Call it before writing one. */
export function stopCount(value: HTMLElement | null): void {
  const frame = value && counts.get(value);
  if (!value || frame === undefined || frame === null) return;
  cancelAnimationFrame(frame);
  counts.delete(value);
}

/** What a character has, for telling what a rest gave back: each figure rises with it. */
export interface RestCount {
  hp: number; // current hit points
  hd: number; // less the Hit Dice spent
  slots: number; // less the spell slots spent
  uses: number; // less the feature uses spent; a pool counts as one
}

const REST_WORDS: readonly (readonly [keyof RestCount, (n: number) => string])[] = [
  ["hp", (n) => `+${n} HP`],
  ["hd", (n) => counted(n, "hit die", "hit dice")],
  ["slots", (n) => counted(n, "spell slot")],
  ["uses", (n) => counted(n, "feature use")],
];

/** What rose between two counts: "+12 HP · 2 hit dice · 1 spell slot"; "" for nothing. */
export function restSummary(before: RestCount | null, after: RestCount | null): string {
  if (!before || !after) return "";
  return REST_WORDS.flatMap(([key, words]) => (after[key] > before[key] ? [words(after[key] - before[key])] : [])).join(
    " · ",
  );
}

let plate: HTMLElement | null = null;
let hiding: ReturnType<typeof setTimeout> | undefined;

function makePlate(): HTMLElement {
  const made = document.createElement("div");
  made.id = "jwMoment";
  made.setAttribute("role", "status");
  made.setAttribute("aria-live", "assertive");
  document.body.append(made);
  return made;
}

function line(cls: string, text: string): HTMLElement {
  const made = document.createElement("div");
  made.className = cls;
  made.textContent = text;
  return made;
}

/**
 * Shows a word, and a line below it, across the screen for about two seconds, once the dice have landed. "good" and "bad"
 * have a sound and a buzz. Resolves as soon as it shows; a newer moment takes its place.
 */
export async function moment(title: string, sub = "", tone: "good" | "bad" | "plain" = "plain"): Promise<void> {
  await whenSettled();
  if (!document.body) return;
  plate = plate?.isConnected ? plate : makePlate();
  plate.hidden = false; // first, or screen readers miss the words
  plate.className = `tm-${tone}`;
  void plate.offsetWidth; // the browser takes note, and the animation starts over
  plate.replaceChildren(line("tm-title", title), ...(sub ? [line("tm-sub", sub)] : []));
  plate.classList.add("tm-show");
  if (tone !== "plain") feel(tone === "good" ? "success" : "fail");
  clearTimeout(hiding);
  hiding = setTimeout(() => {
    if (plate) plate.hidden = true;
    plate?.classList.remove("tm-show");
  }, MOMENT);
}
