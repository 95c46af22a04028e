// What the Table tab keeps while its page lives. Its modules share this one record; nothing of it is stored.
// Lengths are in layout pixels of the phone; points of the board canvas count from its top-left corner.
import type { Fx, GridPoint, Mini, PixelPoint } from "../../../core/board/types";
import type { TableView } from "../../../core/bus/types";
import type { AimControl } from "../fight/aim";
import type { AreaTemplate } from "../spells/cast";

/** Where the table's picture lies on the phone. */
export interface BoardView {
  cssW: number; // width of the canvas; 0 until it is sized
  cssH: number; // its height
  dpr: number; // device pixels for each, at most 2
  tableView: TableView; // the table display's page; 1920 by 1080 until it tells
  zoom: number; // phone pixels for each of the table display's
  panX: number; // the table picture's left edge on the canvas
  panY: number; // its top edge
  framed: boolean; // the player sees what they chose; false: the next frame fits the board anew
  sizedOnce: boolean; // from then on a change of size keeps the middle in the middle
  framedMap: string; // `mapKey` of the map that the board was fitted for
  wantCentre: GridPoint | null; // the next frame brings this point to the middle
}

/** Fingers and mouse on the board. */
export interface BoardInput {
  pointers: Map<number, PixelPoint>; // where each one that is down was last, by pointer id
  pressPt: PixelPoint | null; // where the press is measured from; follows a finger that pans
  moved: boolean; // the press has become a gesture and can no longer be a tap
  pressed: Mini | null; // the token under it
  drag: TokenDrag | null; // the own token that follows the finger
  dragOrigins: Map<string, DragOrigin>; // by token id, so that a late refusal puts back the right one
  dragRefused: boolean; // an own token was pressed in a fight, where it moves by Move
  pinch: Pinch | null; // two fingers
  lastInputTs: number; // time of the last press, move, release or wheel, in ms
}

/** An own token on its way. Squares are those of its centre. */
export interface TokenDrag {
  mini: Mini; // the phone's copy of the board has it where the finger is
  offX: number; // from its centre to the grip, in squares
  offY: number; // likewise, down
  last: number; // time of the last move sent, in ms
  sentGx: number; // the square really sent last: where it goes back when the drag is broken off
  sentGy: number; // likewise, down
}

/** Where a token's last drag began. */
export interface DragOrigin extends GridPoint {
  told: boolean; // the player knows that the table refused it
}

/** Two fingers at their last event. */
export interface Pinch {
  d: number; // distance between them
  cx: number; // the point midway
  cy: number; // likewise, down
}

/** What the player is putting on the board, and which of their areas is open. */
export interface Placement {
  selfSpot: GridPoint | null; // square chosen for the own token, while it is being placed
  selfPending: boolean; // its picture is being made: more presses do nothing
  ghost: PixelPoint | null; // where a mouse holds an armed summon
  tpl: TemplateInHand | null; // the armed area; ask `syncTemplate`, which keeps it true
  tplPress: { moveOrigin: boolean } | null; // the press that steers it: moves its start, or turns it
  ownZone: string | null; // id of the own area whose bar is open
}

/** The armed area on its way to a place. */
export interface TemplateInHand {
  spec: AreaTemplate; // the armed record itself: another one starts the placing over
  zone: Pick<Fx, "shape" | "sizeFt" | "style">; // as every board will keep it
  gx: number | null; // its start or middle, in squares; null until it is first needed
  gy: number | null; // likewise, down
  rot: number; // degrees, 0 up to 360
  originSet: boolean; // the start of a cone or line is fixed: presses only turn it now
  painted: boolean; // the bar's words are those for an area at the own token
  held: boolean; // it was pressed: a mouse that only passes no longer moves it
}

/** Paints what stands around the canvas. Each does nothing until the board is mounted. */
export interface TabPaint {
  placeBar: () => void; // what the next tap does
  selfControl: () => void; // "Place my token"
  aimLayout: () => void; // more room for the board while the Fight tab aims on it
}

/** Everything at once. */
export interface TableTab extends BoardView, BoardInput, Placement {
  host: HTMLElement | null; // the tab's pane
  canvas: HTMLCanvasElement | null; // the board; null on a phone without a table
  aimCtrl: AimControl | null; // while the Fight tab has the board
  dirty: boolean; // something that shows has changed: the next frame paints
  paint: TabPaint; // what stands around the canvas
}

const nothing = () => {};

/** The Table tab's one record. */
export const tab: TableTab = {
  host: null,
  canvas: null,
  aimCtrl: null,
  dirty: false,
  paint: { placeBar: nothing, selfControl: nothing, aimLayout: nothing },

  cssW: 0,
  cssH: 0,
  dpr: 1,
  tableView: { w: 1920, h: 1080 },
  zoom: 1,
  panX: 0,
  panY: 0,
  framed: false,
  sizedOnce: false,
  framedMap: "",
  wantCentre: null,

  pointers: new Map(),
  pressPt: null,
  moved: false,
  pressed: null,
  drag: null,
  dragOrigins: new Map(),
  dragRefused: false,
  pinch: null,
  lastInputTs: 0,

  selfSpot: null,
  selfPending: false,
  ghost: null,
  tpl: null,
  tplPress: null,
  ownZone: null,
};
