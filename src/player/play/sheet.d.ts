// The ways into building a character, which the Sheet tab's module still lacks: it then is a `SheetTabModule` of app/tabs.
import type { BuildStep } from "../../rules/types";

// The app calls these on the tab's module, which it loads by name.
export { pickPortrait } from "../guide/portrait";
export { openCharacterDetails, openLevelUp } from "../guide/steps";

/**
 * Opens the guided build on a step, or on the first unfinished one; says itself why it could not. Screens that do not
 * import this tab call `hooks.openBuild`.
 */
export declare function openBuild(step: BuildStep | null): Promise<void>;
