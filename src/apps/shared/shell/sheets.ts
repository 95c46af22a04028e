// What lies over the page for a while: modal sheets, one over another, and one line of news.
import { button, el, h } from "../../../core/elements";
import { icon } from "../../../core/icons";
import { leadTo } from "../../../core/keyboard";
import { noteFocus } from "../../../core/repaint";
import { swapped } from "../../../core/taps";

// ---------------------------------------------------------------- toast

/** How a toast looks and how long it stays. */
export interface ToastOptions {
  kind?: "ok" | "warn" | "bad"; // good news or a warning
  ms?: number; // else by the length of the text, 2.2 to 9 seconds
}

let toastTimer: ReturnType<typeof setTimeout> | undefined;

/** Shows one line, in place of the one that shows. Nothing before the frame is mounted. */
export function toast(text: unknown, opts: ToastOptions = {}): void {
  const line = document.getElementById("jwToast");
  if (!line) return;
  const words = String(text);
  line.textContent = words;
  line.className = opts.kind ? `show ${opts.kind}` : "show";
  clearTimeout(toastTimer);
  const time = opts.ms || Math.min(Math.max(words.length * 50, 2200), 9000);
  toastTimer = setTimeout(() => {
    line.className = "";
  }, time);
}

// ---------------------------------------------------------------- sheets

/** How a sheet looks and closes. */
export interface SheetOptions {
  wide?: boolean; // 720 px instead of 560
  cls?: string; // an extra class
  sticky?: boolean; // a press beside it does not close it
  onClose?: () => void; // once, however it closes
}

/** An open sheet. */
export interface SheetHandle {
  close: () => void; // a second call does nothing
  body: HTMLElement; // what `build` filled
  sheet: HTMLElement; // the whole sheet
}

interface OpenSheet {
  wrap: HTMLElement; // the sheet with its scrim
  close: () => void;
}

/** Open sheets, the top one last. */
const stack: OpenSheet[] = [];

const FIRST_CONTROL = "input, select, textarea, button:not(.jw-sheet-x)";

/** What got the focus as the last sheet opened. */
let first: HTMLElement | null = null;

/** Has a sheet that has just opened, or been filled, begin at what it is about, unless its user has moved on already. */
export function beginAt(control: HTMLElement | null | undefined): void {
  setTimeout(() => {
    if (!control?.isConnected || document.activeElement !== first) return;
    leadTo(control);
    first = control;
  });
}

/** Only the top sheet can be pressed, reached with the Tab key or read out. */
function settle(): void {
  swapped();
  const host = document.getElementById("jwSheetHost");
  host?.classList.toggle("open", stack.length > 0);
  for (const part of document.querySelectorAll<HTMLElement>(
    "#jwTop, #jwPanes, #jwTabs, .jw-layer, .jw-roll:not(.over)",
  )) {
    part.inert = stack.length > 0;
  }
  for (const { wrap } of stack) wrap.inert = wrap !== stack.at(-1)?.wrap;
}

/** Opens a modal sheet over those already open and lets `build` fill it. Needs a mounted frame. */
export function openSheet(
  title: string,
  build: (body: HTMLElement, close: () => void, sheet: HTMLElement) => void,
  opts: SheetOptions = {},
): SheetHandle {
  const opener = document.activeElement;
  const pane = opener?.closest<HTMLElement>(".jw-pane");
  const toHeir = pane && noteFocus(pane); // the page may be drawn anew meanwhile
  const titleId = `jwSheetTitle${stack.length}`;

  const close = () => {
    const at = stack.findIndex((one) => one.wrap === wrap);
    if (at < 0) return;
    stack.splice(at, 1);
    wrap.remove();
    settle();
    try {
      opts.onClose?.();
    } catch (failure) {
      console.error("[frame] a sheet's onClose failed", failure);
    }
    if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true });
    else toHeir?.();
  };

  const cross = button("", close, "jw-sheet-x");
  cross.ariaLabel = "Close";
  cross.append(icon("close"));
  const body = el("div", "jw-sheet-body");
  const sheet = h(
    "section",
    {
      class: ["jw-sheet", opts.wide && "wide", opts.cls].filter(Boolean).join(" "),
      role: "dialog",
      "aria-modal": "true",
      "aria-labelledby": titleId,
    },
    [
      h("header", { class: "jw-sheet-head" }, [h("h2", { id: titleId, class: "jw-sheet-title", text: title }), cross]),
      body,
    ],
  );
  const scrim = h("div", { class: "jw-sheet-back", onclick: !opts.sticky && close });
  const wrap = h("div", { class: "jw-sheet-wrap" }, [scrim, sheet]);

  document.getElementById("jwSheetHost")?.append(wrap);
  stack.push({ wrap, close });
  settle();
  build(body, close, sheet);
  setTimeout(() => {
    first = sheet.querySelector<HTMLElement>(FIRST_CONTROL) ?? cross;
    first.focus({ preventScroll: true });
  });
  return { close, body, sheet };
}

/** Closes the top sheet; false when none is open. */
export function closeTopSheet(): boolean {
  const top = stack.at(-1);
  top?.close();
  return top !== undefined;
}

/** Closes every sheet, for news that belongs on the page. */
export function closeAllSheets(): void {
  for (const { close } of [...stack].reverse()) close();
}

/** How many sheets are open. */
export function sheetsOpen(): number {
  return stack.length;
}

/** Asks a question; true only for its yes button. Never rejects. */
export function confirmSheet(
  title: string,
  question: string,
  opts: { yes?: string; no?: string; danger?: boolean } = {},
): Promise<boolean> {
  return new Promise((resolve) => {
    let isYes = false;
    openSheet(
      title,
      (body, close) => {
        const agree = () => {
          isYes = true;
          close();
        };
        body.classList.add("jw-stack");
        body.append(
          el("p", "jw-prose", question),
          h("div", { class: "jw-row jw-row-end" }, [
            button(opts.no || "Cancel", close),
            button(opts.yes || "OK", agree, opts.danger ? "danger" : "primary"),
          ]),
        );
      },
      { onClose: () => resolve(isYes) },
    );
  });
}
