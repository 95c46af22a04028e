// How a story ends, and the hero's way home.
import { button, type Child, el, h } from "../../core/elements";
import { packageOf } from "../../core/settings";
import { makeLink } from "../../link/link";
import { own } from "../../rules/tables/namemap";
import { openSendSheet } from "../shared/linkui";
import { openSheet, shell, toast } from "../shared/shell";
import { bringHome, earned, findAdventure, S } from "./app";
import { markDead } from "./engine";
import type { Adventure } from "./format";
import { returnToPlayer } from "./hero";
import { levelWords } from "./hero/experience";
import { openSaves } from "./playsheets";
import { playState } from "./playstate";
import { doRewind, forced, throwing } from "./playsteps";
import { canRewind, deathSave, wake } from "./rests";
import type { RunRecord } from "./run";
import { heroOfRun } from "./runs";
import { beginAdventure } from "./setout";
import type { SoloHero } from "./store";

/**
 * What stands below a scene when the hero is dying or has fallen, or the story is over; null while it goes on. The end's card
 * leads home to the Player app, with the gains of a play-through once.
 */
export function drawEnding(run: RunRecord, adventure: Adventure): HTMLElement | null {
  if (run.hero.dead || run.ended?.kind === "fallen") return fallen(run);
  if (run.hero.dying) return dying(run, adventure);
  return run.ended ? theEnd(run, adventure) : null;
}

const TITLE = "soEndTitle";

function card(cls: string, title: string, ...content: Child[]): HTMLElement {
  return h("section", { class: `so-end ${cls}`, "aria-labelledby": TITLE }, [
    cls.startsWith("warn") ? null : el("p", "so-kicker", "The end"),
    h("h2", { id: TITLE, text: title }),
    ...content,
  ]);
}

const figure = (n: string | number) => el("b", "num", n);
const toJournal = () => button("Read the journal", () => shell()?.go("journal"));

/** Starts the same adventure again, while it is there. */
function again(run: RunRecord, label: string): HTMLElement | null {
  const entry = findAdventure(run.advId);
  return entry && button(label, () => beginAdventure(entry));
}

// ---------------------------------------------------------------- dying

const SAVE = "Death saving throw: ";

function dying(run: RunRecord, adventure: Adventure): HTMLElement {
  const { succ, fail } = run.hero.dying ?? { succ: 0, fail: 0 };
  const how =
    "Roll death saving throws: three successes and you are stable, three failures and you die. A natural 20 brings you back with 1 hit point.";
  const tally = h("b", null, ["Successes ", el("span", "num", succ), " · Failures ", el("span", "num", fail)]);
  // The news stands above the scene, which may be far away from the button.
  const thrown = playState.last?.events.find(({ text }) => text.startsWith(SAVE))?.text;
  const roll = button("Roll a death saving throw", () => void rollSave(run, adventure), "rolls primary block");
  return card(
    "warn",
    "You are dying",
    el("p", null, how),
    h("p", null, [tally]),
    h("p", { "aria-live": "polite", text: thrown }),
    roll,
  );
}

function rollSave(run: RunRecord, adventure: Adventure): Promise<void> {
  return throwing(() => {
    const save = deathSave(run, adventure, { force: forced() });
    if (!save) return null;
    const { roll, state } = save;
    if (state === "stable") wake(run, adventure);
    if (state === "dead") markDead(run);
    const after = state === "stable" ? " Hours later you come to, with 1 hit point." : "";
    const text = `${SAVE}${roll.keep}. ${save.text}${after}`;
    playState.last = { events: [{ t: "effect", text, kind: roll.keep < 10 ? "loss" : "gain" }], card: null };
    return { roll, kind: "death" };
  });
}

// ---------------------------------------------------------------- fallen

function fallen(run: RunRecord): HTMLElement {
  const way = run.story ? " or take back the last choice" : "";
  return card(
    "warn fallen",
    "Your story ends here",
    el("p", null, `${run.stats.name} has fallen. The adventure is over - unless you load a save${way}.`),
    h("div", { class: "jw-row" }, [
      canRewind(run) && button("Take back the last choice", () => !playState.busy && doRewind(), "primary"),
      !S.playtest && button("Load a save", openSaves),
      again(run, "Start over"),
      toJournal(),
    ]),
  );
}

// ---------------------------------------------------------------- the end

const TITLES = { victory: "A victory", defeat: "A defeat", neutral: "An ending", fallen: "The end" } as const;

function theEnd(run: RunRecord, adventure: Adventure): HTMLElement {
  const kind = run.ended?.kind ?? "neutral";
  const { hero, stats } = run;
  const items = Object.keys(hero.items).map((id) => own(adventure.items, id)?.name || id);
  const gains: Child[][] = [];
  if (hero.xp) gains.push([figure(hero.xp), " XP"]);
  if (hero.gold) gains.push([figure(hero.gold > 0 ? `+${hero.gold}` : hero.gold), " gold"]);
  if (items.length) gains.push([items.join(", ")]);
  return card(
    kind,
    TITLES[kind],
    h("p", null, [
      "You finish with ",
      figure(hero.hp),
      " of ",
      figure(stats.maxHp),
      " hit points",
      ...gains.flatMap((gain, i) => [i ? "; " : " and ", ...gain]),
      ".",
    ]),
    h("div", { class: "jw-row" }, [
      !S.playtest &&
        button(`Send ${stats.name} back to Kestrelon Player`, () => sendBack(run, adventure), "primary block"),
      toJournal(),
      again(run, "Play it again"),
      button("Back to the Library", () => shell()?.go("library")),
    ]),
  );
}

// ---------------------------------------------------------------- home

/** Sends a hero's character as it is here. */
function send({ character }: SoloHero): void {
  const link = makeLink("character", character, { from: packageOf("solo"), title: character.name });
  openSendSheet(link, { appId: "solo", to: ["player"] });
}

/** Shows what the play-through changes on the hero's sheet, and takes it there. What is there already only travels. */
function sendBack(run: RunRecord, adventure: Adventure): void {
  const hero = heroOfRun(run);
  if (!hero) {
    toast("This hero is no longer in Solo, so there is nothing to send back.", { kind: "warn" });
    return;
  }
  if (hero.home?.includes(run.created)) {
    send(hero);
    return;
  }
  const { character, changes } = returnToPlayer(hero.character, run, adventure);
  const { name } = character;
  openSheet("Back to Kestrelon Player", (body, close) => {
    const keep = async (then: (hero: SoloHero) => void) => {
      close();
      const kept = await bringHome(hero, character, run);
      if (kept.ok) then({ ...hero, character });
      else toast(kept.error, { kind: "warn", ms: 8000 });
    };
    const note =
      "Nothing else on the sheet changes, and Solo never levels a hero: level up in Kestrelon Player. When the Player asks, choose Update to keep one copy.";
    // Its button has another name there.
    const there = 'In the Player the button for that reads "Replace it".';
    const done = () => toast(`${name} is updated in Solo.`, { kind: "ok" });
    body.classList.add("jw-stack");
    body.append(
      el("p", null, `What changes on ${name}'s sheet:`),
      h(
        "ul",
        { class: "so-changes" },
        changes.map((change) => el("li", null, change)),
      ),
      ...(run.hero.xp > 0 ? [el("p", null, levelWords(earned(hero, run), character.level))] : []),
      el("p", "jw-small", note),
      el("p", "jw-small", there),
      button("Send to Kestrelon Player", () => void keep(send), "primary block"),
      button("Only keep it in Solo", () => void keep(done), "block"),
    );
  });
}
