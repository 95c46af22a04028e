import { loadLate } from "../../../core/late";
import { toast } from "../app/sheets";

/** Loads a module at the first call. A load that failed is tried again by the next one. */
function once<Module extends object>(load: () => Promise<Module>, has: string & keyof Module): () => Promise<Module> {
  let loading: Promise<Module> | null = null;
  return () => {
    loading ??= loadLate(load, has).catch((failure) => {
      loading = null;
      throw failure;
    });
    return loading;
  };
}

/** The screens that open on a press. */
export const screens = once(() => import("../app/screens"), "openHitPoints");

/** The characters to choose from: the first thing that a new player sees, and so without the screens behind it. */
const chooser = once(() => import("../app/chooser"), "openPicker");

/** Has one of a module's screens open, or says why it cannot. Resolves when it did; never rejects. */
const opener =
  <Module>(load: () => Promise<Module>) =>
  (use: (loaded: Module) => void): Promise<void> =>
    load().then(use, (failure) => {
      console.error("[player] screens failed to load", failure);
      toast("that could not be loaded - try again once the connection is back", "bad");
    });

export const open = opener(screens);
export const openChooser = opener(chooser);
