// What a window of the simulated table runs: the Player's own modules for opening, editing and saving.

export * as app from "../../src/apps/player/app/app";
export { nameCharacter } from "../../src/apps/player/app/create";
export { hooks } from "../../src/apps/player/app/hooks";
export * as save from "../../src/apps/player/app/save";
export { lifecycles } from "../../src/apps/player/app/save/state";
export { acquire } from "../../src/apps/player/pack/buy";
export { postTransfer } from "../../src/apps/player/pack/give";
export { applyGrant } from "../../src/apps/player/pack/grants";
export * as undo from "../../src/apps/player/pack/undo";
export * as equip from "../../src/gear/equip";
export { contentsDeep } from "../../src/gear/inventory";
export { payGp } from "../../src/gear/purse";
