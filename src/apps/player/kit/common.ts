// What the Table Kit's sections are made with, beside the shared elements and the chance of core/chance.
import { asText } from "../../../core/read";
import { readKey } from "../app/device";

/** The whole number that a text or value begins with, else the fallback. */
export function int<Fallback extends number | null>(value: unknown, fallback: Fallback): number | Fallback {
  const read = Number.parseInt(asText(value), 10);
  return Number.isFinite(read) ? read : fallback;
}

/** Where the Kit keeps things on this device, by `readKey` and `writeKey` of app/device. */
export type KitKey = "jwp_kit_tab" | "jwp_encounter" | "jwp_oracle_log" | "jwp_comp_cat";

/** The stored text read as JSON; null when there is none or it cannot be read. */
export function loadJson(key: KitKey): unknown {
  try {
    return JSON.parse(readKey(key) ?? "null");
  } catch {
    return null; // damaged, so there is nothing to go on with
  }
}
