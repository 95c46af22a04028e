// What each step of the build shows, and the summary of everything a character is.
import { uaCount } from "../../../catalogue/data";
import { button, card, el, h, hint, row } from "../../../core/elements";
import { dropDown, textField } from "../../../core/fields";
import { subraceRequired } from "../../../rules/tables";
import type { BuildIssue, BuildStep, RulesRefs, Sheet } from "../../../rules/types";
import { savedPlayerName } from "../app/about/name";
import { derived, renewRules } from "../app/derived";
import { edit } from "../app/edit";
import { sheetWarnings } from "../app/frame";
import { hooks } from "../app/hooks";
import { markDirtySilently } from "../app/save";
import { closeSheet, sheet, toast } from "../app/sheets";
import { attacksCard } from "../fight/weapons";
import { charOptionsCard } from "../play/charoptions";
import { defenseCard } from "../play/defensecard";
import { choiceStep } from "./choicestep";
import { backgroundDetail, classDetail, raceDetail, subraceDetail } from "./details";
import { featGrant, featGrantRow, paintFeatStep } from "./feats";
import { startGearCard } from "./gear";
import { bonusCantripCard, bonusCantripFor, raceGrantPicker } from "./grantspells";
import { suggestName } from "./names";
import { activeSteps, stepDone } from "./order";
import { backgroundRow, classRow, multiclassNote, raceRow, subclassRow, subraceRow } from "./origin";
import { pcClassRows } from "./picks";
import { pickPortrait } from "./portrait";
import { paintRandom } from "./random";
import { abilityCard } from "./scores";
import { expertiseCard, skillCard } from "./skills";
import { paintSpellStep } from "./spells";
import { detailsBlock } from "./steps/details";

/** Fills `pane` with a step's page. `first`: it opens the character's order and so offers a random build too. */
export function paintStep(pane: HTMLElement, refs: RulesRefs, s: Sheet, id: BuildStep, first: boolean, go: Go): void {
  const paint = PAGES[id] ?? reviewPage;
  paint(pane, s, refs, go);
  if (first) paintRandom(pane, refs, s);
}

/** Leads to another step. */
export type Go = (id: BuildStep) => void;

type Page = (pane: HTMLElement, s: Sheet, refs: RulesRefs, go: Go) => void;

const PAGES: Partial<Record<BuildStep, Page>> = {
  race: racePage,
  class: classPage,
  abilities: (pane, s) =>
    pane.append(
      hint(
        "Standard array is the safest start; point buy trades 27 points for 8–15 scores; manual is for a DM who rolled.",
      ),
      abilityCard(s),
    ),
  background: backgroundPage,
  feats: (pane, s, refs) => paintFeatStep(pane, refs, s),
  skills: skillPage,
  spells: paintSpellStep,
  gear: gearPage,
  name: namePage,
};

/** The record of a choice, under it. */
function preview(fill: (box: HTMLElement) => void): HTMLElement {
  const made = el("div", "preview");
  fill(made);
  return made;
}

// ---------------------------------------------------------------- origins

function racePage(pane: HTMLElement, s: Sheet, refs: RulesRefs): void {
  const { race, subrace, raceGrant } = s;
  pane.append(raceRow(refs, s));
  sheetWarnings(pane, s, "race", true);
  if (race?.subraces?.length) pane.append(subraceRow(refs, s));
  if (s.sizeOptions.length > 1) pane.append(sizeRow(s));
  const feat = featGrant(race) ?? featGrant(subrace);
  if (feat) pane.append(featGrantRow(refs, s, feat));
  const bonus = bonusCantripFor(s, "race");
  if (bonus) pane.append(bonusCantripCard(s, bonus, null));
  if (raceGrant && hasSpells(raceGrant) && !(subraceRequired(race) && !subrace)) {
    const later = raceGrant.later.map(({ name, lv }) => `${name} at level ${lv}`);
    pane.append(
      card(
        `${raceGrant.title} spells`,
        raceGrantPicker(s),
        ...(later.length ? [hint(`Later: ${later.join(", ")}.`)] : []),
      ),
    );
  }
  choiceStep(pane, s, "race");
  if (!race) return;
  pane.append(
    preview((box) => {
      raceDetail({ ...race, speed: subrace?.speed ?? race.speed }, box);
      if (!subrace) return;
      box.append(el("h4", null, subrace.name));
      subraceDetail(subrace, box);
    }),
  );
}

