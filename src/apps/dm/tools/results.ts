// What a generator made, to be read out, copied or kept in the notebook.
import { button, el, h } from "../../../core/elements";
import { copyText } from "../../../link/native";
import { shell, toast, wide } from "../../shared/shell";
import { type GeneratorResult, price, type ShopResult } from "../gen";
import { addNote } from "../notebook";
import type { NoteType } from "../types";

/** A result of any generator; a tavern's name is one too. */
export type Result = Omit<GeneratorResult, "kind"> &
  Partial<Pick<ShopResult, "rows" | "desc">> & { kind: GeneratorResult["kind"] | "tavern" };

/** What each is in the notebook. */
const NOTES: Readonly<Record<Result["kind"], NoteType>> = {
  npc: "npc",
  names: "npc",
  shop: "place",
  tavern: "place",
  loot: "item",
  oracle: "thread",
  weather: "thread",
};

export interface ResultCard {
  node: HTMLElement; // stays on the page, so that what changes in it is read out
  show: (result: Result, again: () => void) => void;
  again: (roll: () => void) => void; // the form was drawn anew: its Roll is what Again does from now on
  forget: () => void;
}

/** The place where results show, one at a time. */
export function resultCard(): ResultCard {
  let last: Result | null = null;
  let rollAgain = () => {};
  // Made with the first drawing: there is no page to make it on before.
  let place: HTMLElement | undefined;
  const node = () => {
    place ??= h("section", { "aria-live": "polite" });
    return place;
  };
  const fill = () => {
    node().className = last ? "dm-made" : "";
    node().replaceChildren(...(last ? content(last, () => rollAgain()) : []));
  };
  const forget = () => {
    last = null;
    fill();
  };
  return {
    get node() {
      return node();
    },
    show: (result, again) => {
      const hadFocus = node().contains(document.activeElement);
      last = result;
      rollAgain = again;
      fill();
      if (hadFocus) node().querySelector("button")?.focus({ preventScroll: true });
      if (!wide()) node().scrollIntoView({ block: "nearest" }); // else it stands beside the form
    },
    again: (roll) => {
      rollAgain = roll;
      if (last?.kind === "tavern") forget(); // the form's Roll stocks a shop
    },
    forget,
  };
}

function content(result: Result, again: () => void): HTMLElement[] {
  const { title, desc, lines, rows, text } = result;
  return [
    el("h2", null, title),
    ...(desc ? [el("p", "jw-meta", desc)] : []),
    ...(rows ? [wares(rows)] : lines.map((line) => el("p", null, line))),
    h("div", { class: "jw-row" }, [
      button("Again", again, "rolls"),
      button("Copy", () => void copy(text)),
      button("Save to the notebook", () => keep(result)),
    ]),
  ];
}

const wares = (rows: ShopResult["rows"]) =>
  h(
    "ul",
    null,
    rows.map(({ name, ask, qty, magic }) =>
      h("li", { class: "dm-ware" }, [
        h("span", null, [name, magic ? el("i", null, ` (${magic})`) : null]),
        ask === null ? null : el("span", "num", `${qty === null ? "" : `x${qty}  `}${price(ask)}`),
      ]),
    ),
  );

const NAME_MAX = 120;

function keep({ kind, title, lines }: Result): void {
  const kept = addNote({ type: NOTES[kind], name: title.slice(0, NAME_MAX), body: lines.join("\n"), tags: kind });
  if (kept) toast(`Saved "${kept.name}" to the notebook.`, { kind: "ok" });
  else toast("That could not be saved.", { kind: "warn" });
}

let byHand: HTMLTextAreaElement | null = null;

/** Copies a text, or lays it out for the user to copy where the device refuses. */
async function copy(text: string): Promise<void> {
  byHand?.remove();
  if (await copyText(text)) return toast("Copied.", { kind: "ok" });
  byHand = h("textarea", {
    class: "jw-paste dm-by-hand",
    rows: 4,
    readonly: true,
    "aria-label": "Select this text and copy it",
  });
  byHand.value = text;
  shell()?.pane("tools")?.append(byHand);
  byHand.focus();
  byHand.select();
  toast("This device would not copy. The text is selected at the bottom - copy it from there.", { kind: "warn" });
}
