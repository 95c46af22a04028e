// The controls beside a map, which leave it alone after a while.
import type { ShowView } from "../showgeo";

const HIDE_MS = 3000;

/** The rail of one view. */
export interface Rail {
  show: () => void; // for a while; not while the map is locked
  hide: () => void;
  toggle: () => void; // at a tap on the map
  stop: () => void; // the view goes
}

/** Readies the rail of a view whose elements stand. */
export function makeRail({ s, root }: Pick<ShowView, "s" | "root">): Rail {
  const buttons = root.querySelector<HTMLElement>("#mpRail")!;
  let hiding: ReturnType<typeof setTimeout> | undefined;

  /** An open panel needs it, and so does whoever walks it with the keyboard. */
  const isInUse = () => s.panel !== null || buttons.querySelector(":focus-visible") !== null;
  const isAway = () => root.classList.contains("mp-away");

  const hide = () => {
    clearTimeout(hiding);
    root.classList.add("mp-away");
  };
  const show = () => {
    if (s.locked) return;
    clearTimeout(hiding);
    root.classList.remove("mp-away");
    hiding = setTimeout(() => (isInUse() ? show() : hide()), HIDE_MS);
  };
  const toggle = () => (isAway() || isInUse() ? show() : hide());
  buttons.addEventListener("click", () => root.isConnected && show());
  root.querySelector("#mpEdge")?.addEventListener("click", () => {
    show();
    buttons.querySelector("button")?.focus({ preventScroll: true }); // the edge itself has gone
  });
  return { show, hide, toggle, stop: () => clearTimeout(hiding) };
}
