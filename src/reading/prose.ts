// Running text: paragraphs with bold heads, tables drawn with bars, and in all of it names that lead on and dice to throw.
// A record from a stranger may hold megabytes of anything, so no pattern here goes back over what it has read.

import { button, el, h } from "../core/elements";
import type { KindId } from "./links";
import { diceSplit, type Linker, linkify } from "./links";

export interface RenderContext {
  linker: Linker | null; // null until the corpus is ready: then nothing links
  open: (id: number) => void; // opens another entry
  roll: ((expr: string, label: string) => { total: number } | null) | null; // null: dice are words like any other
  idOf: (kind: KindId, name: string) => number; // -1 for none
  seen: Set<number>; // entries linked so far
  self: number; // the entry itself
  label: string; // its name, told with every roll
  group: string; // its class, for a subclass or feature: that class's own features come first
  only?: KindId; // for a text that lists things of one kind, so that a "Shield" there is no spell
}

/** The context of a text whose names lead nowhere. Its dice are live when they can be rolled. */
export function plainContext(label = "", roll: RenderContext["roll"] = null): RenderContext {
  return { linker: null, open: () => {}, roll, idOf: () => -1, seen: new Set(), self: -1, label, group: "" };
}

/** A text without the markup that the data may still hold: "{@item Rope|PHB}" is "Rope". */
export function untag(text: string): string {
  let clean = "";
  let done = 0;
  let close = -1;
  for (let open = text.indexOf("{@"); open >= 0; open = text.indexOf("{@", Math.max(open + 2, done))) {
    if (close < open) close = text.indexOf("}", open);
    if (close < 0) break;
    const words = /\w+\s/y;
    words.lastIndex = open + 2;
    if (!words.test(text) || words.lastIndex > close) continue;
    const shown = text.slice(words.lastIndex, close).trimStart();
    clean += text.slice(done, open) + shown.split("|", 1)[0];
    done = close + 1;
  }
  return clean + text.slice(done);
}

/** A link to another entry. */
export function refLink(label: string, id: number, ctx: Pick<RenderContext, "open">, kind: KindId): HTMLAnchorElement {
  const link = h("a", { href: `#codex-${id}`, dataset: { id, kind }, text: label });
  link.addEventListener("click", (event) => {
    event.preventDefault();
    event.stopPropagation();
    ctx.open(id);
  });
  return link;
}

/** A button that throws dice and shows them as written. */
function diceButton(
  shown: string,
  expr: string,
  label: string,
  roll: NonNullable<RenderContext["roll"]>,
): HTMLButtonElement {
  const says = `Roll ${expr}${label && ` for ${label}`}`;
  const throwIt = (event: MouseEvent) => {
    event.stopPropagation();
    roll(expr, label);
  };
  const made = button(shown, throwIt, "rolls inline");
  made.ariaLabel = says;
  return made;
}

/** Brackets and stops that no line break may part from the dice beside them. */
const BEFORE_DICE = /[(“]*$/;
const AFTER_DICE = /^[)”.,;:!?]*/;

/** Adds a text to an element, with its names and dice live. */
export function inline(parent: HTMLElement, text: string, ctx: RenderContext): void {
  const { roll, label } = ctx;
  const words = untag(text);
  const pieces = roll ? diceSplit(words) : [{ t: "text" as const, s: words }];
  const textAt = (at: number) => (pieces[at]?.t === "text" ? pieces[at].s : "");
  for (const [at, piece] of pieces.entries()) {
    if (roll && piece.t === "dice") {
      const before = BEFORE_DICE.exec(textAt(at - 1).slice(-3))?.[0];
      const after = AFTER_DICE.exec(textAt(at + 1).slice(0, 3))?.[0];
      const made = diceButton(piece.s, piece.expr, label, roll);
      parent.append(before || after ? h("span", { class: "unbroken" }, [before, made, after]) : made);
      continue;
    }
    // Those signs already stand beside the dice.
    const start = pieces[at - 1] ? (AFTER_DICE.exec(piece.s.slice(0, 3))?.[0].length ?? 0) : 0;
    const end = pieces[at + 1] ? (BEFORE_DICE.exec(piece.s.slice(-3))?.[0].length ?? 0) : 0;
    const runs = linkify(ctx.linker, piece.s, ctx);
    for (const [nth, run] of runs.entries()) {
      const isLast = nth === runs.length - 1;
      const shown = run.s.slice(nth ? 0 : start, isLast ? run.s.length - end : undefined);
      if (run.t === "link") parent.append(refLink(run.s, run.id, ctx, run.kind));
      else if (shown) parent.append(shown);
    }
  }
}

/** A remark on a name: "Invisibility (self only)", "Mage Armor*". */
const REMARK = / ?\([^()]*\)$|\*$/;

/** Names in a row; those of another entry of the kind are links, without the remarks on them. */
export function nameList(parent: HTMLElement, names: readonly string[], kind: KindId, ctx: RenderContext): void {
  for (const [at, name] of names.entries()) {
    const bare = name.replace(REMARK, "");
    const id = ctx.idOf(kind, bare);
    if (at) parent.append(", ");
    if (id >= 0 && id !== ctx.self) parent.append(refLink(bare, id, ctx, kind), name.slice(bare.length));
    else parent.append(name);
  }
}

/**
 * A paragraph that opens with a name in bold, dice in it live: "Fire Breath (Recharge 5–6)". What has more to say, or heads of
 * its own, goes on beneath, drawn in.
 */
