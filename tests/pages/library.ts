// The characters and the catalogue for flows to call, as every app of the suite does.

import * as data from "../../src/catalogue/data";
import * as packs from "../../src/catalogue/packs";
import { characterFile, parseCharacterFile } from "../../src/character/file";
import { freeCharacterId } from "../../src/character/ids";
import { PREGENS } from "../../src/character/pregens";
import { blankCharacter, migrate } from "../../src/character/record";
import * as store from "../../src/character/store";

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
