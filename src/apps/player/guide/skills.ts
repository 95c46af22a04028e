// Class skills and expertise. Whatever else makes a skill proficient is shown, and no class pick is spent on it.
import { SKILLS, type Skill } from "../../../catalogue/data";
import { button, card, el, h, hint, pressable } from "../../../core/elements";
import { secondPress } from "../../../core/hold";
import { counted } from "../../../core/words";
import { EXPERTISE_ID } from "../../../rules/expertise";
import { nameKey, skillName } from "../../../rules/grants";
import { own } from "../../../rules/tables";
import type { ExpertiseGrant, Sheet } from "../../../rules/types";
import { edit } from "../app/edit";
import { modText } from "../app/frame";
import { toast } from "../app/sheets";
import { flipExpertise } from "./picks";

const byName = (id: string) => SKILLS.find((skill) => skill.id === id);

/** How a row is asked for its second action on this device. */
const gesture = (): string => (matchMedia("(pointer: coarse)").matches ? "long-press" : "right-click");

// ---------------------------------------------------------------- class skills

/** The class's skill picks among all eighteen skills. */
export function skillCard(s: Sheet): HTMLElement {
  const { skills } = s.char;
  const { n, from } = s.skillChoice;
  const used = skills.length - s.classSkillsCovered.length;
  const given = s.bg?.skills?.length ? ` · background grants ${s.bg.skills.join(", ")}` : "";
  const isShort = from.length > 0 && from.length < SKILLS.length;
  const hasExpertise = expertiseAllowed(s);
  return card(
    "Skill proficiencies",
    hint(s.cls ? `${used} of ${n} class picks used${given}` : "pick a class first"),
    ...(isShort ? [hint(`${s.cls?.name} may choose from: ${from.map(skillName).join(", ")}`)] : []),
    ...SKILLS.map((skill) => skillRow(s, skill, hasExpertise)),
    ...(hasExpertise
      ? [hint(`Tap Expertise on a proficient skill to double its bonus (or ${gesture()} the skill).`)]
      : []),
    hint("You add your proficiency bonus to checks with these skills. Whoever lacks a skill can still try it."),
  );
}

/** Where a skill stands: the class pick, and whoever else gives it. */
interface Standing {
  isPick: boolean;
  isGiven: boolean; // by something else than a class pick
  isOffList: boolean;
  tag: string;
  why: string; // tooltip of the tag, "" for none
  isQuiet?: boolean;
}

function standingOf(s: Sheet, id: Skill["id"]): Standing {
  const isPick = s.char.skills.includes(id);
  const grant = own(s.skillGrantFrom, id);
  const { from } = s.skillChoice;
  const isOffList = from.length > 0 && !from.includes(id);
  const isBackground = grant?.kind === "background" || s.bg?.skills?.some((name) => nameKey(name) === id) === true;
  const species = (grant?.kind === "species" && grant.label) || own(s.raceSkills, id);
  const stand = { isPick, isGiven: isBackground || !!species || !!grant, isOffList };
  const tagged = (tag: string, why = "", isQuiet = false): Standing => ({ ...stand, tag, why, isQuiet });

  if (isPick && grant) {
    const why = `also from ${grant.label || "another source"} - tap to untap this class pick and choose another`;
    return tagged("TWICE", why, true);
  }
  if (isBackground) return tagged("BACKGROUND");
  if (species) return tagged("SPECIES", `from ${species}`);
  if (grant) return tagged(grant.kind === "feat" ? "FEAT" : "GRANTED", `from ${grant.label || "another choice"}`);
  if (isPick) return tagged("PROFICIENT");
  return isOffList ? tagged("OFF LIST", "", true) : tagged("");
}

function skillRow(s: Sheet, { id, name }: Skill, hasExpertise: boolean): HTMLElement {
  const standing = standingOf(s, id);
  const { isPick, isGiven, isOffList, tag, why, isQuiet } = standing;
  const isTrained = isPick || isGiven;
  const isExpert = own(s.skillExpert, id) === true;
  const isFixed = isGiven && !isPick;
  const rank = isExpert ? " expert" : isTrained ? " trained" : "";

  const state = [!isTrained && isOffList && "off", isFixed && "fixed"].filter(Boolean).join(" ");
  const label = el("span", null, name);
  const made = h("div", { class: `line skill chosen ${state}` }, [
    label,
    h("span", { class: isQuiet ? "tag quiet" : "tag", title: why || null }, [tag]),
    el("b", `fig${rank}`, modText(s.skillMod[id])),
  ]);
  // The whole row is pressed, but only its name is the button: another one stands beside it.
  if (!isFixed) {
    pressable(label, `${name}${tag && `, ${tag.toLowerCase()}`}`).ariaPressed = `${isPick}`;
    made.addEventListener("click", () => toggleSkill(s, id, isGiven));
  }
  if (!hasExpertise) return made;

  const setExpertise = () => toggleExpertise(s, id, isTrained);
  secondPress(made, setExpertise);
  if (isTrained) {
    const chip = button("Expertise", setExpertise, "small");
    chip.ariaPressed = `${isExpert}`;
    chip.ariaLabel = `${isExpert ? "Remove" : "Add"} expertise in ${name}`;
    chip.addEventListener("click", (event) => event.stopPropagation()); // the row is a button itself
    made.lastElementChild?.before(chip);
    made.classList.add("doubles");
  }
  return made;
}

