// The game's own colours. They are readings of the fiction and the rules, so no theme changes them.
import type { ConditionId, FxStyle, LightKind, SceneId } from "../board/types";
import { alpha, hslHex } from "./colour";
import { BOARD_VOID } from "./ground";

/** A fixed set of six colours. */
export type SixColours = readonly [string, string, string, string, string, string];

/** Six steps from light to dark, for how much. */
export const SEQUENTIAL: readonly string[] = ["#DDCBC9", "#CBA5A2", "#BD7E79", "#B45049", "#933831", "#7A2320"];
/** Seven steps from green through near-white to red, for how far off either way. */
export const DIVERGING: readonly string[] = [
  "#215642",
  "#498870",
  "#9EBBB0",
  "#F0EFEA",
  "#CCAEAB",
  "#B7645E",
  "#7A2320",
];
/** SEQUENTIAL, darkest first. */
export const ENEMY_RAMP: readonly string[] = [...SEQUENTIAL].reverse();
/** Names of the theme's six series colours. */
export const SERIES_PIGMENTS: readonly string[] = ["Bone", "Oxblood", "Slate", "Umber", "Verdigris", "Brass"];
/** What the world map paints its reveal shapes with; only the opacity is read. */
export const MASK_STENCIL = "#ffffff";
/** Black at opacity 0: the end of a fade to nothing. */
export const TRANSPARENT = alpha(BOARD_VOID, 0);

/** The pip of each condition on a token. */
export const CONDITION_PIGMENTS: Readonly<Record<ConditionId, string>> = {
  blinded: "#8A918F",
  charmed: "#CBA5A2",
  deafened: "#9EBBB0",
  frightened: "#8AAECD",
  grappled: "#C79A6E",
  incapacitated: "#C2A159",
  invisible: "#E8EAE6",
  paralyzed: "#D9857B",
  petrified: "#DDCBC9",
  poisoned: "#6FAE8C",
  prone: "#498870",
  restrained: "#BD7E79",
  stunned: "#B45049",
  unconscious: "#C9695F",
};

/** What every effect style has. */
export interface FxPigment {
  rim: string; // outline of the area
  ui: string; // swatch in a picker
}

/** A glow from its middle outward. */
export interface Glow {
  core: string; // innermost
  mid: string; // halfway
  edge: string; // outermost
}

/** Each effect style with the pigments of its own body and particles. */
export interface FxPigments extends Record<FxStyle, FxPigment> {
  fire: FxPigment & Glow & { spark: string }; // rising sparks
  ice: FxPigment & Glow & { sheen: string; sheenClear: string; glint: string }; // a passing band, its clear flanks, and glints
  lightning: FxPigment & Omit<Glow, "mid"> & { flash: string; bolt: string }; // the wash of a flash, and the bolts
  poison: FxPigment & Glow & { swirl: string }; // swirls
  silence: FxPigment & { veil: string; hazeIn: string; hazeOut: string }; // a flat wash, and haze from the middle outward
  fey: FxPigment & Omit<Glow, "mid"> & { tendril: string }; // tendrils
  radiant: FxPigment & Glow & { ray: string }; // rays
  shadow: FxPigment & Omit<Glow, "mid"> & { veil: string }; // a flat wash
  fog: FxPigment & { body: string; puff: string }; // the flat body, and puffs
  darkness: FxPigment & { veil: string; edgeIn: string; edgeOut: string }; // a flat wash, and its edge from inside out
}

