// How the messages of the bus change the board. Every window applies the same messages with these rules, so every copy of
// the board stays the same.
import type { BoardMessageType, BusMessage } from "../bus/types";
import { asText, findById, isHexColor, isRecord, normRot, number, oneOf, ownerTag, whole } from "../read";
import { dropCombatRows, readRevision, sanitizeCombat } from "./combat";
import { sanitizeFog } from "./fog";
import { AMB_KEYS, FX_MAX, LIGHT_MAX, MINI_MAX, SCENES } from "./limits";
import { sanitizeMini } from "./minis";
import { moveTo, updateMini } from "./reduce/miniupdate";
import { OUTPUT_RANGES, readGrid, sanitizeFx, sanitizeLight, sanitizeMap, sanitizeState } from "./state";
import type { BoardState, DirtyTag, Mini } from "./types";

type Fields = Readonly<Record<string, unknown>>;
type Change = (board: BoardState, m: Fields) => DirtyTag | null;

/** Repaints the layers drawn every frame when something there changed. */
const anim = (changed: unknown): DirtyTag | null => (changed ? "anim" : null);

const CHANGES: Readonly<Record<BoardMessageType | "state:full", Change>> = {
  scene: (board, m) => {
    const scene = oneOf(SCENES, m.v);
    if (scene) board.scene = scene;
    return anim(scene);
  },
  doom: (board, m) => set(board, "doom", whole(m.v, 0, 8, board.doom)),
  output: (board, m) => {
    if (m.k === "turnStrip") return set(board, "turnStrip", typeof m.v === "boolean" ? m.v : board.turnStrip);
    const key = oneOf(Object.keys(OUTPUT_RANGES) as (keyof typeof OUTPUT_RANGES)[], m.k);
    return key ? set(board, key, number(m.v, ...OUTPUT_RANGES[key], board[key])) : null;
  },
  tableshow: (board, m) => set(board, "tableShows", oneOf(["board", "world"], m.v) ?? board.tableShows),
  "amb:set": (board, m) => {
    const key = oneOf(AMB_KEYS, m.k);
    return key && typeof m.v === "boolean" ? set(board.ambiance, key, m.v) : null;
  },
  grid: (board, m) => {
    if (typeof m.g !== "object" || m.g === null) return null;
    Object.assign(board.grid, readGrid(m.g, board.grid));
    return "grid";
  },
  "fog:set": (board, m) => {
    board.fog = sanitizeFog(m.fog);
    return "anim";
  },

  "fx:add": (board, m) => {
    const area = sanitizeFx(m.fx);
    return anim(area?.mode === "zone" && add(board.fx, area, FX_MAX)); // each window plays a burst from its message
  },
  "fx:move": (board, m) => move(board.fx, m),
  "fx:rot": (board, m) => {
    const area = findById(board.fx, m.id);
    if (area) area.rot = normRot(m.rot, area.rot);
    return anim(area);
  },
  "fx:del": (board, m) => anim(remove(board.fx, m.id)),
  "fx:clear": (board) => anim(board.fx.splice(0).length),

  "mini:add": (board, m) => {
    const mini = sanitizeMini(m.mini);
    if (!mini || !add(board.minis, mini, MINI_MAX)) return null;
    seat(board, mini);
    return "anim";
  },
  "mini:update": (board, m) => {
    const mini = findById(board.minis, m.id);
    return anim(mini ? updateMini(mini, m) : reveal(board, m));
  },
  "mini:move": (board, m) => move(board.minis, m),
  "mini:del": (board, m) => {
    if (!remove(board.minis, m.id)) return null;
    dropCombatRows(board, (row) => row.miniId === m.id);
    return "anim";
  },
  "mini:clear": (board) => {
    if (!board.minis.splice(0).length) return null;
    dropCombatRows(board, (row) => !!row.miniId);
    return "anim";
  },

  "light:add": (board, m) => {
    const light = sanitizeLight(m.light);
    return anim(light && add(board.lights, light, LIGHT_MAX));
  },
  "light:move": (board, m) => move(board.lights, m),
  "light:update": (board, m) => {
    const light = findById(board.lights, m.id);
    if (!light || !isHexColor(m.color)) return null;
    light.color = m.color;
    return "anim";
  },
  "light:del": (board, m) => anim(remove(board.lights, m.id)),
  "light:clear": (board) => anim(board.lights.splice(0).length),

  "combat:set": setCombat,
  "map:set": (board, m) => {
    board.map = sanitizeMap(m.map);
    return "map";
  },
  "state:full": (board, m) => {
    // The record stays the same one, since every holder of the board keeps it.
    const full = sanitizeState(m.s);
    Object.assign(board, full, { combatRev: Math.max(full.combat?.rev ?? 0, full.combatRev ?? 0) });
    return "full";
  },
};

