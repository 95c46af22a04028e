// Everything that a device feels like: for the flows to call, and for people to try out.
import { palette } from "../../src/core/palette";
import * as feel from "../../src/feel/feel";
import * as moments from "../../src/feel/moments";
import * as prefs from "../../src/feel/prefs";
import * as solids from "../../src/feel/solids";
import * as tray from "../../src/feel/tray";

const kit = { ...feel, ...moments, ...prefs, ...solids, ...tray, palette };
export type FeelKit = typeof kit;
Object.assign(globalThis, { kit });
prefs.applyPrefs();

const any = (sides: number) => 1 + Math.floor(Math.random() * sides);
const throwDice = (expr: string, sizes: number[], kind = "roll") => {
  const rolls = sizes.map(any);
  void tray.play({ expr, rolls, total: rolls.reduce((a, b) => a + b) }, kind);
};

const plate = document.getElementById("hdrHPWrap");
const figure = document.getElementById("hdrHP");
let hp = 20;
const hurt = (by: number) => {
  const before = hp;
  hp = Math.max(0, hp - by);
  moments.stopCount(figure);
  if (figure) figure.textContent = `${hp}/35`;
  moments.hpChanged(plate, figure, before, hp, (n) => `${n}/35`);
};

const DEEDS: Record<string, () => void> = {
  "One of each": () => throwDice("1d4+1d6+1d8+1d10+1d12+1d20", [4, 6, 8, 10, 12, 20]),
  "A save": () => throwDice("1d20", [20], "save"),
  Fireball: () => throwDice("8d6", Array(8).fill(6)),
  "Fourteen d20": () => throwDice("14d20", Array(14).fill(20)),
  "A natural 20": () => void tray.play({ expr: "1d20+5", rolls: [14, 20], mode: "adv", keep: 20, total: 25 }, "attack"),
  "A natural 1": () => void tray.play({ expr: "1d20+5", rolls: [1], total: 6 }, "attack"),
  Hit: () => hurt(12),
  Heal: () => hurt(-9),
  Stable: () => void moments.moment("Stable", "Three successes - no more death saves", "good"),
  Dead: () => void moments.moment("Dead", "Exhaustion level 6", "bad"),
  "Long rest": () => void moments.moment("Long rest", "+12 HP · 2 hit dice · 1 spell slot"),
};
for (const [name, deed] of Object.entries(DEEDS)) {
  const button = document.createElement("button");
  button.textContent = name;
  button.addEventListener("click", deed);
  document.getElementById("deeds")?.append(button);
}
addEventListener("click", feel.unlockAudio, true);
