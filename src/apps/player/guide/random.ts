// A species, a class and a background at random; scores, skills, spells and the name stay the player's.
import { catalogue, editionOf } from "../../../catalogue/data";
import type { CatalogueRow, Edition } from "../../../catalogue/rows";
import { pick } from "../../../core/chance";
import { button, card, hint } from "../../../core/elements";
import { check } from "../../../core/fields";
import { counted } from "../../../core/words";
import { subraceRequired } from "../../../rules/tables";
import type { RulesRefs, Sheet } from "../../../rules/types";
import { edit } from "../app/edit";
import { confirmSheet, toast } from "../app/sheets";
import { dropStartGear } from "./gear";
import { pcClassRows, spellCount, takeBackground, takeClass, takeRace, takeSubrace } from "./picks";
import { CORE_BOOK } from "./startkit";

/** Whether a roll draws from every book, for as long as the page lives. */
let isFromAll = false;

/** Adds the card that offers a random build to a step's page. */
export function paintRandom(pane: HTMLElement, refs: RulesRefs, s: Sheet): void {
  pane.append(
    card(
      "Randomize",
      hint(
        "Picks a race, a class and a background for you, at random, replacing anything chosen for those three. Ability scores and the name stay yours; a new class clears the skills and spells chosen for the old one.",
      ),
      button("Randomize race, class and background", () => ask(refs, s), "block"),
      check("Include every book (unticked: the Player's Handbook only)", isFromAll, (isOn) => {
        isFromAll = isOn;
      }),
    ),
  );
}

/** Rolls at once where there is nothing to lose. */
function ask(refs: RulesRefs, s: Sheet): void {
  const { char: c, spellClassKeys } = s;
  const picks = [c.race, c.cls, c.background].filter(Boolean).length;
  const [spells, skills] = [spellCount(c, spellClassKeys), c.skills.length];
  const lost = [spells && counted(spells, "spell"), skills && counted(skills, "class skill")].filter(Boolean);
  const roll = () => randomBuild(refs, s);
  if (!picks && !lost.length) return void roll();
  const what =
    picks === 3 ? "all three" : picks ? `your ${counted(picks, "existing choice")}` : "race, class and background";
  const text = lost.length ? `A new class also clears ${lost.join(" and ")}.` : "";
  confirmSheet({ title: `Replace ${what} with random ones?`, text, yes: "Randomize" }, roll);
}

/** Takes all three for the open character, with a subrace where one is needed; the starting equipment goes back. */
export function randomBuild(refs: RulesRefs, s: Sheet): void {
  const { races, classes, backgrounds } = refs;
  if (!races.length || !classes.length || !backgrounds.length) return void toast("reference data is still loading");
  const others = s.classEntries.slice(1).map(({ name }) => name);
  const printing = s.char.edition === "classic" ? "classic" : "one";
  const open = pcClassRows(classes).filter(({ name }) => !others.includes(name));
  const cls = pick(rollRows(open, printing, isFromAll));
  const from = cls ? editionOf(cls) : printing;
  const race = pick(rollRows(races, from, isFromAll));
  const background = pick(rollRows(backgrounds, from, isFromAll));
  if (!race || !cls || !background) {
    const slot = !race ? "race" : !cls ? "class" : "background";
    return void toast(`nothing to roll: the ${slot} picker has no ${slot} to offer this character`);
  }
  const subrace = subraceRequired(race) ? pick(catalogue(race.subraces)) : undefined;

  const rolled = edit((c) => {
    takeRace(c, race);
    if (subrace) takeSubrace(c, subrace);
    takeClass(c, cls, s.spellClassKeys);
    takeBackground(c, background);
    c.abilityPicks = {};
    dropStartGear(c);
  }, s);
  if (!rolled) return;
  const who = [rolled.race, rolled.subrace, rolled.cls].filter(Boolean).join(" ");
  toast(`Rolled a ${who}. Abilities, skills and the name are still yours.`);
}

/** What a roll draws from: the picker's rows for that printing, of its core books alone unless `allBooks` or there are none. */
export function rollRows<Row extends CatalogueRow>(list: readonly Row[], printing: Edition, allBooks: boolean): Row[] {
  const listed = catalogue(list, { edition: printing });
  const core = allBooks
    ? []
    : listed.filter(({ source }) => CORE_BOOK[printing].includes((source ?? "").toUpperCase()));
  return core.length ? core : listed;
}
