// What a window with the world map runs in the simulation: the map's own modules for editing, saving and reading.
export { merge3 } from "../../src/worldmap/merge";
export { newMount } from "../../src/worldmap/mount";
export { closePinEdit } from "../../src/worldmap/panels";
export { edit, followTable, loadState, markDirty, showDocument, snapshot } from "../../src/worldmap/sync";
export { addShape, undo } from "../../src/worldmap/tools/shapes";
export { hasPicture } from "../../src/worldmap/view";
