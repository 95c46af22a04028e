// The Sheet tab's way to the next level, and back from this one.
import { button, card, hint, row } from "../../../core/elements";
import type { Sheet } from "../../../rules/types";
import { sheetWarnings } from "../app/frame";
import { hooks } from "../app/hooks";
import { levelDown } from "./levelcommit";
import { featuresAt, spellDeltaSummary } from "./levelread";

/** The card that names the level, what the next one brings, and the ways to both sides. */
export function levelCard(s: Sheet): HTMLElement {
  const down = button("− Level down", () => levelDown(s), "small");
  down.ariaLabel = "Reduce this character's level by one";
  const ways = row(
    down,
    button("Level up →", () => hooks.levelUp?.()),
  );
  ways.classList.add("spread");
  const made = card(`Level ${s.level}`, ways);
  const next = (s.classEntries[0]?.level ?? s.level) + 1;
  if (s.cls && next <= 20) made.append(hint(nextWords(s, next)));
  sheetWarnings(made, s, "class");
  return made;
}

/** What the first class's next level brings. */
function nextWords(s: Sheet, next: number): string {
  const gained = featuresAt(s.cls, s.subclass, next);
  const names = gained.flatMap(({ name, slot }) => (slot || !name ? [] : [name])).join(", ");
  const whose = s.classEntries.length > 1 ? `${s.cls?.name} ` : "";
  const increase = s.asiLevels.includes(next) ? " · ASI or feat" : "";
  const features = names || (gained.length ? "new class features" : "no new features");
  return `Next ${whose}level: ${features}${increase}${spellDeltaSummary(s, next)}`;
}
