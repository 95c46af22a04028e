import { loadLate } from "../../../core/late";
import { filterOf } from "../../../table/filter";
import type { WorldMapHandle } from "../../../worldmap/worldmap";
import type { Display } from "../display";

let isShown = false;
let cover: HTMLElement | null = null;
let map: Promise<WorldMapHandle | null> | null = null;

async function mountMap(el: HTMLElement, { bus }: Display): Promise<WorldMapHandle | null> {
  try {
    const { initWorldMapTable } = await loadLate(() => import("../../../worldmap/worldmap"), "initWorldMapTable");
    return initWorldMapTable(el, bus);
  } catch (failure) {
    console.error("[table] world map unavailable", failure);
    map = null; // tried again at the next showing
    return null;
  }
}

/** Shows or hides the world map over the board. A map that failed to load is tried again at the next showing. */
export function syncWorldView(d: Display): void {
  const isWanted = d.state.tableShows === "world";
  if (isWanted === isShown) return;
  isShown = isWanted;
  if (!cover) {
    cover = document.createElement("div");
    cover.id = "worldTable";
    document.body.append(cover);
  }
  cover.hidden = !isWanted;
  cover.style.filter = filterOf(d.state);
  if (!isWanted) return;
  if (map) void map.then((handle) => handle?.refresh());
  else map = mountMap(cover, d);
}
