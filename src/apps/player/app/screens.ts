// The screens that open on a press. The boot loads them together, once the first character is on its way, so that they are
// there when the table is not.

export { keepHitPoints, openHitPoints } from "../play/hpsheet";
export { openAboutSheet } from "./about";
export { backupAll, restoreBackup } from "./backup";
export { nameCharacter, openPregens, startLocalCharacter } from "./create";
export { offerFileRescue, openCharacterFileSheet } from "./files";
export { openCondition } from "./header/conditionsheet";
export { goConnect, joinAgain, joinTable, openBringSheet, openJoinSheet } from "./join";
export { boot as bootLinks } from "./linkapps";
export { openNameMenu } from "./menu";
export { openContentPackSheet } from "./packsheet";
export { openSettings } from "./settings";
