// The World tab: the players' view of the campaign's world map. The tab shows only at a table.
import { button, card, h, hint, row } from "../../core/elements";
import { loadLate } from "../../core/late";
import type { WorldMapHandle } from "../../worldmap/worldmap";
import { bus, storeCapabilities } from "../app/app";

let pane: HTMLElement | null = null;
let map: WorldMapHandle | null = null;

/** Keeps the tab's pane and mounts the map in it; says so when that could not be loaded, and offers to try again. */
export function init(given: HTMLElement): void {
  pane = given;
  map = null;
  if (storeCapabilities().board) void mountMap(given);
  else say(given, hint("The world map belongs to a table: join one to see it."));
}

/** Reads the map again. */
export function refresh(): void {
  if (map) void map.refresh();
  else if (pane) init(pane);
}

async function mountMap(host: HTMLElement): Promise<void> {
  const mount = h("div", { id: "worldmap-mount" });
  host.replaceChildren(mount);
  try {
    const { initWorldMapPlayer } = await loadLate(() => import("../../worldmap/worldmap"), "initWorldMapPlayer");
    if (mount.isConnected) map = initWorldMapPlayer(mount, bus);
  } catch (failure) {
    console.error("[player] world map unavailable", failure);
    if (mount.isConnected)
      say(host, hint("The world map could not be loaded."), row(button("Try again", () => init(host))));
  }
}

function say(host: HTMLElement, ...content: HTMLElement[]): void {
  host.replaceChildren(card("World map", ...content));
}
