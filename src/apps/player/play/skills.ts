// The Skills tab: passive scores, ability checks and skills, each a tap to roll.

import { ABIL_NAMES, ABILS, fmtMod, SKILLS, type Skill } from "../../../catalogue/data";
import { type ModeChoice, remark } from "../../../core/dice/rolls";
import { button, card, el, hint, pressable, row, tile } from "../../../core/elements";
import { keepDrawn } from "../../../core/repaint";
import { counted } from "../../../core/words";
import type { Sheet } from "../../../rules/types";
import { modText } from "../app/frame";
import { hooks } from "../app/hooks";
import { sheetTab } from "../app/sheettab";
import { modeRow, showMode } from "../rolls/moderow";
import { conditionNote, hasDmToken, rollModeWith } from "../rolls/modes";
import { type RollAdjust, rollAndReport } from "../rolls/report";

/**
 * `init` keeps the tab's pane and draws it. `refresh` draws the tab afresh, over the old content and at the same place.
 * `invalidate` does nothing: nothing is kept that could grow old.
 */
export const { init, refresh, invalidate } = sheetTab({
  draw,
  nobody: "Pick a character first.",
  failed: "Skills unavailable",
});

let mode: ModeChoice = 0; // for the next roll only
let modeOf = ""; // whose next roll
let modes: HTMLElement | null = null;

function choose(next: ModeChoice): void {
  mode = next;
  if (modes) showMode(modes, mode);
}

const keptMode = keepDrawn<HTMLElement>();
const keptCards = keepDrawn<HTMLElement[]>();

function draw(s: Sheet): HTMLElement[] {
  if (s.char.id !== modeOf) mode = 0;
  modeOf = s.char.id;
  const [passive, ...rolls] = keptCards([s, hooks.openBuild], () => [passiveCard(s), ...rollCards(s)]);
  return [passive!, keptMode([s, conditionNote("check"), hasDmToken()], () => modeCard(s)), ...rolls];
}

function rollCards(s: Sheet): HTMLElement[] {
  const trained = SKILLS.filter(({ id }) => isTrained(s, id)).sort((a, b) => s.skillMod[b.id] - s.skillMod[a.id]);
  const others = ABILS.flatMap((ability) => {
    const rows = SKILLS.filter(({ id, abil }) => abil === ability && !isTrained(s, id)).map((one) => skillRow(s, one));
    return rows.length ? [card(ABIL_NAMES[ability], ...rows)] : [];
  });
  const made = [checksCard(s)];
  if (trained.length) {
    const title = `Trained — ${counted(trained.length, "skill")}`;
    const known = card(title, ...trained.map((skill) => skillRow(s, skill)), ...droppedPicks(s));
    known.classList.add("long");
    made.push(known);
  }
  return [...made, ...others, lastCard()];
}

const isTrained = ({ skillProf, skillExpert }: Sheet, id: Skill["id"]) => Boolean(skillProf[id] || skillExpert[id]);

function passiveCard({ passive, prof }: Sheet): HTMLElement {
  const figures = el("div", "tiles");
  figures.append(
    tile(passive.perception, "PERCEPTION"),
    tile(passive.investigation, "INVESTIGATION"),
    tile(passive.insight, "INSIGHT"),
    tile(modText(prof), "PROF"),
  );
  return card("Passive scores", figures);
}

function modeCard({ rollTraits: { reliable, lucky } }: Sheet): HTMLElement {
  modes = modeRow("long", mode, choose);
  const made = card("Roll mode", modes);
  const conditions = conditionNote("check");
  if (conditions) made.append(hint(`${conditions} on ability checks${hasDmToken() ? " (from the DM)" : ""}`));
  if (reliable) {
    made.append(hint("Reliable Talent: on a skill you are proficient in, a d20 of 9 or lower counts as 10."));
  }
  if (lucky) made.append(hint("Lucky: roll a 1 on the d20 and the roll card offers to roll it again."));
  return made;
}