/**
 * Applies one message to the board, in place. Answers what changed; null when nothing did or the message is none for the
 * board. Asks for no sender's right: the table server does.
 */
export function applyMessage(board: BoardState, message: BusMessage): DirtyTag | null {
  const type: string = message.t;
  // A type comes from outside: only the table's own keys count.
  return Object.hasOwn(CHANGES, type)
    ? CHANGES[type as keyof typeof CHANGES](board, message as unknown as Fields)
    : null;
}

/** A value that stays as it was needs no repaint and no save. */
function set<Holder extends object, Key extends keyof Holder>(
  holder: Holder,
  key: Key,
  value: Holder[Key],
): DirtyTag | null {
  const changed = holder[key] !== value;
  holder[key] = value;
  return anim(changed);
}

/** Refuses a known id and a full list. Nothing goes to make room, so every window keeps the same things. */
function add<Thing extends { id: string }>(list: Thing[], thing: Thing, max: number): boolean {
  if (list.length >= max || findById(list, thing.id)) return false;
  list.push(thing);
  return true;
}

function move(list: readonly { id: string; gx: number; gy: number }[], m: Fields): DirtyTag | null {
  const thing = findById(list, m.id);
  if (thing) moveTo(thing, m);
  return anim(thing);
}

function remove(list: { id: string }[], id: unknown): boolean {
  const at = list.findIndex((thing) => thing.id === id);
  if (at >= 0) list.splice(at, 1);
  return at >= 0;
}

/** A character that rolled before its token stood on the board keeps its roll and its place. */
function seat(board: BoardState, mini: Mini): void {
  if (!mini.id.startsWith("pc:") || mini.monster) return;
  const charId = ownerTag(mini.id.slice(3));
  for (const row of board.combat?.order ?? []) {
    if (!row.miniId && row.charId === charId) row.miniId = mini.id;
  }
}

/** A creature that this window never had, since it was hidden, comes whole when the DM shows it. */
function reveal(board: BoardState, m: Fields): boolean {
  if (m.hidden !== false || !isRecord(m.reveal) || !m.id || asText(m.reveal.id) !== asText(m.id)) return false;
  const mini = sanitizeMini(m.reveal);
  delete mini?.hidden;
  return !!mini && add(board.minis, mini, MINI_MAX);
}

/** The newest tracker wins, whatever order two of them arrive in, and an ended fight does not come back. */
function setCombat(board: BoardState, m: Fields): DirtyTag | null {
  const fight = sanitizeCombat(m.combat);
  const revision = fight ? fight.rev : readRevision(m.rev);
  const held = Math.max(board.combat?.rev ?? 0, board.combatRev ?? 0);
  if (revision !== undefined && revision < held) return null;
  if (revision !== undefined) board.combatRev = revision;
  board.combat = fight;
  // A window that missed a token's removal must not bring its row back.
  const ids = new Set(board.minis.map((mini) => mini.id));
  dropCombatRows(board, (row) => !!row.miniId && !ids.has(row.miniId));
  return "anim";
}
