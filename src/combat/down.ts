// Characters at 0 hit points: dying, stable or dead.

import type { CharacterRecord } from "../character/types";

/** A character at 0 hit points, or dead. */
export interface DownState {
  dead: boolean; // by death saves, massive damage or exhaustion
  stable: boolean; // makes no more death saves
  s: number; // successful ones, 0 to 3
  f: number; // failed ones, 0 to 3
  cause: "saves" | "massive" | ""; // what the sheet says that it died of
}

/** Whether a character has no hit points left. */
export const atZero = (ch: CharacterRecord | null | undefined) => typeof ch?.hp?.cur === "number" && ch.hp.cur <= 0;

const saves = (n: unknown) => Math.min(3, Math.max(0, Math.trunc(Number(n)) || 0));

/** How a character is down or dead; null while it is up. */
export function downOf(ch: CharacterRecord | null | undefined): DownState | null {
  if (!ch) return null;
  const [s, f] = [saves(ch.hp?.deathSaves?.s), saves(ch.hp?.deathSaves?.f)];
  const zero = atZero(ch);
  const dead = (zero && f === 3) || Math.trunc(Number(ch.exhaustion ?? 0)) >= 6;
  if (!zero && !dead) return null;
  return { dead, stable: !dead && s === 3, s, f, cause: ch.hp?.deathCause ?? "" };
}

/** The turn bar's words for a character that is down, and the same to be read aloud; null while the character is up. */
export function downBarText(down: DownState | null, mine: boolean): { text: string; aria: string } | null {
  if (!down) return null;
  if (down.dead) return { text: "DEAD", aria: "You are dead" };
  if (down.stable) {
    return {
      text: `STABLE (0 HP)${mine ? " · YOUR TURN: end it" : ""}`,
      aria: `You are stable at 0 hit points - no more death saves${mine ? "; it is your turn, with nothing to do but end it" : ""}`,
    };
  }
  return {
    text: `DOWN (0 HP) · saves ${down.s}/3 · fails ${down.f}/3${mine ? " · YOUR TURN" : ""}`,
    aria: `You are down at 0 hit points: ${down.s} death save successes, ${down.f} failures`,
  };
}

/** What the character died of, as a sentence; "" while it lives. */
export function deathCauseText(down: DownState | null): string {
  if (!down?.dead) return "";
  if (down.cause === "massive") {
    return "Massive damage: the damage left after you dropped to 0 hit points reached your hit point maximum.";
  }
  return down.cause === "saves" || down.f === 3 ? "Three failed death saves." : "Exhaustion level 6.";
}
