// Typing on a phone: sheets that stay above the on-screen keyboard, and Enter that walks from field to field.

/** A covered strip lower than this is an address bar folding away, not a keyboard. */
const KEYBOARD_MIN = 80;

/** Inputs that take no typing. */
const NOT_TYPED = new Set([
  "button",
  "submit",
  "reset",
  "image",
  "file",
  "checkbox",
  "radio",
  "range",
  "color",
  "hidden",
]);

/** What text is typed in. */
const TYPED = "textarea, input:not([type=checkbox], [type=radio], [type=range], [type=color], [type=file])";

/** Keys that work the page, where no text is typed. */
const WORKING = /^(Tab|Enter|Escape| |Arrow.*)$/;

let isByKeys = false;

globalThis.window?.addEventListener(
  "pointerdown",
  () => {
    isByKeys = false;
  },
  { capture: true, passive: true },
);
globalThis.window?.addEventListener(
  "keydown",
  ({ key, target }) => {
    const isTyping = target instanceof HTMLElement && target.matches(TYPED);
    if (key === "Tab" || (WORKING.test(key) && !isTyping)) isByKeys = true;
  },
  { capture: true, passive: true },
);

/** Whether the user works by keyboard, and has to see where it is. A finger's own keyboard on the screen is none. */
export const byKeys = (): boolean => isByKeys;

/** Shows whoever works by keyboard where it is now, once the page stands. */
export function showFocus(): void {
  if (!isByKeys) return;
  requestAnimationFrame(() => document.activeElement?.scrollIntoView({ block: "nearest", inline: "nearest" }));
}

let tracking = false;

/**
 * Publishes how much of the page the on-screen keyboard covers: `--kb`, `--vvh` and the class `kb-open` on the root. Once a
 * page; later calls do nothing.
 */
export function trackViewport(): void {
  if (tracking) return;
  tracking = true;
  const view = window.visualViewport;
  const publish = () => {
    // Pinching makes the visible part smaller too, and that is no keyboard: measured at the page's own scale.
    const height = view ? view.height * (view.scale || 1) : window.innerHeight;
    const strip = view ? window.innerHeight - height - view.offsetTop : 0;
    const covered = strip < KEYBOARD_MIN ? 0 : strip;
    const root = document.documentElement;
    root.style.setProperty("--kb", `${covered}px`);
    root.style.setProperty("--vvh", `${Math.round(height)}px`);
    root.classList.toggle("kb-open", covered > 0);
  };
  view?.addEventListener("resize", publish);
  view?.addEventListener("scroll", publish);
  window.addEventListener("resize", publish);
  window.addEventListener("orientationchange", publish);
  publish();
  // Browsers leave as it is what shows by a corner only.
  window.addEventListener("keyup", ({ key }) => {
    if (key === "Tab") showFocus();
  });
}

const FIELDS = "input, select, textarea";

const wired = new WeakSet<HTMLElement>();

/**
 * Makes Enter walk through the fields of a container and keeps the focused one in view. Once a container. Enter never
 * triggers a button, nor anything while text is being composed.
 */
export function wireFields(root: HTMLElement | null | undefined): void {
  if (!root || wired.has(root)) return;
  wired.add(root);
  trackViewport();

  root.addEventListener("keydown", (event) => {
    // 229: some browsers send the Enter that ends a composition right after it.
    if (event.key !== "Enter" || event.isComposing || event.keyCode === 229) return;
    if (event.shiftKey || event.altKey || event.ctrlKey || event.metaKey) return;
    const fields = [...root.querySelectorAll<HTMLElement>(FIELDS)].filter(isUsable);
    const at = fields.indexOf(event.target as HTMLElement);
    if (at < 0 || event.target instanceof HTMLTextAreaElement) return;
    event.preventDefault();
    const next = fields[at + 1] ?? (isByKeys ? buttonAfter(root, event.target as Node) : undefined);
    // Without a focused field a phone's keyboard closes, and the sheet's buttons come into view.
    if (!next) fields[at]?.blur();
    next?.focus();
    if (next instanceof HTMLInputElement || next instanceof HTMLTextAreaElement) next.select();
  });

  root.addEventListener("focusin", (event) => {
    const { target } = event;
    if (target instanceof HTMLElement && target.matches(FIELDS) && isUsable(target)) reveal(target);
  });
}

/** The button that does something with what was typed last: it stands behind the field. */
const buttonAfter = (root: HTMLElement, field: Node): HTMLElement | undefined =>
  [...root.querySelectorAll("button")].find(
    (one) => field.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING && isUsable(one),
  );

function isUsable(el: HTMLElement): boolean {
  if (el.matches(":disabled") || (el as HTMLInputElement).readOnly) return false;
  if (el instanceof HTMLInputElement && NOT_TYPED.has(el.type)) return false;
  return isDrawn(el) || el === document.activeElement;
}

/** Whether it is drawn. What a closed `details` holds has a place all the same, which only newer browsers tell apart. */
export const isDrawn = (one: HTMLElement): boolean => one.checkVisibility?.() ?? one.getClientRects().length > 0;

/** Gives the focus to a control. Whoever works with keys is taken to it; what lies under a finger stays where it is. */
export function leadTo(control: HTMLElement): void {
  control.focus({ preventScroll: true });
  showFocus();
}

/** Brings an element into view once the keyboard has taken its place. */
function reveal(el: HTMLElement): void {
  setTimeout(() => {
    try {
      el.scrollIntoView({ block: "center", behavior: "smooth" });
    } catch {
      el.scrollIntoView(false); // a browser that knows only the older form
    }
  }, 250);
}
