// What a character is called where its id stands for it: an id keeps the first name that the character was given.
import { idStem } from "./ids";
import { displayName } from "./record";
import type { CharacterRecord } from "./types";

type Called = Pick<CharacterRecord, "id" | "name">;

/** Whether the id still tells the name. */
export const isCalledById = ({ id, name }: Called): boolean => id.toLowerCase().startsWith(idStem(name).toLowerCase());

/** The id as words, or the name of a character that has been renamed since. */
export const calledNow = (c: Called): string => (isCalledById(c) ? displayName(c.id) : c.name.trim());
