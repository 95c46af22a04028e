// Setting out on an adventure, and how far it has come.
import { characterSummary } from "../../character/file";
import { button, el, h } from "../../core/elements";
import { toggle } from "../../core/fields";
import { own } from "../../rules/tables/namemap";
import { beginAt, confirmSheet, openSheet, shell, toast } from "../shared/shell";
import {
  currentHero,
  deleteUserAdventure,
  freeAdventureId,
  type LibraryEntry,
  saveUserAdventure,
  statsFor,
} from "./app";
import { abandonRun } from "./app/aside";
import { shareAdventure } from "./exchange";
import type { Adventure } from "./format";
import { heroLine, openHeroes, takeCharacter } from "./heroes";
import { stats } from "./lint";
import { arrive } from "./playsteps";
import type { RunRecord } from "./run";
import { COPIES, type CopySlot, resumeRun, slots, startRun } from "./runs";
import { newerCopy } from "./setout/newer";
import { levelText, progressText } from "./setout/progress";
import type { SoloHero } from "./store";
import { dateText, once, prose } from "./ui";

export { levelText, progressText } from "./setout/progress";

const warn = (text: string) => toast(text, { kind: "warn", ms: 8000 });

/** Shows the Play tab. The second tap of a double tap was not meant for what stands there. */
function toPlay(): void {
  shell()?.go("play");
  arrive();
}

/** Where a save stands, as long as the adventure has that scene. */
export function sceneTitle({ scene }: RunRecord, adventure: Adventure): string {
  return scene === null ? "" : (own(adventure.scenes, scene)?.title ?? scene);
}

/** Goes on where the hero stopped and opens the Play tab. */
export async function continueAdventure(id: string): Promise<void> {
  const resumed = await resumeRun(id);
  if (resumed.ok) toPlay();
  else warn(resumed.error);
}

/** Asks, then goes on from one of the player's copies in place of the current run. True when it did. */
export async function loadCopy(advId: string, slot: CopySlot): Promise<boolean> {
  const question = "Where you are now is replaced by that save (the autosave moves with you).";
  if (!(await confirmSheet(`Load slot ${slot}?`, question, { yes: "Load" }))) return false;
  const resumed = await resumeRun(advId, slot);
  if (!resumed.ok) warn(resumed.error);
  return resumed.ok;
}

// ---------------------------------------------------------------- beginning

/** Opens the sheet that begins an adventure, by way of the heroes when nobody plays yet. */
export function beginAdventure(entry: LibraryEntry): void {
  const hero = currentHero();
  if (hero) openStart(entry, hero);
  else openHeroes(() => beginAdventure(entry));
}

function openStart(entry: LibraryEntry, hero: SoloHero): void {
  const { adventure } = entry;
  const { name, hp } = hero.character;
  const options = { story: false, rested: true };
  // Ahead of "Begin", which says so if it fails. A long rest leaves the maximum as a figure: that is no wound.
  const hasFigure = typeof hp?.cur === "number";
  const isHurt = statsFor(hero).then(
    ({ hpCur, maxHp }) => hpCur !== null && hpCur < maxHp,
    () => hasFigure,
  );

  openSheet(`Start ${adventure.title}`, (body, close) => {
    const begin = async () => {
      const started = await startRun(entry, hero, options);
      if (!started.ok) return warn(`The adventure could not start: ${started.error}`);
      close();
      toPlay();
    };
    const another = () => {
      close();
      openHeroes(() => beginAdventure(entry));
    };
    const mismatch = levelWarning(adventure, hero);
    const story = toggle(
      "Story mode",
      false,
      (isOn) => {
        options.story = isOn;
      },
      "Lets you take back your last choice. The journal marks every rewind.",
    );
    const rested = toggle(
      "Set out rested",
      true,
      (isOn) => {
        options.rested = isOn;
      },
      `${name} is carrying wounds (${hp?.cur} hit points). A long rest before setting out restores them.`,
    );
    const isGoing = progressText(adventure).state === "going";
    const aside = "Starting again sets your current play-through aside; its journal is kept.";
    body.classList.add("jw-stack");
    body.append(
      el("p", null, `${levelText(adventure)} · playing as ${name} (${heroLine(hero)})`),
      ...(mismatch ? [h("p", { class: "told warn", role: "alert", text: mismatch })] : []),
    );
    const onward = button("Begin", once(begin), "primary");
    // Whatever is known a moment later stands there before the buttons do, which then never move.
    void Promise.all([hasFigure && isHurt, newerCopy(hero)]).then(([isHurt, newer]) => {
      const update = async () => {
        const taken = await takeCharacter(newer, "player");
        if (!taken.ok) return warn(taken.error);
        close();
        openStart(entry, taken.hero);
      };
      body.append(
        ...(newer
          ? [
              el("p", "told", `${name} has changed in Kestrelon Player since (${characterSummary(newer)}).`),
              button("Update from Kestrelon Player", once(update)),
            ]
          : []),
        story,
        ...(isHurt ? [rested] : []),
        ...(isGoing ? [el("p", "told", aside)] : []),
        h("div", { class: "jw-row jw-row-end" }, [button("Change hero", another), onward]),
      );
      beginAt(onward);
    });
  });
}

