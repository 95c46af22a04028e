// Levels up and down, as they are written to the open character. Each level up leaves a log entry, by which a level down takes
// exactly that back.

import { totalLevel } from "../../../character/charmodel";
import { isDead } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import { feel } from "../../../feel/feel";
import { moment } from "../../../feel/moments";
import type { Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { derived } from "../app/derived";
import { edit } from "../app/edit";
import { hooks } from "../app/hooks";
import { saveNow } from "../app/save";
import { closeSheet, toast } from "../app/sheets";
import { setHp } from "../play/hp/rules";
import { newIssue } from "./levelcommit/asked";
import { lastClass, lastLevel, takeLevelBack, writeLevel } from "./levelcommit/write";
import type { ClassCasting } from "./levelread";
import type { LevelPlan } from "./levelup/plan";

// ---------------------------------------------------------------- up

/**
 * Writes a finished plan onto the open character, saves it and says so; then opens the build on whatever the level still
 * asks. `next` is the total level reached, `after` the class's spellcasting at its new level. False, with nothing written,
 * when another character is open by now or this one has changed level since `s`.
 */
export function applyLevel(s: Sheet, next: number, plan: LevelPlan, after: ClassCasting | null): boolean {
  const c = edit((c) => (totalLevel(c) + 1 === next ? writeLevel(c, next, plan, after) : false), s);
  if (!c) return false;
  const now = derived();
  if (now && typeof c.hp.cur === "number" && !isDead(c)) {
    const to = c.hp.cur + now.hpMax - s.hpMax;
    edit((c) => setHp(c, to, { max: now.hpMax }));
  }
  void saveNow();
  closeSheet();
  feel("levelup");
  void moment(`Level ${next}`, `${c.name || "Your character"} grows stronger`);

  const asked = newIssue(s.issues, now?.issues ?? []);
  toast(asked ? `Level ${next} still asks: ${asked.msg}` : `welcome to level ${next}`);
  if (asked) hooks.openBuild?.(asked.step);
  return true;
}

// ---------------------------------------------------------------- down

/** Asks, and takes the last level back. */
export function levelDown(s: Sheet): void {
  if (!char || s.level <= 1) return void toast("already at level 1");
  if (confirm(downWords(char, s))) edit((c) => takeLevelBack(c, s), s);
}

/** What a level down ends, and what of the level it takes back. */
function downWords(c: CharacterRecord, s: Sheet): string {
  const { level } = s;
  const log = lastLevel(c, s);
  const { entry, endsSubclass, subLevel } = lastClass(c, s);
  const spells = new Set([...(log?.cantrips ?? []), ...(log?.book ?? []), ...(log?.spells?.names ?? [])]);
  const gave = [
    log?.feat && `the feat ${log.feat}`,
    log?.asi?.length && `the ability increase (${log.asi.join(" + ").toUpperCase()})`,
    spells.size && `the spells ${[...spells].join(", ")}`,
    log?.swap && `the swap of ${log.swap.forget} for ${log.swap.swapIn}`,
    endsSubclass && entry && `the ${entry.subclass} subclass (${entry.name} chooses one at its level ${subLevel})`,
  ].filter(Boolean);
  const paragraphs = [
    `Drop ${c.name || "this character"} from level ${level} to ${level - 1}?`,
    `Features, spell slots and anything granted above level ${level - 1} stop applying.`,
    gave.length && `Level ${level} gave ${gave.join("; ")} - that is taken back too.`,
    !gave.length &&
      !log &&
      level >= 4 &&
      `An ability increase or feat taken at level ${level} before this version is NOT taken back - adjust it by hand.`,
  ];
  return paragraphs.filter(Boolean).join("\n\n");
}
