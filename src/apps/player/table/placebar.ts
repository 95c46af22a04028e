// The strip over the board that says what the next tap does, and the button that places the own token.
import { $, button, clear, el, h } from "../../../core/elements";
import { soon, undisturbed } from "../../../core/repaint";
import { bus } from "../app/app";
import { ownToken } from "../app/header/seat";
import { disarmSummon, getArmedSummon } from "../app/hooks";
import { joinAgain } from "../app/join";
import type { AimControl } from "../fight/aim";
import type { ArmedSummon } from "../spells/summons";
import { paintTemplateBar, paintZoneBar, syncTemplate } from "./areas";
import { fightOn, ownZones } from "./own";
import { tab } from "./state";
import { placeSelfAt } from "./tokens";
import { zoomAt } from "./view";

let repaint = () => {};

/** Makes the strip, hidden until there is something to say. */
export function makePlaceBar(): HTMLElement {
  const bar = h("div", { id: "tvPlaceBar", hidden: true });
  repaint = soon(() => undisturbed(bar, () => fill(bar)), { host: bar });
  bus.onLinkChange(repaint);
  return bar;
}

/** Paints the strip for what is armed, aimed, being placed or open, in that order; hides it for nothing. */
export function paintPlaceBar(): void {
  repaint();
}

function fill(bar: HTMLElement): void {
  clear(bar);
  const kind = fillFor(bar);
  bar.className = kind ?? "";
  bar.hidden = kind === null;
}

/** Fills the strip and answers its class; null when there is nothing to say. */
function fillFor(bar: HTMLElement): "tv-tpl" | "tv-aim" | "" | null {
  if (syncTemplate()) {
    paintTemplateBar(bar);
    return "tv-tpl";
  }
  if (tab.aimCtrl) {
    fillAim(bar, tab.aimCtrl);
    return "tv-aim";
  }
  if (tab.selfSpot) {
    fillSelf(bar);
    return "tv-tpl";
  }
  const armed = getArmedSummon();
  if (!armed && ownZones().some(({ id }) => id === tab.ownZone)) {
    paintZoneBar(bar);
    return "";
  }
  tab.ownZone = null;
  if (armed) {
    fillSummon(bar, armed);
    return "";
  }
  tab.ghost = null;
  tab.dirty = true;
  if (bus.linkState() !== "refused") return null;
  bar.append(el("span", null, "The table no longer accepts this link."), button("Join again", joinAgain));
  return "";
}

/** Zooms around the middle of the board. */
export function zoomButton(label: "+" | "−", cls = ""): HTMLButtonElement {
  const by = label === "+" ? 1.25 : 0.8;
  const made = button(label, () => zoomAt(tab.cssW / 2, tab.cssH / 2, by), cls);
  made.ariaLabel = label === "+" ? "zoom in" : "zoom out";
  return made;
}

function fillAim(bar: HTMLElement, ctrl: AimControl): void {
  ctrl.bar(bar);
  bar.append(zoomButton("+", "small glyph num"), zoomButton("−", "small glyph num"));
}

function fillSelf(bar: HTMLElement): void {
  const take = () => {
    const spot = tab.selfSpot;
    tab.selfSpot = null;
    tab.dirty = true;
    paintPlaceBar();
    return spot;
  };
  const here = button("Place here", () => placeSelfAt(take()), "small primary");
  const cancel = button("Cancel", take, "small");
  here.dataset.self = "place";
  cancel.dataset.self = "cancel";
  bar.append(el("div", "tv-tpl-words", "Tap a free square, then Place here"), here, cancel);
}

function fillSummon(bar: HTMLElement, { name }: ArmedSummon): void {
  bar.append(el("span", null, `Tap the board to place ${name}`), button("done", disarmSummon, "small"));
}

/** Shows "Place my token" while it can be used. */
export function paintSelf(): void {
  const control = $("tvSelf");
  if (!control) return;
  control.hidden = ownToken() !== undefined || fightOn() || tab.aimCtrl !== null;
  if (!control.hidden || !tab.selfSpot) return;
  tab.selfSpot = null;
  tab.dirty = true;
  paintPlaceBar();
}
