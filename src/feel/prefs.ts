// What a device prefers, whoever plays on it: its look, its dice and their feedback. All apps of one origin share the
// record. It is read from storage once a page; asking again costs nothing.
import { THEME_EVENT } from "../core/settings";

/** Stored whole under "jwp_prefs". A stored field that does not hold one of these values has its default. */
export interface DevicePrefs {
  theme: "dark" | "light" | "system"; // "system" goes by the device; "dark" by default
  textSize: "normal" | "large" | "larger"; // the device's own size, 112.5 % and 125 % of it
  diceAnim: boolean; // throw finished rolls across the screen; off by default under automation
  diceSound: boolean; // play sounds, not only those of dice
  haptics: boolean; // vibrate
  volume: number; // of the sounds, 0 to 1; 0.7 by default
  diceColor: DiceColor; // body of the thrown dice
}

/** The theme's ink, then its series colours from the second to the sixth. */
export type DiceColor = "bone" | "oxblood" | "slate" | "umber" | "verdigris" | "brass";

const STORE_KEY = "jwp_prefs";

/** Something drives this browser that would wait for every animation to end. */
const isAutomated = globalThis.navigator?.webdriver === true;

interface Field<Value> {
  start: Value; // until something else was chosen
  takes: (value: unknown) => boolean;
}

const oneOf = <Word extends string>(...words: [Word, ...Word[]]): Field<Word> => ({
  start: words[0],
  takes: (value) => words.includes(value as Word),
});
const yesNo = (start: boolean): Field<boolean> => ({ start, takes: (value) => typeof value === "boolean" });

const FIELDS: { readonly [Key in keyof DevicePrefs]: Field<DevicePrefs[Key]> } = {
  theme: oneOf("dark", "light", "system"),
  textSize: oneOf("normal", "large", "larger"),
  diceAnim: yesNo(!isAutomated),
  diceSound: yesNo(true),
  haptics: yesNo(true),
  volume: { start: 0.7, takes: (value) => typeof value === "number" && value >= 0 && value <= 1 },
  diceColor: oneOf("bone", "oxblood", "slate", "umber", "verdigris", "brass"),
};

/** The whole record from whatever was stored. */
function readPrefs(stored: unknown): DevicePrefs {
  const from = new Map(Object.entries(stored ?? {}));
  const fields = Object.entries(FIELDS).map(([key, { start, takes }]) => {
    const value = from.get(key);
    return [key, takes(value) ? value : start];
  });
  return Object.fromEntries(fields);
}

function stored(): unknown {
  try {
    return JSON.parse(localStorage.getItem(STORE_KEY) ?? "null");
  } catch {
    return null; // storage refuses, or holds no JSON: the defaults serve, and the next change is written over it
  }
}

let current: DevicePrefs | null = null;
const listeners: ((prefs: DevicePrefs) => void)[] = [];

function prefs(): DevicePrefs {
  current ??= readPrefs(stored());
  return current;
}

/** A copy of the whole record. */
export function getPrefs(): DevicePrefs {
  return { ...prefs() };
}

/** One preference. */
export function pref<Key extends keyof DevicePrefs>(key: Key): DevicePrefs[Key] {
  return prefs()[key];
}

/**
 * Sets a preference, and the page shows it at once. False, with nothing changed, for a value that the field does not take.
 * Where storage refuses, it holds until the page reloads.
 */
export function setPref<Key extends keyof DevicePrefs>(key: Key, value: DevicePrefs[Key]): boolean {
  if (!Object.hasOwn(FIELDS, key) || !FIELDS[key].takes(value)) return false;
  prefs()[key] = value;
  try {
    localStorage.setItem(STORE_KEY, JSON.stringify(prefs()));
  } catch {
    // It still holds on this page.
  }
  applyPrefs();
  for (const listener of [...listeners]) {
    try {
      listener(getPrefs());
    } catch (error) {
      console.error("[feel] a change of preferences was not taken up", error);
    }
  }
  return true;
}

/** Calls `fn` with a copy after each change made on this page. Answers the function that ends it. */
export function onPrefs(fn: (prefs: DevicePrefs) => void): () => void {
  listeners.push(fn);
  return () => {
    const at = listeners.indexOf(fn);
    if (at >= 0) listeners.splice(at, 1);
  };
}

/** Sets an attribute of the page's root, or removes it for null. True when that changed it. */
function mark(name: string, value: string | null): boolean {
  const root = document.documentElement;
  const before = root.getAttribute(name);
  if (value === null) root.removeAttribute(name);
  else root.setAttribute(name, value);
  return before !== value;
}

/** The palette is large and comes late: it hears of a new theme once it is there. */
const tellTheme = () => document.dispatchEvent(new Event(THEME_EVENT));

/** Gives the page its theme and text size. Call it before anything is drawn; later changes come by themselves. */
export function applyPrefs(): void {
  const { theme, textSize } = prefs();
  if (mark("data-theme", theme === "system" ? null : theme)) tellTheme();
  mark("data-text", textSize === "normal" ? null : textSize);
  const bars = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
  const ground = bars && getComputedStyle(document.documentElement).getPropertyValue("--qd-ground").trim();
  if (ground) bars.content = ground;
}

const asks = (query: string) => globalThis.matchMedia?.(query);

asks("(prefers-color-scheme: light)")?.addEventListener("change", () => {
  if (pref("theme") !== "system") return;
  tellTheme();
  applyPrefs();
});

/** Whether the device asks for reduced motion. */
export function reducedMotion(): boolean {
  return asks("(prefers-reduced-motion: reduce)")?.matches === true;
}

/** Whether an element may stay for the length of an animation: no reduced motion, and no automation that would wait for it. */
export function motionOK(): boolean {
  return !isAutomated && !reducedMotion();
}
