// Changes of the board: how to take them back, and which of them a board does not show yet.
import { applyMessage } from "../../../core/board/reduce";
import type { BoardState, Mini } from "../../../core/board/types";
import { subjectOf } from "../../../core/bus/messages";
import type { BoardMessage, MiniUpdate } from "../../../core/bus/types";
import { findById } from "../../../core/read";

/** A copy on which messages may be tried. What they replace as a whole is shared. */
export function trial(board: BoardState): BoardState {
  const { minis, fx, lights, grid, ambiance, combat } = board;
  const copies = <Thing extends object>(list: readonly Thing[]) => list.map((thing) => ({ ...thing }));
  return {
    ...board,
    minis: copies(minis),
    fx: copies(fx),
    lights: copies(lights),
    grid: { ...grid },
    ambiance: { ...ambiance },
    combat: combat && { ...combat, order: copies(combat.order) },
  };
}

/** The board after these messages. */
export function after(board: BoardState, messages: readonly BoardMessage[]): BoardState {
  const next = trial(board);
  for (const msg of messages) applyMessage(next, msg);
  return next;
}

const same = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

/** The fields of a token that a message can change, with what takes each off; undefined where nothing does. */
const FIELDS: Readonly<Partial<Record<keyof Mini & keyof MiniUpdate, unknown>>> = {
  name: undefined,
  color: undefined,
  tag: undefined,
  maxHp: undefined,
  hp: undefined,
  temp: 0,
  ds: null,
  defeated: false,
  ko: false,
  hidden: false,
  nameShown: false,
  conds: [],
  conc: false,
  concOn: "",
  react: false,
  exh: 0,
  marks: [],
  markBy: null,
  uses: null,
  spent: [],
  sneakAt: "",
  note: "",
};

/** What makes one token into the other. */
function miniChange(from: Mini, to: Mini): BoardMessage[] {
  const fields = (Object.keys(FIELDS) as (keyof typeof FIELDS)[]).flatMap((key) => {
    const value = to[key] ?? FIELDS[key];
    return same(from[key], to[key]) || value === undefined ? [] : [[key, value] as const];
  });
  const { id, gx, gy, cells } = to;
  const size = cells === from.cells ? {} : { cells, gx, gy };
  const shown = from.hidden && !to.hidden ? { reveal: to } : {};
  const update = { t: "mini:update" as const, ...Object.fromEntries(fields), ...size, ...shown, id };
  const moved = from.gx !== gx || from.gy !== gy;
  return [
    ...(fields.length || cells !== from.cells ? [update] : []),
    ...(moved && cells === from.cells ? [{ t: "mini:move" as const, id, gx, gy }] : []),
  ];
}

/** What makes one list into the other, things that went first. */
function listChange<Thing extends { id: string }>(
  from: readonly Thing[],
  to: readonly Thing[],
  how: {
    add: (thing: Thing) => BoardMessage;
    del: (id: string) => BoardMessage;
    change: (a: Thing, b: Thing) => BoardMessage[];
  },
): BoardMessage[] {
  const [before, wanted] = [from, to].map((list) => new Map(list.map((thing) => [thing.id, thing])));
  const gone = from.filter(({ id }) => !wanted!.has(id)).map(({ id }) => how.del(id));
  const rest = to.flatMap((thing) => {
    const old = before!.get(thing.id);
    return !old ? [how.add(thing)] : same(old, thing) ? [] : how.change(old, thing);
  });
  return [...gone, ...rest];
}

const PICTURE = ["brightness", "saturation", "motion", "mapTint"] as const;

