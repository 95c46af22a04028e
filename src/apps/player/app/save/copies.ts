// Taking up the copies that this device keeps of a character: from before a reload, or of another window.

import { normalizeCharacterClasses } from "../../../../character/charmodel";
import { migrate } from "../../../../character/record";
import type { CharacterRecord } from "../../../../character/types";
import { same } from "../../../../core/read";
import { type DeviceCopy, dropKeptCopy, type KeptCopy, linksOf, touch } from "../devicecopy";
import { hooks } from "../hooks";
import { toast } from "../sheets";
import { type Chain, carry, holds, revisionOf } from "./ledger";
import { become } from "./refresh";
import { keepCopy, letCopyGo, type SaveLifecycle, seal } from "./state";

/** A copy as it lies there, with what it holds. */
export type Copy = KeptCopy & { copy: DeviceCopy };

const giftsOf = (c: CharacterRecord | null): string[] => [...(c?._grants ?? [])].sort();

/** Its unsent edits as a chain that joins onto `life`; null when nothing tells what they were made on. */
function chainOf(copy: DeviceCopy, { base, sent }: SaveLifecycle): Chain | null {
  const links = linksOf(copy);
  if (copy.base) return { base: copy.base, sent: links };
  // One window may have heard of a gift before the other.
  const isSame =
    revisionOf(copy.data) > 0 && revisionOf(copy.data) === revisionOf(base) && same(giftsOf(copy.data), giftsOf(base));
  if (isSame) return { base, sent: links };
  const here = sent.at(-1)?.data ?? base;
  const [first, ...rest] = links;
  return first && here && holds(here, first.data) ? { base: first.data, sent: rest } : null;
}

/** Puts the unsent edits of copies onto a character, and answers the copies that went in. */
export function addKept(life: SaveLifecycle, copies: readonly Copy[]): Copy[] {
  const added: Copy[] = [];
  for (const kept of copies) {
    if (!kept.dirty || kept.text === life.kept?.text) continue;
    if (life.isBlind && !kept.copy.base) continue; // two that lost their base wait for the table's record
    letCopyGo(life);
    if (life.edited) seal(life, null);
    const chain = chainOf(kept.copy, life);
    const here = life.sent.at(-1)?.data ?? life.base;
    if (chain && here) {
      const { record, sent } = carry(chain, here, (text) => toast(text, "warn"));
      life.sent.push(...sent);
      become(life.record, record);
      normalizeCharacterClasses(life.record);
      added.push(kept);
    } else if (revisionOf(kept.copy.data) < revisionOf(life.base)) {
      // One on a later revision than this window knows belongs to another window, or waits for the next opening.
      rescueCopy(kept, "The copy on this phone could not be merged with the newer sheet.");
    }
  }
  return added;
}

/** Keeps one copy in place of those that went into it. */
export function replaceCopies(life: SaveLifecycle, copies: readonly Copy[]): void {
  keepCopy(life);
  for (const kept of copies)
    if (life.kept) dropKeptCopy(kept);
    else touch(kept);
}

/** Offers a copy as a file. */
export function offerCopy({ copy }: Copy, why: string): void {
  hooks.fileRescue?.(`${why} Write your copy to a file so your changes are not lost.`, migrate(copy.data));
}

/** Does so for the last time: nothing here can take it in. */
function rescueCopy(kept: Copy, why: string): void {
  if (!hooks.fileRescue) return;
  offerCopy(kept, why);
  dropKeptCopy(kept);
}
