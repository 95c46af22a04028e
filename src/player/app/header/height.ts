import { $ } from "../app";

/** Publishes the header's measured height for the panes. Screens call `hooks.syncTopbar`. */
export function syncTopbarHeight(): void {
  const height = Math.round($("topbar")?.getBoundingClientRect().height ?? 0);
  if (height > 0) document.documentElement.style.setProperty("--topbar-real-h", `${height}px`);
}