/** Colours of the spell areas. */
export const FX_PIGMENTS: Readonly<FxPigments> = {
  fire: {
    rim: "#ffa040",
    ui: "#c2410c",
    core: hslHex(38, 100, 58),
    mid: hslHex(18, 96, 47),
    edge: hslHex(4, 90, 34),
    spark: hslHex(42, 100, 66),
  },
  ice: {
    rim: "#b5e6ff",
    ui: "#38759c",
    core: hslHex(195, 75, 82),
    mid: hslHex(205, 70, 68),
    edge: hslHex(215, 65, 55),
    sheen: "#e6f8ff",
    sheenClear: "#ffffff",
    glint: hslHex(200, 90, 92),
  },
  lightning: {
    rim: "#e8f4ff",
    ui: "#4f74c2",
    core: hslHex(220, 95, 75),
    edge: hslHex(230, 90, 55),
    flash: "#e1f0ff",
    bolt: "#ffffff",
  },
  poison: {
    rim: "#b06bff",
    ui: "#6b21a8",
    core: hslHex(278, 75, 32),
    mid: hslHex(285, 80, 20),
    edge: hslHex(290, 85, 12),
    swirl: hslHex(285, 85, 58),
  },
  silence: { rim: "#cfd4da", ui: "#5b6470", veil: "#08090c", hazeIn: "#969ba2", hazeOut: "#afb4bc" },
  fey: {
    rim: "#7dff8f",
    ui: "#15803d",
    core: hslHex(115, 80, 45),
    edge: hslHex(140, 75, 30),
    tendril: hslHex(105, 85, 58),
  },
  radiant: {
    rim: "#ffdf80",
    ui: "#a37b16",
    core: hslHex(48, 100, 66),
    mid: hslHex(42, 95, 55),
    edge: hslHex(38, 90, 48),
    ray: hslHex(48, 100, 80),
  },
  shadow: {
    rim: "#a86bff",
    ui: "#3b2a63",
    core: hslHex(272, 60, 22),
    edge: hslHex(272, 60, 30),
    veil: "#000004",
  },
  fog: { rim: "#e8edf2", ui: "#64748b", body: "#c4cad1", puff: "#e4e9ee" },
  darkness: {
    rim: "#8a55d6",
    ui: "#231d3d",
    veil: "#010004",
    edgeIn: "#1e0a32",
    edgeOut: hslHex(268, 60, 28),
  },
};

/** Burnt ground: the wash and its ring. */
export const SCORCH_PIGMENT: Readonly<{ soot: string; ring: string }> = { soot: "#0a0806", ring: "#966e46" };

/** A lamp's light, each from its middle outward. */
export interface LampPigment {
  dimA: string; // dim light
  dimB: string; // further out
  dimC: string; // at its rim
  coreA: string; // bright light
  coreB: string; // further out
  coreC: string; // at its rim
  marker: string; // the dot where it stands
}

/** A flame of one hue whose light cools to another as it thins. */
function lampRamp(hue: number, outerHue: number, saturation: number): LampPigment {
  return {
    dimA: hslHex(outerHue, saturation, 42),
    dimB: hslHex(outerHue, saturation, 36),
    dimC: hslHex(outerHue, saturation, 30),
    coreA: hslHex(hue, saturation, 68),
    coreB: hslHex(hue, saturation, 55),
    coreC: hslHex(outerHue, saturation, 40),
    marker: hslHex(hue, 90, 60),
  };
}

/** Colours of the lights. The DM picks the fey light's; `def` is its default. */
export const LIGHT_PIGMENTS: Readonly<Record<Exclude<LightKind, "fey">, LampPigment> & { fey: { def: string } }> = {
  torch: lampRamp(30, 20, 96),
  lantern: lampRamp(40, 30, 85),
  candle: lampRamp(44, 32, 96),
  ember: lampRamp(14, 4, 92),
  fey: { def: "#8affc0" },
};

/** Colours of a scene, in parts, since tension moves them: hues in degrees, the rest in percent. */
export interface ScenePigment {
  bgH: number; // background wash
  bgS: number; // its saturation
  bgL: number; // its lightness
  blobH: number; // one hue of the drifting light
  blobH2: number; // the other
  blobS: number; // their saturation
}

