// One decision worked out step by step: what follows sees each change, and all of them together become one deed.
import { updateMini } from "../../core/board/reduce/miniupdate";
import type { BoardCombat, GridPoint, Mini } from "../../core/board/types";
import type { BoardMessage, MessageOf, MiniUpdate } from "../../core/bus/types";
import type { Act, Deed, Prompt, Scene } from "./types";

/** The changes of one token. */
export type MiniChange = Omit<MiniUpdate, "id">;

/** A decision in the making. */
export interface Draft {
  readonly scene: Scene; // as it stands by now
  mini: (id: string | null | undefined) => Mini | null;
  set: (id: string, change: MiniChange) => void; // absolute values; lists and records whole
  move: (id: string, to: GridPoint) => void; // its centre
  fight: (change: Partial<BoardCombat>) => void; // of the running fight; one with an order begins a new one
  send: (msg: BoardMessage) => void; // any other change of the board, which nothing here looks at again
  say: (line: string) => void; // for the DM
  ask: (prompt: Prompt | null) => void;
  answer: (msg: MessageOf<"act:res">) => void;
  keep: (act: Act) => void; // the act as it stands now; a later copy replaces an earlier one
  deed: () => Deed;
}

/** The next revision of the order, newer than any that a window has. */
export const nextRevision = ({ board }: Scene) => Math.max(board.combat?.rev ?? 0, board.combatRev ?? 0) + 1;

/** A decision in which nothing has changed yet. */
export function draftOf(start: Scene): Draft {
  let { board } = start;
  const changes = new Map<string, MiniUpdate>();
  const acts = new Map<string, Act>();
  const sent: BoardMessage[] = [];
  const lines: string[] = [];
  const prompts: Prompt[] = [];
  const answers: MessageOf<"act:res">[] = [];
  let combat: BoardCombat | null = null;
  return {
    get scene() {
      return { ...start, board };
    },
    mini: (id) => board.minis.find((mini) => mini.id === id) ?? null,
    set: (id, change) => {
      const at = board.minis.findIndex((mini) => mini.id === id);
      const changed = structuredClone(board.minis[at]);
      if (!changed || !Object.keys(change).length) return;
      updateMini(changed, { ...change });
      board = { ...board, minis: board.minis.with(at, changed) };
      changes.set(id, { ...changes.get(id), ...change, id });
    },
    move: (id, { gx, gy }) => {
      board = { ...board, minis: board.minis.map((mini) => (mini.id === id ? { ...mini, gx, gy } : mini)) };
      sent.push({ t: "mini:move", id, gx, gy });
    },
    fight: (change) => {
      const { order } = { ...board.combat, ...change };
      if (!order) return;
      const now = board.combat ?? { active: true, round: 1, turnIdx: 0, order };
      combat = { ...now, ...change, rev: nextRevision(start) };
      board = { ...board, combat };
    },
    send: (msg) => void sent.push(msg),
    say: (line) => void lines.push(line),
    ask: (prompt) => void (prompt && prompts.push(prompt)),
    answer: (msg) => void answers.push(msg),
    keep: (act) => void acts.set(act.id, act),
    deed: () => {
      const messages: BoardMessage[] = [
        ...[...changes.values()].map((change): BoardMessage => ({ t: "mini:update", ...change })),
        ...sent,
        ...(combat ? [{ t: "combat:set" as const, combat }] : []),
      ];
      return {
        ...(lines.length && { text: lines.join(" ") }),
        ...(messages.length && { board: messages }),
        ...(answers.length && { answers }),
        ...(acts.size && { acts: [...acts.values()] }),
        ...(prompts.length && { prompts }),
      };
    },
  };
}

/** Several decisions as one. Where two change the same, the later one counts. */
export function joined(...deeds: readonly Deed[]): Deed {
  const all = <Key extends "board" | "answers" | "acts" | "prompts">(key: Key) => {
    const list = deeds.flatMap((deed) => (deed[key] ?? []) as NonNullable<Deed[Key]>[number][]);
    return list.length ? { [key]: list } : {};
  };
  const text = deeds.flatMap((deed) => deed.text ?? []).join(" ");
  const { mover, undoes } = Object.assign({}, ...deeds) as Deed;
  return {
    ...(text && { text }),
    ...all("board"),
    ...all("answers"),
    ...all("acts"),
    ...all("prompts"),
    ...(mover && { mover }),
    ...(undoes && { undoes }),
  };
}
