// What follows once the first tab stands. It comes unasked before long, for a train may go into a tunnel.
import { el } from "../../core/elements";
import { loadLate } from "../../core/late";
import type { Drawn } from "../../core/repaint";
import { toast } from "../shared/shell";
import { changed } from "./app/state";

type Pressed = typeof import("./pressed");

const AHEAD = 4000; // ms

let here: Pressed | null = null;

/** Fetches it; it is kept. */
export async function load(): Promise<Pressed> {
  here ??= await loadLate(() => import("./pressed"), "renderPlay");
  return here;
}

/** It, if it is here. */
export function loaded(): Pressed | null {
  return here;
}

export function loadAhead(): void {
  setTimeout(() => load().catch(() => {}), AHEAD); // a press tries again, and says so
}

/** Uses it, or says why it cannot. */
export function open(use: (app: Pressed) => void): void {
  if (here) use(here);
  else load().then(use, sayWhy);
}

function sayWhy(failure: unknown): void {
  console.error("[solo] not loaded", failure);
  toast("That could not be loaded - try again once the connection is back.", { kind: "warn" });
}

/** A tab that draws itself as soon as it is here. */
export function tabOf(draw: (app: Pressed) => Drawn): () => Drawn {
  return () => {
    if (here) return draw(here);
    open(changed);
    return [el("p", "jw-meta", "Opening…")];
  };
}
