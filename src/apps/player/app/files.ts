// Characters as files: out of the app, and back into it without overwriting anything unasked.

export { type ImportedCharacter, type ImportResult, IS_BACKUP, importCharacterText, isBackup } from "./files/bring";
export {
  type CharacterFileOptions,
  type IncomingCharacter,
  offerFileRescue,
  openCharacterFileSheet,
} from "./files/sheet";
export { canSaveNatively, downloadText, exportCharacter, saveTextFile, writeOut } from "./files/write";
