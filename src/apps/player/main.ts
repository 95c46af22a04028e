// The Player page's entry: wires everything once, in a fixed order, and opens the first character. Nothing imports it.
// Modules that need more than wiring have a `boot` of their own, which it calls.

import type { CharacterRecord } from "../../character/types";
import { $, pressable } from "../../core/elements";
import { drawing, ICONS, icon } from "../../core/icons";
import { loadLate } from "../../core/late";
import { soon } from "../../core/repaint";
import { unlockAudio } from "../../feel/feel";
import { applyPrefs } from "../../feel/prefs";
import { mountSuite, notePlayerPage } from "../../link/suite";
import { bus, char, listCharacters, MODE_KEY, onBoard, onBus, onChar, type PlayerBus, playerMode } from "./app/app";
import { renewRules } from "./app/derived";
import { readKey, writeKey } from "./app/device";
import { initDrawer } from "./app/drawer";
import {
  followConc,
  followTopbarHeight,
  paintAC,
  paintConds,
  paintSpeed,
  paintTurn,
  refreshHeader,
  syncTopbarHeight,
} from "./app/header";
import { hooks, onArmChange, onTemplateChange } from "./app/hooks";
import { loadCharacter, paintDeviceNote, saveNow } from "./app/save";
import { sheetOpen, toast } from "./app/sheets";
import { initTabs, intoCharacter, openTab, refreshTabs, type TabId } from "./app/tabs";
import { firstLoad } from "./main/first";
import { open, openChooser, screens } from "./main/later";
import { grants, hearTable, noticeConditions, noticeFight } from "./main/table";

/** A hold on the running app for the console and for tests in a browser. */
export interface PlayerHandle {
  readonly char: CharacterRecord | null; // always the open one
  bus: PlayerBus;
  openTab: (id: TabId) => void;
  saveNow: () => Promise<void>;
  [added: string]: unknown; // the Fight and Table tabs add their own
}

declare global {
  /** Set as the boot's last step. */
  var __jwp: PlayerHandle | undefined;
}

const wanted = readKey("jwp_last_char");
if (wanted) void renewRules(); // on its way while the character is looked up

// ---------------------------------------------------------------- the page

applyPrefs();
// A finger coming down is no press yet to a browser that guards its speaker: the click is.
for (const press of ["pointerdown", "click"]) addEventListener(press, unlockAudio, { capture: true, passive: true });

initTabs();
ICONS.caret = drawing('<path d="M6 9.5l6 6 6-6"/>');
$("charSwitchIcon")?.append(icon("character"));
$("charCaret")?.append(icon("caret"));
mountSuite($("topbar"), "player");
notePlayerPage(!globalThis.JW_JOIN_HREF && playerMode() === "hosted");

followTopbarHeight();

const plate = $("hdrHPWrap");
if (plate)
  pressable(plate, "Hit points: open to change").addEventListener("click", () => open((s) => void s.openHitPoints()));
// A finger finds no tooltip.
$("plates")?.addEventListener("click", ({ target }) => {
  const { title } = (target as HTMLElement).closest<HTMLElement>(".plate") ?? {};
  if (title) toast(title);
});
$("charSwitch")?.addEventListener("click", () =>
  openChooser((s) => {
    s.markChooser();
    s.openPicker();
  }),
);
$("charName")?.addEventListener("click", () => open((s) => s.openNameMenu()));
initDrawer();

// ---------------------------------------------------------------- what screens ask of each other

hooks.switchTab = openTab;
hooks.refreshHeader = refreshHeader;
hooks.syncTopbar = syncTopbarHeight;
hooks.openBuild = (step) => intoCharacter("openBuild", step);
hooks.levelUp = () => intoCharacter("openLevelUp");
hooks.characterDetails = () => intoCharacter("openCharacterDetails");
hooks.contentPacks = () => open((s) => s.openContentPackSheet());
hooks.loadCharacter = loadCharacter;
hooks.nameCharacter = async (name) => (await screens()).nameCharacter(name);
// At the start it lies over the list of characters, or nobody would see it.
hooks.fileRescue = (why, c) => void ready.then(() => open((s) => s.offerFileRescue(why, c)));

