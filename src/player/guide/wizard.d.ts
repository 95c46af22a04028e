// The guided build: one sheet that walks the open character through its steps. It has no copy to work on, so that closing it
// half-way leaves a character that can be used.
import type { BuildStep, RulesRefs } from "../../rules/types";

/**
 * Opens the build on a step, or on the character's first; on Review for a step that the character does not have. Screens
 * call `hooks.openBuild`.
 */
export declare function wizard(refs: RulesRefs, startStep?: BuildStep | null): void;
