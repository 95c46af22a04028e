// The Table tab: the table's board on a joined phone, the Table Kit and the way to a table on any other.
import "/styles/table.css";
import type { Geo, GridPoint, Mini, PixelPoint } from "../../../core/board/types";
import { button, clear, h, iconButton } from "../../../core/elements";
import { gridToPx } from "../../../core/geo";
import { drawing, ICONS } from "../../../core/icons";
import { findById } from "../../../core/read";
import type { AimOverlay } from "../../../table/aim";
import { board, bus, onChar, storeCapabilities } from "../app/app";
import type { AimTap } from "../fight/aim";
import type { PlayerHandle } from "../main";
import { aimTap } from "./aiming";
import { type TemplateProbe, templateState } from "./areas";
import { paintNow, perfStats, prepareFrames, start } from "./frames";
import { wireInput } from "./input";
import { mountJoin } from "./join";
import { makePlaceBar, paintPlaceBar, paintSelf, zoomButton } from "./placebar";
import { tab } from "./state";
import { placeSelf } from "./tokens";
import { frameBoard, geo, resize } from "./view";

ICONS.fit = drawing('<path d="M14 4h6v6M20 4l-7 7M10 20H4v-6M4 20l7-7"/>');
ICONS.turnleft = drawing('<path d="M5 4.5v5h5M5.4 9.3A7.5 7.5 0 1 1 4.6 14"/>');
ICONS.turnright = drawing('<path d="M19 4.5v5h-5M18.6 9.3A7.5 7.5 0 1 0 19.4 14"/>');

/** Keeps the tab's pane and mounts the board in it, or the Table Kit on a phone without a table. */
export function init(pane: HTMLElement): void {
  tab.host = pane;
  clear(pane);
  if (storeCapabilities().board) mountBoard(pane);
  else void mountJoin(pane);
}

/** Takes note that the tab is shown again. */
export function refresh(): void {
  const { host } = tab;
  if (!host) return;
  if (storeCapabilities().board !== (tab.canvas !== null)) init(host);
  else if (tab.canvas) {
    resize();
    layOutAim();
    paintPlaceBar();
    start();
  }
}

/** Does nothing: nothing is kept that could grow old. */
export function invalidate(): void {}

function mountBoard(pane: HTMLElement): void {
  const canvas = h("canvas", { role: "img", "aria-label": "The table's board" });
  const fit = iconButton("fit", "fit the board", () => {
    tab.framed = false;
    frameBoard(true);
  });
  const own = button("Place my token", placeSelf);
  own.title = "Put your character on the board";
  const box = h("div", { id: "tableView" }, [
    canvas,
    h("div", { id: "tvHud", hidden: true }),
    makePlaceBar(),
    h("div", { id: "tvZoom" }, [zoomButton("+"), zoomButton("−"), fit]),
    h("div", { id: "tvSelf" }, [own]),
  ]);
  pane.append(box);
  tab.canvas = canvas;
  tab.paint = { placeBar: paintPlaceBar, selfControl: paintSelf, aimLayout: layOutAim };
  prepareFrames();
  wireInput(box);
  onChar(paintSelf);
  resize();
  new ResizeObserver(() => {
    resize();
    paintNow();
  }).observe(box);
  paintPlaceBar();
  paintSelf();
  layOutAim();
  bus.send({ t: "state:req" });
  start();
  offerProbe();
}

/** Gives the board the room of the header's plates while the Fight tab aims on it. */
function layOutAim(): void {
  const isOn = tab.aimCtrl !== null && tab.host?.classList.contains("active") === true;
  document.body.classList.toggle("tv-aiming", isOn);
  tab.canvas?.parentElement?.classList.toggle("aiming", isOn);
}

// ---------------------------------------------------------------- for the console and tests

/** A hold on the board for the console and for tests in a browser: `__jwp.table`. */
export interface TableProbe {
  readonly zoom: number; // phone pixels for each of the table display's
  geo: () => Geo; // as it is drawn
  screenPos: (id: string) => PixelPoint | null; // a token's centre on the canvas
  minis: () => Mini[]; // the phone's own list
  template: () => TemplateProbe | null; // the armed area
  aim: () => AimOverlay | null; // what the Fight tab shows
  aimTap: (g: AimTap) => void; // a tap for it
  selfSpot: () => GridPoint | null; // where the own token would go
}

function offerProbe(): void {
  const table: TableProbe = {
    get zoom() {
      return tab.zoom;
    },
    geo,
    screenPos: (id) => {
      const mini = findById(board.minis, id);
      return mini ? gridToPx(geo(), mini.gx, mini.gy) : null;
    },
    minis: () => board.minis,
    template: templateState,
    aim: () => tab.aimCtrl?.aim() ?? null,
    aimTap,
    selfSpot: () => tab.selfSpot && { ...tab.selfSpot },
  };
  globalThis.__jwp = Object.assign(globalThis.__jwp ?? ({} as PlayerHandle), { table, perfStats });
}
