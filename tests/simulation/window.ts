// What a window of the simulated table runs: the Player's own modules for opening, editing and saving.
export * as app from "../../src/player/app/app";
export { nameCharacter } from "../../src/player/app/create";
export { hooks } from "../../src/player/app/hooks";
export * as save from "../../src/player/app/save";
export { lifecycles } from "../../src/player/app/save/state";
export { acquire } from "../../src/player/pack/buy";
export * as equip from "../../src/player/pack/equip";
export { postTransfer } from "../../src/player/pack/give";
export { applyGrant } from "../../src/player/pack/grants";
export { contentsDeep } from "../../src/player/pack/inventory";
export { payGp } from "../../src/player/pack/purse";
export * as undo from "../../src/player/pack/undo";
