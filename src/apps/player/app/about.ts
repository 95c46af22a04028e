// Who holds this phone, and what this app is made of.

export { askPlayerName, savedPlayerName, sendPlayerName } from "./about/name";
export { openAboutSheet } from "./about/sheet";