export function entryBlock(host: HTMLElement, name: string, text: string, ctx: RenderContext): void {
  const [first = "", ...more] = text.trim().split("\n");
  const isHeaded = runIn(first) !== null;
  const title = el("b");
  inline(title, `${name}.`, { ...ctx, linker: null });
  const block = h("p", null, [title, " "]);
  if (!isHeaded) inline(block, first, ctx);
  host.append(block);
  const rest = isHeaded ? text : more.join("\n");
  if (!rest.trim()) return;
  const beneath = el("div", "beneath");
  richText(beneath, rest, ctx);
  host.append(beneath);
}

// ---------------------------------------------------------------- paragraphs

const WORD = /^[A-Za-z0-9'’-]+:?$/;
const LATER_WORD = /^[A-Za-z0-9'’()/–-]+$/;
const WORDS_MAX = 8;

/** A short word that makes a sentence of any head: "Your AC is 16." */
const VERB = /^(is|are|has)$/;

/** The head that a line opens with, such as "Cantrip Upgrade" before its full stop; null for an ordinary sentence. */
export function runIn(line: string): string | null {
  const end = line.indexOf(".");
  if (end < 0 || !/^[A-Z]/.test(line) || !/^\s+\S/.test(line.slice(end + 1, end + 9))) return null;
  const head = line.slice(0, end);
  const [first = "", ...later] = head.split(" ", WORDS_MAX + 1);
  if (later.length >= WORDS_MAX || !WORD.test(first) || !later.every((word) => LATER_WORD.test(word))) return null;
  const words = head.replace(/\([^()]*\)/g, "").split(/\s+/);
  const isName = (word: string) => (word.length <= 3 ? !VERB.test(word) : /^[A-Z0-9]/.test(word));
  return words.every((word) => isName(word) && !/[()]/.test(word)) ? head : null;
}

/** A longer line above a table is a sentence, with names and dice of its own. */
const CAPTION_MAX = 48;

interface Line {
  words: string;
  isTable: boolean; // its cells are parted by bars
  isApart: boolean; // a blank line stands before it
}

function linesOf(text: string): Line[] {
  const lines: Line[] = [];
  let isApart = false;
  for (const line of untag(text).split("\n")) {
    const words = line.trim();
    if (words) lines.push({ words, isTable: words.includes("|"), isApart });
    isApart = !words;
  }
  return lines;
}

/** Where the table ends that begins at a line. A blank line ends it only where the next two begin another one. */
function tableEnd(lines: readonly Line[], start: number): number {
  let end = start;
  while (lines[end]?.isTable) {
    const next = lines[end + 1];
    if (end > start && lines[end]?.isApart && next?.isTable && !next.isApart) break;
    end++;
  }
  return end;
}

/** Typesets a text of several paragraphs. */
export function richText(host: HTMLElement, text: string, ctx: RenderContext): void {
  const lines = linesOf(text);
  for (let at = 0; at < lines.length; at++) {
    const { words, isTable } = lines[at]!;
    const isTitle = words.endsWith(":") && words.length <= CAPTION_MAX;
    const isCaption = isTitle && lines[at + 1]?.isTable && lines[at + 2]?.isTable;
    if (isCaption || (isTable && lines[at + 1]?.isTable)) {
      const start = isCaption ? at + 1 : at;
      const end = tableEnd(lines, start);
      const rows = lines.slice(start, end).map((line) => line.words);
      host.append(pipeTable(rows, ctx, isCaption ? words.slice(0, -1) : null));
      at = end - 1;
      continue;
    }
    const head = runIn(words);
    if (head) entryBlock(host, head, words.slice(head.length + 1).trimStart(), ctx);
    else {
      const paragraph = el("p");
      inline(paragraph, words, ctx);
      host.append(paragraph);
    }
  }
}

// ---------------------------------------------------------------- tables

function cellsOf(line: string): string[] {
  const cells = line.split("|").map((cell) => cell.trim());
  if (cells[0] === "") cells.shift();
  if (cells.at(-1) === "") cells.pop();
  return cells;
}

const isRule = (cells: readonly string[]) => cells.every((cell) => /^:?-{2,}:?$/.test(cell));

/** From so many columns on, a table may be wider than a phone. */
const WIDE_COLUMNS = 5;

/** A table within running text, from lines with bars between their cells. */
function pipeTable(lines: readonly string[], ctx: RenderContext, caption: string | null): HTMLElement {
  const [head = [], ...rows] = lines.map(cellsOf).filter((cells) => cells.length && !isRule(cells));
  const made = table(head, rows, ctx, { caption });
  return head.length < WIDE_COLUMNS ? made : scrolling(made, caption ?? head[0] ?? "Table");
}

/** A wide table in a frame that scrolls, also with the keyboard. */
export function scrolling(wide: HTMLTableElement, label: string): HTMLElement {
  return h("div", { class: "wide", role: "region", tabindex: 0, "aria-label": label }, [wide]);
}

/** A table with live cells. */
export function table(
  head: readonly string[],
  rows: readonly (readonly string[])[],
  ctx: RenderContext,
  opts: { caption?: string | null; rowHeads?: boolean } = {},
): HTMLTableElement {
  const columns = head.map((title): RenderContext => (/\bspells?$/i.test(title) ? { ...ctx, only: "spell" } : ctx));
  const body = rows.map((cells) =>
    h(
      "tr",
      null,
      cells.map((cell, at) => {
        if (at === 0 && opts.rowHeads) return h("th", { scope: "row", text: untag(cell) });
        const made = el("td", /^\S{1,8}$/.test(cell) ? "unbroken" : null); // "97–00" stays on one line
        inline(made, cell, columns[at] ?? ctx);
        return made;
      }),
    ),
  );
  return h("table", null, [
    opts.caption && el("caption", null, opts.caption),
    h("thead", null, [
      h(
        "tr",
        null,
        head.map((cell) => h("th", { scope: "col", text: untag(cell) })),
      ),
    ]),
    h("tbody", null, body),
  ]);
}
