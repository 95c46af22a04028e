// What a player's key may send. Each message is built anew from the fields that its type has, within their limits, and
// only for the characters that the sending device holds.

import { myTurn } from "../src/combat/seat";
import { sanitizeMini } from "../src/core/board/minis";
import { sanitizeFx } from "../src/core/board/state";
import type { BoardState, Square } from "../src/core/board/types";
import { ownHead, PLAYER_FX_MAX, zoneOwner } from "../src/core/board/zones";
import { isRequestId } from "../src/core/bus/messages";
import type { ActRoll, AimMark, AimRing, BusMessage, DiceTotal, MessageType } from "../src/core/bus/types";
import { findById, number, ownerTag, record, text, trimmed, whole } from "../src/core/read";
import { AIM_CELLS_MAX, AIM_MARKS_MAX, AIM_RINGS_MAX } from "../src/table/aim";

/** What the server knows of the sender and of the table. */
export interface Sender {
  cid: string; // the window's
  isDisplay: boolean; // it has said that it shows the board to everybody
  owns: (charId: string) => boolean;
  characters: () => string[]; // those that the device holds
  nameOf: (charId: string) => string;
  board: BoardState;
  /** Whether there is room for one more of them on the board, of which these are there already: each with its owner's tag. */
  hasPlace: (what: "tokens" | "areas", owners: readonly string[]) => boolean;
}

/** The message as it goes on, or why it does not: words that stand behind "it was refused: ". */
type Checked = BusMessage | string;
type Fields = Readonly<Record<string, unknown>>;

const NOT_YOURS = "that character is not yours";
const NOT_YOUR_TURN = "it is not your turn";
const UNREADABLE = "the message could not be read";

/** Creatures that one character may have summoned at once: Conjure Animals with the highest slot. */
const SUMMONS_MAX = 32;

const FULL = "the board is too full for it, ask your DM to make room";

const list = (value: unknown, max: number): unknown[] => (Array.isArray(value) ? value.slice(0, max) : []);
const inFight = (board: BoardState) => board.combat?.active === true;

/** Leaves out what has no value. */
function only<Given extends object>(fields: Given): Given {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Given;
}

/** Whether it is a character's turn, as its phone sees it. */
const isTurnOf = ({ board, nameOf }: Sender, charId: string) =>
  myTurn(board.combat, { id: charId, name: nameOf(charId) });

function diceTotal(raw: unknown): DiceTotal {
  const roll = record(raw);
  return {
    total: whole(roll.total, -9999, 9999, 0),
    faces: list(roll.faces, 60).map((face) => whole(face, 0, 1000, 0)),
  };
}

function actRoll(raw: unknown): ActRoll | undefined {
  if (!raw) return undefined;
  const roll = record(raw);
  return {
    atk: list(roll.atk, 30).map(diceTotal),
    dmg: list(roll.dmg, 30).map((one) => {
      const { rider } = record(one);
      return rider ? { ...diceTotal(one), rider: diceTotal(rider) } : diceTotal(one);
    }),
    src: roll.src === "phys" ? "phys" : "digital",
  };
}

/** A position in squares. */
const place = (value: unknown) => number(value, -1000, 2000, 0);

function actRequest(msg: Fields, id: string, charId: string): BusMessage {
  const area = record(msg.area);
  const move = record(msg.move);
  const to = record(move.to);
  return only({
    t: "act:req",
    id,
    charId,
    optId: text(msg.optId, 80),
    slot: text(msg.slot, 24),
    targets: msg.targets ? list(msg.targets, 30).map((target) => text(target, 80)) : undefined,
    area: msg.area ? { gx: place(area.gx), gy: place(area.gy), rot: number(area.rot, -360, 360, 0) } : undefined,
    move: msg.move ? { to: { x: place(to.x), y: place(to.y) }, difficult: move.difficult === true } : undefined,
    roll: actRoll(msg.roll),
    upcast: msg.upcast ? whole(msg.upcast, 1, 9, 1) : undefined,
    ready: msg.ready === true ? true : undefined,
    readyOpt: text(msg.readyOpt, 80) || undefined,
    note: text(msg.note, 80) || undefined,
  });
}

