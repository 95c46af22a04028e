// The Play tab: the scene, its choices, a rolled check, and the playtest's bar.
import { button, type Child, el, h, way } from "../../core/elements";
import { dropDown } from "../../core/fields";
import { icon } from "../../core/icons";
import { leadTo } from "../../core/keyboard";
import { type Drawn, fill, keepDrawn } from "../../core/repaint";
import { own } from "../../rules/tables/namemap";
import { shell, toast } from "../shared/shell";
import { changed, findAdventure, S } from "./app";
import { startFight } from "./combat";
import { monster, monsterNames } from "./content";
import { drawEnding } from "./endings";
import { checkLabel, choicesFor, type OfferedChoice, take, usables } from "./engine";
import { drawFight } from "./fightscreen";
import type { Adventure } from "./format";
import { checkName, checkText, monstersText } from "./grammar";
import { heroBar, heroSheetBody } from "./herosheet";
import { openFlags, openItems, openNote, openRest, openSaves } from "./playsheets";
import { clearLast, playState, type StepTold } from "./playstate";
import { arrive, doRewind, forced, go, saveSoon, throwing } from "./playsteps";
import { whenMonsters } from "./reading";
import { canRest, canRewind } from "./rests";
import type { Force, PendingCheck, RunRecord } from "./run";
import { continueAdventure } from "./setout";
import { openAdventure } from "./studiostate";
import { checkCard, gathered, prose, told } from "./ui";

/** From this width on the hero's sheet stands beside the story. */
const BESIDE = "(min-width: 800px)";

/** What stays on the page from one scene to the next. */
interface Frame {
  play: HTMLElement; // everything
  main: HTMLElement; // the story
  side: HTMLElement; // the hero's sheet, where there is room
  scene: HTMLElement; // the page of the story
  last: HTMLElement; // what happened: a screen reader tells only what changes in a place that is already there
}

let frame: Frame | null = null;

function makeFrame(): Frame {
  globalThis.matchMedia?.(BESIDE).addEventListener("change", changed);
  return {
    play: el("div", "so-play"),
    main: el("div", "so-main"),
    side: h("aside", { class: "so-side", "aria-label": "Your hero" }),
    scene: h("article", { class: "so-scene", "aria-labelledby": TITLE }),
    last: h("div", { class: "so-last", "aria-live": "polite" }),
  };
}

const TITLE = "soSceneTitle";

/** The Play tab: the scene, its choices, a rolled check, and the playtest's bar. */
export function renderPlay(): Drawn {
  const { run, adv } = S;
  if (!run || !adv) {
    const note = "Nothing is being played. Pick an adventure in the Library and the story starts here.";
    const going = lastPlayed();
    const toLibrary = button("Go to the Library", () => shell()?.go("library"), going ? null : "primary");
    const goOn = going && button(`Continue ${going.advTitle}`, () => void continueAdventure(going.advId), "primary");
    return [
      h("div", { class: "so-shelf" }, [el("p", "jw-prose", note), h("div", { class: "jw-row" }, [goOn, toLibrary])]),
    ];
  }
  frame ??= makeFrame();
  const { play, main, side } = frame;
  const isBeside = globalThis.matchMedia?.(BESIDE).matches === true;
  fill(main, [
    ...(S.playtest ? [playtestBar(run, adv)] : []),
    run.fight && !run.pending ? drawFight(run, adv) : drawScene(frame, run, adv),
  ]);
  fill(side, isBeside ? [el("h2", null, run.stats.name), ...heroSheetBody(run, adv)] : []);
  fill(play, isBeside ? [main, side] : [heroBar(run, adv), main]);
  setTimeout(takeFocus);
  return [play];
}

/** The play-through left last, of those that can go on. */
function lastPlayed(): RunRecord | undefined {
  const going = [...S.progress.values()].filter(({ ended, advId }) => !ended && findAdventure(advId));
  return going.sort((a, b) => (a.updated < b.updated ? 1 : -1))[0];
}

/** Whoever plays by keyboard or by ear goes on at the title, or at the one way on, when what had the focus is gone. */
function takeFocus(): void {
  const { activeElement } = document;
  if (activeElement && activeElement !== document.body) return;
  if (shell()?.current() !== "play") return;
  const next =
    frame?.main.querySelector<HTMLElement>("[data-next]") ?? frame?.main.querySelector<HTMLElement>("h2[tabindex]");
  if (next) leadTo(next);
}

// ---------------------------------------------------------------- the scene

function drawScene({ scene: page, last }: Frame, run: RunRecord, adv: Adventure): HTMLElement {
  // An author may have deleted or renamed the scene meanwhile.
  const scene = run.scene === null ? undefined : own(adv.scenes, run.scene);
  const { pending } = run;
  const news = pending ? { events: pending.events, card: pending } : playState.last;
  fill(last, newsOf(news, adv.hideDC));
  const head = [el("p", "so-kicker", adv.title), title(scene?.title ?? run.scene ?? "")];
  if (pending) fill(page, [...head, last, continueButton(run, pending)]);
  else {
    const ending = drawEnding(run, adv);
    fill(page, [
      ...head,
      last,
      prose(scene?.text, "so-prose"),
      ...(ending ? [ending] : [...choices(run, adv), tools(run, adv)]),
    ]);
  }
  return page;
}

/** The heading of what shows, which can take the focus. */
function title(text: string): HTMLElement {
  return h("h2", { id: TITLE, tabindex: -1, text });
}

/** The card that stood under "Continue" stands above the next scene as well, and is not told twice. */
const keepCard = keepDrawn<HTMLElement>();

