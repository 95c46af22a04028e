import type { SpaceId } from "./settings";

/** The apps that this version holds, in the switcher's order. The others' pages say that they come later. */
export const APPS: readonly SpaceId[] = ["player", "dm", "solo", "map", "codex"];
