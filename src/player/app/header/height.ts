import { $ } from "../app";

let isAsked = false;

/**
 * Publishes the header's height for what hangs from it, once a frame: to measure it right after an edit would have the
 * browser lay out the page twice. Screens call `hooks.syncTopbar`.
 */
export function syncTopbarHeight(): void {
  if (isAsked) return;
  isAsked = true;
  requestAnimationFrame(() => {
    isAsked = false;
    const height = Math.round($("topbar")?.getBoundingClientRect().height ?? 0);
    if (height > 0) document.documentElement.style.setProperty("--topbar-real-h", `${height}px`);
  });
}
