import { loadLate } from "../../../core/late";
import { filterOf } from "../../../table/filter";
import type { WorldMapHandle } from "../../../worldmap/worldmap";
import type { Display } from "../display";

let isShown = false;
let cover: HTMLElement | null = null;
let map: Promise<WorldMapHandle | null> | null = null;

/** The stage's height: names of 12 px can be read across a room when no more than this fills the screen. */
const SOFA_HEIGHT = 480;

const enlarged = () => Math.max(1, innerHeight / SOFA_HEIGHT);

/** Lays a smaller stage out, and shows all of it as large as the screen. */
function enlarge(stage: HTMLElement): void {
  const part = `${100 / enlarged()}%`;
  Object.assign(stage.style, { width: part, height: part, transform: `scale(${enlarged()})`, transformOrigin: "0 0" });
}

async function mountMap(cover: HTMLElement, { bus }: Display): Promise<WorldMapHandle | null> {
  try {
    const { initWorldMapTable } = await loadLate(() => import("../../../worldmap/worldmap"), "initWorldMapTable");
    const stage = document.createElement("div");
    cover.replaceChildren(stage);
    enlarge(stage);
    addEventListener("resize", () => enlarge(stage));
    return initWorldMapTable(stage, bus, enlarged);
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
