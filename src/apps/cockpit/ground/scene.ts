// What changes with the map besides its picture.
import type { BoardState } from "../../../core/board/types";
import type { BoardMessage } from "../../../core/bus/types";

/** How the DM wants a new map to begin. */
export interface Beginning {
  isCovered: boolean; // the players see nothing of it until the DM opens it
  isEmpty: boolean; // whatever stood on the last one stays there, but the heroes and what is theirs
}

/** What a map takes with it when the next one comes. Not in a fight: whoever is in it goes on. */
export function leaving({ map, minis, fx, lights, combat }: BoardState): BoardMessage[] {
  if (combat || !map?.base) return [];
  return [
    ...minis
      .filter(({ id, owner }) => !id.startsWith("pc:") && !owner)
      .map(({ id }) => ({ t: "mini:del" as const, id })),
    ...(fx.length ? [{ t: "fx:clear" as const }] : []),
    ...(lights.length ? [{ t: "light:clear" as const }] : []),
  ];
}

/** The messages that begin a map. Its cover comes before the picture, and goes after it. */
export function beginWith(
  board: BoardState,
  { isCovered, isEmpty }: Beginning,
  picture: readonly BoardMessage[],
): BoardMessage[] {
  const { on, ops } = board.fog;
  const fog = on === isCovered && !ops.length ? [] : [{ t: "fog:set" as const, fog: { on: isCovered, ops: [] } }];
  const gone = isEmpty ? leaving(board) : [];
  return isCovered ? [...fog, ...gone, ...picture] : [...gone, ...picture, ...fog];
}
