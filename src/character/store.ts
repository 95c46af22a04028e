// Where characters live: on the DM's table server or on this device, behind one interface. The app takes one of the two
// stores when it loads and asks `capabilities` what it may offer. Content packs always live on the device.

export type {
  CharacterListing,
  CharacterStore,
  ClaimAnswer,
  OnCollision,
  SaveAnswer,
  StoreCapabilities,
  StrictListing,
} from "./store/capabilities";
export { HostedStore } from "./store/hosted";
export { type DeviceSave, LocalStore, mendWith, onDeviceSave } from "./store/local";
export { LocalPacks, type PackListing, type PackStore } from "./store/localpacks";
export type { Mender, Parting } from "./store/parting";
export { fail, mb, ok, type StoreRefusal, type StoreResult, type StoreSuccess, storeErrorText } from "./store/result";
