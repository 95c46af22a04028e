// One list of spells on a page of the build: how far it is filled, what stands on it, and the way to the chooser.
import { bareSpellName } from "../../../catalogue/data";
import { button, el, h, hint } from "../../../core/elements";

/** What a list of spells is owed and holds. */
export interface SpellBlock {
  title: string;
  names: readonly string[];
  need: number;
  note?: string; // under the title
  ifOver?: string; // what to do about names beyond `need`
  given?: ReadonlyMap<string, string> | null; // what the character has from elsewhere, by bare name: such a pick is wasted
  choose: () => void; // opens the chooser
}

/** The block for one list. More names than it is owed is a warning. */
export function spellBlock({
  title,
  names,
  need,
  note,
  ifOver = "Remove some.",
  given,
  choose,
}: SpellBlock): HTMLElement {
  const count = names.length;
  const words = count < need ? "Choose…" : "Change…";
  const open = button(words, choose, count < need ? "unset" : count === need ? "held" : null);
  open.ariaLabel = `${words} ${title}`;
  const wasted = names.flatMap((name) => {
    const from = given?.get(bareSpellName(name));
    return from ? [`${name} (already known from ${from})`] : [];
  });
  return h("div", { class: "stack spells" }, [
    h("div", { class: "line" }, [
      h("span", null, [el("b", null, title), " · ", el("span", "num whole", `${count} / ${need}`)]),
      open,
    ]),
    note && el("p", "hint tight", note),
    names.length ? chips(names) : hint("none chosen yet"),
    count > need && el("p", "hint warn", `Over the limit by ${count - need}. ${ifOver}`),
    wasted.length > 0 && el("p", "hint warn", `Wasted pick: ${wasted.join(", ")}. Remove it and choose another.`),
  ]);
}

/** Names side by side, to be read and not pressed. */
export function chips(names: readonly string[]): HTMLElement {
  return h(
    "div",
    { class: "chips" },
    names.map((name) => el("span", "badge", name)),
  );
}
