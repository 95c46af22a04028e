// A hero's classes as one line to type. Pure.
import type { HeroClass } from "../types";

/** "Fighter 3 / Wizard 2"; "" for a card that nobody filled in. */
export const classText = (classes: readonly HeroClass[]): string =>
  classes.map(({ name, level }) => (name || level > 1 ? `${name} ${level}`.trim() : "")).join(" / ");

/** The level before its class: "level 2 wizard", "2 wizard". */
const AHEAD = /^\s*(?:(?:level|lvl|lv)\b\.?\s*)?(\d{1,2})\s+(\D+)$/i;

/** The word between a class and its level: "wizard level 2". */
const WORD = /(?:^|[\s,]+)(?:level|lvl|lv)\.?\s*$/i;

/** The classes that a line names, each with the one or two digits at its end as its level, 1 without any. */
export function parseClasses(text: string): HeroClass[] {
  const classes = text
    .split("/")
    .map((piece) => {
      const [, first, after = ""] = AHEAD.exec(piece) ?? [];
      const [, before = "", last] = /^(.*?)(\d{1,2})?\s*$/s.exec(piece) ?? [];
      const name = first ? after : last ? before.replace(WORD, "") : before;
      const level = Number(first ?? last ?? 1);
      return { name: name.trim().slice(0, 40), level: Math.min(Math.max(level, 1), 20) };
    })
    .filter(({ name, level }) => name || level > 1)
    .slice(0, 6);
  return classes.length ? classes : [{ name: "", level: 1 }];
}
