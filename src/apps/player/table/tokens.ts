// The player's own token and summons on the board. What the table refuses is taken back, and the player told why.
import type { CharacterRecord } from "../../../character/types";
import { MINI_MAX } from "../../../core/board/limits";
import { publicName } from "../../../core/board/publicnames";
import type { GridPoint, Mini, PixelPoint } from "../../../core/board/types";
import { newId } from "../../../core/chance";
import { PC_TOKEN_COLOR, tokenThumb } from "../../../core/character-token";
import { miniSnapG, pxToGrid } from "../../../core/geo";
import { uniqueMiniName } from "../../../table/minis";
import { board, bus, char } from "../app/app";
import { ownToken } from "../app/header/seat";
import { armSummon, disarmSummon, getArmedSummon } from "../app/hooks";
import { toast } from "../app/sheets";
import { walkIfAble } from "../fight/combat/walk";
import { openStatblock } from "../play/statblock";
import type { ArmedSummon } from "../spells/summons";
import { centreOn } from "./aiming";
import { boardIdentity, fightOn, onTable, ownSummon, selfTokenId } from "./own";
import { followPlaced } from "./refusals";
import { selfStart } from "./start";
import { tab } from "./state";
import { cellTaken, freeCellNear, geo, spotInView } from "./view";

const IN_FIGHT = "a fight is on - ask the DM to place you";
const ON_BOARD = "your token is already on the board";

/** The open character, if it can own a token; else says what is missing. */
export function whoPlaces(): CharacterRecord | null {
  if (!char) toast("load a character first");
  else if (!boardIdentity()) toast("name your character first");
  else return char;
  return null;
}

/** Whether the board takes no more tokens, which it says. */
function boardFull(): boolean {
  const isFull = board.minis.length >= MINI_MAX;
  if (isFull) toast(`the table already has ${MINI_MAX} tokens — ask the DM to clear some`);
  return isFull;
}

// ---------------------------------------------------------------- the character's own token

/** Starts placing the character's own token: shows it on a free square and sends nothing yet. */
export function placeSelf(): void {
  if (tab.selfPending || !whoPlaces()) return;
  const hindrance = ownToken() ? ON_BOARD : fightOn() ? IN_FIGHT : "";
  if (hindrance) {
    toast(hindrance);
    tab.paint.selfControl();
    return;
  }
  if (boardFull()) return;
  const start = selfStart(board.minis, pxToGrid(geo(), tab.cssW / 2, tab.cssH / 2));
  const spot = freeCellNear(miniSnapG(start.gx, start.gy, 1));
  showSpot(spot);
  if (!spotInView(spot)) centreOn(spot.gx, spot.gy);
}

function showSpot(spot: GridPoint): void {
  tab.selfSpot = spot;
  tab.dirty = true;
  tab.paint.placeBar();
}

/** Moves the square chosen for the own token to a tap on the canvas. */
export function pickSelfSpot(p: PixelPoint): void {
  const { gx, gy } = pxToGrid(geo(), p.x, p.y);
  const spot = miniSnapG(gx, gy, 1);
  if (cellTaken(spot.gx, spot.gy)) toast("that square is taken - tap a free one");
  else showSpot(spot);
}

/** Sends the own token to a square, once its picture is made. */
export function placeSelfAt(spot: GridPoint | null): void {
  const own = char;
  if (!own || !spot || tab.selfPending || !isFree(spot)) return;
  tab.selfPending = true;
  tokenThumb(own.portrait, (img) => {
    tab.selfPending = false;
    // Making the picture takes up to 1.5 s, in which the board and the character may have changed.
    if (char?.id !== own.id || !whoPlaces() || !isFree(spot)) return;
    const id = `pc:${own.id}`;
    const looks = { name: own.name.trim() || own.id, cells: 1, color: PC_TOKEN_COLOR, ...(img && { img }) } as const;
    followPlaced({ kind: "minis", id, done: "token placed", lost: "your token" });
    bus.send({ t: "mini:add", mini: { id, pc: true, ...looks, ...spot, owner: own.id } });
  });
}

/** Whether the own token can go to a square now; else says why not, and offers another one where that helps. */
function isFree(spot: GridPoint): boolean {
  const hindrance = ownToken() ? ON_BOARD : fightOn() ? IN_FIGHT : "";
  if (hindrance) {
    toast(hindrance);
    return false;
  }
  if (cellTaken(spot.gx, spot.gy)) {
    showSpot(freeCellNear(spot));
    toast("that square was just taken - Place here again");
    return false;
  }
  return !boardFull();
}

// ---------------------------------------------------------------- summons

/** Places one creature of an armed summon at a tap on the canvas. */
export function place(armed: ArmedSummon, p: PixelPoint): void {
  const own = whoPlaces();
  if (!own || boardFull()) return;
  const { cells, color, monster } = armed;
  const { gx, gy } = pxToGrid(geo(), p.x, p.y);
  const id = newId();
  const name = uniqueMiniName(board.minis, armed.name);
  followPlaced({ kind: "minis", id, done: `${name} placed`, lost: "your token", undo: () => giveBack(armed, own.id) });
  const mini = { id, name, cells, color, monster, ...miniSnapG(gx, gy, cells), owner: own.id };
  bus.send({ t: "mini:add", summon: true, mini });
  if (armed.left !== null && --armed.left <= 0) disarmSummon();
  else tab.paint.placeBar();
}

/** A refused creature is owed again. The last one had already disarmed its summon. */
function giveBack(armed: ArmedSummon, charId: string): void {
  if (armed.left !== null) armed.left++;
  if (getArmedSummon() === armed) tab.paint.placeBar();
  else if (!getArmedSummon() && armed.left === 1 && char?.id === charId) armSummon(armed);
}

// ---------------------------------------------------------------- tokens on the board

/**
 * Sends an own token to a square. False, and nothing sent, when it is not the player's, not on the board, or in a fight,
 * where the `sendMove` of fight/act asks the DM's window.
 */
export function sendMove(m: Mini, sm: GridPoint): boolean {
  if (!char || !ownSummon(m) || fightOn() || !onTable(m)) return false;
  bus.send({ t: "mini:move", id: m.id, gx: sm.gx, gy: sm.gy, owner: char.id });
  return true;
}

/** Answers a tap on a token: moves the own one in its turn, opens a summon's stat block, or says the name. */
export function openMini(m: Mini): void {
  if (m.id === selfTokenId() && fightOn() && walkIfAble()) return;
  if (!ownSummon(m) || m.id === selfTokenId()) toast(publicName(m));
  else if (!m.monster) toast(`${m.name} — your summon`);
  else {
    const ask = () => toast("players cannot remove minis — ask the DM to clear it");
    void openStatblock(m.monster, { actions: [{ label: "Dismiss (ask the DM)", cls: "small", onClick: ask }] });
  }
}
