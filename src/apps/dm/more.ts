// The menu's sheets.
export { backupSheet } from "./more/backup";
export { campaignSheet } from "./more/campaigns";
export { desktopSheet } from "./more/desktop";
export { mapSheet } from "./more/map";
