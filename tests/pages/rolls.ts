// The whole Player app around one hero, with a Sheet tab that only rolls.

import { board, char } from "../../src/apps/player/app/app";
import { readKey, writeKey } from "../../src/apps/player/app/device";
import { setCharacter } from "../../src/apps/player/app/save";
import { openSettings } from "../../src/apps/player/app/settings";
import { ROOMS } from "../../src/apps/player/app/tabs/rooms";
import { diceChip, report, rollAndReport } from "../../src/apps/player/rolls/report";
import { blankCharacter } from "../../src/character/record";
import { HostedStore, LocalStore } from "../../src/character/store";
import type { CharacterRecord } from "../../src/character/types";
import { button, card, row } from "../../src/core/elements";

/** Mira, a halfling fighter of level 5 with at most 44 hit points. */
const hero: CharacterRecord = {
  ...blankCharacter("Mira Tealeaf"),
  id: "Mira",
  edition: "one",
  race: "Halfling",
  cls: "Fighter",
  level: 5,
  classes: [{ cls: "Fighter", subclass: "", level: 5, source: { ed: "one", source: "SRD52" } }],
  base: { str: 16, dex: 14, con: 14, int: 10, wis: 12, cha: 8 },
};

/** As a Rogue rolls it: with Reliable Talent, a 9 or lower counts as a 10. */
const stealth = (mode: "adv" | "dis") =>
  rollAndReport("1d20+7", "check", "Stealth", {
    [mode]: true,
    adjust(res) {
      if (res.keep < 10) res.total += 10 - res.keep;
    },
  });

ROOMS.set("character", async () => ({
  init(pane) {
    const attack = button("Longsword", () => void rollAndReport("1d20+6", "attack", "Longsword attack"), "rolls");
    const stealthily = button("Stealth", () => void stealth("dis"), "rolls");
    pane.append(
      card("Rolls", row(attack, stealthily, diceChip("1d8+3"), diceChip("1d4-5")), button("Settings", openSettings)),
    );
  },
}));

if (!readKey("jwp_last_char")) {
  const store = readKey("jwp_mode") === "hosted" ? HostedStore : LocalStore;
  await store.create(hero);
  writeKey("jwp_last_char", hero.id);
  writeKey("jwp_mode", readKey("jwp_mode") ?? "local");
}

const kit = { board, hero, open: () => char, report, setCharacter };
export type RollsKit = typeof kit;
Object.assign(globalThis, { kit });

await import("../../src/apps/player/main");
