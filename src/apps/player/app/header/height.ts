import { $ } from "../../../../core/elements";

/** Publishes the header's measured height for what lies below it. */
export function syncTopbarHeight(): void {
  const height = Math.round($("topbar")?.getBoundingClientRect().height ?? 0);
  if (height > 0) document.documentElement.style.setProperty("--topbar-real-h", `${height}px`);
}

/** Keeps it published. Measuring after each change instead would make the browser lay out the page twice. */
export function followTopbarHeight(): void {
  const bar = $("topbar");
  if (bar) new ResizeObserver(syncTopbarHeight).observe(bar, { box: "border-box" });
}
