// What a window of the simulated table runs: the Player's own modules for opening, editing and saving.
export * as app from "../../src/player/app/app";
export { nameCharacter } from "../../src/player/app/create";
export { takeGrant } from "../../src/player/app/gift";
export { hooks } from "../../src/player/app/hooks";
export { grantOntoCopy } from "../../src/player/app/merge";
export * as save from "../../src/player/app/save";
export { lifecycles } from "../../src/player/app/save/state";
