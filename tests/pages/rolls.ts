import { $, board, char, onChar, pressable } from "../../src/player/app/app";
import { initDrawer } from "../../src/player/app/drawer";
import { paintConds, refreshHeader } from "../../src/player/app/header";
import { button, card, row } from "../../src/player/app/parts";
import { setCharacter } from "../../src/player/app/save";
import { dismissBoot } from "../../src/player/app/tabs";
import { blankCharacter } from "../../src/player/character/record";
import type { CharacterRecord } from "../../src/player/character/types";
import { applyPrefs } from "../../src/player/feel/prefs";
import { openHitPoints } from "../../src/player/rolls/hpsheet";
import { rollModeWith } from "../../src/player/rolls/modes";
import { diceChip, report, rollAndReport } from "../../src/player/rolls/report";
import { openSettings } from "../../src/player/rolls/settings";

/** A halfling fighter of level 5, 44 hit points at most. */
function hero(given: Partial<CharacterRecord> = {}): CharacterRecord {
  const c = blankCharacter("Mira Tealeaf");
  const source = { ed: "one", source: "SRD52" } as const;
  return {
    ...c,
    id: "Mira",
    edition: "one",
    race: "Halfling",
    cls: "Fighter",
    level: 5,
    classes: [{ cls: "Fighter", subclass: "", level: 5, source }],
    base: { str: 16, dex: 14, con: 14, int: 10, wis: 12, cha: 8 },
    ...given,
  };
}

applyPrefs();
initDrawer();
onChar(() => {
  refreshHeader();
  paintConds();
});
const plate = $("hdrHPWrap");
if (plate) pressable(plate, "Hit points: open to change").addEventListener("click", () => void openHitPoints());

$("pane-character")?.append(
  card(
    "Rolls",
    row(
      button("Attack", () => void rollAndReport("1d20+6", "attack", "Longsword attack"), "rolls"),
      button(
        "Stealth",
        () => {
          const mode = rollModeWith(0, "check");
          void rollAndReport("1d20+2", "check", `Stealth${mode.why && ` (${mode.why})`}`, {
            ...mode,
            adjust: (res) => {
              if (res.keep < 10) res.total += 10 - res.keep;
            },
          });
        },
        "rolls",
      ),
      diceChip("1d8+3", "damage", "Longsword damage"),
      diceChip("1d4-5", "damage", "Pebble"),
    ),
    row(button("Settings", openSettings)),
  ),
);
setCharacter(hero());
dismissBoot();

const kit = { board, hero, report, rollAndReport, setCharacter, open: () => char };
export type RollsKit = typeof kit;
Object.assign(globalThis, { kit });