// ---------------------------------------------------------------- ability checks

function checksCard(s: Sheet): HTMLElement {
  const always = (s.joatChecks ? Math.floor(s.prof / 2) : 0) + (s.itemBonus?.checks ?? 0);
  const tiles = el("div", "tiles");
  for (const ability of ABILS) {
    const bonus = s.mods[ability] + always;
    const label = `${ABIL_NAMES[ability]} check`;
    const made = tile(
      modText(bonus),
      ability.toUpperCase(),
      () => roll(bonus, label),
      `Roll ${label}, ${fmtMod(bonus)}`,
    );
    made.append(el("small", "num", s.scores[ability]));
    tiles.append(made);
  }
  const made = card("Ability checks", tiles);
  const raised = ABILS.flatMap((ability) => {
    const from = s.scoreFrom[ability];
    return from ? [`${ability.toUpperCase()} ${from.score} from ${from.from} (your own ${from.base})`] : [];
  });
  if (raised.length) made.append(hint(raised.join(" · ")));
  return made;
}

// ---------------------------------------------------------------- skills

function skillRow(s: Sheet, { id, name, abil }: Skill): HTMLElement {
  const bonus = s.skillMod[id];
  const known = s.skillExpert[id] ? "expertise" : s.skillProf[id] ? "proficient" : "";
  const made = pressable(el("div", "line skill"), `Roll ${name}, ${fmtMod(bonus)}${known && `, ${known}`}`);
  const rank = { expertise: " expert", proficient: " trained", "": "" }[known];
  made.append(
    el("span", null, name),
    el("span", "tag", (known || abil).toUpperCase()),
    el("b", `fig rolls${rank}`, modText(bonus)),
  );
  made.addEventListener("click", () => rollSkill(s, { id, name }, bonus));
  return made;
}

function rollSkill({ rollTraits, skillProf }: Sheet, { id, name }: Pick<Skill, "id" | "name">, bonus: number): void {
  const isReliable = rollTraits.reliable && skillProf[id] === true;
  roll(bonus, name, rollTraits.remarkableOne && id === "athletics", isReliable ? countAsTen : undefined);
}

/** Reliable Talent: the faces stay as they fell. */
const countAsTen: RollAdjust = (res) => {
  if (res.keep >= 10) return;
  res.total += 10 - res.keep;
  remark(res, `(Reliable Talent: the ${res.keep} counts as 10)`);
};

// ---------------------------------------------------------------- rolling

/** Rolls a check. `isAthlete`: the 2024 Remarkable Athlete gives advantage, which one disadvantage takes away. */
function roll(bonus: number, label: string, isAthlete = false, adjust?: RollAdjust): void {
  const { why, ...how } = isAthlete ? athleteMode() : rollModeWith(mode, "check");
  void rollAndReport(`1d20${fmtMod(bonus)}`, "check", `${label}${why && ` (${why})`}`, { ...how, adjust });
  if (mode) choose(0);
}

function athleteMode(): ReturnType<typeof rollModeWith> {
  const isHindered = mode < 0 || rollModeWith(0, "check").dis;
  return { adv: !isHindered, dis: false, why: `Remarkable Athlete${isHindered ? " cancels it" : ""}` };
}

// ---------------------------------------------------------------- ways into the build

function toBuild(label: string): HTMLElement[] {
  const { openBuild } = hooks;
  return openBuild ? [row(button(label, () => openBuild("skills")))] : [];
}

/** Expertise that was picked and is not applied. */
function droppedPicks({ expertiseGrant: { dropped, notice } }: Sheet): HTMLElement[] {
  return dropped.length ? [hint(notice), ...toBuild("Untap in the build")] : [];
}

function lastCard(): HTMLElement {
  const change = toBuild("Change proficiencies");
  const where = change.length ? " Proficiency and expertise are set in the build." : "";
  return card(null, hint(`Tap any row to roll.${where}`), ...change);
}
