// Throws a finished roll across the screen. The tray decides no number: the dice land on the faces they are given. Whatever
// the caller paints at once is revealed as the tray fades, so nobody needs to wait for it.
import { whenIdle } from "../core/idle";
import { loadLate } from "../core/late";
import { feel } from "./feel";
import { pref, reducedMotion } from "./prefs";
import type { TrayDie } from "./solids";
import { diceFor, type ThrownRoll } from "./tray/read";
import type { Scene } from "./tray/scene";

export { diceFor, naturalD20, type ThrownRoll } from "./tray/read";

/** The throw on the screen. */
interface Throw {
  res: ThrownRoll;
  kind: string;
  dice: TrayDie[];
  scene: Scene | null; // set up in the first frame, so that the tap which rolled is done at once
  isTapped: boolean; // to see the end
  frame: number; // handle of the next one
  begun: number; // on the page's clock, ms
  resolve: (thrown: true) => void;
}

let tray: HTMLElement | null = null;
let playing: Throw | null = null;
let waiting: (() => void)[] = [];

type Scenes = typeof import("./tray/scene");

// What draws dice comes once the page stands, so that its first screen does not wait for it, and long before most throws.
let scenes: Scenes | null = null;
let loading: Promise<void> | null = null;

/** Has the drawing of dice loaded. One that failed is tried again by the next throw, and nobody waits for it. */
export function loadTray(): Promise<void> {
  loading ??= loadLate(() => import("./tray/scene"), "stage").then(
    (loaded) => {
      scenes = loaded;
    },
    (failure) => {
      loading = null;
      console.error("[feel] the dice could not be loaded", failure);
    },
  );
  return loading;
}

/** The first throw need not wait for its solids, nor for code that never ran. In small pieces, so that no press waits either. */
async function prepareAll(): Promise<void> {
  if (!isWanted() || !canDraw()) return;
  await loadTray();
  let delay = 0;
  for (const work of scenes?.REHEARSALS ?? []) {
    for (const sides of [20, 6, 8, 10, 12, 4] as const) {
      const prepare = () => {
        try {
          if (!playing) work(sides);
        } catch {
          // Nobody waits for it; the throw itself will say what is wrong.
        }
      };
      whenIdle(prepare, delay);
      delay += 100;
    }
  }
}

/** By then the first screen stands. */
const OPENING = 4000; // ms, also on a slow phone

if (globalThis.document) setTimeout(prepareAll, OPENING);

/** Whether this device's player wants to see dice fly. */
const isWanted = () => pref("diceAnim") && !reducedMotion();

let hasSurface: boolean | undefined; // once asked

/** Whether the page can show a throw at all. */
function canDraw(): boolean {
  hasSurface ??= !!document.createElement("canvas").getContext("2d");
  return hasSurface && !!document.body;
}

/** How long a throw waits for the drawing of dice, ms: the tray covers the page, and a bad network may take minutes. */
const PATIENCE = 1500;

/** The tray, made at the first throw and kept. */
function openTray(): HTMLElement {
  if (tray?.isConnected) return tray;
  tray = document.createElement("div");
  tray.id = "diceTray";
  tray.hidden = true;
  tray.setAttribute("aria-hidden", "true"); // the roll card says what was rolled
  tray.addEventListener("pointerdown", (event) => {
    event.preventDefault();
    if (playing) playing.isTapped = true;
  });
  document.body.append(tray);
  return tray;
}

/**
 * Throws a roll, ending a throw in progress. True once it is over; false at once when nothing is thrown: switched off,
 * reduced motion, typed dice, or faces that do not fit the dice. `kind` says whether a natural 20 or 1 is marked. Never
 * rejects.
 */
export function play(res: ThrownRoll | null, kind: string): Promise<boolean> {
  const dice = res?.phys || !isWanted() ? null : diceFor(res);
  if (!res || !dice || !canDraw()) return Promise.resolve(false);
  if (playing) end(playing);
  return new Promise((resolve) => {
    openTray().hidden = false;
    document.body.classList.add("tray-on");
    void loadTray();
    const frame = requestAnimationFrame(step);
    requestAnimationFrame(() => setTimeout(() => feel("roll"))); // the tap is answered before its sound is put together
    playing = { res, kind, dice, scene: null, isTapped: false, frame, begun: performance.now(), resolve };
  });
}

function step(now: number): void {
  const it = playing;
  if (!it || !tray) return;
  let goesOn = false;
  try {
    if (scenes) {
      it.scene ??= scenes.stage(tray, it.res, it.kind, it.dice);
      goesOn = scenes.show(it.scene, now, it.isTapped);
    } else goesOn = loading !== null && !it.isTapped && now - it.begun < PATIENCE;
  } catch (error) {
    console.error("[feel] the dice could not be drawn", error); // and the tray may not stay over the page
  }
  if (goesOn) it.frame = requestAnimationFrame(step);
  else clear(it, tray);
}

/** Ends a throw; another one may take its place in the tray. */
function end(it: Throw): void {
  cancelAnimationFrame(it.frame);
  if (it.scene) scenes?.strike(it.scene);
  playing = null;
  it.resolve(true);
}

/** Ends the last throw and gives the page back. */
function clear(it: Throw, box: HTMLElement): void {
  box.hidden = true;
  box.replaceChildren();
  document.body.classList.remove("tray-on");
  for (const id of ["rollCard", "diceResult"]) enterAgain(document.getElementById(id));
  end(it);
  const released = waiting;
  waiting = [];
  for (const go of released) go();
}

/** Plays an element's entrance again, which went unseen under the tray. */
function enterAgain(shown: HTMLElement | null): void {
  if (!shown?.getClientRects().length) return;
  const parts = [shown, ...shown.querySelectorAll<HTMLElement>(".rc-total, .dr-total")];
  for (const part of parts) part.style.animation = "none";
  void shown.offsetWidth; // the browser takes note
  for (const part of parts) part.style.animation = "";
}

/** Resolves when no throw is on the screen: for what must speak after the dice. */
export function whenSettled(): Promise<void> {
  return playing ? new Promise((resolve) => waiting.push(resolve)) : Promise.resolve();
}

/** Whether a throw is on the screen. */
export function isPlaying(): boolean {
  return playing !== null;
}
