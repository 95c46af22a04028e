// The types of content that a pack may carry.
import type { PackTypeKey } from "../rows";

/** The largest pack file, in characters; a picked file is refused by its bytes before it is read. 24 MiB. */
export const MAX_PACK_FILE = 24 * 1024 * 1024;

/** A type of content with the words that sentences use for it. */
export interface PackType {
  key: PackTypeKey;
  list: string; // "a list of spells"
  one: string; // "a spell"
}

/** The seven types, in the order of every loop over them. */
export const PACK_TYPES: readonly PackType[] = [
  { key: "spells", list: "a list of spells", one: "a spell" },
  { key: "items", list: "a list of items", one: "an item" },
  { key: "monsters", list: "a list of monsters", one: "a monster" },
  { key: "classes", list: "a list of classes", one: "a class" },
  { key: "races", list: "a list of races", one: "a race" },
  { key: "backgrounds", list: "a list of backgrounds", one: "a background" },
  { key: "feats", list: "a list of feats", one: "a feat" },
];

/** The keys of the seven types, in the same order. */
export const PACK_TYPE_KEYS: readonly PackTypeKey[] = PACK_TYPES.map((type) => type.key);