/** The messages that make one board into the other. */
export function difference(from: BoardState, to: BoardState): BoardMessage[] {
  const changes: BoardMessage[] = [];
  const differs = (key: keyof BoardState) => !same(from[key], to[key]);
  if (differs("scene")) changes.push({ t: "scene", v: to.scene });
  if (differs("doom")) changes.push({ t: "doom", v: to.doom });
  for (const k of PICTURE) if (differs(k)) changes.push({ t: "output", k, v: to[k] });
  if (differs("turnStrip")) changes.push({ t: "output", k: "turnStrip", v: to.turnStrip });
  if (differs("tableShows")) changes.push({ t: "tableshow", v: to.tableShows });
  for (const k of ["dapple", "motes", "breath"] as const)
    if (from.ambiance[k] !== to.ambiance[k]) changes.push({ t: "amb:set", k, v: to.ambiance[k] });
  if (differs("grid")) changes.push({ t: "grid", g: to.grid });
  if (differs("fog")) changes.push({ t: "fog:set", fog: to.fog });
  if (differs("map")) changes.push({ t: "map:set", map: to.map });
  const again = <Thing extends { id: string }>(
    del: (id: string) => BoardMessage,
    add: (thing: Thing) => BoardMessage,
  ) => ({
    del,
    add,
    change: (_: Thing, thing: Thing) => [del(thing.id), add(thing)],
  });
  changes.push(
    ...listChange(
      from.fx,
      to.fx,
      again(
        (id) => ({ t: "fx:del", id }),
        (fx) => ({ t: "fx:add", fx }),
      ),
    ),
    ...listChange(
      from.lights,
      to.lights,
      again(
        (id) => ({ t: "light:del", id }),
        (light) => ({ t: "light:add", light }),
      ),
    ),
    ...listChange(from.minis, to.minis, {
      del: (id) => ({ t: "mini:del", id }),
      add: (mini) => ({ t: "mini:add", mini }),
      change: miniChange,
    }),
  );
  if (differs("combat")) {
    const { combat, combatRev: rev } = to;
    changes.push({ t: "combat:set", combat, ...(!combat && rev !== undefined && { rev }) });
  }
  return changes;
}

// ---------------------------------------------------------------- what a board lacks

/** A value on the board: a thing's, or one of its fields; ids may hold any letters. */
type Place = readonly [kind: string, id: string, field?: string];

/** The thing that a message is about. */
export const subjectAt = (msg: BoardMessage): string => `${msg.t.split(":")[0]}\n${subjectOf(msg)}`;

/** What a message sets. */
function places(msg: BoardMessage): Place[] {
  const [kind = ""] = msg.t.split(":");
  const id = subjectOf(msg);
  if (msg.t === "mini:move") return [[kind, id, "gx"] as const, [kind, id, "gy"] as const];
  if (msg.t !== "mini:update") return [[kind, id]];
  const { t, id: _, _mid, reveal, ...fields } = msg;
  return Object.keys(fields).map((field) => [kind, id, field] as const);
}

function valueAt(board: BoardState, [kind, id, field]: Place): unknown {
  const list = kind === "mini" ? board.minis : kind === "fx" ? board.fx : kind === "light" ? board.lights : null;
  if (list) {
    const thing = findById<{ id: string }>(list, id);
    return field ? thing?.[field as "id"] : kind === "mini" ? Boolean(thing) : thing;
  }
  if (kind === "amb") return board.ambiance[id as keyof BoardState["ambiance"]];
  const key = kind === "output" ? id : kind === "tableshow" ? "tableShows" : kind;
  return board[key as keyof BoardState];
}

/**
 * What these changes made of the board and it does not show, though it still shows something that was there before or between
 * them. Whatever else it shows is newer and stays.
 */
export function missing(
  board: BoardState,
  steps: readonly { did: readonly BoardMessage[]; back: readonly BoardMessage[] }[],
): BoardMessage[] {
  const wanted = after(
    board,
    steps.flatMap(({ did }) => did),
  );
  const lacks = difference(board, wanted);
  if (!lacks.length) return [];
  // Every state that the board went through, from before the first of them.
  let state = after(
    board,
    steps.toReversed().flatMap(({ back }) => back),
  );
  const older = steps.map(({ did }) => {
    const before = state;
    state = after(state, did);
    return before;
  });
  const isOld = (place: Place) => older.some((past) => same(valueAt(past, place), valueAt(board, place)));
  return lacks.flatMap((msg): BoardMessage[] => {
    if (msg.t === "combat:set") return (board.combatRev ?? 0) < (wanted.combatRev ?? 0) ? [msg] : [];
    if (msg.t !== "mini:update") return places(msg).some(isOld) ? [msg] : [];
    const { t, id, reveal, ...fields } = msg;
    const due = Object.entries(fields).filter(([key]) => isOld(["mini", id, key]));
    return due.length ? [{ t, id, ...Object.fromEntries(due), ...(reveal && { reveal }) }] : [];
  });
}
