// What this table's DM has set and does not want to set again: the next area and light, and that squares were measured.
import { FX_STYLE_IDS, LIGHT_KINDS } from "../../core/board/limits";
import type { Fx, LightKind } from "../../core/board/types";
import { sessionSection } from "../../core/bus/session";
import { number, oneOf, record } from "../../core/read";

export interface DmPrefs {
  area: Pick<Fx, "shape" | "sizeFt" | "style" | "mode">; // the next area
  light: LightKind; // the next light
  hidesTurn: boolean; // nobody wants to read on the table whose turn it is
  isMeasured: boolean; // the squares' size was set by a ruler: no map changes it
}

const section = sessionSection("dmPrefs", "kestrelon_dm_v1");

/** Everything, with what is usual where nothing was set. */
export function dmPrefs(): DmPrefs {
  const { area, light, hidesTurn, isMeasured } = record(section.value());
  const { shape, sizeFt, style, mode } = record(area);
  return {
    area: {
      shape: oneOf(["circle", "cone", "line", "cube"], shape) ?? "circle",
      sizeFt: number(sizeFt, 5, 120, 20),
      style: oneOf(FX_STYLE_IDS, style) ?? "fire",
      mode: oneOf(["zone", "burst"], mode) ?? "zone",
    },
    light: oneOf(LIGHT_KINDS, light) ?? "torch",
    hidesTurn: hidesTurn === true,
    isMeasured: isMeasured === true,
  };
}

/** Sets some of it. */
export const setDmPrefs = (change: Partial<DmPrefs>): void => section.save({ ...dmPrefs(), ...change });
