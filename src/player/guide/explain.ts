// The sheet that explains the words of a screen to someone who has never played.
import { el, h } from "../../core/elements";
import type { BuildStep } from "../../rules/types";
import { sheet } from "../app/sheets";
import { TERMS } from "./glossary";

/** Explains the words of a step of the build, or of the Sheet tab. */
export function explainWords(where: BuildStep | "play"): void {
  const terms = TERMS[where].flatMap(([word, meaning]) => [el("dt", null, word), el("dd", null, meaning)]);
  sheet("What these words mean", (body) => {
    body.append(h("dl", { class: "facts" }, terms));
  });
}
