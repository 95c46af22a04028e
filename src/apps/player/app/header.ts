// The header over every tab: who is open, the figures that play needs, whose turn it is, and the conditions.

import { fmtMod } from "../../../catalogue/data";
import { isDead } from "../../../character/record";
import { acBonus } from "../../../combat/buffs/marks";
import { downOf } from "../../../combat/down";
import { heldBy } from "../../../combat/held";
import { $ } from "../../../core/elements";
import { soon } from "../../../core/repaint";
import { hpChanged, stopCount } from "../../../feel/moments";
import { speedNote } from "../../../rules/load";
import type { Sheet } from "../../../rules/types";
import { selfConditions } from "../rolls/modes";
import { setRollTraits } from "../rolls/report";
import { char } from "./app";
import { derived, renewRules } from "./derived";
import { ownToken } from "./header/seat";
import { sheetOpen } from "./sheets";

export { followConc, paintConds } from "./header/conditions";
export { exhaustionEffect } from "./header/exhaustion";
export { followTopbarHeight, syncTopbarHeight } from "./header/height";
export { paintTurn } from "./header/turn";

// ---------------------------------------------------------------- who

/** What reads the same is left alone: after each edit the browser would lay the page out for it. */
function setText(id: string, text: string | number): void {
  const node = $(id);
  if (node && node.textContent !== `${text}`) node.textContent = `${text}`;
}

function show(id: string, isShown: boolean): void {
  $(id)?.classList.toggle("hidden", !isShown);
}

let pictured: string | null = null; // the portrait on show; "" for the silhouette

function paintWho(): void {
  const portrait = typeof char?.portrait === "string" ? char.portrait : "";
  if (portrait !== pictured) showPortrait(portrait);
  setText("charNameText", char ? char.name || "New character" : "Kestrelon");
}

function showPortrait(portrait: string): void {
  pictured = portrait;
  const picture = $("charPic") as HTMLImageElement | null;
  if (picture) {
    if (portrait) picture.src = portrait;
    else picture.removeAttribute("src");
    picture.hidden = !portrait;
  }
  const silhouette = $("charSwitchIcon");
  if (silhouette) silhouette.hidden = portrait !== "";
  $("charSwitch")?.classList.toggle("has-pic", portrait !== "");
}

// ---------------------------------------------------------------- figures

let own: Sheet | null = null; // last painted; its armour class and speed are without what the board does to them
let last: { id: string; hp: number } | null = null;

const paint = soon(
  () => {
    paintWho();
    show("plates", char !== null); // with their places held while the rules are on their way
    const s = derived();
    if (s) paintFigures(s);
  },
  { isLater: sheetOpen },
);

/** Repaints name, picture and figures from the open character. Screens call `hooks.refreshHeader`. */
export function refreshHeader(): void {
  paint();
  if (char) void renewRules().then((isNews) => isNews && paint());
}

function paintFigures(s: Sheet): void {
  setRollTraits(s.rollTraits);
  const { casting } = s;
  show("hdrDCPlate", casting !== null);
  show("hdrAtkPlate", casting !== null);
  setText("hdrDC", casting?.dc ?? "·");
  setText("hdrAtk", casting ? fmtMod(casting.atk) : "·");
  own = s;
  paintAC();
  paintSpeed();
  paintHP(s);
  $("plates")?.classList.toggle("plates-4", casting === null);
}

/** Repaints the armour class with what the board's marks add to it. */
export function paintAC(): void {
  if (own) setText("hdrAC", own.ac + acBonus(ownToken()));
}

/** Repaints the speed, which a condition may take whole. */
export function paintSpeed(): void {
  if (!own) return;
  const token = ownToken() ?? { conds: selfConditions().map((id) => ({ id, rounds: null, save: null })) };
  const down = downOf(char);
  const held = down ? (down.dead ? "dead" : "unconscious") : heldBy(token);
  const why = held || speedNote(own);
  const speed = held ? 0 : own.speed;
  const words = `Speed ${speed} ft${why && ` - ${why}`}`;
  setText("hdrSpeed", speed);
  const plate = $("hdrSpeedPlate");
  if (!plate || plate.ariaLabel === words) return; // every token that moves asks
  plate.classList.toggle("slowed", why !== "");
  plate.title = why ? words : "Speed: how far you can move on your turn";
  plate.ariaLabel = words;
}

function paintHP({ char: c, hpCur, hpMax, hpTemp }: Sheet): void {
  const [plate, figure] = [$("hdrHPWrap"), $("hdrHP")];
  if (!plate || !figure) return;
  const text = (hp: number) => `${hp}${hpTemp ? `+${hpTemp}` : ""}/${hpMax}`;
  stopCount(figure);
  setText("hdrHP", text(hpCur));
  if (last?.id === c.id) hpChanged(plate, figure, last.hp, hpCur, text);
  last = { id: c.id, hp: hpCur };
  plate.ariaLabel = `Hit points: ${hpCur} of ${hpMax}${hpTemp ? `, ${hpTemp} temporary` : ""}, open to change`;
  plate.style.setProperty("--hp", `${Math.min(1, hpCur / hpMax)}`);
  plate.classList.toggle("hurt", hpCur > 0 && hpCur <= hpMax / 2);
  plate.classList.toggle("down", hpCur <= 0);
  plate.classList.toggle("dead", isDead(c));
}