const hasSpells = ({ fixed, picks, needBlock, abilityOptions, later }: NonNullable<Sheet["raceGrant"]>): boolean =>
  fixed.length + picks.length + later.length + (abilityOptions?.length ?? 0) > 0 || needBlock;

function sizeRow(s: Sheet): HTMLElement {
  const pick = (size: string) =>
    void edit((c) => {
      c.size = size;
    }, s);
  const sizes = s.sizeOptions.map((size) => [size, size] as const);
  return h("label", { class: "field" }, [el("span", null, "Size"), dropDown("size", sizes, s.size, pick)]);
}

function classPage(pane: HTMLElement, s: Sheet, refs: RulesRefs): void {
  const listed = pcClassRows(refs.classes);
  const playtest = uaCount(listed);
  const more = playtest ? `, plus ${playtest} unreleased playtest versions (show UA in the picker).` : ".";
  pane.append(
    hint(
      `Your class sets hit die, saving throws, proficiencies and, for casters, how spells work. ${listed.length - playtest} are available across both printings${more}`,
    ),
    classRow(refs, s),
  );
  sheetWarnings(pane, s, "class", true);
  const { cls } = s;
  const level = s.classEntries[0]?.level || s.level;
  const subclass = cls && level >= s.subclassLevel ? subclassRow(s) : null;
  const mix = multiclassNote(s);
  pane.append(...[subclass, mix].filter((one) => one !== null));
  choiceStep(pane, s, "class");
  if (cls) pane.append(preview((box) => classDetail(cls, box)));
}

function backgroundPage(pane: HTMLElement, s: Sheet, refs: RulesRefs): void {
  const { bg } = s;
  const printing = bg ? (bg.edition ?? "classic") : s.char.edition;
  pane.append(
    hint(
      printing === "classic"
        ? "A background grants skill proficiencies (they stack on top of your class picks), tools and languages."
        : "A background gives you +2/+1 (or +1/+1/+1) to three abilities it names, an Origin feat, two skills, a tool, and starting equipment. Your two extra languages are chosen here too.",
    ),
    backgroundRow(refs, s),
  );
  sheetWarnings(pane, s, "background", true);
  choiceStep(pane, s, "background");
  if (bg) pane.append(preview((box) => backgroundDetail(bg, box)));
}

// ---------------------------------------------------------------- skills

function skillPage(pane: HTMLElement, s: Sheet): void {
  const expertise = expertiseCard(s);
  const own = skillCard(s);
  pane.append(own, ...(expertise ? [expertise] : []));
  choiceStep(pane, s, "skills");
  // The list of skills is long: nobody would look for another one behind it.
  const cards = [...pane.querySelectorAll(".choice-card")];
  const owed = s.pendingChoices.filter(({ step, missing }) => step === "skills" && missing > 0);
  for (const { label } of owed) {
    const made = cards.find((one) => one.firstElementChild?.textContent === label);
    if (made) own.before(button(`${label} ›`, () => made.scrollIntoView({ block: "center" }), "block"));
  }
}

// ---------------------------------------------------------------- gear

/** Every edit draws the step again; the attacks have nothing more to ask for. */
const drawnAnyway = () => {};

function gearPage(pane: HTMLElement, s: Sheet): void {
  const nothing = button("Nothing to add", () =>
    edit((c) => {
      c.gearChosen = true;
    }, s),
  );
  nothing.ariaPressed = `${s.char.gearChosen === true}`;
  const told = hint("Starting with no armor or weapons? Say so and this step is done.");
  told.classList.add("wide");
  pane.append(
    hint(
      "Take your starting equipment, then adjust what you wear and wield. Armor sets AC; weapons become tap-to-roll attack rows on the Sheet and Traits tabs.",
    ),
    startGearCard(s),
    defenseCard(s),
    attacksCard(s, drawnAnyway),
    row(nothing, told),
  );
}

