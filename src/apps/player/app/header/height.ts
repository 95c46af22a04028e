import { $ } from "../../../../core/elements";

/**
 * Publishes the header's measured height where something hangs from it. On the root, the browser would style the whole page anew
 * each time that a condition makes the header grow.
 */
export function syncTopbarHeight(): void {
  const height = Math.round($("topbar")?.getBoundingClientRect().height ?? 0);
  if (height <= 0) return;
  for (const id of ["topbar", "diceHost"]) $(id)?.style.setProperty("--topbar-real-h", `${height}px`);
}

/** Keeps it published. Measuring after each change instead would make the browser lay out the page twice. */
export function followTopbarHeight(): void {
  const bar = $("topbar");
  if (bar) new ResizeObserver(syncTopbarHeight).observe(bar, { box: "border-box" });
}
