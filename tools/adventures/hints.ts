// What people type who write their first adventure, and what they mean by it. The reader takes some of it for prose, and of the
// rest it names only the piece that it cannot read, so these hints stand beside its messages.
import { tokens } from "../../src/core/fold";

export interface Hint {
  line: number; // from 1
  text: string;
}

/** Looks at one line, trimmed. `foes` are the names of all creatures. */
type Habit = (line: string, foes: readonly string[]) => string | undefined;

const bracesLeftOut: Habit = (line) =>
  /^(?:rest\s*:\s*(?:short|long)|end\s*:\s*(?:victory|defeat|neutral))$/i.test(line)
    ? `players read this as part of the story. Put it in braces: {${line}}`
    : undefined;

const figuresRunTogether: Habit = (line) => {
  const parts = /^(?:stats|abilities)\s*:/i.test(line) ? line.split(/\s\|\s/) : [];
  const isRun = parts.some((part) => /[,;|]\s*(?:size|type|ac|hp|speed|cr|str|dex|con|int|wis|cha)\b/i.test(part));
  return isRun ? 'part the figures with " | ", or the creature gets the usual ones' : undefined;
};

const effectsRunTogether: Habit = (line) => {
  const list = /(?:^>|[{,])\s*effects?\s*:(.*)/i.exec(line.replace(/\([^()]*\)/g, ""))?.[1] ?? "";
  const next = /,\s*((?:item|flag|cond|gold|xp|hp)\s+[+-]?\w+)/i.exec(list)?.[1];
  return next && `part effects with semicolons: "; ${next}"`;
};

/** "Dire Wolves" and "dire wolf" are one kind. */
const kindOf = (name: string) => tokens(name).join(" ").replace(/ve\b/g, "f");

const countInFront: Habit = (line, foes) => {
  for (const piece of /[{,]\s*fight\s*:([^,}]*)/i.exec(line)?.[1]?.split("+") ?? []) {
    const [, count, name = ""] = /^(\d{1,2})(?:\s*x)?\s+(.+)$/i.exec(piece.trim()) ?? [];
    const kind = kindOf(name);
    if (count) return `write "${foes.find((foe) => kindOf(foe) === kind) ?? name} x${count}", not "${piece.trim()}"`;
  }
};

const HABITS = [bracesLeftOut, figuresRunTogether, effectsRunTogether, countInFront];

/** Hints for an adventure's text, line by line. */
export function hintsFor(text: string, foes: readonly string[]): Hint[] {
  return text.split(/\r\n|\r|\n/).flatMap((line, at) =>
    HABITS.flatMap((habit) => {
      const hint = habit(line.trim(), foes);
      return hint ? [{ line: at + 1, text: hint }] : [];
    }),
  );
}
