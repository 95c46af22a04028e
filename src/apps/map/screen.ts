// The device's screen while it lies on a table: for a map of this app, and for a table's own display.
import { screenMode } from "../../link/native";
import { screenSize } from "./calib";
import { prefs } from "./store";

const SYSTEMS = -1; // the brightness that the system has chosen

/**
 * Awake, without bars, bright and in landscape, as the preferences have it. Call it at the tap itself, before anything is
 * waited for: only then does a browser give up its whole screen.
 */
export async function tableScreen(): Promise<void> {
  await screenMode({
    keepOn: true,
    immersive: true,
    brightness: prefs().boost ? 1 : SYSTEMS,
    orientation: landscapeOn() ? "landscape" : "auto",
  });
}

/** As it was before. */
export function ownScreen(): void {
  void screenMode({ keepOn: false, immersive: false, brightness: SYSTEMS, orientation: "auto" });
}

/** Whether it is held in landscape: as the user chose, else when its shorter side has 600 px. */
export function landscapeOn(): boolean {
  const { w, h } = screenSize();
  return prefs().landscape ?? Math.min(w, h) >= 600;
}
