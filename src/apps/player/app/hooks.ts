// How screens hand each other work without importing each other: operations that the app installs when it starts, and
// the one thing that waits to be placed on the board. It loads nothing, so that every screen can load it.
import type { CharacterRecord } from "../../../character/types";
import type { BuildStep } from "../../../rules/types";
import type { AreaTemplate } from "../spells/cast";
import type { ArmedSummon } from "../spells/summons";
import type { TabId } from "./tabs";

/** Operations of the running app. The optional ones are absent until installed: test before calling. */
export interface Hooks {
  switchTab: (id: TabId) => void; // does nothing until installed
  refreshHeader: () => void; // likewise; after any edit that the header shows
  openBuild?: (step: BuildStep | null) => void; // the guided build; null: its first unfinished step
  levelUp?: () => void;
  characterDetails?: () => void;
  contentPacks?: () => void;
  syncTopbar?: () => void; // the header's height may have changed
  loadCharacter?: (id: string) => Promise<void>; // opens a stored character; says itself why it could not
  nameCharacter?: (name: string) => Promise<boolean>; // true when the character got a new id
  inboxGrant?: (text: string, note: string) => void; // lists a gift among the handouts
  sendCard?: (c: CharacterRecord) => HTMLElement; // the card that sends a character to another app
  fileRescue?: (why: string, c: CharacterRecord) => void; // offers to write `c` to a file, as no store takes it
}

/** The operations that are installed now. */
export const hooks: Hooks = { switchTab: () => {}, refreshHeader: () => {} };

// ---------------------------------------------------------------- waiting to be placed; one thing at a time

type Listener<Spec> = (spec: Spec | null) => void;

/** What waits of one kind, and who wants to know. */
function place<Spec extends object>() {
  const listeners: { fn: Listener<Spec> }[] = [];
  const held = {
    spec: null as Spec | null,

    set(spec: Spec | null): void {
      held.spec = spec;
      for (const { fn } of [...listeners]) {
        try {
          fn(held.spec); // one of them may have armed something else meanwhile
        } catch (error) {
          console.error("[player] what waits to be placed could not be shown", error);
        }
      }
    },

    on(fn: Listener<Spec>): () => void {
      const own = { fn };
      listeners.push(own);
      return () => {
        const at = listeners.indexOf(own);
        if (at >= 0) listeners.splice(at, 1);
      };
    },
  };
  return held;
}

const summon = place<ArmedSummon>();
const template = place<AreaTemplate>();

/** Arms a summoned creature for the Table tab, in place of anything armed. The record itself is kept, not a copy. */
export function armSummon(spec: ArmedSummon): void {
  if (template.spec) disarmTemplate();
  summon.set(spec);
}

/** The armed creature, or null. */
export function getArmedSummon(): ArmedSummon | null {
  return summon.spec;
}

/** Drops the armed creature. */
export function disarmSummon(): void {
  summon.set(null);
}

/** Calls `fn` on every arming, and with null on every disarming. Answers the function that ends it. */
export function onArmChange(fn: (spec: ArmedSummon | null) => void): () => void {
  return summon.on(fn);
}

/**
 * Arms a spell's area for the Table tab, in place of anything armed. The record itself is kept, not a copy. A spell without
 * an area changes nothing.
 */
export function armTemplate(spec: AreaTemplate | null | undefined): void {
  if (typeof spec !== "object" || spec === null) return;
  if (summon.spec) disarmSummon();
  template.set(spec);
}

/** The armed area, or null. */
export function getArmedTemplate(): AreaTemplate | null {
  return template.spec;
}

/** Drops the armed area. */
export function disarmTemplate(): void {
  template.set(null);
}

/** As `onArmChange`, for areas. */
export function onTemplateChange(fn: (spec: AreaTemplate | null) => void): () => void {
  return template.on(fn);
}
