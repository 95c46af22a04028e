// A hero's classes as one line to type. Pure.
import type { HeroClass } from "../types";

/** "Fighter 3 / Wizard 2"; "" for a card that nobody filled in. */
export const classText = (classes: readonly HeroClass[]): string =>
  classes.map(({ name, level }) => (name || level > 1 ? `${name} ${level}`.trim() : "")).join(" / ");

/** The classes that a line names, each with the one or two digits at its end as its level, 1 without any. */
export function parseClasses(text: string): HeroClass[] {
  const classes = text
    .split("/")
    .map((piece) => {
      const [, name = "", level = "1"] = /^(.*?)(\d{1,2})?\s*$/s.exec(piece) ?? [];
      return { name: name.trim().slice(0, 40), level: Math.min(Math.max(Number(level), 1), 20) };
    })
    .filter(({ name, level }) => name || level > 1)
    .slice(0, 6);
  return classes.length ? classes : [{ name: "", level: 1 }];
}