// ---------------------------------------------------------------- name

function namePage(pane: HTMLElement, s: Sheet): void {
  const { char: c } = s;
  const open = activeSteps(s).filter(({ id }) => id !== "name" && id !== "review" && !stepDone(s, id));
  const labels = open.map(({ label }) => label).join(", ");
  const name = textField("Name", c.name, (text, field) => takeName(text, field, s), {
    placeholder: "what are they called?",
    autocapitalize: "words",
    autocomplete: "off",
    class: "wide",
  });
  const suggest = button("Suggest", () => {
    name.value = suggestName(c.race);
    name.dispatchEvent(new Event("change"));
  });
  suggest.title = "suggest a name";
  const picture = button(c.portrait ? "Change picture" : "Add picture", () => void pickPortrait());
  pane.append(
    hint(
      labels
        ? `Still open: ${labels}. Name them now if you like - Review lists what is left.`
        : "Everything else is chosen. Name them, and say who is playing them if the table wants it.",
    ),
    h("div", { class: "field" }, [el("span", null, "Name"), h("div", { class: "row" }, [name, suggest])]),
    playerField(s),
    row(picture, ...(c.portrait ? [h("img", { class: "portrait", src: c.portrait, alt: "" })] : [])),
  );
}

function takeName(text: string, field: HTMLInputElement, s: Sheet): void {
  const name = text.trim();
  if (!name) field.value = s.char.name;
  else if (hooks.nameCharacter) void hooks.nameCharacter(name);
  else
    edit((c) => {
      c.name = name;
    }, s);
}

/** Who plays the character: what this phone was told, until the player says otherwise. */
function playerField(s: Sheet): HTMLElement {
  const { char: c } = s;
  const known = c.player ? "" : savedPlayerName().trim().slice(0, 40);
  if (known) {
    c.player = known;
    markDirtySilently();
  }
  const keep = (text: string) =>
    void edit((open) => {
      open.player = text.slice(0, 40);
    }, s);
  const field = textField("Player", c.player, keep, { maxlength: 40, autocapitalize: "words" });
  return h("label", { class: "field" }, [el("span", null, "Player"), field]);
}

// ---------------------------------------------------------------- review

/** One thing that is missing, and what to do about it. */
export function missingWords({ msg }: Pick<BuildIssue, "msg">, fix: string): (Node | string)[] {
  return [el("b", null, msg), fix && ` ${fix}`];
}

function reviewPage(pane: HTMLElement, s: Sheet, _refs: RulesRefs, go: Go): void {
  const steps = activeSteps(s);
  const missing = s.issues.map((issue) => {
    const to = steps.find(({ id }) => id === issue.step);
    const way = to && button(`${to.label} ›`, () => go(to.id), "quiet small");
    return h("li", { class: "missing" }, [...missingWords(issue, issue.fix), " ", way]);
  });
  pane.append(
    h("div", { class: "review" }, [
      detailsBlock(s),
      missing.length
        ? h("ul", { class: "missings" }, missing)
        : el("p", "missings", "Nothing is missing. This character is ready for the table."),
    ]),
    charOptionsCard(true),
  );
}

// ---------------------------------------------------------------- from the name's menu

/** Opens the summary of the whole character as a sheet of its own; says itself why it could not. */
export async function openCharacterDetails(): Promise<void> {
  await renewRules();
  try {
    const s = derived();
    if (!s) return;
    sheet("Character details", (body) => {
      const build = () => {
        closeSheet();
        hooks.openBuild?.(null);
      };
      body.append(
        hint(
          "Everything chosen for this character. Kept off the play sheet on purpose — the Sheet tab carries what a round needs, this carries the rest.",
        ),
        detailsBlock(s),
        button("Open the guided build", build, "block"),
      );
    });
  } catch (failure) {
    toast(`could not read this character: ${failure instanceof Error ? failure.message : failure}`, "bad");
  }
}