function toggleSkill(s: Sheet, id: Skill["id"], isGiven: boolean): void {
  const { skills } = s.char;
  const { n, from } = s.skillChoice;
  if (!skills.includes(id)) {
    if (from.length && !from.includes(id))
      return void toast(`${skillName(id)} is not on the ${s.cls?.name} skill list`);
    if (n > 0 && skills.length >= n) return void toast(`only ${n} class skill picks, untap one first`);
  }
  edit((c) => {
    if (!c.skills.includes(id)) c.skills = [...c.skills, id];
    else {
      c.skills = c.skills.filter((one) => one !== id);
      if (!isGiven) c.expertise = c.expertise.filter((one) => one !== id);
    }
  }, s);
}

// ---------------------------------------------------------------- expertise

/** Whether a feat, a species or a subclass brings expertise of its own, which is set on the skill's row. */
const hasOwnExpertise = ({ features }: Sheet): boolean =>
  features.some(({ kind, text }) => kind !== "class" && /\bexpertise\b/i.test(text));

/** Whether the character has any expertise to set. The classes' own is counted by what they owe, not by their texts. */
function expertiseAllowed(s: Sheet): boolean {
  const { owed, dropped } = s.expertiseGrant;
  return owed > 0 || dropped.length > 0 || s.char.expertise.length > 0 || hasOwnExpertise(s);
}

/** The expertise that the classes grant, as far as it is set. */
function classExpertise({ char, cls, skillProf, expertiseGrant, pendingChoices }: Sheet) {
  const { dropped, allowed, from } = expertiseGrant;
  const isOpen = (id: string) => !allowed || allowed.includes(id);
  const have = char.expertise.filter((id) => own(skillProf, id) && !dropped.includes(id) && isOpen(id));
  const total = have.length + (pendingChoices.find(({ id }) => id === EXPERTISE_ID)?.count ?? 0);
  const words = `${from || cls?.name} doubles`;
  return { isOpen, have, total, words, skills: counted(total, "skill") };
}

function toggleExpertise(s: Sheet, id: Skill["id"], isTrained: boolean): void {
  const why = s.char.expertise.includes(id) ? "" : whyNoExpertise(s, id, isTrained);
  if (why) return void toast(why);
  edit((c) => flipExpertise(c, s, id), s);
}

function whyNoExpertise(s: Sheet, id: Skill["id"], isTrained: boolean): string {
  if (!isTrained) return `expertise needs proficiency in ${skillName(id)} first`;
  const { owed, note } = s.expertiseGrant;
  if (!owed || hasOwnExpertise(s)) return "";
  const { isOpen, have, total, words, skills } = classExpertise(s);
  if (!isOpen(id)) return note;
  return have.length < total ? "" : `${words} ${skills}, untap one first`;
}

/** The expertise that classes grant, and old picks that no longer count; null when there is neither. */
export function expertiseCard(s: Sheet): HTMLElement | null {
  const grant = s.expertiseGrant;
  const { owed, dropped, allowed, note } = grant;
  if (!s.cls || (!owed && !dropped.length)) return null;
  const made = card("Expertise", ...(dropped.length ? [droppedRow(grant, s)] : []));
  if (!owed) return made;

  const { isOpen, have, total, words, skills } = classExpertise(s);
  made.append(
    hint(`${words} your proficiency bonus on ${skills} you are already proficient in.`),
    ...(note ? [hint(note)] : []),
    el("h4", null, `Choose ${total} · ${have.length} / ${total}`),
  );

  const candidates = SKILLS.filter(({ id }) => own(s.skillProf, id) && isOpen(id));
  if (!candidates.length) {
    const why = allowed
      ? "none of the skills this can double are among your proficiencies."
      : "pick your class skills above first.";
    made.append(hint(`Nothing to choose from yet - ${why}`));
    return made;
  }
  const chips = candidates
    .filter(({ id }) => !dropped.includes(id))
    .map(({ id, name }) => {
      const tap = () => {
        if (!s.char.expertise.includes(id) && have.length >= total)
          return void toast(`${words} ${skills}, untap one first`);
        edit((c) => flipExpertise(c, s, id), s);
      };
      const chip = button(name, tap, "small");
      chip.ariaPressed = `${have.includes(id)}`;
      return chip;
    });
  made.append(h("div", { class: "chips" }, chips));
  return made;
}

/** Old picks that are not applied, to be taken off. */
function droppedRow({ notice, dropped }: ExpertiseGrant, s: Sheet): HTMLElement {
  const told = `${notice} Tap one to untap it. If you hold a feat's expertise (Skill Expert, Prodigy), untap the one named here, then set it again with a ${gesture()} on its skill row: it stays.`;
  const chips = dropped.map((id) => {
    const name = byName(id)?.name ?? id;
    const isIt = (one: string) => nameKey(one) === id;
    const untap = () =>
      edit((c) => {
        if (Array.isArray(c.expertise)) c.expertise = c.expertise.filter((one) => !isIt(one));
        const older = own(c.choices, EXPERTISE_ID);
        if (Array.isArray(older)) c.choices = { ...c.choices, [EXPERTISE_ID]: older.filter((one) => !isIt(one)) };
      }, s);
    const chip = button(name, untap, "small");
    chip.ariaLabel = `Untap ${name} - not applied as expertise`;
    return chip;
  });
  return h("div", { class: "stack" }, [hint(told), h("div", { class: "chips" }, chips)]);
}
