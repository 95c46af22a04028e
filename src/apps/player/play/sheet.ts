// The Sheet tab: the open character as it is played.

import { ABIL_NAMES, ABILS, fmtMod } from "../../../catalogue/data";
import type { AbilityKey } from "../../../catalogue/rows";
import { totalLevel } from "../../../character/charmodel";
import { downOf } from "../../../combat/down";
import type { ModeChoice } from "../../../core/dice/rolls";
import { button, card, el, hint, tile } from "../../../core/elements";
import { loadLate } from "../../../core/late";
import { keepCard, keepColumn, keepDrawn } from "../../../core/repaint";
import { counted } from "../../../core/words";
import { speedNote } from "../../../rules/load";
import type { BuildStep, Sheet } from "../../../rules/types";
import { char, onBoard } from "../app/app";
import { derived, renewRules, rulesNow } from "../app/derived";
import { noteOpen } from "../app/edit";
import { modText } from "../app/frame";
import { hooks } from "../app/hooks";
import { toast } from "../app/sheets";
import { sheetTab } from "../app/sheettab";
import { ROOMS } from "../app/tabs/rooms";
import { attacksCard } from "../fight/weapons";
import { rollInitiative } from "../rolls/initiative";
import { modeRow, showMode } from "../rolls/moderow";
import { conditionNote, conditionRollMode, hasDmToken, rollModeWith } from "../rolls/modes";
import { rollAndReport } from "../rolls/report";
import { inspirationRow } from "./defense";
import { applyDeathSave } from "./hp";
import type { Live } from "./pips";
import { fightOn } from "./rests/rest";
import { syncSpellOwners } from "./spellsummary";

/** `refresh` draws the tab afresh, over the old content and at the same place. `invalidate` does nothing: nothing grows old. */
export const { init, refresh, invalidate } = sheetTab({
  draw,
  nobody: "Tap the name at the top to pick or create a character.",
  failed: "Character data unavailable",
});

let drawnInFight: boolean | null = null; // whether a fight was on when the tab was last drawn

// Of everything that happens on the board, only a fight that starts or ends changes the tab.
onBoard(() => {
  if (drawnInFight !== null && drawnInFight !== fightOn() && char) refresh();
});

const atHand = keepColumn();
const afterFights = keepColumn();
const rarely = keepColumn();

function draw(s: Sheet): HTMLElement[] {
  drawnInFight = fightOn();
  syncSpellOwners(s);
  if (!late) setTimeout(loadLateCards); // once this stands
  const more = late?.lateCards(s);
  const first = atHand(
    ...downCard(),
    ...keptUnfinished([s, drawnInFight, hooks.openBuild], () => unfinished(s)),
    tableCard(s),
    attacksCard(s, refresh),
  );
  if (!more) return [first];
  const { spells, rest, level, defense, feats, gifts } = more;
  return [first, afterFights(...(spells ? [spells] : []), rest, level), rarely(defense, feats, gifts)];
}

let late: typeof import("./latecards") | null = null;
let isLoading = false;

function loadLateCards(): void {
  if (late || isLoading) return;
  isLoading = true;
  loadLate(() => import("./latecards"), "lateCards")
    .then(
      (loaded) => {
        late = loaded;
        refresh();
      },
      (failure) => console.error("[player] the Sheet's last cards are not loaded", failure), // the next drawing asks again
    )
    .finally(() => {
      isLoading = false;
    });
}

const keptUnfinished = keepDrawn<HTMLElement[]>();

/** Says of a character that was never finished that it is not, with the way back. Nobody reads that in a fight. */
function unfinished({ char: c, issues }: Sheet): HTMLElement[] {
  if (c.build?.done || !issues.length || !hooks.openBuild || drawnInFight) return [];
  const told = hint(
    `${c.name || "This character"} is not finished: ${counted(issues.length, "thing")} still to settle.`,
  );
  return [
    card(
      null,
      told,
      button("Go on building", () => void openBuild(null)),
    ),
  ];
}

// ---------------------------------------------------------------- at 0 hit points

/** What a character at 0 hit points, or a dead one, has to know first. */
function downCard(): HTMLElement[] {
  const down = downOf(char);
  if (!down) return [];
  const title = down.dead ? "Dead" : `Unconscious - ${down.stable ? "stable" : "dying"}`;
  const made = card(title, el("p", null, `Death saves: ${down.s} of 3 succeeded · ${down.f} of 3 failed`));
  made.classList.add("warn");
  if (down.stable) made.append(hint("Stable: no more death saves. Any healing brings you back up."));
  if (!down.dead && !down.stable) {
    made.append(
      hint(
        "At 0 hit points you are unconscious. Roll a death save at the start of each of your turns: 10 or higher succeeds, a 1 counts as two failures, a 20 brings you back with 1 hit point.",
      ),
      button("Roll death save", () => void rollDeathSave(), "rolls primary block"),
    );
  }
  return [made];
}

async function rollDeathSave(): Promise<void> {
  const down = downOf(char); // healing may have come while the button stood
  const isDue = down && !down.dead && !down.stable;
  const res = isDue ? await rollAndReport("1d20", "death save") : null;
  if (res) applyDeathSave(res, char?.hp.cur);
  else refresh();
}

// ---------------------------------------------------------------- at the table

const atTheTable = keepCard("At the table");
const keptFigures = keepDrawn<HTMLElement>();
const keptSaves = keepDrawn<HTMLElement[]>();

