// The pieces that every record's page is made of.
import { el, h } from "../core/elements";
import { type Fields, textOf } from "./fields";
import type { KindId } from "./links";
import { inline, nameList, type RenderContext, richText, untag } from "./prose";

/** Stands where a fact that always shows has no value. */
export const NONE = "—";

/** The line under the kind that says what exactly a record is. */
export function subLine(host: HTMLElement, ...parts: readonly (string | Node)[]): HTMLElement {
  const line = h("p", { class: "sub" }, parts);
  host.append(line);
  return line;
}

/** A label with its value; nothing without one. Names and dice in it are live when a context is given. */
export function fact(label: string, value: string | null | undefined, live?: RenderContext): HTMLElement[] {
  if (!value) return [];
  const shown = el("dd");
  if (live) inline(shown, value, live);
  else shown.textContent = untag(value);
  return [el("dt", null, label), shown];
}

/** A label with names that lead on; nothing without any. */
export function namesFact(label: string, names: readonly string[], kind: KindId, ctx: RenderContext): HTMLElement[] {
  if (!names.length) return [];
  const shown = el("dd");
  nameList(shown, names, kind, ctx);
  return [el("dt", null, label), shown];
}

/** A block of facts; none when all are empty. */
export function facts(host: HTMLElement, ...rows: readonly HTMLElement[][]): void {
  const parts = rows.flat();
  if (parts.length) host.append(h("dl", { class: "facts" }, parts));
}

/** A part of a record under a heading of its own. */
export function section(host: HTMLElement, title: string, cls = "headed"): HTMLElement {
  const made = h("section", { class: cls }, [el("h3", null, title)]);
  host.append(made);
  return made;
}

/** What a class or subclass gives at a level. */
export function feature(host: HTMLElement, { name, level, text: words }: Fields, ctx: RenderContext): void {
  const head = h("h4", null, [el("span", null, `Level ${textOf(level) || "?"}`), " ", textOf(name)]);
  const made = h("section", { class: "headed feature" }, [head]);
  richText(made, textOf(words), ctx);
  host.append(made);
}
