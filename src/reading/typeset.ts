// Rules texts in apps whose first screen must load little: the typesetter comes with the first text that somebody reads.
import { el } from "../core/elements";
import { loadLate } from "../core/late";
import { undisturbed } from "../core/repaint";

type Typesetter = typeof import("./prose");

let ready: Typesetter | null = null;

/** A rules text as paragraphs and tables, without anything to tap. */
export function rulesText(text: string): HTMLElement {
  const made = el("div", "reading");
  const set = ({ richText, plainContext }: Typesetter) => richText(made, text, plainContext());
  if (ready) {
    set(ready);
    return made;
  }
  made.append(el("p", null, text));
  const typesetLater = async () => {
    ready = await loadLate(() => import("./prose"), "richText");
    undisturbed(made, () => {
      made.replaceChildren();
      set(ready!);
    });
  };
  typesetLater().catch((failure) => console.info("[reading] shown as written", failure));
  return made;
}
