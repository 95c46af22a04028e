// The sheet that offers a rest when the DM calls one.

import type { CharacterRecord } from "../../../character/types";
import type { BusMessage, MessageMeta, MessageOf, RestKind } from "../../../core/bus/types";
import { button, type el, row } from "../../../core/elements";
import { loadLate } from "../../../core/late";
import type { onBus } from "../app/app";
import type { closeSheet, sheet, toast } from "../app/sheets";
import { answerAgain, keepAnswer } from "./answers";

/** What the app lends the sheet. */
export interface RestCallServices {
  onBus: typeof onBus; // hears the call
  getChar: () => CharacterRecord | null; // the open one
  sheet: typeof sheet; // this and the rest: the app's own helpers
  closeSheet: typeof closeSheet;
  el: typeof el;
  toast: typeof toast;
}

const WHAT: Readonly<Record<RestKind, string>> = {
  long: "The DM called a long rest for the party. Take it now: hit points to full, spell slots and resources back, some Hit Dice back; concentration ends.",
  short:
    "The DM called a short rest for the party. Take it now, then spend Hit Dice on your Sheet tab if you want hit points back.",
};

/** The Hit Dice stand far down the Sheet tab. */
function showHitDice(): void {
  const headings = [...document.querySelectorAll("#pane-character h3")];
  headings.find(({ textContent }) => textContent === "Rest")?.scrollIntoView({ block: "center" });
}

/** Begins to listen. Each call is shown once, to a character that it names, and answered again for as long as it comes. */
export function initRestCall(o: RestCallServices): void {
  const seen = new Map<string, MessageOf<"rest:call">>();

  /** A rest answers the calls that have come for it. */
  const answered = (rest: MessageOf<"rest:taken">) => {
    for (const { id, kind, charIds } of seen.values())
      if (kind === rest.kind && charIds.includes(rest.charId)) keepAnswer(rest.charId, id, rest);
  };

  const take = async (kind: RestKind) => {
    o.closeSheet();
    try {
      await (await loadLate(() => import("../play/rests"), "restFromCall")).restFromCall(kind);
      if (kind === "short") requestAnimationFrame(showHitDice);
    } catch (failure) {
      console.error("[player] rest call failed", failure);
      o.toast(`open the Sheet tab and press ${kind === "short" ? "Short rest" : "Long rest"}`, "bad");
    }
  };

  const hear = (msg: BusMessage, { local }: Pick<MessageMeta, "local">) => {
    if (msg.t === "rest:taken" && local) answered(msg);
    if (msg.t !== "rest:call" || typeof msg.id !== "string") return;
    const id = o.getChar()?.id;
    if (!id || !Array.isArray(msg.charIds) || !msg.charIds.includes(id)) return;
    if (answerAgain(id, msg.id) || seen.has(msg.id)) return;
    seen.set(msg.id, msg);
    const kind = msg.kind === "short" ? "short" : "long";
    o.sheet(`${kind === "short" ? "Short" : "Long"} rest called`, (body) => {
      const yes = button(`Take the ${kind} rest`, () => void take(kind), "primary wide");
      body.append(o.el("p", "hint", WHAT[kind]), row(yes, button("Not now", o.closeSheet)));
    });
  };
  o.onBus(hear);
}
