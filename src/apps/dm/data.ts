// The data files that the DM app reads, each fetched when first needed, and the bestiary. Only shipped monsters count here, not
// those of content packs. Rows are shared: never change one.
import { bestiaryRows } from "../../catalogue/bestiary";
import { documentOf, foldSearch } from "../../catalogue/data";
import type { DataFile, MonsterRow } from "../../catalogue/rows";
import type { ImprovTables, LootTables, ShopTables } from "./gen";

/** File below "data/" to what it holds. */
export interface DmFiles {
  "monsters.json": DataFile<"monsters.json">;
  "items.json": DataFile<"items.json">;
  "rules.json": DataFile<"rules.json">;
  "dmtools/improv.json": ImprovTables;
  "dmtools/shops.json": ShopTables;
  "dmtools/loot.json": LootTables;
}

/** A file's content. Null when it cannot be had; the next call tries again. Never rejects. */
export function loadJson<File extends keyof DmFiles>(file: File): Promise<DmFiles[File] | null> {
  return documentOf(file) as Promise<unknown> as Promise<DmFiles[File] | null>;
}

const keyOf = (name: string) => foldSearch(name).trim();

let bestiary: ReadonlyMap<string, MonsterRow> = new Map(); // by folded name, in order
let list: readonly MonsterRow[] = [];

/** The bestiary by name; empty when it cannot be had. Never rejects. */
export async function monsters(): Promise<readonly MonsterRow[]> {
  if (list.length) return list;
  const file = await loadJson("monsters.json");
  if (!list.length && Array.isArray(file?.monsters)) {
    const rows = bestiaryRows(file.monsters, false);
    bestiary = new Map(rows.map(({ m, hay }) => [hay.trim(), m]));
    list = [...bestiary.values()];
  }
  return list;
}

/** The monster of a name in any spelling that folds alike; null when there is none or the bestiary is not loaded yet. */
export function monster(name: string): MonsterRow | null {
  return bestiary.get(keyOf(name)) ?? null;
}
