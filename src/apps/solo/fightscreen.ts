// A fight on the Play tab: the foes, the report, and what the hero can do.
import { button, type Child, el, h } from "../../core/elements";
import { fill, keepDrawn } from "../../core/repaint";
import { toast } from "../shared/shell";
import { changed } from "./app";
import { conclude, type FeedEntry, type FeedRoll, type SoloFight } from "./combat";
import { applyEffects } from "./engine";
import type { Adventure } from "./format";
import { act, type HeroOption, heroOptions } from "./heroturn";
import { playState } from "./playstate";
import { arrive, forced, go, saveSoon, throwing } from "./playsteps";
import type { RunRecord } from "./run";
import { meter, rollLine } from "./ui";

/** Lines of the report that show. */
const MOST_LINES = 8;

const TITLE = "soFightTitle";

/** What stays on the page through a fight: a screen reader tells only the lines that are added to a list that is there. */
const keepFrame = keepDrawn<{ section: HTMLElement; box: HTMLElement; list: HTMLElement }>();

function makeFrame() {
  const list = h("ol", { "aria-live": "polite", "aria-label": "What happened" });
  const box = h("div", { class: "so-feed", tabindex: 0, role: "region", "aria-label": "What happened" }, [list]);
  return { section: h("section", { class: "so-fight", "aria-labelledby": TITLE }), box, list };
}

/** A fight on the Play tab: the foes, the report, and what the hero can do. */
export function drawFight(run: RunRecord, adventure: Adventure): HTMLElement {
  const { fight } = run;
  if (!fight) throw new Error("no fight is on");
  const { label, round, over, feed } = fight;
  const { section, box, list } = keepFrame([fight], makeFrame);
  fill(list, feed.slice(-MOST_LINES).map(feedRow));
  fill(section, [
    el("p", "so-kicker", label),
    h("h2", { id: TITLE, tabindex: -1, text: over ? "The fight is over" : `Fight - round ${round}` }),
    foes(fight),
    order(fight),
    box,
    ...(over ? [continueButton(run, adventure)] : options(run, adventure)),
  ]);
  return section;
}

// ---------------------------------------------------------------- foes

/** Whom the hero aims at: the one chosen, or the first that stands. */
function aim({ monsters }: SoloFight): number {
  if (monsters[playState.target]?.dead === false) return playState.target;
  return Math.max(
    0,
    monsters.findIndex(({ dead }) => !dead),
  );
}

function foes(fight: SoloFight): HTMLElement {
  const target = aim(fight);
  const buttons = fight.monsters.map(({ label, p, hp, maxHp, dead }, at) => {
    const isTarget = at === target;
    const made = button(
      "",
      () => {
        playState.target = at;
        changed();
      },
      dead ? "so-foe down" : "so-foe",
    );
    const state = dead ? "down" : `${hp} of ${maxHp} hit points, AC ${p.ac}`;
    made.ariaLabel = `${label}, ${state}${isTarget ? ", your target" : ""}`;
    made.ariaPressed = `${isTarget && !dead}`;
    made.disabled = dead || fight.over !== null;
    made.append(
      el("b", null, label),
      el("span", "num", `AC ${p.ac}`),
      meter(hp, maxHp, `${label} hit points ${hp} of ${maxHp}`),
      el("span", "num", dead ? "down" : `${hp} / ${maxHp} hp`),
    );
    return made;
  });
  return h("div", { class: "so-foes", role: "group", "aria-label": "Your target" }, buttons);
}

function order({ order: turns, monsters }: SoloFight): HTMLElement {
  const parts = turns.flatMap(({ who, init }, at): Child[] => [
    at > 0 && " · ",
    who === "hero" ? el("b", null, "you") : monsters[who]?.label,
    " ",
    el("span", "num", init),
  ]);
  return h("p", { class: "so-order" }, ["Order: ", ...parts]);
}

// ---------------------------------------------------------------- the report

const drawn = new WeakMap<FeedEntry, HTMLElement>();

/** A line of the report, made once. */
function feedRow(entry: FeedEntry): HTMLElement {
  const made = drawn.get(entry) ?? makeRow(entry);
  drawn.set(entry, made);
  return made;
}

function makeRow(entry: FeedEntry): HTMLElement {
  const side = entry.who === "hero" ? "hero" : "foes";
  if (entry.t === "say") return el("li", side, entry.text);
  const { what, text, ok } = entry;
  const verdict = ok === undefined ? "" : ok ? " good" : " bad";
  return h("li", { class: side + verdict }, [
    what || text,
    el("span", "num", rolledText(entry)),
    what && text ? el("span", null, text) : null,
  ]);
}

function rolledText(entry: FeedRoll): string {
  const { what, rolls, total, vs, ok, crit } = entry;
  const line = rolls.length ? rollLine(entry) : `${total}`;
  if (ok === undefined) return line;
  const isSave = /\b(?:save|saving)\b/i.test(what);
  const verdict = isSave ? (ok ? "success" : "failure") : ok ? (crit ? "critical hit" : "hit") : "miss";
  return `${line}${vs ? ` vs ${vs}` : ""} - ${verdict}`;
}

// ---------------------------------------------------------------- the hero's turn

function options(run: RunRecord, adventure: Adventure): HTMLElement[] {
  const groups = new Map<string, HeroOption[]>();
  for (const option of heroOptions(run, adventure)) {
    groups.set(option.group, [...(groups.get(option.group) ?? []), option]);
  }
  return [...groups].map(([heading, offered]) => {
    const isTurn = offered.some(({ type }) => type === "end");
    const isNext = isTurn && run.fight?.turnFlags.action; // little else is left to do
    return h("div", { class: `so-acts${isTurn ? " turn" : ""}${isNext ? " next" : ""}` }, [
      heading ? el("h3", null, heading) : null,
      h(
        "div",
        null,
        offered.map((option) => optionButton(option, run, adventure)),
      ),
    ]);
  });
}

function optionButton(option: HeroOption, run: RunRecord, adventure: Adventure): HTMLElement {
  const { type, key, label, detail, ok, why } = option;
  const rolls = type === "attack" || type === "cast" || type === "death" || key === "secondWind";
  const rank = type === "death" ? "primary block" : "so-act";
  const made = button("", () => void perform(option, run, adventure), rolls ? `${rank} rolls` : rank);
  const small = (!ok && why) || detail;
  made.disabled = !ok;
  made.append(el("b", null, label), ...(small ? [el("span", null, small)] : []));
  return made;
}

function perform({ type, index, key }: HeroOption, run: RunRecord, adventure: Adventure): Promise<void> {
  return throwing(() => {
    const target = run.fight ? aim(run.fight) : 0;
    const { events, error } = act(run, adventure, { type, index, key, target }, { force: forced() });
    if (error) toast(error, { kind: "warn" });
    const roll = events.find((entry) => entry.t === "roll" && entry.who === "hero" && entry.rolls.length > 0);
    return roll?.t === "roll" ? { roll, kind: /save|saving/i.test(roll.what) ? "save" : "attack" } : null;
  });
}

// ---------------------------------------------------------------- after it

function continueButton(run: RunRecord, adventure: Adventure): HTMLElement {
  const goOn = () => {
    if (playState.busy) return;
    const end = conclude(run, adventure, applyEffects);
    if (!end) return;
    if (!end.dead) {
      go(end.to, end.events);
      return;
    }
    playState.last = { events: end.events, card: null };
    arrive();
    saveSoon();
  };
  const made = button("Continue", goOn, "primary block");
  made.dataset.next = "";
  return made;
}
