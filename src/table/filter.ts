import type { BoardState } from "../core/board/types";

/** What the DM's brightness and saturation look like in a style sheet. */
export const filterOf = ({ brightness, saturation }: BoardState) => `brightness(${brightness}) saturate(${saturation})`;
