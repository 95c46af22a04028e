// The map's colours and the font of its names. They are read once, as this module loads: the theme has to be there by then.
import { alpha, palette } from "../../core/palette";

const theme = palette();

/** Behind the picture. */
export const WM_STAGE: string = theme.recess;
/** A selected shape, and a polygon's corners. */
export const WM_SELECT: string = theme.ink;
/** A shape that is not selected. */
export const WM_SHAPE_IDLE: string = alpha(theme.ok, 0.5);
/** What is being drawn to lift fog. */
export const WM_REVEAL: string = theme.ok;
/** What is being drawn to lay fog. */
export const WM_HIDE: string = theme.warn;
/** A stroke that will lay fog. */
export const WM_BRUSH_HIDE: string = alpha(theme.warn, 0.4);
/** The brush's ring while it lifts fog. */
export const WM_CURSOR_REVEAL: string = alpha(theme.ok, 0.9);
/** The brush's ring while it lays fog. */
export const WM_CURSOR_HIDE: string = alpha(theme.warn, 0.9);
/** Round every pin. */
export const WM_PIN_RING: string = theme.recess;
/** Round a pin that players do not see. */
export const WM_PIN_UNSEEN: string = theme.ink;
/** Pins' names. */
export const WM_LABEL: string = theme.ink;
/** Behind them. */
export const WM_LABEL_HALO: string = alpha(theme.recess, 0.85);
/** Their font. */
export const WM_LABEL_FONT = `600 12px ${theme.faceOperate || "sans-serif"}`;
