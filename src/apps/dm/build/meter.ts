// How hard a fight is: a ruler with five fields, filled as far as the fight reaches.
import { el, h } from "../../../core/elements";
import { fill } from "../../../core/repaint";
import { counted } from "../../../core/words";
import { DANGERS, type EncounterRating } from "../encmath";
import { S } from "../store";
import { grouped, heroCount, partyLevels } from "./desk";

/** How far the fight reaches on a ruler of five equal fields. */
export function reachOf({ adjusted, thresholds }: Pick<EncounterRating, "adjusted" | "thresholds">): number {
  const deadly = thresholds[3];
  const edges = [0, ...thresholds, Math.max(1.5 * deadly, deadly + 1)];
  const field = Math.max(
    0,
    edges.slice(0, 5).findLastIndex((from) => adjusted >= from),
  );
  const [from = 0, to = 0] = edges.slice(field);
  return field + Math.min(1, (adjusted - from) / Math.max(1, to - from));
}

/** The ruler with what it says. */
export function difficultyMeter(): { node: HTMLElement; show: (rating: EncounterRating) => void } {
  const headline = h("header", { "aria-live": "polite" });
  const node = h("div", { class: "dm-meter" }, [headline]);
  const show = (rating: EncounterRating) => {
    const { base, mult, adjusted, idx, count, thresholds } = rating;
    const [easy, medium, hard, deadly] = thresholds;
    const isEmpty = !base;
    const word = DANGERS[idx] ?? "";
    const said = [isEmpty ? "Empty" : word, isEmpty ? "" : `${grouped(adjusted)} adjusted XP`];
    // Said again only when it changed.
    if (headline.textContent !== said.join(""))
      headline.replaceChildren(el("b", null, said[0]), el("span", null, said[1]));

    const track = h(
      "div",
      {
        class: isEmpty ? "dm-track none" : "dm-track",
        style: `--at: ${reachOf(rating).toFixed(3)}`,
        role: "img",
        "aria-label": `Difficulty: ${isEmpty ? "no monsters" : word}. Easy from ${easy}, medium from ${medium}, hard from ${hard}, deadly from ${deadly} adjusted XP.`,
      },
      DANGERS.map((danger, i) => el("span", !isEmpty && i === idx ? "on" : null, danger)),
    );
    const budget = `Budget: easy ${grouped(easy)} · medium ${grouped(medium)} · hard ${grouped(hard)} · deadly ${grouped(deadly)}`;
    const heroes = heroCount(partyLevels().length) + (S.party.length ? "" : " (assumed)");
    const sum = `${grouped(base)} XP x ${mult} for ${counted(count, "monster")} against ${heroes}. The party earns ${grouped(base)} XP.`;
    fill(node, [headline, track, el("p", null, budget), ...(isEmpty ? [] : [el("p", null, sum)])]);
  };
  return { node, show };
}