onArmChange((spec) => spec && openTab("table"));
onTemplateChange((spec) => spec && openTab("table"));

// ---------------------------------------------------------------- repainting

for (const paint of [paintConds, paintTurn, noticeFight, paintAC, paintSpeed, followConc, noticeConditions])
  onBoard(() => paint());

const refreshConds = soon(paintConds, { isLater: sheetOpen });

onChar((c, why) => {
  refreshHeader();
  refreshTabs();
  refreshConds();
  paintTurn();
  if (why !== "edit") paintDeviceNote();
  // Why the last sheet was taken away is told until another one is open; so is the wish for the chooser.
  if (c) writeKey("jwp_moved_note", null);
  if (c?.id && why !== "edit") writeKey("jwp_chooser", null);
});

// ---------------------------------------------------------------- the table

onBus(hearTable);
bus.send({ t: "state:req" });
if (playerMode() === "hosted") {
  loadLate(() => import("./app/about/name"), "askPlayerName").then(
    ({ askPlayerName, savedPlayerName, sendPlayerName }) => {
      const name = savedPlayerName();
      if (name) void sendPlayerName(name);
      else askPlayerName();
    },
    (failure) => console.error("[player] nobody was asked for a name", failure), // the next start asks
  );
}

// ---------------------------------------------------------------- the first character

// The page at the site's root, opened later, must not take this device's characters for a table's.
if (globalThis.JW_JOIN_HREF && !readKey(MODE_KEY)) writeKey(MODE_KEY, playerMode());

const ready = listCharacters().then((list) => firstLoad(list, wanted));
/** Starts what only a phone at a table has; a load that failed is tried again when the link is back. */
const joinIn = () =>
  loadLate(() => import("./main/joined"), "startAtTable").then(
    ({ startAtTable }) => startAtTable(),
    (failure) => {
      console.error("[player] what a table needs did not load", failure);
      const end = bus.onReconnect(() => {
        end();
        void joinIn();
      });
    },
  );
// The rest follows when the first screen stands, so that it is there when the table no longer is.
const loadRest = () => {
  if (playerMode() === "hosted") {
    void renewRules(); // the DM may hand this phone a hero at any moment
    grants().catch(() => {}); // the first gift asks again
    void joinIn();
  }
  return screens().then(
    (s) => {
      s.keepHitPoints();
      s.bootLinks({ ready });
    },
    (failure) => console.error("[player] screens not loaded ahead", failure),
  );
};
void ready.then(() => setTimeout(loadRest, 1000));

/** The two large catalogues, which the offline copy keeps once they were read. */
const CATALOGUES = ["/data/items.json", "/data/monsters.json"];

// In the quiet after a first visit, so that they are there without a network too. Over plain http there is no offline copy: the
// browser's own store has to do, for the spells as well.
async function readCatalogues(): Promise<void> {
  const copy = navigator.serviceWorker;
  await copy?.ready;
  await new Promise((go) => setTimeout(go, copy ? 8000 : 3000));
  if (copy) for (const path of CATALOGUES) if (!(await caches.match(path))) await fetch(path);
  if (copy) return;
  for (const path of ["/data/spells.json", ...CATALOGUES]) await (await fetch(path, { cache: "force-cache" })).blob();
}

readCatalogues().catch(() => {}); // without a network by now: the next visit reads them

// What could not be loaded meanwhile is asked for again.
addEventListener("online", refreshTabs);
bus.onReconnect(refreshTabs);

addEventListener("pagehide", () => void saveNow());

globalThis.__jwp = {
  get char() {
    return char;
  },
  bus,
  openTab,
  saveNow,
};
