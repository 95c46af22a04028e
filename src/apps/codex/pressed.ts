// The sheets that open on a press and are not needed before, and what takes links.

export { openFilters } from "./filters/sheet";
export { takeLinks } from "./incoming";
export { openSettings } from "./settings";
export { openShareSheet } from "./share";
