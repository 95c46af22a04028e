// The words that a board may use and how much it may hold. Loads nothing else, the theme least of all, so that rules
// and workers can read it.
import type { AbilityCode, Ambiance, ConditionId, FxStyle, LightKind, SceneId } from "./types";

/** Storage key of the device's copy of the board. */
export const LSKEY = "kestrelon_v1";

/** Lasting areas on a board. */
export const FX_MAX = 100;
/** Tokens on a board. */
export const MINI_MAX = 200;
/** Lights on a board. */
export const LIGHT_MAX = 100;
/** Rows in the initiative order: every token and some typed rows. */
export const COMBAT_MAX = 220;

/** The scenes. */
export const SCENES: readonly SceneId[] = ["plain", "parlor", "fight", "maerith", "implosion", "blackout"];
/** The kinds of light. */
export const LIGHT_KINDS: readonly LightKind[] = ["torch", "lantern", "candle", "fey", "ember"];
/** The effect styles, in the order of a style picker. */
export const FX_STYLE_IDS: readonly FxStyle[] = [
  "fire",
  "ice",
  "lightning",
  "poison",
  "silence",
  "fey",
  "radiant",
  "shadow",
  "fog",
  "darkness",
];
/** The switches of the ambiance. */
export const AMB_KEYS: readonly (keyof Ambiance)[] = ["dapple", "motes", "breath"];
/** The fourteen conditions, in the order to list them. */
export const CONDS: readonly ConditionId[] = [
  "blinded",
  "charmed",
  "deafened",
  "frightened",
  "grappled",
  "incapacitated",
  "invisible",
  "paralyzed",
  "petrified",
  "poisoned",
  "prone",
  "restrained",
  "stunned",
  "unconscious",
];
/** The abilities of a condition's save, in capitals. Character sheets have the `ABILS` of catalogue/data. */
export const ABILS: readonly AbilityCode[] = ["STR", "DEX", "CON", "INT", "WIS", "CHA"];
/** Effect markers offered by name. */
export const MARK_PRESETS: readonly string[] = [
  "Bless",
  "Bane",
  "Hex",
  "Hunter's Mark",
  "Dodge",
  "Haste",
  "Slow",
  "Shield of Faith",
  "Faerie Fire",
];
