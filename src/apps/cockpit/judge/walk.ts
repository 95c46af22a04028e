// Moves on the board: what they cost, where they end, and who may strike on the way.
import { dragMult, grappledBy } from "../../../combat/grapple";
import { unseenActor } from "../../../combat/modes";
import { anchorOf, centreOf, destination, moveBlockedReason, oaThreats, occupant } from "../../../combat/move";
import { slug } from "../../../combat/options";
import { sideOf } from "../../../combat/range";
import { feetLeft } from "../../../combat/rules";
import { moveCostFt, provokesOA } from "../../../combat/turn";
import { publicName } from "../../../core/board/publicnames";
import type { GridPoint, Mini } from "../../../core/board/types";
import type { MessageOf } from "../../../core/bus/types";
import { askReaction } from "../ask";
import { type Draft, draftOf } from "../draft";
import { endGrapples } from "../lasting";
import { beastAt, charIdOf, creatureAt, optionsAt, reachAt, sizeAt, turnOf } from "../people";
import type { Deed, Scene } from "../types";
import { offer } from "./begin";

/** Who moves where. */
export interface Walk {
  id: string; // of the phone's request
  charId: string | null; // whose phone asked; null for the DM
  by: string; // token id of who moves
  x: number; // the tapped point, in squares
  y: number; // likewise, down
  difficult: boolean; // as the player calls the ground
}

/** Areas around their caster that stay where they were cast. */
const STAYS = new Set(["tiny-hut", "globe-of-invulnerability"]);

/** What goes along with whoever it surrounds, as Spirit Guardians do. */
export function auraMoves(mini: Mini, { gx, gy }: GridPoint, scene: Scene): MessageOf<"fx:move">[] {
  return scene.board.fx.flatMap(({ id, shape, ...at }) => {
    const [by, spell = ""] = id.split("|");
    const isAround = by === mini.id && shape === "circle" && at.gx === mini.gx && at.gy === mini.gy;
    const isOwn = isAround && optionsAt(mini, scene).some((opt) => opt.range?.self && slug(opt.name) === spell);
    return isOwn && !STAYS.has(spell) ? [{ t: "fx:move", id, gx, gy }] : [];
  });
}

/**
 * A walk to a point in squares, or why it cannot be. The token moves and its turn pays the feet; opportunity attacks on it are
 * offered to the DM and asked of players.
 */
export function walk(o: Walk, scene: Scene, now: number): Deed | string {
  const draft = draftOf(scene);
  const mini = draft.mini(o.by);
  if (!mini) return "your token is not on the board";
  const turn = turnOf(mini, scene);
  const { minis, map } = scene.board;
  if (!turn) return scene.board.combat?.active ? "not your turn" : "no fight is on";
  const blocked = moveBlockedReason(turn, creatureAt(mini, scene));
  if (blocked) return blocked;

  // Whoever it holds comes along, at twice the price unless two sizes smaller.
  const dragged = minis.filter((other) => grappledBy(other) === mini.id);
  const isLight = (other: Mini) => sizeAt(mini, scene) - sizeAt(other, scene) >= 2;
  const times = dragged.every(isLight) ? 1 : dragMult(beastAt(mini, scene)?.row);
  const feet = feetLeft(turn);
  const to = destination(mini, { x: o.x, y: o.y }, feet / times, o.difficult, map?.terrain);
  if (!to) return `that is too far (${feet} ft left)`;
  const along = dragged.map((other) => other.id);
  const there = occupant(minis, mini, to.anchor, along);
  if (there) return `${o.charId === null ? there.name : publicName(there)} stands there`;
  const cost = times * (to.ft ?? to.squares * (o.difficult ? 10 : 5));

  const end = centreOf(to.anchor, sideOf(mini));
  const start = anchorOf(mini);
  draft.fight({ turn: moveCostFt(turn, cost).turn });
  for (const msg of auraMoves(mini, end, scene)) draft.send(msg);
  draft.move(mini.id, end);
  draft.say(`${mini.name} moves ${cost} ft.`);
  for (const { id, gx, gy } of dragged) {
    draft.move(id, { gx: gx + to.anchor.x - start.x, gy: gy + to.anchor.y - start.y });
  }
  // Nobody strikes at what it does not see, or at whoever is dragged along.
  const isSafe = !provokesOA(turn) || unseenActor(mini);
  const threats = oaThreats(mini, mini, { ...mini, ...end }, minis, (m) => reachAt(m, scene), isSafe);
  for (const threat of threats) offerStrike(draft, threat.id, mini.id, now);
  endGrapples(draft);
  if (o.charId !== null) {
    const undo = threats.length ? {} : { undo: true as const };
    draft.answer({ t: "act:res", id: o.id, charId: o.charId, state: "applied", kind: "move", results: [], ...undo });
  }
  return draft.deed();
}

/** Offers an opportunity attack to the DM, or asks its player. */
function offerStrike(draft: Draft, by: string, on: string, now: number): void {
  const [striker, mover] = [draft.mini(by)!, draft.mini(on)!];
  const charId = charIdOf(striker);
  if (charId !== null) draft.ask(askReaction({ charId, trigger: "leave", from: on }, draft.scene, now));
  const act = charId === null ? offer(striker, mover, draft.scene, now) : null;
  if (act) draft.keep(act);
}
