// Where a row comes from, and the words that tell a player so.

import { isRecord } from "../../character/values";
import { asText } from "../../core/read";
import type { PackOrigin } from "../rows";

/** The chip that every row of a pack carries on screen. */
export interface PackMark {
  text: "HOMEBREW" | "TABLE";
  id: string; // for `packStillInstalled`
  pack: string; // its name, or its id when it has none
  table?: true;
  note: string; // a sentence: the chip's title, or the line below it
}

/** The chip's word for rows of a pack on this device. */
export const PACK_MARK = "HOMEBREW";

/** The chip's word for rows of a pack that the table shares. */
export const TABLE_MARK = "TABLE";

/** The word of a second chip, for rows whose pack is no longer there. */
export const PACK_GONE_MARK = "PACK REMOVED";

/** What the join sheet says about packs: they stay on the device. */
export const PACK_DEVICE_NOTE =
  "Your content packs are not uploaded. They stay on this device in both modes — joined or not — and the app never sends one anywhere. Kestrelon has no licence to move content you added, so moving it is yours to do: export the pack and carry the file.";

/**
 * Marks a loaded row with its origin, over whatever the file wrote there. No copy, spread or serialisation takes the mark
 * along.
 */
export function markRow(row: object, origin: PackOrigin): void {
  Object.defineProperty(row, "__pack", { value: origin, enumerable: false, configurable: true, writable: true });
}

/** The pack that a row, or a stored copy of one, came from; null for anything else. */
export function packOf(entry: unknown): PackOrigin | null {
  const origin = isRecord(entry) ? entry.__pack : null;
  return isRecord(origin) ? (origin as unknown as PackOrigin) : null;
}

/** The chip of a row that came from a pack, or null. */
export function packMark(entry: unknown): PackMark | null {
  const origin = packOf(entry);
  if (!origin) return null;
  const id = asText(origin.id);
  const pack = asText(origin.name) || id;
  if (origin.table === true) {
    const note = `From this table, shared by the DM out of “${pack}”. It is not on this device and it goes when you leave the table.`;
    return { text: TABLE_MARK, id, pack, table: true, note };
  }
  const note = `Your own content, from the pack “${pack}”. It is not a rules-legal entry.`;
  return { text: PACK_MARK, id, pack, note };
}
