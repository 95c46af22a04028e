import type { CharacterRecord } from "../../../character/types";
import type { BuildIssue, Sheet } from "../../types";

/** Reports one thing: the step that settles it, what is missing or wrong, and how to settle it. */
export type Add = (step: BuildIssue["step"], msg: string, fix: string) => void;

/** Looks at one part of the build. */
export type Check = (ch: CharacterRecord, s: Sheet, add: Add) => void;
