// Fields that several of the Studio's views have.
import { el, h } from "../../../core/elements";
import { type Choices, dropDown, labelled } from "../../../core/fields";
import { own } from "../../../rules/tables/namemap";
import type { Adventure } from "../format";

/** For text that is read by rule: a phone must not correct it. */
export const CODE = { class: "so-code", spellcheck: "false", autocapitalize: "off", autocomplete: "off" };

/** Sets one value of a record: what a field calls. */
export function into<Form, Key extends keyof Form>(form: Form, key: Key): (value: Form[Key]) => void {
  return (value) => {
    form[key] = value;
  };
}

/** Among a field's attributes: tells its text with every keystroke. */
export function typed(onType: (text: string) => void): { oninput: (event: Event) => void } {
  return { oninput: ({ target }) => onType((target as HTMLInputElement | HTMLTextAreaElement).value) };
}

/** A line for what is wrong, out of sight while nothing is. */
export interface AlertLine {
  el: HTMLElement;
  say: (text: string) => void; // empty for nothing
}

/** It keeps its room when it falls silent: the button that is being pressed would move away. */
export function alertLine(): AlertLine {
  const line = h("p", { class: "jw-alert so-alert", role: "alert", hidden: true });
  return {
    el: line,
    say: (text) => {
      line.classList.toggle("silent", !text);
      if (!text) return;
      line.hidden = false;
      line.textContent = text;
    },
  };
}

/** A field and what is wrong with it, which stands outside of its label. */
export function withAlert(field: HTMLElement, alert: AlertLine, what?: string): HTMLElement {
  return h("div", null, [labelled(field, what), alert.el]);
}

/** Drop-down of an adventure's scenes. One that leads nowhere says so: it must not look as if it led to the first scene. */
export function scenePicker(
  name: string,
  adventure: Adventure,
  chosen: string,
  onPick: (id: string) => void,
  extra: { before?: Choices<string>; after?: Choices<string> } = {},
): HTMLElement {
  const { before = [], after = [] } = extra;
  const scenes = Object.entries(adventure.scenes).map(([id, { title }]) => [id, `${title} (${id})`] as const);
  const isKnown = own(adventure.scenes, chosen) || [...before, ...after].some(([id]) => id === chosen);
  const lost = [chosen, chosen ? `No scene "${chosen}"` : "Choose a scene"] as const;
  return labelled(dropDown(name, [...before, ...(isKnown ? [] : [lost]), ...scenes, ...after], chosen, onPick));
}

/** A scene as its writer calls it, with its id where another has the same title. */
export function sceneName({ scenes }: Adventure, id: string | undefined): string {
  const title = own(scenes, id ?? "")?.title;
  if (!title) return id || "no scene";
  const isShared = Object.values(scenes).filter((scene) => scene.title === title).length > 1;
  return isShared ? `${title} (${id})` : title;
}

/** A heading with its text, as parts of a view have. */
export const part = (heading: string, text: string): HTMLElement[] => [el("h3", null, heading), el("p", null, text)];