function tableCard(s: Sheet): HTMLElement {
  const conditions = [hasDmToken(), ...ABILS.map((ability) => conditionNote("save", ability))];
  return atTheTable(
    keptFigures([s], () => figures(s)),
    inspiration(s),
    ...keptSaves([s, ...conditions], () => [
      ...speedHint(s),
      hint("INIT · tap to roll initiative"),
      ...savingThrows(s),
    ]),
  );
}

const keptInspiration = keepDrawn<Live>();

function inspiration(s: Sheet): HTMLElement {
  const { made, show } = keptInspiration([s], () => inspirationRow(s));
  show();
  return made;
}

function figures(s: Sheet): HTMLElement {
  const made = el("div", "tiles");
  made.append(
    tile(modText(s.prof), "PROF"),
    tile(modText(s.init), "INIT", () => void rollInitiative(s), `Roll initiative, ${fmtMod(s.init)}`),
    tile(s.passive.perception, "PASSIVE PERC"),
  );
  return made;
}

function speedHint(s: Sheet): HTMLElement[] {
  const slowed = speedNote(s);
  const more = ROOMS.has("inventory") ? " The Pack tab shows what you carry." : "";
  return slowed ? [hint(`Speed ${s.speed} ft - ${slowed}.${more}`)] : [];
}

/** Says where a save fails whatever the dice show; "" elsewhere. */
function failsSave(ability: AbilityKey): string {
  const { autoFail } = conditionRollMode("save", ability);
  return autoFail && `${autoFail}: fails by itself`;
}

function savingThrows(s: Sheet): HTMLElement[] {
  let mode: ModeChoice = 0; // for the next save only
  const modes = modeRow("long", mode, (picked) => choose(picked));
  const choose = (picked: ModeChoice) => {
    mode = picked;
    showMode(modes, mode);
  };
  const rollSave = (ability: AbilityKey) => {
    const { why, ...how } = rollModeWith(mode, "save", ability);
    choose(0);
    const save = s.saves[ability];
    const reasons = [why, failsSave(ability)].filter(Boolean).join("; ");
    const label = `${ABIL_NAMES[ability]} save${reasons && ` (${reasons})`}`;
    void rollAndReport(`1d20${fmtMod(save)}`, "save", label, how);
  };

  const tiles = el("div", "tiles");
  tiles.append(
    ...ABILS.map((ability) => {
      const [save, isTrained] = [s.saves[ability], s.saveProf[ability]];
      const fails = failsSave(ability);
      const facts = [fmtMod(save), isTrained && "proficient", fails].filter(Boolean).join(", ");
      const name = `Roll ${ABIL_NAMES[ability]} save, ${facts}`;
      const made = tile(modText(save), ability.toUpperCase(), () => rollSave(ability), name);
      made.classList.toggle("trained", isTrained);
      const parts = fails ? ["fails"] : [isTrained && "prof", s.saveAura > 0 && `+${s.saveAura} aura`];
      made.append(el("small", null, parts.filter(Boolean).join(" ")));
      return made;
    }),
  );
  const notes = new Set(ABILS.map((ability) => conditionNote("save", ability)).filter(Boolean));
  const title = hint("SAVING THROWS · tap to roll");
  title.classList.add("apart");
  return [
    title,
    modes,
    ...(notes.size ? [hint(`${[...notes].join(" · ")}${hasDmToken() ? " (from the DM)" : ""}`)] : []),
    ...(s.saveAuraMax > 0 ? [hint(auraWords(s))] : []),
    tiles,
  ];
}

function auraWords({ saveAura, hpCur }: Sheet): string {
  if (saveAura > 0) return `Aura of Protection: +${saveAura} on every save (included below).`;
  return `Aura of Protection: off${hpCur === 0 ? " while you are unconscious" : ""}.`;
}

// ---------------------------------------------------------------- ways into building a character

/** Has a part of the guided build at hand, or says why it cannot. */
async function withBuild<Part extends object>(
  load: () => Promise<Part>,
  has: string & keyof Part,
): Promise<Part | null> {
  return loadLate(load, has).catch((failure) => {
    console.error("[player] the guided build is not loaded", failure);
    toast("that could not be loaded - try again once the connection is back", "bad");
    return null;
  });
}

/**
 * Opens the guided build on a step, or on the first unfinished one; says itself why it could not. Screens that do not
 * import this tab call `hooks.openBuild`.
 */
export async function openBuild(step: BuildStep | null): Promise<void> {
  if (!char) return toast("choose or create a character first");
  const [build] = await Promise.all([withBuild(() => import("../guide/wizard"), "openWizard"), renewRules()]);
  if (char) build?.openWizard(step);
}

/** Opens the level-up window; says itself why it could not. */
export async function openLevelUp(): Promise<void> {
  if (totalLevel(char) >= 20) return toast("level 20 is the cap");
  const isSame = noteOpen();
  const [window] = await Promise.all([withBuild(() => import("../levels/levelup"), "levelUp"), renewRules()]);
  const refs = rulesNow();
  try {
    const s = isSame() ? derived() : null;
    if (s && refs) window?.levelUp(refs, s);
  } catch (failure) {
    toast(`could not open level up: ${failure instanceof Error ? failure.message : failure}`, "bad");
  }
}

/** Opens the summary of the whole character. */
export async function openCharacterDetails(): Promise<void> {
  await (await withBuild(() => import("../guide/steps"), "openCharacterDetails"))?.openCharacterDetails();
}

/** Asks for the character's picture. */
export async function pickPortrait(): Promise<void> {
  await (await withBuild(() => import("../guide/portrait"), "pickPortrait"))?.pickPortrait();
}
