// What it takes to enter a further class, and what that class then gives. Each class row's own rule counts first; the
// built-in tables answer for rows that state none, by class name without a closing bracket.

export type { PrereqRow, PrereqSpec } from "./multiclass/minimums";
export {
  multiclassIssues,
  multiclassPrereq,
  multiclassPrereqFor,
  multiclassPrereqRows,
  prereqFromClassRow,
  prereqText,
} from "./multiclass/minimums";
export type { ClassProfShare, MulticlassGrant } from "./multiclass/proficiencies";
export {
  aggregateClassProfs,
  classProfSubset,
  importedMulticlassRow,
  multiclassCitation,
  multiclassRow,
  multiclassRowFor,
} from "./multiclass/proficiencies";
