// How tokens come to the board, move on it and leave it, by the DM's hand. Each answers a decision for the desk.
import type { MonsterRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import { anchorOf, isParty } from "../../combat/move";
import { isCharacterRow } from "../../combat/seat";
import { activeMiniId } from "../../core/board/combat";
import { miniCells } from "../../core/board/minis";
import type { GridPoint, Mini } from "../../core/board/types";
import type { BoardMessage, MessageOf, SentMini } from "../../core/bus/types";
import { newId } from "../../core/chance";
import { PC_TOKEN_COLOR, tokenThumb } from "../../core/character-token";
import { miniSnapG } from "../../core/geo";
import { combatantColor } from "../../core/palette";
import { findById } from "../../core/read";
import { counted } from "../../core/words";
import { uniqueMiniName } from "../../table/minis";
import { joined } from "./draft";
import { gathered, type Room } from "./ground/room";
import { walk } from "./judge";
import { auraMoves } from "./judge/walk";
import { charIdOf, turnOf } from "./people";
import { creatureSeats, type Die, joinFight, lifeOf, mirror, nextTurn, seat } from "./turns";
import type { Deed, Scene } from "./types";

type Placing = MessageOf<"mini:add">;

/** A creature of the bestiary in the DM's hand. */
export function creatureToken(row: MonsterRow, hidden: boolean, minis: readonly Mini[]): Placing {
  const hp = Math.min(999, row.hp ?? 0);
  const mini: SentMini = {
    id: newId(),
    name: uniqueMiniName(minis, row.name),
    cells: miniCells(row.mini_size ?? row.size),
    color: row.mini_color || combatantColor("enemy", row.name),
    monster: row.name,
    gx: 0,
    gy: 0,
    ...(hp > 0 && { hp, maxHp: hp }),
    ...(hidden && { hidden: true as const }),
  };
  return { t: "mini:add", mini };
}

/** One more of the same kind; null for a character, who is there once. */
export function another({ t, mini }: Placing, minis: readonly Mini[]): Placing | null {
  return mini.monster ? { t, mini: { ...mini, id: newId(), name: uniqueMiniName(minis, mini.monster) } } : null;
}

/** A character's token in the DM's hand, still without the picture of its portrait. */
export function heroToken({ id, name }: Pick<CharacterRecord, "id" | "name">): Placing {
  const looks = { name: name.trim().slice(0, 40) || id, cells: 1 as const, color: PC_TOKEN_COLOR };
  return { t: "mini:add", mini: { id: `pc:${id}`, pc: true, owner: id, gx: 0, gy: 0, ...looks } };
}

/** The same token with the picture, where there is one. */
export async function withPortrait({ t, mini }: Placing, portrait: CharacterRecord["portrait"]): Promise<Placing> {
  const img = await new Promise<string | null>((done) => tokenThumb(portrait, done));
  return { t, mini: { ...mini, ...(img && { img }) } };
}

/** Puts a token down around a point; in a fight it gets its place in the order. */
export function putDown({ mini }: Placing, at: GridPoint, scene: Scene, die: Die): Deed {
  const { minis, combat } = scene.board;
  const token: Mini = { ...mini, ...miniSnapG(at.gx, at.gy, mini.cells) };
  const add: Deed = { text: `${mini.name} comes to the board.`, board: [{ t: "mini:add", mini: token }] };
  const after: Scene = { ...scene, board: { ...scene.board, minis: [...minis, token] } };
  const charId = charIdOf(token);
  const isSeated = combat?.order.some((row) => isCharacterRow(row, { id: charId ?? "", name: "" }));
  const joins = isSeated ? {} : joinFight(token.id, after, die, Date.now());
  return joined(add, charId ? mirror(charId, after) : {}, joins); // a sheet may have been read long ago
}

/** Sets the party down around a point, with characters who come to the board by that. */
export function gather(newcomers: readonly Placing[], at: GridPoint, room: Room, scene: Scene, die: Die): Deed {
  const { minis, map } = scene.board;
  const old = minis.filter((mini) => charIdOf(mini) !== null);
  const fresh = newcomers.map(({ mini }) => mini as Mini).filter(({ id }) => !findById(minis, id));
  const there = gathered([...old, ...fresh], at, minis, room, map?.terrain);
  const moves: BoardMessage[] = there.slice(0, old.length).map(({ id, gx, gy }) => ({ t: "mini:move", id, gx, gy }));
  const added = there.slice(old.length).map((mini) => putDown({ t: "mini:add", mini }, mini, scene, die));
  const { text: _, ...deed } = joined({ board: moves }, ...added);
  return there.length ? { ...deed, text: "The party stands together." } : {};
}

/** Sets an encounter's creatures down around a point; in a fight they get their places in the order. */
export function deploy(
  creatures: readonly Placing[],
  name: string,
  at: GridPoint,
  room: Room,
  scene: Scene,
  die: Die,
): Deed {
  const { minis, map, combat } = scene.board;
  const group = creatures.map(({ mini }) => mini as Mini);
  const there = gathered(group, at, minis, room, map?.terrain);
  const after: Scene = { ...scene, board: { ...scene.board, minis: [...minis, ...there] } };
  const ids = there.map(({ id }) => id);
  if (!ids.length) return {};
  return joined(
    { text: `${name}: ${counted(there.length, "creature")} on the board.` },
    { board: there.map((mini) => ({ t: "mini:add", mini })) },
    ...(combat ? [lifeOf(there, after), seat(creatureSeats(ids, after, die), after)] : []),
  );
}

/** Takes all dead creatures off the board. */
export function clearFallen({ board }: Scene): Deed {
  const fallen = fallenOf(board.minis);
  const text = `${counted(fallen.length, "fallen creature")} cleared away.`;
  return fallen.length ? { text, board: fallen.map(({ id }) => ({ t: "mini:del", id })) } : {};
}

/** The dead creatures of the DM's side. */
export const fallenOf = (minis: readonly Mini[]): Mini[] =>
  minis.filter((mini) => mini.defeated && !mini.ko && !isParty(mini));

/** Takes a token off the board. In its own turn the next one begins as any other does. */
export function takeAway({ id, name }: Mini, scene: Scene, die: Die, now: number): Deed {
  const leaves: Deed = { text: `${name} leaves the board.`, board: [{ t: "mini:del", id }] };
  return activeMiniId(scene.board) === id ? joined(nextTurn(scene, die, now), leaves) : leaves;
}

/** Moves a token: on its own turn by the rules, whose refusal comes as a text, else and with `anyway` wherever the DM wants. */
export function moveTo(id: string, at: GridPoint, scene: Scene, anyway = false): Deed | string {
  const mini = findById(scene.board.minis, id);
  if (!mini) return "it is not on the board any more";
  const to = miniSnapG(at.gx, at.gy, mini.cells);
  if (anyway || !turnOf(mini, scene))
    return {
      text: `${mini.name} is moved.`,
      board: [{ t: "mini:move", id, gx: to.gx, gy: to.gy }, ...auraMoves(mini, to, scene)],
    };
  if (to.gx === mini.gx && to.gy === mini.gy) return {};
  // A walk takes the nearest place that covers the tapped square.
  const [from, end] = [anchorOf(mini), anchorOf({ ...mini, ...to })];
  const far = (start: number, stop: number) => (stop > start ? stop + mini.cells - 1 : stop);
  const tapped = { x: far(from.x, end.x), y: far(from.y, end.y) };
  return walk({ id: `dm:${newId()}`, charId: null, by: id, ...tapped, difficult: false }, scene, Date.now());
}
