// A hero in one line.
import type { HeroSource, SoloHero } from "../store";

const SOURCES: Readonly<Record<HeroSource, string>> = {
  player: "from Kestrelon Player",
  pregen: "ready-made",
  quick: "quick hero",
};

/** Ancestry, class, level and where the hero comes from, in one line. */
export function heroLine({ character, source }: SoloHero): string {
  const { race, cls, level } = character;
  return [race, cls && `${cls} ${level || 1}`, SOURCES[source]].filter(Boolean).join(" · ");
}
