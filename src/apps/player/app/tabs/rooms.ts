// The modules behind the tabs.
import { loadLate } from "../../../../core/late";
import type { TabId, TabModule } from "../tabs";

/** How to load each tab. One without an entry is not in this version: its button stays hidden. */
export const ROOMS: Map<TabId, () => Promise<TabModule>> = new Map([
  ["character", () => import("../../play/sheet")],
  ["abilities", () => import("../../play/traits")],
  ["spells", () => import("../../spells/spells")],
  ["skills", () => import("../../play/skills")],
  ["inventory", () => import("../../pack/packtab")],
  ["campaign", () => import("../../story/campaign")],
  ["table", () => import("../../table/mount")],
  ["worldmap", () => import("../../story/worldtab")],
  ["combat", () => import("../../fight/combat")],
]);

const loads = new Map<TabId, Promise<TabModule>>();

/** A tab's module, loaded once. A load that failed is forgotten, so that the next call tries again. */
export function loadRoom(id: TabId): Promise<TabModule> {
  const known = loads.get(id);
  if (known) return known;
  const load = ROOMS.get(id);
  const loading = load ? loadLate(load, "init") : Promise.reject(new Error("this comes with a later version"));
  loads.set(id, loading);
  loading.catch(() => loads.delete(id));
  return loading;
}
