// The Fight tab: what the open character can do now, by part of the turn, and where its requests stand. It decides nothing;
// the DM's window judges every request.
import "/styles/table.css";
import type { CharacterRecord } from "../../../character/types";
import { type DownState, deathCauseText, downOf } from "../../../combat/down";
import { feetLeft, rowsFor } from "../../../combat/rules";
import { isCharacterRow, myTurn } from "../../../combat/seat";
import { button, card, el, h, hint } from "../../../core/elements";
import { type Drawn, fill, keepDrawn, painted, type Repaint } from "../../../core/repaint";
import { swapped } from "../../../core/taps";
import { board, bus, char, onBoard, onChar } from "../app/app";
import { endTurn, initActs, onRequests, requests } from "./act";
import { forgetGroups, groupsFor, openMore } from "./combat/groups";
import { newsLines, statusLines } from "./combat/lines";
import { optionsNow, optionsOf } from "./combat/options";
import { type FightNow, fightNow } from "./combat/rows";
import { newsNow, onNews } from "./news";

let pane: HTMLElement | null = null;
let repaint: Repaint = () => {};
const keptNotes = keepDrawn<HTMLElement[]>();
const keptNews = keepDrawn<HTMLElement>();
const keptEnd = keepDrawn<HTMLElement>();
let wanted = ""; // the group to scroll to with the next drawing

const status = () => h("div", { role: "status", "data-slot": "news" });
let newest = ""; // id of the last request
let lines: HTMLElement | null = null;

/** Mounts the tab and begins to listen. */
export function init(host: HTMLElement): void {
  pane = host;
  pane.classList.add("fight");
  lines = status();
  initActs();
  repaint = painted(host, draw);
  paintLines();
  onBoard(paintShown);
  onChar((_, why) => {
    if (why !== "edit") armedUntil = 0;
    paintShown();
  });
  bus.onLinkChange(paintShown);
  onNews(paintShown);
  onRequests(() => {
    const { id = newest } = requests.at(-1) ?? {};
    if (id !== newest) wanted = "news"; // whoever picked an option far below sees what becomes of it
    newest = id;
    paintLines();
    paintShown();
  });
}

function paintLines(): void {
  if (lines) fill(lines, statusLines());
}

/** Draws while the tab is on screen; opening it draws anyway. */
function paintShown(): void {
  if (pane?.classList.contains("active")) repaint();
}

/** Draws everything anew. */
export function refresh(): void {
  repaint();
}

/** Has the next drawing start afresh. */
export function invalidate(): void {
  forgetGroups();
}

/** Scrolls to the options of one part of the turn, "reaction" for instance. */
export function focus(slot: string): void {
  wanted = slot;
  if (slot === "reaction" && myTurn(board.combat, char)) openMore();
  invalidate();
  repaint();
}

// ---------------------------------------------------------------- drawing

/** Every message of the table asks for this, so what still shows the same is kept. */
function draw(): Drawn {
  const c = char;
  if (!c) return [hint("Open a character first.")];
  if (!optionsNow(c).isFresh) void optionsOf(c).then(({ sheet }) => sheet && repaint());
  const head = lines ? [lines] : [];
  if (!board.combat?.active) {
    const idle = "No fight is on. When the DM starts one, what your character can do on each turn shows here.";
    return [...head, ...keptNotes([idle], () => [hint(idle)])];
  }
  const down = downOf(c);
  if (down?.dead) {
    const cause = deathCauseText(down);
    return [...head, ...keptNotes([cause], () => [card("You are dead", el("p", null, cause))])];
  }
  const now = fightNow(c);
  const notes = notesOf(c, now, down);
  const news = newsNow();
  if (wanted) queueMicrotask(scrollToWanted);
  return [
    ...head,
    ...(news.length ? [keptNews(news, () => newsLines(news))] : []),
    ...keptNotes([notes.join("|")], () => notes.map((note) => el("p", "told", note))),
    ...groupsFor(now),
    ...(now.mine ? [endButton(leftWords(now, down), Date.now() < armedUntil)] : []),
  ];
}

function scrollToWanted(): void {
  pane?.querySelector(`[data-slot="${CSS.escape(wanted)}"]`)?.scrollIntoView({ block: "start" });
  wanted = "";
}

/** What the player has to know before anything else. */
function notesOf(c: CharacterRecord, { mini, sheet }: FightNow, down: DownState | null): string[] {
  const isSeated = board.combat?.order.some((row) => isCharacterRow(row, c));
  const marks = (mini?.marks ?? []).filter((mark) => !/^ready\b/i.test(mark)); // that one is a row
  const state = down?.stable ? "stable" : `death saves: ${down?.s} of 3 succeeded, ${down?.f} of 3 failed`;
  return [
    !isSeated && "You are not in the turn order yet",
    bus.transport() === "polling" && "Slow link - updates can take a few seconds",
    down && `You are down (0 HP) - ${state}`,
    marks.length > 0 && `On you: ${marks.join(", ")}`,
    !mini && "Your token is not on the board: ask the DM to place it, or place it on the Table tab.",
    !sheet && "Reading your sheet…",
  ].filter((note) => note !== false && note !== null);
}

// ---------------------------------------------------------------- the end of the turn

/** How long the button waits for its second tap, ms. */
const END_CONFIRM_MS = 3000;

let armedUntil = 0; // for the character that was open then

/** What the character can still use; nothing counts for one at 0 hit points, nor a bonus action that it has nothing for. */
function leftWords({ turn, options, creature, mine }: FightNow, down: DownState | null): string[] {
  if (down) return [];
  const feet = feetLeft(turn);
  const hasBonus = turn.bonus > 0 && rowsFor(options, turn, creature, "bonus", mine).some(({ ok }) => ok);
  return [
    ...(turn.action + turn.attacks > 0 ? ["your action"] : []),
    ...(hasBonus ? ["your bonus action"] : []),
    ...(feet > 0 ? [`${feet} ft of movement`] : []),
  ];
}

function endButton(left: readonly string[], isArmed: boolean): HTMLElement {
  return keptEnd([left.join(), isArmed], () => drawEnd(left, isArmed));
}

function drawEnd(left: readonly string[], isArmed: boolean): HTMLElement {
  const end = () => {
    if (left.length && Date.now() >= armedUntil) {
      armedUntil = Date.now() + END_CONFIRM_MS;
      swapped(); // the question has to be read first
      setTimeout(repaint, END_CONFIRM_MS + 50);
    } else {
      armedUntil = 0;
      endTurn();
    }
    repaint();
  };
  const asks = isArmed && left.length > 0;
  const words = asks ? `End turn? You still have ${left.join(", ")} - tap again` : "End my turn";
  return h("div", { class: "foot" }, [button(words, end, asks ? "armed" : "")]);
}
