// What a tap on the board does, and what happens to a thing that was carried there.
import type { GridPoint } from "../../../core/board/types";
import { die, newId } from "../../../core/chance";
import { fxSnapG } from "../../../core/geo";
import { findById } from "../../../core/read";
import { LIGHT_TYPES } from "../../../table/lights";
import { endStroke, stroke } from "../ground";
import { roomOf } from "../ground/room";
import { another, deploy, gather, moveTo, putDown } from "../tokens";
import type { Cockpit } from "../types";
import { isOnly, picked, placed } from "./aim";
import { take } from "./hand";
import type { Stage, Thing } from "./stage";

/** A tap on a point of the board, on a thing or beside all. */
export function tap(stage: Stage, at: GridPoint, thing: Thing | null): void {
  const { w } = stage;
  const { hand } = w;
  const id = thing?.one.id ?? null;
  if (hand?.does === "place") {
    const put = (msg: typeof hand.msg) => {
      const isThere = findById(w.desk.board.minis, msg.mini.id);
      if (!isThere) w.say(w.desk.commit(putDown(msg, at, w.desk.scene(), die)));
    };
    if (hand.whole) void hand.whole.then(put);
    else put(hand.msg);
    const msg = another(hand.msg, w.desk.board.minis);
    take(w, msg && { does: "place", msg });
  } else if (hand?.does === "gather" || hand?.does === "deploy") {
    const room = roomOf(w.desk.board.grid, w.view, w.desk.board.map?.base);
    const set =
      hand.does === "gather"
        ? hand.newcomers.then((all) => gather(all, at, room, w.desk.scene(), die))
        : hand.creatures.then((all) => deploy(all, hand.name, at, room, w.desk.scene(), die));
    void set.then((deed) => w.say(w.desk.commit(deed)));
    take(w, null);
  } else if (hand?.does === "aim") {
    if (hand.area) take(w, placed(hand, at, w.desk.scene()));
    else if (thing?.kind === "mini" && !isOnly(hand, thing.one.id)) take(w, picked(hand, thing.one.id));
  } else if (hand?.does === "walk") bring(w, hand.by, at);
  else if (w.tool === "point") w.bus.send({ t: "ping", ...at });
  else if (w.tool === "fog" || w.tool === "ground") {
    stroke(w, w.tool === "fog" ? stage.fog : stage.ground, at, at);
    endStroke(w);
  } else if (w.tool === "areas" && !thing) putArea(stage, at);
  else if (w.tool === "lights" && !thing) putLight(stage, at);
  else {
    w.selected = w.selected === id ? null : id;
    if (w.selected && thing?.kind === "mini") w.panel = "fight";
    w.paint();
  }
}

/** Ends a drag: puts the thing down where it was carried. */
export function drop({ w }: Stage, { kind, one }: Thing, at: GridPoint): void {
  if (kind === "mini") bring(w, one.id, at);
  else if (kind === "light")
    w.say(w.desk.commit({ text: "A light is moved.", board: [{ t: "light:move", id: one.id, ...at }] }));
  else
    w.say(
      w.desk.commit({ text: "An area is moved.", board: [{ t: "fx:move", id: one.id, ...fxSnapG(at.gx, at.gy) }] }),
    );
}

/** Moves a token. Where the rules refuse, the DM may do it all the same: that stays in hand. */
function bring(w: Cockpit, id: string, at: GridPoint): void {
  const deed = moveTo(id, at, w.desk.scene());
  if (typeof deed !== "string") {
    take(w, null);
    w.say(w.desk.commit(deed));
    return;
  }
  take(w, { does: "walk", by: id, to: at });
  w.say(`${findById(w.desk.board.minis, id)?.name ?? "It"}: ${deed}`);
}

function putArea({ w, area }: Stage, at: GridPoint): void {
  const fx = { id: newId(), ...area, ...fxSnapG(at.gx, at.gy), rot: 0 };
  // A burst is drawn once and kept by nobody, so there is nothing to write down.
  if (fx.mode === "burst") w.bus.send({ t: "fx:add", fx });
  else {
    w.say(w.desk.commit({ text: "An area is laid.", board: [{ t: "fx:add", fx }] }));
    w.selected = fx.id;
  }
  w.paint();
}

function putLight({ w, light: kind }: Stage, at: GridPoint): void {
  const type = LIGHT_TYPES.find(({ id }) => id === kind);
  const light = { id: newId(), kind, ...at, ...(type?.colorable && { color: type.defColor }) };
  w.say(w.desk.commit({ text: `${type?.label ?? "A light"} is lit.`, board: [{ t: "light:add", light }] }));
  w.selected = light.id;
  w.paint();
}
