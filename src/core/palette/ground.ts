// What every window knows of the board's colours, also one that never draws it.

/** The four inks of the table's grid, in the order offered; the first is a new board's. */
export const GRID_PIGMENTS: readonly [string, string, string, string] = ["#000000", "#ffffff", "#00e5ff", "#ffbf00"];

/** A token without a usable colour of its own: the dark theme's first series colour. */
export const DEFAULT_MINI_PIGMENT = "#DEE1E2";

/** Black: no projected light. Behind the map and under bright strokes. */
export const BOARD_VOID = "#000000";
