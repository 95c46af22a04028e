// The characters and the catalogue for flows to call, as every app of the suite does.
import { characterFile, freeCharacterId, parseCharacterFile } from "../../src/player/character/file";
import { PREGENS } from "../../src/player/character/pregens";
import { blankCharacter, migrate } from "../../src/player/character/record";
import * as store from "../../src/player/character/store";
import * as data from "../../src/player/data/data";
import * as packs from "../../src/player/data/packs";

const library = {
  ...store,
  ...data,
  ...packs,
  PREGENS,
  blankCharacter,
  characterFile,
  freeCharacterId,
  migrate,
  parseCharacterFile,
};
export type Library = typeof library;
Object.assign(globalThis, { library });