/** Colours of the scenes. */
export const SCENE_PIGMENTS: Readonly<Record<SceneId, ScenePigment>> = {
  plain: { bgH: 0, bgS: 0, bgL: 9, blobH: 0, blobH2: 0, blobS: 0 },
  parlor: { bgH: 100, bgS: 45, bgL: 10, blobH: 95, blobH2: 48, blobS: 88 },
  fight: { bgH: 145, bgS: 50, bgL: 7, blobH: 140, blobH2: 105, blobS: 62 },
  maerith: { bgH: 215, bgS: 22, bgL: 6, blobH: 210, blobH2: 222, blobS: 24 },
  implosion: { bgH: 35, bgS: 30, bgL: 1.5, blobH: 35, blobH2: 30, blobS: 40 },
  blackout: { bgH: 0, bgS: 0, bgL: 0, blobH: 0, blobH2: 0, blobS: 0 },
};
/** Where full tension drags a scene's colours. */
export const DOOM_DRIFT: Readonly<Omit<ScenePigment, "bgL">> = {
  bgH: 275,
  bgS: 48,
  blobH: 278,
  blobH2: 300,
  blobS: 82,
};
/** Lightness of a drifting light's three stops, from its middle. */
export const BLOB_L: readonly [number, number, number] = [55, 45, 40];
/** Least background lightness over a map. */
export const BG_L_FLOOR = 6;
/** The violet pulse of tension. */
export const DOOM_PULSE: Readonly<Omit<Glow, "mid">> = { core: hslHex(278, 92, 58), edge: hslHex(278, 92, 45) };
/** Lamplight of the implosion scene. */
export const LAMP_PIGMENT: Readonly<Glow> = {
  core: hslHex(36, 75, 52),
  mid: hslHex(30, 70, 40),
  edge: hslHex(28, 65, 30),
};
/** Fireflies. */
export const MOTE_PIGMENT: Readonly<{ halo: string; core: string }> = {
  halo: hslHex(70, 80, 75),
  core: hslHex(65, 90, 88),
};
/** The flash that turns the scene to implosion. */
export const IMPLOSION_BLOOM: Readonly<Glow> = { core: "#ffffff", mid: "#fffaf0", edge: "#fff5e6" };

/** Strokes of an aim. */
export const AIM_PIGMENTS: Readonly<{
  ring: string; // reach or normal range
  long: string; // long range, and a target there
  target: string; // a target in range
  move: string; // squares to move to
  halo: string; // the dark stroke beneath
}> = { ring: "#ffe14a", long: "#ff9f1a", target: "#4dff88", move: "#39c6ff", halo: BOARD_VOID };

/** A player character's token. */
export const PARTY_TOKEN_PIGMENT = "#4FA3FF";
/** Fourteen swatches for homebrew monsters, compared with stored colours letter by letter. */
export const HOMEBREW_MINI_PIGMENTS: readonly string[] = [
  "#7e57c2",
  "#8d6e63",
  "#ffd54f",
  "#90a4ae",
  "#e53935",
  "#26c6da",
  "#ab47bc",
  "#b71c1c",
  "#ef6c00",
  "#66bb6a",
  "#a1887f",
  "#546e7a",
  "#4dd0e1",
  "#9e9e9e",
];
/** Six pin colours of the world map, compared with saved pins letter by letter. */
export const PIN_PIGMENTS: SixColours = ["#e05548", "#e2a93b", "#63b06a", "#5f92d5", "#b273d8", "#efece2"];

/** The world map's fog texture. */
export const WORLDMAP_FOG: Readonly<{
  base: string; // the wash beneath
  blotchDark: string; // dark mottling
  blotchLight: string; // light mottling
  speckleDark: string; // dark grain
  speckleLight: string; // light grain
  streak: string; // faint fibres
  vignette: string; // toward the edges
}> = {
  base: "#241f18",
  blotchDark: "#100d0a",
  blotchLight: "#3a3226",
  speckleDark: "#0a0806",
  speckleLight: "#4e4434",
  streak: "#3c3428",
  vignette: "#050403",
};

/**
 * Colours by lower-case rarity, from "common" over "very rare" to "artifact". Look up own keys only: the word comes from an
 * item.
 */
export const RARITY_PIGMENTS: Readonly<Record<string, string>> = {
  common: "#9aa5ad",
  uncommon: "#7ea15f",
  rare: "#6d92b8",
  "very rare": "#9a6dc0",
  legendary: "#e69a28",
  artifact: "#c25b4a",
};
/** A rarity that the table does not hold reads as common. */
export const RARITY_UNKNOWN = "#9aa5ad";
/** An item without a rarity, as an inline style colour; no drawing surface can read it. */
export const RARITY_MUNDANE = "var(--qd-ink-muted)";
