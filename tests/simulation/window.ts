// What a window of the simulated table runs: the Player's own modules for opening, editing and saving.
export * as app from "../../src/player/app/app";
export { nameCharacter } from "../../src/player/app/create";
export { hooks } from "../../src/player/app/hooks";
export * as save from "../../src/player/app/save";
export { lifecycles } from "../../src/player/app/save/state";
export * as gift from "../../src/player/pack/gift";
export { applyGrant } from "../../src/player/pack/grants";
