// What the player has answered to the DM's prompts, kept on the device for each character. A DM's window repeats a prompt
// until it hears an answer, and an answer can get lost: a prompt that was dealt with is answered again, never shown again.
import type { MessageOf } from "../../../core/bus/types";
import { bus } from "../app/app";
import { cleanNote, type HitNote } from "./hitnote";
import { hasFields, keptList } from "./kept";

/** An answer to a prompt: a roll that was asked for, a hit, a reaction, a rest. */
export type PromptAnswer = MessageOf<"roll:report" | "hit:ack" | "react:ans" | "rest:taken">;

const done = keptList<{ id: string; answer: PromptAnswer | null }>("done", 300, hasFields());
const later = keptList<HitNote>("later", 100, (note) => cleanNote(note) !== null);

/** Keeps the answer to the prompt of that id; null when the prompt is over without one, which leaves an earlier answer. */
export function keepAnswer(charId: string, promptId: string, msg: PromptAnswer | null): void {
  const rows = done.read(charId);
  const known = rows.find(({ id }) => id === promptId);
  if (known && !msg) return;
  const { _mid, ...answer } = msg ?? {}; // a repeat is another message
  const row = { id: promptId, answer: msg && (answer as PromptAnswer) };
  done.write(charId, [...rows.filter((one) => one !== known), row]);
}

/** Whether a prompt has been dealt with; if it was answered, the answer goes out once more. */
export function answerAgain(charId: string, promptId: string): boolean {
  const known = done.read(charId).find(({ id }) => id === promptId);
  if (known?.answer) bus.send(known.answer);
  return known !== undefined;
}

/** The hits and heals that the player put away and has still to take. */
export function laterNotes(charId: string): HitNote[] {
  return later.read(charId);
}

/** Keeps the hits and heals that the player put away. */
export function keepLater(charId: string, notes: readonly HitNote[]): void {
  later.write(charId, notes);
}
