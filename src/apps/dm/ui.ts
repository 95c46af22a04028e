// What only the DM app's screens are made of, beside core/elements and core/fields.
import { button, el, h, way, ways } from "../../core/elements";
import { labelled, textField } from "../../core/fields";
import { openSheet, type SheetHandle, toast } from "../shared/shell";

/** An action in a menu. */
export interface MenuItem {
  label: string; // on its button
  run: () => void; // once the menu has closed
  hint?: string; // a second line
  rank?: "primary" | "danger"; // the usual choice, or one that destroys something
}

/** Offers actions in a sheet, under the paragraph `lead`. False stands for an action that is not offered now. */
export function menu(title: string, items: readonly (MenuItem | false)[], lead?: string | HTMLElement): SheetHandle {
  return openSheet(title, (body, close) => {
    const actions = items
      .filter((item) => item !== false)
      .map(({ label, run, hint, rank }) => {
        const choose = () => {
          close();
          run();
        };
        const made = way(label, hint ?? "", choose);
        if (rank) made.classList.add(rank);
        return made;
      });
    const list = ways(...actions);
    list.classList.add("dm-menu");
    body.classList.add("jw-stack");
    body.append(...(lead ? [typeof lead === "string" ? el("p", "jw-meta", lead) : lead] : []), list);
  });
}

// ---------------------------------------------------------------- the number pad

/** What the number pad asks for. */
export interface NumpadOptions {
  title: string; // the sheet's
  lead?: string; // a paragraph on top
  label?: string; // what the figure is, for screen readers: "Number"
  value?: number | null; // the figure to start with
  sign?: boolean; // negative numbers may be entered
  ok?: string; // the confirming button: "Done"
  more?: readonly HTMLElement[]; // controls under the pad
  onDone: (n: number) => void; // with up to four digits, once the sheet has closed
}

const DIGITS_MAX = 4;

/** Opens a number pad, which the keyboard works too. An empty one cannot be confirmed. */
export function numpad(opts: NumpadOptions): SheetHandle {
  const { title, lead, label = "Number", value = null, sign = false, ok = "Done", more = [], onDone } = opts;
  let digits = value === null ? "" : `${Math.abs(value)}`;
  let isMinus = value !== null && value < 0;
  let isOld = value !== null; // the first digit takes the place of the old figure

  const shown = h("output", { class: "dm-shown", "aria-label": label, "aria-live": "polite" });
  const show = () => {
    shown.textContent = (isMinus ? "-" : "") + (digits || "0");
  };
  const add = (digit: string) => {
    if (isOld || digits === "0") digits = digit;
    else if (digits.length < DIGITS_MAX) digits += digit;
    isOld = false;
    show();
  };
  const drop = () => {
    digits = digits.slice(0, -1);
    isOld = false;
    show();
  };
  const turn = () => {
    isMinus = !isMinus;
    show();
  };
  show();

  const key = (face: string, onTap: () => void, name: string) => {
    const made = button(face, onTap, "word");
    made.ariaLabel = name;
    return made;
  };
  const number = (digit: string) => button(digit, () => add(digit));

  return openSheet(title, (body, close) => {
    const done = () => {
      if (!digits) return toast("Enter a number first.", { kind: "warn" });
      close();
      onDone(isMinus ? -Number(digits) : Number(digits));
    };
    const cancel = button("Cancel", close);
    const keys = [
      ..."123456789".split("").map(number),
      sign ? key("+/-", turn, "Plus or minus") : el("span"),
      number("0"),
      key("Del", drop, "Delete a digit"),
    ];
    body.classList.add("jw-stack");
    body.append(
      ...(lead ? [el("p", "jw-meta", lead)] : []),
      shown,
      h("div", { class: "dm-keys" }, keys),
      ...more,
      h("div", { class: "jw-row" }, [cancel, button(ok, done, "primary dm-pad-ok")]),
    );
    body.addEventListener("keydown", (event) => {
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      if (/^\d$/.test(event.key)) add(event.key);
      else if (event.key === "Backspace") drop();
      else if (event.key === "-" && sign) turn();
      else if (event.key === "Enter" && event.target !== cancel) done();
      else return;
      event.preventDefault();
    });
  });
}

// ---------------------------------------------------------------- a search

/** A search that keeps its words. Whoever comes back to it picks them all, so that the next letter begins another one. */
export function searchField(
  name: string,
  words: string,
  placeholder: string,
  onInput: (words: string) => void,
): HTMLInputElement {
  let isNew = false;
  const made = textField(name, words, null, {
    type: "search",
    placeholder,
    autocomplete: "off",
    oninput: () => onInput(made.value),
    onfocus: () => {
      isNew = true;
      made.select();
    },
    onclick: () => {
      if (isNew) made.select(); // the tap that brought the focus has set the caret since
      isNew = false;
    },
  });
  return made;
}

// ---------------------------------------------------------------- a name

/** Asks for a name; blank ones are not taken. Enter confirms too. */
export function askName(
  title: string,
  { value = "", max, placeholder, ok }: { value?: string; max: number; placeholder?: string; ok: string },
  onDone: (name: string) => void,
): void {
  openSheet(title, (body, close) => {
    const confirm = () => {
      const name = field.value.trim();
      if (!name) return field.focus();
      close();
      onDone(name);
    };
    const field = textField("Name", value, null, {
      maxlength: max,
      placeholder,
      onkeydown: (event) => {
        if (event.key !== "Enter" || event.isComposing) return;
        event.preventDefault(); // or the key also presses the button that gets the focus back
        confirm();
      },
    });
    body.classList.add("jw-stack");
    body.append(
      labelled(field),
      h("div", { class: "jw-row jw-row-end" }, [button("Cancel", close), button(ok, confirm, "primary")]),
    );
  });
}

// ---------------------------------------------------------------- nothing yet

/** What stands where there is nothing to list yet. */
export function empty(title: string, text: string, ...buttons: HTMLElement[]): HTMLElement {
  return h("div", { class: "jw-empty" }, [
    el("h2", null, title),
    text ? el("p", null, text) : null,
    buttons.length ? h("div", { class: "jw-row" }, buttons) : null,
  ]);
}
