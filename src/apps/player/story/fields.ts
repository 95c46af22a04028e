// What a player writes about a character. How long notes and story may be stands with the record: character/record.
import type { Story } from "../../../character/types";

/** Characters of one message to the DM. */
export const NOTE_DM_MAX = 500;

/** The story's fields in the order shown. */
export const STORY_FIELDS: readonly {
  key: keyof Story; // its place in the character
  label: string; // as shown
  rows: number; // height of its text area, in lines
}[] = [
  { key: "personality", label: "Personality traits", rows: 2 },
  { key: "ideals", label: "Ideals", rows: 2 },
  { key: "bonds", label: "Bonds", rows: 2 },
  { key: "flaws", label: "Flaws", rows: 2 },
  { key: "backstory", label: "Backstory", rows: 5 },
];
