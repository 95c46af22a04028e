// What the page can do without until something is pressed: every tab but the first, and every sheet.
export { seedFrom } from "./dice";
export { handleEnvelope, handleRaw, openImport } from "./exchange";
export { openHeroes } from "./heroes";
export { openHeroSheet } from "./herosheet";
export { renderJournal } from "./journal";
export { openMenu } from "./menu";
export { isJournalOpen, oracleBack, renderOracle } from "./oraclejournal";
export { renderPlay } from "./play";
export { beginAdventure, continueAdventure, openDetails } from "./setout";
export { renderStudio, studioBack, studioSteps } from "./studio";
