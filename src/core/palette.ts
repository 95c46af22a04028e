// The theme's colours and the game's, as finished texts for drawing surfaces.
// Loading this module reads the theme: never load it in a worker, and load it before a light theme is set.
import { DIVERGING, ENEMY_RAMP, SEQUENTIAL, type SixColours } from "./palette/pigments";

import { THEME_EVENT } from "./settings";

export { alpha, lighten } from "./palette/colour";
export * from "./palette/ground";
export * from "./palette/pigments";

/** The theme in force. Hex colours and font lists; an unset variable gives "". */
export interface Palette {
  ground: string; // the page
  sheet: string; // panels, cards and sheets
  recess: string; // inputs and pressed controls
  ink: string; // main text
  inkBody: string; // body text
  inkMuted: string; // secondary text
  hairline: string; // the finest line
  rule: string; // a ruled line
  accent: string; // the one accent colour
  ok: string; // good news
  warn: string; // warnings
  series: SixColours; // in the order of SERIES_PIGMENTS
  sequential: readonly string[]; // SEQUENTIAL
  diverging: readonly string[]; // DIVERGING
  faceRead: string; // font for reading
  faceOperate: string; // font of controls
  faceMeasure: string; // font of figures
}

let current: Palette | null = null;

/** The theme's colours, read once and then the same record. Take it at load or once an operation, never in a frame. */
export function palette(): Palette {
  current ??= readTheme();
  return current;
}

/** Forgets the record after a change of theme; whoever took it keeps the old colours. */
export function invalidatePalette(): void {
  current = null;
}

globalThis.document?.addEventListener?.(THEME_EVENT, invalidatePalette);

function readTheme(): Palette {
  // The server and the tests load this module without a page, and so without a theme.
  const style = typeof document === "undefined" ? null : getComputedStyle(document.documentElement);
  const qd = (name: string) => style?.getPropertyValue(`--qd-${name}`).trim() ?? "";
  return {
    ground: qd("ground"),
    sheet: qd("sheet"),
    recess: qd("recess"),
    ink: qd("ink"),
    inkBody: qd("ink-body"),
    inkMuted: qd("ink-muted"),
    hairline: qd("hairline"),
    rule: qd("rule"),
    accent: qd("accent"),
    ok: qd("ok"),
    warn: qd("warn"),
    series: [qd("s1"), qd("s2"), qd("s3"), qd("s4"), qd("s5"), qd("s6")],
    sequential: SEQUENTIAL,
    diverging: DIVERGING,
    faceRead: qd("read"),
    faceOperate: qd("operate"),
    faceMeasure: qd("measure"),
  };
}

/** The dark theme. A battle map is dark in both, and what lies on it must be seen there. */
export const BOARD_THEME: Palette = readDark();

function readDark(): Palette {
  const root = globalThis.document?.documentElement;
  const shown = root?.dataset.theme;
  // Every page starts dark: this module is rarely loaded in another theme.
  if (!root || shown === "dark") return palette();
  root.dataset.theme = "dark";
  const theme = readTheme();
  if (shown) root.dataset.theme = shown;
  else delete root.dataset.theme;
  return theme;
}

type Id = string | number | null | undefined;

const partySlots = new Map<string, number>();
const enemySlots = new Map<string, number>();

/** The next slot for a new id, and always the same for a known one. They wrap after six. */
function claim(slots: Map<string, number>, id: Id): number {
  if (id === null || id === undefined) return 0;
  const key = String(id);
  const slot = slots.get(key) ?? slots.size % 6;
  slots.set(key, slot);
  return slot;
}

/** A token's colour by its side. A combatant keeps its colour however the order changes. */
export function combatantColor(role: "party" | "enemy" | "ally" | "neutral", id: Id): string {
  const theme = palette();
  if (role === "party") return theme.series[claim(partySlots, id)] ?? "";
  if (role === "enemy") return ENEMY_RAMP[claim(enemySlots, id)] ?? "";
  return role === "ally" ? theme.ok : theme.inkMuted;
}

/** Gives the colours of `combatantColor` out anew, for another party. */
export function resetCombatantSlots(): void {
  partySlots.clear();
  enemySlots.clear();
}
