import { covered, type FxArea } from "../../../core/board/areas";
import type { Mini } from "../../../core/board/types";
import { counted } from "../../../core/words";

/** Names that are told one by one. */
const NAMED_MAX = 3;

/** Whom an area covers: "Covers 2 creatures and you." */
export function tplInsideText(area: FxArea, minis: readonly Mini[], selfId: string | null): string {
  const inside = covered(area, minis);
  const party = inside.filter(({ id, owner }) => id.startsWith("pc:") || owner);
  const creatures = inside.length - party.length;
  const names = party.map(({ id, name }) => (id === selfId ? "you" : name || "an ally"));
  const parts = [
    creatures && counted(creatures, "creature"),
    names.length > NAMED_MAX ? `${names.length} of the party` : names.join(", "),
  ];
  return `Covers ${parts.filter(Boolean).join(" and ") || "nobody yet"}.`;
}