/** What to say when a hero is too weak or too strong for an adventure. */
function levelWarning(adventure: Adventure, { character }: SoloHero): string {
  const [low, high] = adventure.levels;
  const level = character.level || 1;
  if (level >= low && level <= high) return "";
  const how = level < low ? "hard" : "easy";
  return `This adventure is written for ${levelText(adventure).toLowerCase()}; ${character.name} is level ${level}. It may be ${how}.`;
}

// ---------------------------------------------------------------- details

const WORDS_A_MINUTE = 200;

/** Opens an adventure's details: its text, its saves, and what can be done with it. */
export function openDetails(entry: LibraryEntry): void {
  const { adventure } = entry;
  const { author, version, blurb, licence, title } = adventure;
  const { scenes, endings, checks, fights, words } = stats(adventure);
  const minutes = Math.max(1, Math.round(words / WORDS_A_MINUTE));
  const { text, state } = progressText(adventure);

  openSheet(title, (body, close) => {
    const saves = el("div", "jw-stack");
    void fillSaves(saves, adventure, close);
    const then = (work: () => void) => () => {
      close();
      work();
    };
    const isGoing = state === "going";
    const begin = button(
      state === "new" ? "Play" : "Start over",
      then(() => beginAdventure(entry)),
      isGoing ? null : "primary",
    );
    const facts = [
      `${scenes} scenes`,
      `${endings} endings`,
      `${checks} checks`,
      `${fights} fights`,
      `about ${minutes} minutes of reading`,
    ];
    body.classList.add("jw-stack");
    body.append(
      el(
        "p",
        "jw-meta",
        `${levelText(adventure)} · by ${author || "unknown"}${version ? ` · version ${version}` : ""}`,
      ),
      prose(blurb),
      el("p", "jw-small", facts.join(" · ")),
      ...(licence ? [el("p", "jw-small", licence)] : []),
      h("section", { class: "card" }, [el("h3", null, "Progress"), el("p", null, text), saves]),
      h("div", { class: "jw-stack" }, [
        isGoing &&
          button(
            "Continue",
            then(() => void continueAdventure(adventure.id)),
            "primary",
          ),
        begin,
        button("Share or export", () => shareAdventure(adventure)),
        ...(entry.source === "bundled"
          ? bundledActions(adventure, state !== "new", close)
          : [deleteButton(adventure, close)]),
      ]),
    );
  });
}

/** The player's copies, once they are read, each a way on. */
async function fillSaves(box: HTMLElement, adventure: Adventure, close: () => void): Promise<void> {
  const found = await slots(adventure.id);
  if (!found.ok) return box.append(el("p", "told warn", found.error));
  const load = async (slot: CopySlot) => {
    if (!(await loadCopy(adventure.id, slot))) return;
    close();
    toPlay();
  };
  for (const [at, run] of found.runs.entries()) {
    const slot = COPIES[at];
    if (!run || !slot) continue;
    const when = dateText(run.savedAt || run.updated);
    box.append(button(`Load save ${slot}: ${sceneTitle(run, adventure)} (${when})`, () => void load(slot)));
  }
}

function bundledActions(adventure: Adventure, isStarted: boolean, close: () => void): HTMLElement[] {
  const copy = async () => {
    const id = freeAdventureId(`${adventure.id}-copy`);
    const made = { ...structuredClone(adventure), id, title: `${adventure.title} (my copy)` };
    if (!(await saveUserAdventure(made)).ok) return;
    close();
    toast("Copied. It is in the Studio.");
  };
  const reset = async () => {
    const question =
      "Your play-through is set aside (its journal is kept) and the adventure starts fresh. Bundled adventures are never deleted.";
    if (!(await confirmSheet(`Reset ${adventure.title}?`, question, { yes: "Reset", danger: true }))) return;
    if (!(await abandonRun(adventure.id)).ok) return;
    close();
    toast("Reset.");
  };
  return [
    ...(shell()?.pane("studio") ? [button("Make a copy to edit in the Studio", () => void copy())] : []),
    ...(isStarted ? [button("Reset progress", () => void reset(), "danger")] : []),
  ];
}

function deleteButton(adventure: Adventure, close: () => void): HTMLElement {
  const remove = async () => {
    const question =
      "The adventure and its saves are removed from this device. Journals are kept. Export it first if you want to keep a copy.";
    if (!(await confirmSheet(`Delete ${adventure.title}?`, question, { yes: "Delete", danger: true }))) return;
    if (!(await deleteUserAdventure(adventure.id)).ok) return;
    close();
    toast("Deleted.");
  };
  return button("Delete", () => void remove(), "danger");
}
