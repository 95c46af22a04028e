// The mark on a spot that the DM points at. Each stands for itself, and none is kept.
import { $, el, h } from "./elements";

/** How long a mark stays, in ms. */
export const PING_DURATION_MS = 8000;

const STYLES = `
.jw-ping { position: fixed; z-index: 50; width: 40px; height: 40px; margin: -20px 0 0 -20px; pointer-events: none; animation: jw-ping-leave ${PING_DURATION_MS}ms linear forwards; }
.jw-ping::before, .jw-ping::after { content: ""; position: absolute; background: var(--qd-ink); box-shadow: 0 0 0 1px var(--qd-recess); }
.jw-ping::before { inset: 18.5px 0; }
.jw-ping::after { inset: 0 18.5px; }
.jw-ping-ring { position: absolute; inset: 0; border: 3px solid var(--qd-accent); border-radius: 50%; animation: jw-ping-grow 1.6s ease-out infinite; }
.jw-ping-ring + .jw-ping-ring { animation-delay: -0.8s; }
.jw-ping-label { position: absolute; top: 48px; left: 50%; padding: 2px 6px; border: 2px solid var(--qd-accent); background: var(--qd-recess); color: var(--qd-ink); font: 700 var(--t-ui)/1 var(--qd-measure); transform: translateX(-50%); }
@keyframes jw-ping-grow { from { opacity: 1; transform: scale(0.7); } to { opacity: 0; transform: scale(2.6); } }
@keyframes jw-ping-leave { 90% { opacity: 1; } to { opacity: 0; } }
@media (prefers-reduced-motion: reduce) {
  .jw-ping, .jw-ping-ring { animation: none; }
  .jw-ping-ring { transform: scale(1.3); }
  .jw-ping-ring + .jw-ping-ring { display: none; }
}`;

/** Shows a mark at a point of the window, in layout pixels; null when a coordinate is no finite number. It removes itself. */
export function showPing(x: number, y: number): HTMLElement | null {
  if (typeof document === "undefined" || !Number.isFinite(x) || !Number.isFinite(y)) return null;
  if (!$("jw-ping-styles")) document.head.append(h("style", { id: "jw-ping-styles", text: STYLES }));
  const ring = () => h("span", { class: "jw-ping-ring", "aria-hidden": "true" });
  const mark = h("div", { class: "jw-ping", role: "status", "aria-label": "DM ping" }, [
    ring(),
    ring(),
    el("span", "jw-ping-label", "PING"),
  ]);
  movePing(mark, x, y);
  document.body.append(mark);
  setTimeout(() => mark.remove(), PING_DURATION_MS);
  return mark;
}

/** Moves a mark, for a board that moves under it. */
export function movePing(mark: HTMLElement, x: number, y: number): void {
  mark.style.left = `${Math.round(x)}px`;
  mark.style.top = `${Math.round(y)}px`;
}
