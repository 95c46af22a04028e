// The menu's sheets that lead to other pages and apps.
export { desktopSheet } from "./more/desktop";
export { mapSheet } from "./more/map";
