import { loadLate } from "../../../core/late";
import { toast } from "../app/sheets";

type Screens = typeof import("../app/screens");

let loading: Promise<Screens> | null = null;

/** The screens that open on a press. A load that failed is tried again by the next call. */
export function screens(): Promise<Screens> {
  loading ??= loadLate(() => import("../app/screens"), "openPicker").catch((failure) => {
    loading = null;
    throw failure;
  });
  return loading;
}

/** Has one of them open, or says why it cannot. */
export function open(use: (loaded: Screens) => void): void {
  screens().then(use, (failure) => {
    console.error("[player] screens failed to load", failure);
    toast("that could not be loaded - try again once the connection is back", "bad");
  });
}
