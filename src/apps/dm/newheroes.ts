// Heroes that arrive by link, and the sheet that shows them before they join or bring a card up to date.
import { ABILS, fmtMod } from "../../catalogue/data/abilities";
import { button, el, h } from "../../core/elements";
import { oneOf } from "../../core/fields";
import { loadLate } from "../../core/late";
import { cleanList, record, text } from "../../core/read";
import { counted } from "../../core/words";
import type { LinkEnvelope } from "../../link/link";
import type { Handled } from "../shared/linkui";
import { beginAt, openSheet, shell, toast } from "../shared/shell";
import { figures, playedLine } from "./party";
import { cleanCard, freshId } from "./records";
import { S, save } from "./store";
import type { HeroCard } from "./types";

const MOST = 30;

/** Takes a Player's character. */
export async function receiveCharacter({ payload }: LinkEnvelope): Promise<Handled> {
  const { cardFromCharacter } = await loadLate(() => import("./derive"), "cardFromCharacter");
  const made = await cardFromCharacter(payload);
  if (!made.ok) return made;
  setTimeout(review, 0, [made.card], "From Kestrelon Player", made.took); // once the sheet that brought it has closed
  return { ok: true };
}

/** Takes the party of another DM device. */
export function receiveParty({ payload }: LinkEnvelope): Handled {
  const { heroes, campaign } = record(payload);
  const cards = cleanList(heroes, MOST, cleanCard);
  if (!cards.length) return { ok: false, error: "That party link holds no heroes this app can read." };
  const from = text(campaign, 80);
  setTimeout(review, 0, cards, from ? `A party from "${from}"` : "A party", []);
  return { ok: true };
}

/** A hero who arrived, with the card of the party that may be the same hero's. */
interface Arrival {
  card: HeroCard;
  known: HeroCard | undefined;
  isUpdate: boolean; // the known card takes the new numbers
}

const nameKey = ({ name }: HeroCard) => name.trim().toLowerCase();

const sameHero = (card: HeroCard) => (other: HeroCard) =>
  (card.srcId !== "" && card.srcId === other.srcId) || nameKey(card) === nameKey(other);

/** Shows who arrived. Nobody joins before the DM says so. */
function review(cards: readonly HeroCard[], origin: string, took: readonly string[]): void {
  const arrivals = cards.map((card): Arrival => {
    const known = S.party.find(sameHero(card));
    return { card, known, isUpdate: known !== undefined };
  });
  const [first] = arrivals;
  const only = arrivals.length === 1 ? first : null;
  const verb = !only ? "Add them" : only.known ? "Add" : "Add to the party";

  const { body } = openSheet(
    only ? `Add ${only.card.name}?` : `Add ${cards.length} heroes?`,
    (body, close) => {
      const add = () => {
        const told = take(arrivals);
        close();
        shell()?.go("party");
        toast(told, { kind: "ok" });
      };
      body.classList.add("jw-stack");
      body.append(
        el("p", "jw-prose", `${origin}. This is what the card will hold - nothing is added until you choose.`),
        ...arrivals.map((arrival) => arrivalCard(arrival, took)),
        h("div", { class: "jw-foot" }, [button("Cancel", close), button(verb, add, "primary")]),
      );
    },
    { wide: true },
  );
  beginAt(body.querySelector<HTMLElement>(".jw-foot > .primary"));
}

function arrivalCard(arrival: Arrival, took: readonly string[]): HTMLElement {
  const { card, known } = arrival;
  const saves = ABILS.flatMap((key) => ["  ", el("span", null, `${key.toUpperCase()} ${fmtMod(card.saves[key])}`)]);
  const made = h("section", { class: "dm-hero dm-arrival" }, [
    el("h3", null, card.name),
    el("p", "jw-meta", playedLine(card)),
    figures(card),
    h("p", { class: "num dm-saves-line" }, ["Saves", ...saves]),
  ]);
  if (took.length) {
    made.append(
      h(
        "ul",
        { class: "dm-bullets" },
        took.map((sentence) => el("li", null, sentence)),
      ),
    );
  }
  if (known) {
    made.append(
      el("p", "told", `${known.name} is already in the party. Update that card with these numbers, or keep both?`),
      oneOf(
        `What to do with ${card.name}`,
        [
          [true, `Update ${known.name}`],
          [false, "Keep both"],
        ],
        true,
        (isUpdate) => {
          arrival.isUpdate = isUpdate;
        },
      ),
    );
  }
  return made;
}

/** Adds the heroes and brings cards up to date; answers what was done. */
function take(arrivals: readonly Arrival[]): string {
  let updated = 0;
  let added = 0;
  for (const { card, known, isUpdate } of arrivals) {
    const at = known && isUpdate ? S.party.indexOf(known) : -1;
    const old = S.party[at]; // gone when another of them took its place: then both stay
    if (old) {
      S.party[at] = { ...card, id: old.id, notes: card.notes || old.notes };
      updated += 1;
    } else {
      const isTaken = S.party.some(({ id }) => id === card.id);
      S.party.push(isTaken ? { ...card, id: freshId("h") } : card);
      added += 1;
    }
  }
  save("party");
  const counts = [
    added && `${counted(added, "hero", "heroes")} added`,
    updated && `${counted(updated, "card")} updated`,
  ];
  return `${counts.filter(Boolean).join(", ")}.`;
}
