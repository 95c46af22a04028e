// The sheets that open on a press and are not needed before.

export { openSettings } from "./settings";
export { openShareSheet } from "./share";
