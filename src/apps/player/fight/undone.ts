// What each hit did to a character, kept on the device so that the DM can take the hit back as a whole: its damage, and the
// death that it brought.
import type { SheetResource } from "../../../rules/types";
import { char } from "../app/app";
import { markDirty } from "../app/save";
import type { HpBounds } from "../play/hp";
import { type Body, bodyOf, unhurt } from "../play/hp/rules";
import { useResource } from "../play/resources/uses";
import { hasFields, keptList } from "./kept";

/** One hit, under its note's id. */
interface Hurt {
  id: string;
  was: Body; // before it
  made: Body; // after it
  max: number; // hit points of the sheet
  spent: Pick<SheetResource, "key" | "max"> | null; // the trait that kept its bearer up
}

const hurts = keptList<Hurt>("hurt", 40, hasFields("was", "made"));

/** Takes a hit on the open character by `take`, and keeps what it did. */
export function rememberHurt<Taken>(
  id: string,
  bounds: HpBounds,
  endures: SheetResource | null,
  take: () => Taken,
): Taken {
  const c = char;
  const was = c && bodyOf(c, bounds);
  const taken = take();
  if (!c || !was) return taken;
  const spent = endures && { key: endures.key, max: endures.max };
  const made = bodyOf(c, bounds);
  hurts.write(c.id, [...hurts.read(c.id), { id, was, made, max: bounds.max, spent }]);
  return taken;
}

/** Whether this device knows what a hit did. */
export const knowsHurt = (charId: string, id: string) => hurts.read(charId).some((one) => one.id === id);

/** Gives the open character back what a hit took, once. Answers it in words. */
export function giveBack(id: string): string {
  const c = char;
  const hurt = c && hurts.read(c.id).find((one) => one.id === id);
  if (!c || !hurt) return "";
  const { was, made, max, spent } = hurt;
  const before = bodyOf(c, { max });
  unhurt(c, was, made, { max });
  if (spent) useResource(c, spent, -1);
  hurts.write(
    c.id,
    hurts.read(c.id).filter((one) => one.id !== id),
  );
  markDirty();
  const now = bodyOf(c, { max });
  const rose = before.cur === 0 && now.cur > 0;
  return [
    `The DM took that hit back: ${now.cur} HP`,
    ...(rose ? ["you are up again"] : []),
    ...(now.concentration !== before.concentration ? [`concentrating on ${now.concentration} again`] : []),
  ].join(" - ");
}
