// The dice drawer's place in the page. What is in it is loaded with the first press of its button.
import { $ } from "../../../core/elements";
import { isDrawn } from "../../../core/keyboard";
import { loadLate } from "../../../core/late";
import { onBack, toast } from "./sheets";

type Dice = typeof import("../rolls/dice");

let loading: Promise<Dice> | null = null;
let dice: Dice | null = null;

/** Whether the drawer shows. */
export function diceOpen(): boolean {
  return $("diceDrawer")?.classList.contains("hidden") === false;
}

/** Shows or hides the drawer. */
export function setDice(open: boolean): void {
  const host = $("diceHost");
  if (host) host.hidden = !open;
  $("diceDrawer")?.classList.toggle("hidden", !open);
  $("diceFab")?.setAttribute("aria-expanded", `${open}`);
  if (open) dice?.refresh();
}

/** Opens the drawer on its first button, or closes it. */
async function toggle(drawer: HTMLElement): Promise<void> {
  if (diceOpen()) {
    setDice(false);
    return;
  }
  try {
    loading ??= loadLate(() => import("../rolls/dice"), "init");
    dice = await loading;
    dice.init(drawer);
  } catch (failure) {
    loading = null; // the next press tries again
    console.error("[player] dice roller failed to load", failure);
    toast("dice roller failed to load");
    return;
  }
  setDice(true);
  drawer.querySelector("button")?.focus({ preventScroll: true });
}

/** Whether another dialog lies over the drawer; the keys are then its own. */
function isCovered(drawer: HTMLElement): boolean {
  const dialogs = [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')];
  return dialogs.some((dialog) => dialog !== drawer && isDrawn(dialog));
}

/** Keeps Tab within the drawer. */
function cycle(drawer: HTMLElement, event: KeyboardEvent): void {
  const stops = [...drawer.querySelectorAll<HTMLElement>("button, input")].filter(
    (stop) => !stop.matches(":disabled") && stop.getClientRects().length > 0,
  );
  const at = stops.indexOf(document.activeElement as HTMLElement);
  if (at >= 0 && at !== (event.shiftKey ? 0 : stops.length - 1)) return; // the browser's own step
  event.preventDefault();
  stops.at(event.shiftKey ? -1 : 0)?.focus();
}

/** Wires the button, the backdrop, Back and the keys. The boot calls it once. */
export function initDrawer(): void {
  const [fab, drawer] = [$("diceFab"), $("diceDrawer")];
  if (!fab || !drawer) return;
  fab.setAttribute("aria-expanded", "false");
  fab.addEventListener("click", () => void toggle(drawer));
  $("dice-back")?.addEventListener("click", () => setDice(false));
  onBack(() => {
    const wasOpen = diceOpen();
    if (wasOpen) setDice(false);
    return wasOpen;
  });
  // Before a dialog over the drawer closes itself with the same key.
  document.addEventListener(
    "keydown",
    (event) => {
      if (!diceOpen() || event.isComposing || isCovered(drawer)) return;
      if (event.key === "Tab") cycle(drawer, event);
      if (event.key !== "Escape") return;
      setDice(false);
      fab.focus();
    },
    { capture: true },
  );
}
