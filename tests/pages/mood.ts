import { defaultState } from "../../src/core/board/empty";
import type { BoardMap, BoardState, Light, LightKind, MapBase, SceneId } from "../../src/core/board/types";
import { makeGeo } from "../../src/core/geo";
import * as ambiance from "../../src/table/ambiance";
import * as lights from "../../src/table/lights";
import { createMapLayer, type MapLayerOptions } from "../../src/table/maplayer";
import { FOREST, forestPicture } from "./forest";

const layer = ambiance.createAmbiance();
const forest = URL.createObjectURL(await forestPicture());

const base: MapBase = {
  path: forest,
  kind: "map-image",
  gx: 0,
  gy: 0,
  cellsAcross: FOREST.across,
  rot: 0,
  flip: false,
  crop: { l: 0, t: 0, r: 0, b: 0 },
};
const forestMap = (changes: Partial<MapBase> = {}): BoardMap => ({
  v: 2,
  name: "Forest",
  base: { ...base, ...changes },
  props: [],
});

const light = (kind: LightKind, gx: number, gy: number, color?: string): Light => ({
  id: `${kind}${gx}`,
  kind,
  gx,
  gy,
  ...(color && { color }),
});
const CAMP = [
  light("torch", 13, 8.5),
  light("lantern", 20.5, 10.5),
  light("candle", 10.5, 6.5),
  light("fey", 27, 4.5),
  light("fey", 4, 14.5, "#ff7ad9"),
  light("ember", 6.5, 5),
];

/** One canvas of a gallery, and what the renderers need to draw on it. */
function surface(label: string, w = 960, h = 540) {
  const canvas = document.createElement("canvas");
  canvas.width = w;
  canvas.height = h;
  const figure = document.createElement("figure");
  const caption = document.createElement("figcaption");
  caption.textContent = label;
  figure.append(canvas, caption);
  document.querySelector("main")?.append(figure);
  const ctx = canvas.getContext("2d", { willReadFrequently: true });
  if (!ctx) throw new Error("no canvas");
  return { ctx, w, h };
}

/** Draws a board's ground and light as a window with one canvas does. */
async function show(label: string, changes: Partial<BoardState>, map: BoardMap | null) {
  const { ctx, w, h } = surface(label);
  const state: BoardState = { ...defaultState(), ambiance: { dapple: true, motes: true, breath: true }, ...changes };
  const geo = makeGeo({ cell: w / FOREST.across, ox: 0, oy: 0 });
  const loaded = await settledLayer(map);
  loaded.draw(ctx, geo);
  // Long enough for the look to be there whole.
  layer.render(ctx, w, h, state, 60, 0, { overlay: loaded.hasMap(), noClear: true, geo });
  lights.drawLights(ctx, state.lights, geo, 1000);
}

/** A layer whose map is all there. */
async function settledLayer(map: BoardMap | null, options: MapLayerOptions = {}) {
  const made = createMapLayer(options);
  made.setMap(map);
  while (!made.settled()) await new Promise((done) => setTimeout(done, 20));
  return made;
}

const kit = { ambiance, layer, lights, createMapLayer, settledLayer, forestMap, surface, makeGeo, defaultState };
export type MoodKit = typeof kit;
Object.assign(globalThis, { kit });

if (location.hash !== "#empty") {
  for (const scene of Object.keys(ambiance.PRESETS) as SceneId[]) {
    const name = ambiance.SCENE_NAMES[scene];
    await show(`${name}, in the forest`, { scene }, forestMap());
    await show(`${name}, with lights`, { scene, lights: CAMP }, forestMap());
    await show(`${name}, with full tension`, { scene, doom: 8 }, forestMap());
    await show(`${name}, without a map`, { scene, lights: CAMP }, null);
  }
  for (const { id, label } of lights.LIGHT_TYPES) {
    await show(`${label}, in the dark`, { scene: "blackout", lights: [light(id, 13, 8.5)] }, forestMap());
  }
}
document.body.dataset.ready = "";
