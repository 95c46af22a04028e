// Before the fight: who of the party stands on the board, and the bestiary.

import { bestiaryRows, type SearchableMonster, searchMonsters } from "../../../catalogue/bestiary";
import { crText, loadFailed, loadMonsters, showUA } from "../../../catalogue/data";
import { MINI_MAX } from "../../../core/board/limits";
import type { CharacterRow } from "../../../core/bus/answers";
import type { MessageOf } from "../../../core/bus/types";
import { button, el, h, hint } from "../../../core/elements";
import { check } from "../../../core/fields";
import { namedLine } from "../../shared/parts";
import { take } from "../board";
import { who } from "../parts";
import { charIdOf } from "../people";
import { readCharacter } from "../requests";
import { phoneOf, present, readRoster, roster } from "../roster";
import { clearFallen, creatureToken, fallenOf, heroToken, withPortrait } from "../tokens";
import type { Cockpit } from "../types";
import { preparedPart } from "./prepared";

const FOUND = 12;

let typed = "";
let hidden = false;
let rows: SearchableMonster[] = []; // empty until somebody searches

async function loadBestiary(w: Cockpit): Promise<void> {
  rows = bestiaryRows(await loadMonsters(), showUA());
  if (!rows.length && loadFailed("monsters.json")) w.say("The bestiary did not load, try again in a moment");
  w.paint();
}

/** A character's token with the picture of its portrait. */
async function wholeToken(w: Cockpit, msg: MessageOf<"mini:add">, id: string): Promise<MessageOf<"mini:add">> {
  const read = await readCharacter(id);
  if (read.ok) return withPortrait(msg, read.ch.portrait);
  w.say(`The character could not be read: ${read.error}`);
  return msg;
}

/** Takes a character's token in hand at once: its picture may come after the tap on the board. */
function placeHero(w: Cockpit, id: string, name: string): void {
  const msg = heroToken({ id, name });
  take(w, { does: "place", msg, whole: wholeToken(w, msg, id) });
}

/** Takes the whole party in hand, whoever plays now included: also who joined after the last look at the players. */
function gatherHeroes(w: Cockpit): void {
  const newcomers = readRoster(w.paint).then(() => {
    const here = present(w.desk.board);
    const missing = roster.characters.filter(({ id }) => here.includes(id) && !isOnBoard(w, id));
    return Promise.all(missing.map((one) => wholeToken(w, heroToken(one), one.id)));
  });
  take(w, { does: "gather", newcomers });
}

const isOnBoard = ({ desk }: Cockpit, charId: string) => desk.board.minis.some(({ id }) => id === `pc:${charId}`);

/** A character of the table, with a way to the board if it is not there. */
function heroRow(w: Cockpit, { id, name }: CharacterRow): HTMLElement {
  const isHere = isOnBoard(w, id);
  const player = phoneOf(id)?.name;
  const words = isHere ? "on the board" : player ? `${player} plays` : "nobody plays this character";
  const place = button("Place", () => placeHero(w, id, name), "small");
  place.ariaLabel = `Place ${name}`;
  return namedLine(name, words, isHere ? null : place);
}

function heroes(w: Cockpit): HTMLElement[] {
  if (!roster.characters.length) {
    if (!roster.at) return [hint(roster.error)];
    const show = () => {
      w.panel = "players";
      w.paint();
    };
    return [
      hint("No characters yet. Players join with an address or a QR code, and play a ready-made hero or build one."),
      h("div", { class: "row" }, [button("Show how phones join", show, "small")]),
    ];
  }
  return roster.characters.map((one) => heroRow(w, one));
}

function creatures(w: Cockpit): HTMLElement[] {
  const { minis } = w.desk.board;
  const { hand } = w;
  return searchMonsters(rows, typed)
    .slice(0, FOUND)
    .map(({ m: one }) => {
      const there = minis.filter(({ monster }) => monster === one.name).length;
      const words = [`CR ${crText(one.cr)}`, one.size, there > 0 && `${there} on the board`]
        .filter(Boolean)
        .join(" · ");
      const isInHand = hand?.does === "place" && hand.msg.mini.monster === one.name;
      const place = () => {
        if (isInHand) take(w, null);
        else if (minis.length >= MINI_MAX) w.say(`The board holds ${MINI_MAX} tokens and is full`);
        else take(w, { does: "place", msg: creatureToken(one, hidden, minis) });
      };
      const made = button("Place", place, "small");
      made.ariaPressed = `${isInHand}`;
      made.ariaLabel = `Place ${one.name}`;
      return namedLine(one.name, words, made);
    });
}

/** The bestiary. */
function bestiaryPart(w: Cockpit): HTMLElement[] {
  const search = h("input", {
    type: "search",
    "aria-label": "Search the bestiary",
    placeholder: "Goblin, wolf, dragon…",
    autocomplete: "off",
    oninput: () => {
      typed = search.value;
      if (!rows.length) void loadBestiary(w);
      w.paint();
    },
  });
  search.value = typed;
  const hide = (on: boolean) => {
    hidden = on;
    const { hand } = w;
    if (hand?.does !== "place" || !hand.msg.mini.monster) return;
    const { hidden: _, ...mini } = hand.msg.mini;
    take(w, { does: "place", msg: { ...hand.msg, mini: on ? { ...mini, hidden: true } : mini } });
  };
  return [
    h("label", null, [search]),
    check("Hidden from the players", hidden, hide),
    ...creatures(w),
    ...(typed ? [] : preparedPart(w, hidden)),
  ];
}

/** Who may come to a fight that runs: characters that are not on the board, and creatures. */
export const joinersPart = (w: Cockpit): HTMLElement[] => [
  ...roster.characters.filter(({ id }) => !isOnBoard(w, id)).map((one) => heroRow(w, one)),
  ...bestiaryPart(w),
];

/** Who will fight. */
export function setupPart(w: Cockpit): HTMLElement[] {
  const { board, commit, scene } = w.desk;
  const party = board.minis.some((mini) => charIdOf(mini) !== null) || present(board).length > 0;
  const here = button("Heroes here", () => gatherHeroes(w), "small");
  here.ariaPressed = `${w.hand?.does === "gather"}`;
  const clear = button("Clear the fallen", () => w.say(commit(clearFallen(scene()))), "small");
  return [
    who("Heroes", "", ...(party ? [here] : [])),
    ...heroes(w),
    el("h3", null, "Creatures"),
    ...(fallenOf(board.minis).length ? [h("div", { class: "row" }, [clear])] : []),
    ...bestiaryPart(w),
  ];
}