function newsOf(news: StepTold | null, hideDC: boolean): HTMLElement[] {
  if (!news) return [];
  const { card, events } = news;
  const shown = card && keepCard([card.roll], () => checkCard(card.name, card.roll, hideDC));
  return [...(shown ? [shown] : []), ...gathered(events).map(told)];
}

function continueButton(run: RunRecord, { to, events, roll, name }: PendingCheck): HTMLElement {
  const made = button(
    "Continue",
    () => {
      if (playState.busy) return;
      delete run.pending;
      go(to, events, { name, roll });
      changed();
    },
    "primary block",
  );
  made.dataset.next = "";
  return made;
}

// ---------------------------------------------------------------- choices

function choices(run: RunRecord, adv: Adventure): HTMLElement[] {
  const offered = choicesFor(run, adv);
  const canGoOn = offered.some(({ ok }) => ok || run.god);
  const stuck =
    "No way on from here: every choice needs something you do not have. Load a save, or start over from the Library.";
  return [
    ...(offered.length
      ? [
          h(
            "div",
            { class: "ways so-choices", role: "group", "aria-label": "What do you do?" },
            offered.map((one) => choiceButton(one, run, adv)),
          ),
        ]
      : []),
    ...(canGoOn ? [] : [h("p", { class: "told warn", role: "alert", text: stuck })]),
  ];
}

function choiceButton(
  { index, choice, ok, reason, hidden }: OfferedChoice,
  run: RunRecord,
  adv: Adventure,
): HTMLElement {
  const { label, check, fight } = choice;
  const asks = [
    check && (adv.hideDC ? `${checkName(check)} check` : checkText(check)),
    check?.advantage && "with advantage",
    check?.disadvantage && "with disadvantage",
    fight && `Fight: ${monstersText(fight.monsters).replace(/ x1\b/g, "")}`,
    reason,
    S.playtest && hidden && "hidden until met",
  ].filter(Boolean);
  const made = way(label, asks.join(" · "), () => void choose(index));
  if (!ok) made.classList.add("locked");
  made.disabled = !ok && !run.god;
  if (!ok || check || fight) made.prepend(icon(ok ? "d20" : "claim"));
  return made;
}

/** Takes a choice. A check is rolled and saved at once, and its outcome taken with "Continue". */
async function choose(index: number): Promise<void> {
  const { run, adv } = S;
  if (!run || !adv || playState.busy) return;
  const taken = take(run, adv, index, { force: forced() });
  if (taken.kind === "blocked") toast(taken.reason, { kind: "warn" });
  else if (taken.kind === "move") go(taken.to, taken.events);
  else if (taken.kind === "check") {
    const { to, events, roll, check } = taken;
    await throwing(() => {
      run.pending = { to, events, roll, name: checkLabel(check) };
      return { roll, kind: check.save ? "save" : "check" };
    });
  } else await beginFight(run, adv, taken.choice);
}

/** Waits for the bestiary. Whoever opened another play-through meanwhile is not thrown into this fight. */
async function beginFight(run: RunRecord, adv: Adventure, choice: OfferedChoice["choice"]): Promise<void> {
  const patience = setTimeout(() => toast("Waiting for the bestiary…"), 500);
  playState.busy = true;
  try {
    await whenMonsters();
  } finally {
    playState.busy = false;
    clearTimeout(patience);
  }
  if (S.run !== run) return;
  const begun = startFight(run, adv, choice, monster);
  if (!begun.ok) {
    const isOffline = !monsterNames().length;
    const error = isOffline ? "The bestiary could not be loaded. Try again once the connection is back." : begun.error;
    toast(error, { kind: "warn", ms: 8000 });
    return;
  }
  playState.target = 0;
  arrive();
  saveSoon();
}

// ---------------------------------------------------------------- tools

function tools(run: RunRecord, adv: Adventure): HTMLElement {
  const rewind = run.story && button("Take back last choice", () => !playState.busy && doRewind());
  if (rewind) rewind.disabled = !canRewind(run);
  const offered: Child[] = [
    (canRest(run, adv, "short") || canRest(run, adv, "long")) && button("Rest", openRest),
    usables(run, adv).length > 0 && button("Use an item", openItems),
    !S.playtest && button("Save", openSaves),
    rewind,
    button("Add a note", openNote),
  ];
  return h("div", { class: "so-tools" }, offered);
}

// ---------------------------------------------------------------- the playtest's bar

const FORCES: readonly (readonly [Force, string])[] = [
  ["", "Roll normally"],
  ["pass", "Force success"],
  ["fail", "Force failure"],
];

function playtestBar(run: RunRecord, adv: Adventure): HTMLElement {
  const stop = button("Stop playtest", () => {
    openAdventure(run.advId);
    S.run = null;
    S.adv = null;
    S.playtest = null;
    clearLast();
    changed();
    shell()?.go("studio");
  });
  const head = h("div", { class: "line" }, [el("b", "so-kicker", run.god ? "Playtest · god mode" : "Playtest"), stop]);
  if (!run.god) return h("section", { class: "so-trial", "aria-label": "Playtest" }, [head]);
  const list = (names: readonly string[]) => names.join(", ") || "none";
  const flags = Object.keys(adv.flags).filter((name) => own(run.flags, name));
  const state = `Scene: ${run.scene} · Flags set: ${list(flags)} · Items: ${list(Object.keys(run.hero.items))}`;
  const force = dropDown("Checks and attacks", FORCES, playState.force, (chosen) => {
    playState.force = chosen;
  });
  return h("section", { class: "so-trial", "aria-label": "Playtest" }, [
    head,
    el("p", "jw-small", state),
    h("div", { class: "jw-row" }, [
      h("label", { class: "field" }, [el("span", null, "Checks and attacks"), force]),
      button("Set or clear flags", openFlags),
    ]),
  ]);
}
