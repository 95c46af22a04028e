// The whole Player app, with tabs that only say who is open and how often they were drawn.

import { char } from "../../src/apps/player/app/app";
import { nameCharacter, startLocalCharacter } from "../../src/apps/player/app/create";
import { markDirty } from "../../src/apps/player/app/save";
import type { TabId, TabModule } from "../../src/apps/player/app/tabs";
import { ROOMS } from "../../src/apps/player/app/tabs/rooms";
import { openStatblock } from "../../src/apps/player/play/statblock";
import { loadMonsters } from "../../src/catalogue/data";
import { PREGENS } from "../../src/character/pregens";
import { LocalStore } from "../../src/character/store";
import { card, hint } from "../../src/core/elements";

function standIn(name: string): TabModule {
  let pane: HTMLElement | null = null;
  let drawn = 0;
  const draw = () => {
    drawn++;
    pane?.replaceChildren(card(name, hint(char ? char.name : "No character"), hint(`drawn ${drawn}`)));
  };
  return {
    init: (given) => {
      pane = given;
      draw();
    },
    refresh: draw,
  };
}

const NAMES: readonly (readonly [TabId, string])[] = [
  ["character", "Sheet"],
  ["abilities", "Traits"],
  ["skills", "Skills"],
];
let isBroken = location.search === "?broken"; // the first tab fails to load once
for (const [id, name] of NAMES) {
  ROOMS.set(id, async () => {
    if (isBroken) {
      isBroken = false;
      throw new Error("no such file");
    }
    return standIn(name);
  });
}

const kit = { heroes: PREGENS, LocalStore, loadMonsters, markDirty, nameCharacter, openStatblock, startLocalCharacter };
export type SheetKit = typeof kit;
Object.assign(globalThis, { kit });

await import("../../src/apps/player/main");
