// The open character as the rules work it out: once after each change, for every screen that shows it.
import { loadLate } from "../../../core/late";
import { type Drawn, painted, type Repaint } from "../../../core/repaint";
import { loadRefs } from "../../../rules/refs";
import { sheetKey } from "../../../rules/sheetkey";
import type { RulesRefs, Sheet } from "../../../rules/types";
import { char, fire, onChar } from "./app";

/** What works a sheet out. As large as the rest of a first page, so it comes with the first character. */
let rules: typeof import("../../../rules/sheet") | null = null;
let refs: RulesRefs | null = null; // as they last arrived
let made: { s: Sheet; key: string } | null = null;
let isFresh = false; // nothing was reported since the last look
let reading: Promise<boolean> | null = null;

/**
 * The open character's sheet: the same one again until something changes that the rules read. Null without a character, and
 * until the rules have arrived. Throws as `buildSheet` does.
 */
export function derived(): Sheet | null {
  if (!char || !rules || !refs) return null;
  if (isFresh && made?.s.char === char) return made.s;
  const key = sheetKey(char);
  if (made?.s.char !== char || made.key !== key) made = { s: rules.buildSheet(char, refs), key };
  isFresh = true;
  return made.s;
}

/** The lists that the rules are read from, as they last arrived; null until then. */
export function rulesNow(): RulesRefs | null {
  return refs;
}

/** Has the character looked at again when its sheet is next asked for. Every report of an edit does this. */
export function lookAgain(): void {
  isFresh = false;
}

onChar(lookAgain);

/** Reads the rules again, which costs nothing while they stand. Answers whether they are others than before; never rejects. */
export function renewRules(): Promise<boolean> {
  reading ??= readRules()
    .catch((failure) => {
      console.error("[player] the rules did not load", failure);
      return false; // the next repaint asks again
    })
    .finally(() => {
      reading = null;
    });
  return reading;
}

async function readRules(): Promise<boolean> {
  // Both at once: a slow line has a phone wait for each.
  const [loaded, next] = await Promise.all([
    rules ?? loadLate(() => import("../../../rules/sheet"), "buildSheet"),
    loadRefs(),
  ]);
  rules = loaded;
  const isNews = !refs || Object.entries(next).some(([list, rows]) => refs?.[list as keyof RulesRefs] !== rows);
  refs = next;
  if (isNews) made = null;
  return isNews;
}

/** To be told when something beside the lists changed that the rules read: every screen is drawn again, though nothing was edited. */
export function rulesChanged(): void {
  made = null;
  fire("edit");
}

/**
 * Fills an element from the open character, as `painted` does, and again after every change of it while the element is on the
 * page. For what stands in a sheet; a tab is a `sheetTab`. `failed` draws why the character cannot be worked out.
 */
export function followed(host: HTMLElement, draw: (s: Sheet) => Drawn, failed?: (why: string) => Drawn): Repaint {
  const sheetOrWhy = (): Sheet | string | null => {
    if (!failed) return derived();
    try {
      return derived();
    } catch (failure) {
      return failure instanceof Error ? failure.message : `${failure}`;
    }
  };
  const repaint = painted(host, () => {
    const s = sheetOrWhy();
    if (typeof s === "string") return failed?.(s) ?? [];
    return s ? draw(s) : [];
  });
  const end = onChar(() => (host.isConnected ? repaint() : end()));
  void renewRules().then((isNews) => isNews && repaint());
  return repaint;
}