function aim(msg: Fields, charId: string, board: BoardState): Checked {
  if (msg.clear === true) return { t: "aim:clear", pc: true };
  const token = findById(board.minis, `pc:${charId}`);
  if (!token) return "your token is not on the board";
  const rings: AimRing[] = list(msg.rings, AIM_RINGS_MAX).map((raw) => {
    const ring = record(raw);
    return { ft: number(ring.ft, 1, 1000, 5), dashed: ring.dashed === true };
  });
  const cells = list(msg.cells, AIM_CELLS_MAX).map((raw): Square => {
    const [x, y] = list(raw, 2);
    return [Math.round(place(x)), Math.round(place(y))];
  });
  const marks = list(msg.marks, AIM_MARKS_MAX).map((raw): AimMark => {
    const mark = record(raw);
    const kind = mark.kind === "long" ? "long" : "ok";
    return { gx: place(mark.gx), gy: place(mark.gy), cells: whole(mark.cells, 1, 10, 1), kind };
  });
  const at = { gx: token.gx, gy: token.gy, cells: token.cells };
  return { t: "aim:set", at, rings, cells, marks, pc: true };
}

function addToken(msg: Fields, { owns, board, hasPlace }: Sender): Checked {
  const mini = record(msg.mini);
  const id = text(mini.id, 80);
  const owner = text(mini.owner, 80);
  if (!owns(owner)) return NOT_YOURS;
  const isSummon = msg.summon === true;
  if (isSummon ? !mini.monster || !id || id.startsWith("pc:") : id !== `pc:${owner}`) return UNREADABLE;
  if (!isSummon && inFight(board)) return "a fight is on, your DM places you";
  if (findById(board.minis, id)) return "that token is on the board already";
  const summoned = board.minis.filter((one) => one.owner === ownerTag(owner) && !one.id.startsWith("pc:"));
  if (isSummon && summoned.length >= SUMMONS_MAX) return `${SUMMONS_MAX} summoned creatures at once are the most`;
  const owners = board.minis.map((one) => one.owner ?? "");
  if (!hasPlace("tokens", owners)) return FULL;
  const { name, color, gx, gy, img, monster } = mini;
  const cells = isSummon ? mini.cells : 1;
  const token = sanitizeMini({ id, owner, name, cells, color, gx, gy, img, monster: isSummon ? monster : undefined });
  return token ? { t: "mini:add", mini: token, ...(isSummon && { summon: true }) } : UNREADABLE;
}

function addArea(msg: Fields, { owns, board, hasPlace }: Sender): Checked {
  const owner = text(msg.owner, 80) || text(record(msg.fx).owner, 80);
  const fx = sanitizeFx(msg.fx);
  if (!owns(owner)) return NOT_YOURS;
  const own = ownHead(owner);
  if (fx?.mode !== "zone" || !fx.id.startsWith(own) || zoneOwner(fx.id) !== owner) return UNREADABLE;
  if (board.fx.filter((one) => one.id.startsWith(own)).length >= PLAYER_FX_MAX)
    return `${PLAYER_FX_MAX} areas at once are the most`;
  const owners = board.fx.map(({ id }) => zoneOwner(id));
  if (!findById(board.fx, fx.id) && !hasPlace("areas", owners)) return FULL;
  return { t: "fx:add", fx: { ...fx, owner }, owner };
}

function report(msg: Fields, { owns, characters, nameOf }: Sender): BusMessage {
  const held = characters();
  const named = text(msg.owner, 80);
  const owner = owns(named) ? named : held.length === 1 ? held[0] : undefined;
  return only({
    t: "roll:report",
    who: (owner && nameOf(owner)) || "player", // whoever may choose a name may choose "The DM"
    owner,
    expr: text(msg.expr, 64),
    total: number(msg.total, -1e6, 1e6, 0),
    rolls: list(msg.rolls, 60).map((face) => whole(face, 0, 1000, 0)),
    kind: text(msg.kind, 24) || "roll",
    note: text(msg.note, 140),
    src: msg.src === "phys" ? "phys" : undefined,
    ask: isRequestId(msg.ask) ? msg.ask : undefined,
  });
}

