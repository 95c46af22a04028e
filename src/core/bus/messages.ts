// What the windows must agree on about messages.
import { asText } from "../read";
import type { BoardMessageType, BusMessage, MessageType, RollAskKind } from "./types";

/** The 24 types that change the board and that the table server replays; "state:full" is not among them. */
export const BOARD_TYPES: readonly BoardMessageType[] = [
  "scene",
  "doom",
  "output",
  "amb:set",
  "grid",
  "fx:add",
  "fx:move",
  "fx:rot",
  "fx:del",
  "fx:clear",
  "mini:add",
  "mini:update",
  "mini:move",
  "mini:del",
  "mini:clear",
  "light:add",
  "light:move",
  "light:update",
  "light:del",
  "light:clear",
  "combat:set",
  "map:set",
  "tableshow",
  "fog:set",
];

/** Types that wait while the page finds out whether there is a table. */
export const HELD_TYPES: readonly MessageType[] = ["hello", "state:req", "view", "roll:report"];

/** The kinds of roll that a DM may ask for. */
export const ROLL_ASK_KINDS: readonly RollAskKind[] = [
  "save",
  "check",
  "attack",
  "damage",
  "concentration",
  "death",
  "initiative",
];

/** Whether a value has the form of a message: a record with a text `t`. Its fields are still to be checked. */
export function isMessage(value: unknown): value is BusMessage {
  return typeof value === "object" && value !== null && typeof (value as { t?: unknown }).t === "string";
}

/** Whether a value can be the id of a request between a phone and the DM: 1 to 40 letters, digits, ":", "_" and "-". */
export function isRequestId(value: unknown): value is string {
  return typeof value === "string" && /^[\w:-]{1,40}$/.test(value);
}

/** The id of the thing that a message is about, as the board keeps it; else its switch or character; "" for none. */
export function subjectOf(msg: BusMessage): string {
  const { id, k, charId, mini, fx, light } = msg as unknown as Record<string, { id?: unknown } | null | undefined>;
  return asText(id ?? (mini ?? fx ?? light)?.id ?? k ?? charId ?? "").slice(0, 80);
}
