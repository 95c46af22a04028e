// The faces of every roll: drawn at random, or typed by a player who rolls real dice.
import { loadLate } from "./late";
import type { BoxOptions, EntryAnswer } from "./physdice/box";
import { type DiceSource, randomFaces } from "./physdice/entry";

export type { BoxOptions, EntryAnswer } from "./physdice/box";
export * from "./physdice/entry";

/** Storage key of the switch. */
export const PHYS_KEY = "kestrelon_physdice_v1";
/** The roll log's mark for typed dice, as markup. */
export const PHYS_TAG = ' <span class="rl-phys">🎲 physical</span>';

// ---------------------------------------------------------------- the entry box

type Box = typeof import("./physdice/box");

let box: Box | null = null;

/** The box comes once the page stands: few players roll real dice. Who does has it at once, before the table may go away. */
async function loadBox(): Promise<Box> {
  box ??= await loadLate(() => import("./physdice/box"), "obtainDice");
  return box;
}

const OPENING = 4000; // ms, also on a slow phone

if (globalThis.document) {
  setTimeout(() => loadBox().catch(() => {}), isPhysical() ? 0 : OPENING); // the first roll tries again, and says so
}

/** Opens the entry box and cancels one that is open. Null also when it could not be loaded. */
export async function obtainDice(parsed: DiceSource, opts: BoxOptions = {}): Promise<EntryAnswer> {
  try {
    // Without a wait where there is none: a phone shows its keyboard only for the very press.
    return await (box ?? (await loadBox())).obtainDice(parsed, opts);
  } catch (failure) {
    console.error("[dice] the box for real dice did not open", failure);
    return null;
  }
}

/** Cancels the open entry box; false when none is open. Back calls this first. */
export function cancelOpen(): boolean {
  return box?.cancelOpen() ?? false;
}

/** How a roll gets its faces. */
export interface FaceOptions extends BoxOptions {
  ask?: boolean; // open the box whatever the switch says
  digital?: boolean; // never open it; wins over `ask`
}

/** The faces of one roll. */
export interface DiceFaces {
  faces: number[][]; // a list a term, in order; two d20s in one list for advantage or disadvantage
  phys: boolean; // typed from real dice
  summed: number[]; // indexes of the terms typed as one sum, whose faces merely add up to it
  rest: boolean; // the user let the app roll this one and the rest
}

/** Whether this device's player types real dice; false when storage refuses. */
export function isPhysical(): boolean {
  try {
    return localStorage.getItem(PHYS_KEY) === "1";
  } catch {
    return false; // the app rolls, as on a new device
  }
}

/** Says whether this device's player types real dice; a storage that refuses changes nothing. */
export function setPhysical(on: boolean): void {
  try {
    if (on) localStorage.setItem(PHYS_KEY, "1");
    else localStorage.removeItem(PHYS_KEY);
  } catch {
    // The switch stays as it was, and whoever shows it reads it again.
  }
}

/** The roll log's mark for a result, as markup; "" for dice that were not typed. */
export function physTag(got: Pick<DiceFaces, "phys" | "summed"> | null | undefined): string {
  if (!got?.phys) return "";
  const summed = ' <span class="rl-phys">(a sum was typed; the dice shown add up to it)</span>';
  return PHYS_TAG + (got.summed.length ? summed : "");
}

/** The faces of one roll, typed or random as the device's switch says; null when the box was cancelled. Never rejects. */
export async function getFaces(parsed: DiceSource, opts: FaceOptions = {}): Promise<DiceFaces | null> {
  const random = (rest: boolean) => ({ faces: randomFaces(parsed, opts), phys: false, summed: [], rest });
  if (opts.digital || !(opts.ask || isPhysical())) return random(false);
  const answer = await obtainDice(parsed, opts);
  if (!answer) return null;
  return answer.digital
    ? random(!!answer.rest)
    : { faces: answer.faces, phys: true, summed: answer.summed, rest: false };
}

/** Several rolls asked one after another; null for all of them as soon as one box is cancelled. */
export async function getFacesEach(
  items: readonly { parsed: DiceSource; opts?: FaceOptions }[],
): Promise<DiceFaces[] | null> {
  const got: DiceFaces[] = [];
  for (const [i, { parsed, opts }] of items.entries()) {
    const asked: FaceOptions = { ...opts, rest: i < items.length - 1 };
    if (got.some((faces) => faces.rest)) asked.digital = true;
    const faces = await getFaces(parsed, asked);
    if (!faces) return null;
    got.push(faces);
  }
  return got;
}
