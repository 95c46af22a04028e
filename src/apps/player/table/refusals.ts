// What the player puts on the board shows at once. If the table refuses it, it is taken back and the player told why.
import { board, bus } from "../app/app";
import { toast } from "../app/sheets";
import { tab } from "./state";

/** How long a refusal may take: a message without an answer counts as lost after 15 s, and others may be out before it. */
const LISTEN_MS = 60_000;

/** Nothing refused by then: the player is told that it stands. */
const PLACED_AFTER_MS = 900;

/** One token or area on its way to the table. */
interface Placed {
  kind: "minis" | "fx"; // the board's list that has it
  id: string; // of the token or area
  done: string; // to say when it stands
  lost: string; // to say, before the reason, when it was refused
  undo?: () => void; // whatever else has to be taken back
}

/** Follows what is about to be sent. Call it before the send, which may itself be refused. */
export function followPlaced({ kind, id, done, lost, undo }: Placed): void {
  const stop = bus.onBridgeError((_type, why, msg) => {
    const sent = msg.t === "mini:add" ? msg.mini : msg.t === "fx:add" ? msg.fx : null;
    if (sent?.id !== id) return;
    end();
    // Only then has the phone's own copy of the board taken it.
    setTimeout(() => {
      toast(`${lost} did not reach the table — ${why}`);
      const list: { id: string }[] = board[kind];
      const at = list.findIndex((one) => one.id === id);
      if (at >= 0) list.splice(at, 1);
      tab.dirty = true;
      bus.send({ t: "state:req" });
      undo?.();
      tab.paint.selfControl();
    });
  });
  const saying = setTimeout(() => toast(done), PLACED_AFTER_MS);
  const ending = setTimeout(stop, LISTEN_MS);
  const end = () => {
    stop();
    clearTimeout(saying);
    clearTimeout(ending);
  };
}
