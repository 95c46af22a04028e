// Content packs: a player's own rules content, installed on this device or shared by the table that the player joined.
// This layer gathers their rows, marks where each comes from, and takes packs in and out. It draws nothing.

export { MAX_PACK_FILE } from "./packfile/types";
export {
  exportPack,
  getPack,
  type ImportedPack,
  importPackText,
  listPacks,
  type PackImportOptions,
  removePack,
} from "./packs/install";
export {
  installedPacks,
  loadPacks,
  packEntries,
  packStillInstalled,
  packsRevision,
  refreshPacks,
  setTableContent,
  type VisiblePack,
  whenPacksKnown,
} from "./packs/layer";
export {
  PACK_DEVICE_NOTE,
  PACK_GONE_MARK,
  PACK_MARK,
  type PackMark,
  packMark,
  packOf,
  TABLE_MARK,
} from "./packs/marks";
