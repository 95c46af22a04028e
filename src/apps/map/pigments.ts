// The colours that the Map app paints onto a map. They are light on a table, not a theme: controls take none of them.
import { BOARD_VOID, GRID_PIGMENTS } from "../../core/palette/ground";
import type { InkId, SurfaceId, TintId } from "./types";

const [BLACK, WHITE, CYAN, AMBER] = GRID_PIGMENTS;

/** Inks of the calibrated grid, the table board's four in the same order. The first stands in for an id that is not listed. */
export const GRID_INKS: readonly { id: InkId; name: string; value: string }[] = [
  { id: "black", name: "Black", value: BLACK },
  { id: "white", name: "White", value: WHITE },
  { id: "cyan", name: "Cyan", value: CYAN },
  { id: "amber", name: "Amber", value: AMBER },
];

/** Washes, multiplied over the map at their strength, 0 to 1. None for an id that is not listed. */
export const TINTS: readonly { id: TintId; name: string; color: string | null; strength: number }[] = [
  { id: "daylight", name: "Daylight", color: null, strength: 0 },
  { id: "night", name: "Night", color: "#4b5d9c", strength: 0.62 },
  { id: "torch", name: "Torchlight", color: "#ffad5c", strength: 0.5 },
  { id: "water", name: "Underwater", color: "#47b0b4", strength: 0.55 },
  { id: "eerie", name: "Eerie", color: "#8f7bd0", strength: 0.5 },
];

/** Grounds of a blank grid. The first stands in for an id that is not listed. */
export const SURFACES: readonly { id: SurfaceId; name: string; ground: string; fleck: string }[] = [
  { id: "bone", name: "Bone", ground: "#ece6d8", fleck: "#d6cdb8" },
  { id: "stone", name: "Stone", ground: "#cdd1cf", fleck: "#b4b9b7" },
  { id: "grass", name: "Grass", ground: "#b4d09a", fleck: "#97b97c" },
  { id: "sand", name: "Sand", ground: "#e6d3a4", fleck: "#d2bb84" },
  { id: "water", name: "Water", ground: "#a4cdd4", fleck: "#88b7c0" },
  { id: "snow", name: "Snow", ground: "#f6f8f8", fleck: "#e1e7e9" },
  { id: "slate", name: "Slate", ground: "#2b3235", fleck: "#363e42" },
];

/** The one of a list with this id, else its first. */
export function byId<One extends { id: string }>(list: readonly One[], id: string | undefined): One {
  return list.find((one) => one.id === id) ?? list[0]!;
}

/** The lightning flash. */
export const LIGHTNING = "#ffffff";

/** Where no picture lies. */
export const VOID = BOARD_VOID;

/** Measuring aids. */
export const MEASURE = {
  stroke: AMBER, // outline and origin of an area
  fill: "rgba(255, 191, 0, 0.22)", // its inside
  halo: BLACK, // the dark stroke beneath lines and dots
  ruler: CYAN, // the ruler
  label: WHITE, // text, and the ring around the chosen area
  labelGround: "rgba(0, 0, 0, 0.78)", // behind text
  handle: WHITE, // an area's turning handle
} as const;

/** Grid alignment. */
export const ALIGN = {
  mark: CYAN, // the grid as it would lie
  halo: BLACK, // the dark stroke beneath
  box: AMBER, // what the user set
} as const;
