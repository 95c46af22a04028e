// The screens that open on a press. The boot loads them together, once the first character is on its way, so that they are
// there when the table is not.

export { openHitPoints } from "../play/hpsheet";
export { markChooser, movedAway, openPicker } from "./chooser";
export { nameCharacter } from "./create";
export { offerFileRescue } from "./files";
export { openCondition } from "./header/conditionsheet";
export { boot as bootLinks } from "./linkapps";
export { openNameMenu } from "./menu";
export { openContentPackSheet } from "./packsheet";
