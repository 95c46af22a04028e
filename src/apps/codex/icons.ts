// Drawings that the suite's icon set lacks.
import { h } from "../shared/shell";

export type CodexGlyph =
  "search" | "book" | "monster" | "pin" | "pinned" | "share" | "filter" | "random" | "settings" | "back" | "close";

const SVG = "http://www.w3.org/2000/svg";

/** The lines of each drawing, 24 by 24. The class "icon" gives them their looks. */
const LINES: ReadonlyMap<string, string> = new Map<CodexGlyph, string>([
  ["search", "M17 10.5a6.5 6.5 0 1 1-13 0 6.5 6.5 0 0 1 13 0zM15.4 15.4l5.1 5.1"],
  [
    "book",
    "M12 6.6C10 5.1 7 4.5 3.5 4.8v13.4c3.5-.3 6.5.3 8.5 1.8 2-1.5 5-2.1 8.5-1.8V4.8C17 4.5 14 5.1 12 6.6zM12 6.6V20",
  ],
  ["monster", "M7 9h10l2 5-7 7-7-7zM7 9 4.5 3.5M17 9l2.5-5.5M9.3 13l1.7 1M14.7 13 13 14"],
  ["pin", "M6 21V3.5M6 4.5h13l-3.5 4 3.5 4H6"],
  ["pinned", "M6 21V3.5M6 4.5h13l-3.5 4 3.5 4H6M9 7.3h4M9 9.8h4"],
  ["share", "M12 15V3.5M8 7.5l4-4 4 4M7.5 11h-3v9.5h15V11h-3"],
  ["filter", "M4 7h16M7 12h10M10 17h4"],
  ["random", "M4 7h3l10 10h3.5M4 17h3L17 7h3.5M18 4.5 20.5 7 18 9.5M18 14.5l2.5 2.5-2.5 2.5"],
  ["settings", "M4 8h3M11 8h9M7 5.5h4v5H7zM4 16h9M17 16h3M13 13.5h4v5h-4z"],
  ["back", "M14.5 5.5 8 12l6.5 6.5"],
  ["close", "M6 6l12 12M18 6 6 18"],
]);

/** A new drawing, as large as the text around it and hidden from screen readers. */
export function cxIcon(name: CodexGlyph): SVGSVGElement {
  const drawing = document.createElementNS(SVG, "svg");
  drawing.setAttribute("class", "icon");
  drawing.setAttribute("viewBox", "0 0 24 24");
  drawing.setAttribute("aria-hidden", "true");
  drawing.setAttribute("focusable", "false");
  const lines = document.createElementNS(SVG, "path");
  lines.setAttribute("d", LINES.get(name) ?? "");
  drawing.append(lines);
  return drawing;
}

/** A button that shows a drawing and says its label. */
export function iconButton(
  name: CodexGlyph,
  label: string,
  onClick?: ((event: MouseEvent) => void) | null,
  cls = "",
): HTMLButtonElement {
  const attributes = { type: "button", class: `jw-btn glyph ${cls}`.trim(), "aria-label": label, title: label };
  return h("button", { ...attributes, onclick: onClick }, [cxIcon(name)]);
}
