// The World tab: the players' view of the campaign's world map. The tab shows only at a table.
import { button, card, h, hint, row } from "../../../core/elements";
import { loadLate } from "../../../core/late";
import type { WorldMapHandle } from "../../../worldmap/worldmap";
import { bus, storeCapabilities } from "../app/app";

let map: WorldMapHandle | null = null;

/** Mounts the map in the tab's pane; says so when that could not be loaded, and offers to try again. */
export function init(pane: HTMLElement): void {
  if (storeCapabilities().board) {
    void mountMap(pane);
    return;
  }
  const why =
    "The world map is the DM’s, revealed as your party explores it. You are playing on this device, with no DM, so there is nothing to show here yet. Join a table and the map appears as they reveal it.";
  pane.replaceChildren(card("No world map", hint(why)));
}

/** Reads the map again. One that did not load waits for the button that tries again. */
export function refresh(): void {
  void map?.refresh();
}

async function mountMap(pane: HTMLElement): Promise<void> {
  const mount = h("div", { id: "worldmap-mount" });
  pane.replaceChildren(mount);
  try {
    const { initWorldMapPlayer } = await loadLate(() => import("../../../worldmap/worldmap"), "initWorldMapPlayer");
    map = initWorldMapPlayer(mount, bus);
  } catch (failure) {
    console.info("[player] world map not available yet:", failure instanceof Error ? failure.message : failure);
    const why = "The world map is not available yet. It will appear here once the DM publishes one.";
    const retry = button("Try again", () => void mountMap(pane), "small");
    pane.replaceChildren(card("World map", hint(why), row(retry)));
  }
}