/** A request about one of the sender's characters. */
const ofCharacter =
  (build: (msg: Fields, id: string, charId: string, sender: Sender) => Checked) =>
  (msg: Fields, sender: Sender): Checked => {
    const charId = text(msg.charId, 80);
    if (!isRequestId(msg.id)) return UNREADABLE;
    return sender.owns(charId) ? build(msg, msg.id, charId, sender) : NOT_YOURS;
  };

/** The types that a player's key may send, each with its check. */
const CHECKS = new Map<MessageType, (msg: Fields, sender: Sender) => Checked>([
  [
    "view",
    ({ w, h }, { isDisplay }) =>
      isDisplay
        ? { t: "view", w: whole(w, 1, 20_000, 1), h: whole(h, 1, 20_000, 1) }
        : "only the table's screen says that",
  ],
  ["state:req", (msg) => ({ t: "state:req", ...(msg.from === "table" && { from: "table" }) })],
  [
    "hello",
    (msg) => only({ t: "hello", role: msg.role === "table" ? "table" : "player", beat: msg.beat ? true : undefined }),
  ],
  ["mini:add", addToken],
  [
    "mini:move",
    (msg, { characters, board }) => {
      const token = findById(board.minis, msg.id);
      if (!token?.owner || !characters().some((id) => ownerTag(id) === token.owner)) return "that token is not yours";
      if (inFight(board)) return "a fight is on, move on your turn";
      return { t: "mini:move", id: token.id, gx: place(msg.gx), gy: place(msg.gy), owner: token.owner };
    },
  ],
  ["fx:add", addArea],
  [
    "fx:del",
    (msg, { owns }) => {
      const owner = text(msg.owner, 80);
      const id = text(msg.id, 80);
      return owns(owner) && id.startsWith(ownHead(owner)) ? { t: "fx:del", id, owner } : "that area is not yours";
    },
  ],
  [
    "aim:pc",
    (msg, { owns, board }) => {
      const charId = text(msg.charId, 80);
      return owns(charId) ? aim(msg, charId, board) : NOT_YOURS;
    },
  ],
  ["roll:report", report],
  [
    "act:req",
    ofCharacter((msg, id, charId, sender) =>
      msg.slot === "reaction" || isTurnOf(sender, charId) ? actRequest(msg, id, charId) : NOT_YOUR_TURN,
    ),
  ],
  ["act:cancel", ofCharacter((_, id, charId) => ({ t: "act:cancel", id, charId }))],
  [
    "turn:end",
    ofCharacter((_, id, charId, sender) => (isTurnOf(sender, charId) ? { t: "turn:end", id, charId } : NOT_YOUR_TURN)),
  ],
  [
    "react:ans",
    ofCharacter((msg, id, charId) =>
      only({ t: "react:ans", id, charId, optId: text(msg.optId, 80) || null, roll: actRoll(msg.roll) }),
    ),
  ],
  ["hit:ack", ofCharacter((msg, id, charId) => ({ t: "hit:ack", id, charId, took: whole(msg.took, 0, 999, 0) }))],
  [
    "rest:taken",
    ofCharacter((msg, id, charId, { board }) => {
      if (inFight(board)) return "a fight is on";
      const { kind } = msg;
      return kind === "short" || kind === "long" ? { t: "rest:taken", id, charId, kind } : UNREADABLE;
    }),
  ],
  [
    "note:dm",
    ofCharacter((msg, id, charId) => {
      const words = trimmed(msg.text, 500);
      return words ? { t: "note:dm", id, charId, text: words } : "there is nothing in it";
    }),
  ],
]);

/** Checks a message from a player's key. Answers it as it goes on, or the reason why it does not. */
export function checkPlayerPost(msg: BusMessage, sender: Sender): Checked {
  const check = CHECKS.get(msg.t);
  if (!check) return "only the DM can do that";
  const checked = check(msg as unknown as Fields, sender);
  if (typeof checked === "string") return checked;
  // With an id of another window's, everybody would take that window's next message for a repeated one.
  const id = text(msg._mid, 80);
  return id.startsWith(`${sender.cid}:`) ? { ...checked, _mid: id } : checked;
}
