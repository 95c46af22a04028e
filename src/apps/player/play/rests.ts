// Short and long rests, and Hit Dice. Never during a fight, and never a long one for the dead.

import { fmtMod } from "../../../catalogue/data";
import { isDead } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import type { RestKind } from "../../../core/bus/types";
import { button, el, hint, row } from "../../../core/elements";
import { once } from "../../../core/taps";
import { feel } from "../../../feel/feel";
import { moment, type RestCount, restSummary } from "../../../feel/moments";
import { andList } from "../../../rules/grants";
import { loadSheet } from "../../../rules/sheet";
import type { Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { editAfter, noteOpen } from "../app/edit";
import { hooks } from "../app/hooks";
import { markDirty } from "../app/save";
import { closeSheet, sheet, toast } from "../app/sheets";
import { rollAndReport } from "../rolls/report";
import { currentHp } from "./hp/rules";
import { offeredByRest } from "./resources/actions";
import { fightOn, hasResourceful, hdLog, inspirationName, REST_BLOCKED, sendRest } from "./rests/rest";
import { countFor, diceLeft, diceOf, restLong, restShort, spendDie } from "./rests/rules";

/** What the character of this sheet has now, to be compared after a rest. */
export function restCount(s: Sheet): RestCount {
  return countFor(s.char, s);
}

// ---------------------------------------------------------------- resting

/** Takes a rest with the open character, tells the DM and says what came back. */
export function doRest(s: Sheet, kind: RestKind): void {
  if (char?.id !== s.char.id) return;
  const before = countFor(char, s);
  const gained = fightOn() ? null : kind === "long" ? sleep(s) : pause(s);
  if (gained === null) {
    toast(fightOn() ? REST_BLOCKED : "dead - a rest does not restore a dead character");
    return;
  }

  hdLog(char.id).length = 0;
  markDirty();
  const after = countFor(char, s);
  const isHurt = kind === "short" && before.hp < s.hpMax;
  const nothing = isHurt ? "Spend Hit Dice to heal" : "Nothing needed restoring";
  void moment(kind === "long" ? "Long rest" : "Short rest", restSummary(before, after) || nothing);
  if (after.hp === before.hp) feel("heal"); // hit points that rise are heard already
  sendRest(kind);
  toast(`${kind === "long" ? "long rest, everything back" : "short rest"}${gained}`);
}

/** A long rest; answers what else it gave, in words, or null for the dead. */
function sleep(s: Sheet): string | null {
  if (!char || !restLong(char, s)) return null;
  const isInspired = hasResourceful(s) && !char.inspiration;
  if (isInspired) char.inspiration = true;
  return isInspired ? ` - Resourceful: ${inspirationName(char)} gained` : "";
}

/** A short rest; answers as `sleep` does. */
function pause(s: Sheet): string {
  if (!char) return "";
  const points = restShort(char, s);
  const offered = offeredByRest(s, char);
  return [
    points && ` - Sorcerous Restoration: ${points} sorcery points back`,
    offered.length && ` - now you can use ${andList(offered)}, on the Traits tab`,
  ]
    .filter(Boolean)
    .join("");
}

/** Says what a long rest gives, and takes it on a yes. */
export function confirmLongRest(s: Sheet): void {
  if (fightOn()) toast(REST_BLOCKED);
  else if (isDead(char)) deadRestSheet();
  else sheet("Long rest", (body) => askLongRest(s, body));
}

function askLongRest(s: Sheet, body: HTMLElement): void {
  const gives = [
    "Hit points back to full; temporary hit points end.",
    char?.edition === "one" ? "Every spent Hit Die back." : "Half your Hit Dice back (at least one).",
    "Every spell slot and every resource back.",
    "Death saves cleared, and one level of exhaustion removed.",
    "Concentration ends.",
    "Conditions with a time limit on your token end (the DM’s table clears them).",
    ...(hasResourceful(s) ? [`Resourceful: you gain ${inspirationName(char)}.`] : []),
  ];
  const list = el("ul", "listed");
  list.append(...gives.map((line) => el("li", null, line)));
  const take = () => {
    closeSheet();
    doRest(s, "long");
  };
  body.append(
    el("p", null, "Eight hours of rest. It gives you:"),
    list,
    row(button("Take a long rest", take, "primary wide"), button("Cancel", closeSheet)),
  );
}

function deadRestSheet(): void {
  sheet("Long rest", (body) => {
    body.append(
      el("p", "told warn", "Dead - a rest cannot restore a dead character."),
      hint(
        "If you were raised (Revivify, Raise Dead, a miracle): open Hit points, press Clear under Death saves, then set your hit points - after that a rest works as normal.",
      ),
      row(button("OK", closeSheet)),
    );
  });
}

/**
 * Takes the rest that the DM called, without another question. False when no character is open or a fight is on; rejects
 * when the sheet cannot be built.
 */
export async function restFromCall(kind: RestKind): Promise<boolean> {
  if (!char) return false;
  const isSame = noteOpen();
  const s = fightOn() ? null : await loadSheet(char);
  if (!isSame()) return false;
  if (!s || fightOn()) {
    toast(REST_BLOCKED);
    return false;
  }
  if (kind === "long" && isDead(char)) deadRestSheet();
  else doRest(s, kind);
  if (kind === "short") hooks.switchTab("character"); // where the Hit Dice are
  return true;
}

// ---------------------------------------------------------------- Hit Dice

/** The buttons that spend a Hit Die, one for each size, largest first. Each press counts, but a double tap is one. */
export function hitDieButtons(s: Sheet): HTMLButtonElement[] {
  const dice = diceOf(s);
  const con = s.mods.con ? fmtMod(s.mods.con) : "";
  return dice.map(({ die, count }) => {
    const left = dice.length > 1 ? ` ×${diceLeft(s.char, s, die)} of ${count}` : "";
    const press = () => {
      spending = spending.then(() => spend(s, die));
    };
    const made = once(button(`Spend a Hit Die (d${die || "?"}${con})${left}`, press, "rolls"));
    const why = whyNot(s.char, s, die);
    made.disabled = why !== "";
    made.title = why || "roll one Hit Die plus CON and heal that much";
    return made;
  });
}

/** Why the character cannot spend a die of this size now; "" when it can. */
function whyNot(c: CharacterRecord, s: Sheet, die: number): string {
  if (fightOn()) return REST_BLOCKED;
  if (!die) return "this class has no usable hit die in the data";
  if (isDead(c)) return "dead";
  if (diceLeft(c, s, die) < 1) return `no ${diceOf(s).length > 1 ? `d${die} ` : ""}Hit Dice left until a long rest`;
  return currentHp(c, { max: s.hpMax }) >= s.hpMax ? "already at full hit points" : "";
}

/** The last press. The next one begins when this one has taken effect. */
let spending = Promise.resolve();

async function spend(s: Sheet, die: number): Promise<void> {
  if (char?.id !== s.char.id) return;
  const why = whyNot(char, s, die); // an earlier press may have changed it before the button was drawn anew
  if (why) {
    toast(why);
    return;
  }
  const con = s.mods.con;
  await editAfter(rollAndReport(`1d${die}${con ? fmtMod(con) : ""}`, "hit die", "short rest"), (c, res) => {
    const total = Math.max(c.edition === "one" ? 1 : 0, res.total); // only the 2024 rules promise a point
    const heal = spendDie(c, s, die, total);
    hdLog(c.id).push({ faces: die, die: res.rolls[0] ?? null, con: res.bonus, total, heal });
    toast(`hit die: +${heal} hit points`);
  });
}
