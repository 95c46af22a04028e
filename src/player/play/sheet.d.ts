// What sheet.ts still lacks: it comes with the level-up window.

// The app calls it on the tab's module, which it loads by name.
export { openLevelUp } from "../guide/steps";
