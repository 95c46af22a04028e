// What the layers of a board draw, scene by scene: for people to look at, for the flows to ask, and for the bench to time.

import { defaultState } from "../../src/core/board/empty";
import { CONDS, FX_STYLE_IDS } from "../../src/core/board/limits";
import type {
  BoardGrid,
  BoardState,
  BoardTerrain,
  Footprint,
  Fx,
  FxShape,
  Geo,
  Light,
  Mini,
  Square,
} from "../../src/core/board/types";
import { createCamera } from "../../src/core/camera";
import { tokenThumb } from "../../src/core/character-token";
import * as handout from "../../src/core/handout";
import { BOARD_THEME, HOMEBREW_MINI_PIGMENTS, PARTY_TOKEN_PIGMENT } from "../../src/core/palette";
import { showPing } from "../../src/core/ping";
import { type AimOverlay, sanitizeAim } from "../../src/table/aim";
import { createAmbiance } from "../../src/table/ambiance";
import { createFxLayer, drawFxGhost } from "../../src/table/effects";
import { drawGridLayer } from "../../src/table/grid";
import { drawLights } from "../../src/table/lights";
import { drawMiniGhost, drawMinis } from "../../src/table/minis";
import { createPerfMon } from "../../src/table/perf";
import { drawTerrain } from "../../src/table/terrain";
import { portrait } from "./faces";
import { FOREST, forestPicture } from "./forest";
import { LAYERS, paintLayer } from "./fullboard";

/** What one scene puts on the board. */
interface Scene {
  across: number; // squares from the left to the right edge
  minis?: Mini[];
  fx?: Fx[];
  active?: string;
  hover?: string;
  terrain?: BoardTerrain;
  aim?: AimOverlay | null;
  calib?: boolean;
  mood?: BoardState; // with its light
  after?: (ctx: CanvasRenderingContext2D, geo: Geo, time: number) => void;
}

const mini = (name: string, gx: number, gy: number, more: Partial<Mini> = {}): Mini => {
  const off = (more.cells ?? 1) / 2;
  return { id: name, name, cells: 1, color: "#e53935", gx: gx + off, gy: gy + off, ...more };
};
const hero = (name: string, gx: number, gy: number, face: number, more: Partial<Mini> = {}) =>
  mini(name, gx, gy, { color: PARTY_TOKEN_PIGMENT, img: portrait(face), ...more });
const cond = (id: (typeof CONDS)[number], rounds: number | null = null) => ({ id, rounds, save: null });
const area = (style: Fx["style"], shape: FxShape, sizeFt: number, gx: number, gy: number, rot = 0): Fx => {
  return { id: `${style} ${gx} ${gy}`, shape, sizeFt, style, mode: "zone", scorch: false, gx, gy, rot };
};
const colour = (i: number) => HOMEBREW_MINI_PIGMENTS[i % HOMEBREW_MINI_PIGMENTS.length]!;

/** Every condition, every size and every state of a token. */
function tokens(): Scene {
  const conditions = CONDS.map((id, i) =>
    mini(id, 1 + 3 * (i % 7), 1.5 + 3 * Math.floor(i / 7), {
      color: colour(i),
      conds: [cond(id, i % 3 ? null : i + 1)],
    }),
  );
  const sizes = ([1, 2, 3, 4] as Footprint[]).map((cells, i) =>
    mini(`Size ${cells}`, [1, 3, 6, 10][i]!, 8.5, { cells, color: colour(i + 3) }),
  );
  const states = [
    hero("Tova", 16, 8, 0, { conc: true, conds: [cond("frightened", 9)] }),
    hero("Corin", 19, 8, 1, { hp: 0, conds: [cond("unconscious")] }),
    mini("Goblin 1", 22, 8, { hp: 0 }),
    mini("Lurker", 16, 11, { hidden: true, color: "#66bb6a" }),
    mini("Troll", 18, 11, {
      cells: 2,
      color: "#66bb6a",
      exh: 3,
      marks: ["Bless", "Ready: bow"],
      conds: [cond("prone")],
    }),
    mini("Overwhelmed", 22, 11, { cells: 2, conds: CONDS.slice(0, 8).map((id, i) => cond(id, i * 11 + 1)) }),
  ];
  return {
    across: 26,
    minis: [...conditions, ...sizes, ...states],
    active: "Size 3",
    hover: "Size 2",
    after: (ctx, geo, time) =>
      drawMiniGhost(ctx, geo, { cells: 1, color: PARTY_TOKEN_PIGMENT }, 14.5, 13.5, "Ilse", time / 1000),
  };
}

/** Many creatures where few have room. */
function crowd(): Scene {
  const names = ["Giant Crab", "Giant Spider", "Creature 7", "Goblin Boss", "Goblin", "Skeleton Archer", "Wolf"];
  const horde = Array.from({ length: 40 }, (_, i) => {
    const [x, y] = [6 + (i % 8) * 1.2, 3 + Math.floor(i / 8) * 1.6];
    return mini(`${names[i % names.length]} ${i + 1}`, Math.round(x), Math.round(y), {
      color: colour(i),
      conds: i % 5 ? [] : [cond("prone")],
    });
  });
  const party = ["Tova", "Ilse", "Wren", "Corin"].map((name, i) => hero(name, 1 + i, 0, i));
  return {
    across: 24,
    minis: [...horde, ...party, mini("Adult Black Dragon", 17, 4, { cells: 3 })],
    active: "Adult Black Dragon",
  };
}

/** Each style as each shape. */
function areas(): Scene {
  const fx = FX_STYLE_IDS.flatMap((style, i) => {
    const [x, y] = [4 + 8 * (i % 5), 4 + 11 * Math.floor(i / 5)];
    return [
      area(style, "circle", 15, x, y),
      area(style, "cone", 15, x - 3, y + 5.5),
      area(style, "cube", 10, x + 2.5, y + 5.5),
      area(style, "line", 30, x - 3, y + 7.7),
    ];
  });
  return { across: 40, fx, hover: fx[0]?.id };
}

/** A fight as a table sees it. */
function fight(): Scene {
  const minis = [
    mini("Black Dragon", 18, 7, { cells: 3 }),
    hero("Tova", 14, 8, 0, { conds: [cond("frightened", 9)] }),
    hero("Ilse", 12, 6, 1, { conc: true }),
    hero("Wren", 17, 12, 2),
    hero("Corin", 10, 9, 3, { hp: 0, conds: [cond("unconscious")] }),
    mini("Giant Crocodile", 4, 9, { cells: 3, color: "#C79A6E" }),
    mini("Lizardfolk 1", 22, 11, { color: "#6FAE8C", conds: [cond("prone")] }),
    mini("Lizardfolk 2", 24, 13, { color: "#6FAE8C", hp: 0 }),
  ];
  const marks = [
    { gx: 14.5, gy: 8.5, cells: 1, kind: "ok" },
    { gx: 12.5, gy: 6.5, cells: 1, kind: "long" },
  ];
  const aim = sanitizeAim({ t: "aim:set", at: { gx: 19.5, gy: 8.5, cells: 3 }, rings: [], marks });
  return {
    across: 32,
    minis,
    active: "Black Dragon",
    aim,
    fx: [area("fire", "circle", 15, 14.5, 3.5), area("fog", "cube", 20, 27, 5)],
  };
}

/** The same fight at night. */
function night(): Scene {
  const lights: Light[] = [
    { id: "l1", kind: "torch", gx: 13, gy: 8.5 },
    { id: "l2", kind: "lantern", gx: 17.5, gy: 12.5 },
    { id: "l3", kind: "fey", gx: 27, gy: 14 },
  ];
  const moving = { dapple: true, motes: true, breath: true };
  return { ...fight(), mood: { ...defaultState(), scene: "maerith", ambiance: moving, lights } };
}

/** Rough and solid ground, and what a creature can reach. */
function ground(): Scene {
  const [d, s]: [Square[], Square[]] = [[], []];
  for (let x = 0; x < 6; x++) for (let y = 0; y < 5; y++) (x % 3 === 2 ? s : d).push([x + 2, y + 2]);
  const cells: [number, number][] = [];
  for (let x = 0; x < 13; x++) for (let y = 0; y < 9; y++) cells.push([x + 11, y + 3]);
  const marks = [
    { gx: 20, gy: 5, cells: 2, kind: "ok" },
    { gx: 23.5, gy: 10.5, cells: 1, kind: "long" },
  ];
  const rings = [{ ft: 5 }, { ft: 30, dashed: true }];
  const aim = sanitizeAim({ t: "aim:set", at: { gx: 17.5, gy: 7.5, cells: 1 }, rings, cells, marks });
  const minis = [hero("Wren", 17, 7, 2), mini("Ogre", 19, 4, { cells: 2 }), mini("Wolf", 23, 10)];
  return { across: 30, terrain: { d, s }, aim, minis };
}

/** A screen being measured against a ruler, and an area about to be placed. */
function calibration(): Scene {
  const sel = area("ice", "cone", 30, 5, 5, 30);
  return { across: 30, calib: true, after: (ctx, geo, time) => drawFxGhost(ctx, geo, sel, time / 1000) };
}

const SCENES: Readonly<Record<string, () => Scene>> = { tokens, crowd, areas, fight, night, ground, calibration };

const forest = await createImageBitmap(await forestPicture());
const ambiance = createAmbiance();
const canvas = document.querySelector("canvas")!;
const ctx = canvas.getContext("2d")!;
const fxLayer = createFxLayer();
let scene = tokens();
const grid: BoardGrid = { on: true, cell: 60, ox: 0, oy: 0, lw: 1.5, alpha: 0.45, color: "#000000" };
const camera = createCamera({
  canvas,
  getSize: () => ({ w: innerWidth, h: innerHeight }),
  getGrid: () => grid,
  getFit: () => innerWidth / (grid.cell * scene.across),
  canPanFrom: () => true,
});
const perf = createPerfMon("dm");

function paint(time: number): void {
  const { devicePixelRatio: dpr, innerWidth: w, innerHeight: h } = window;
  canvas.width = Math.round(w * dpr);
  canvas.height = Math.round(h * dpr);
  ctx.setTransform(dpr, 0, 0, dpr, 0, 0);
  const { across, minis = [], fx = [], active = null, hover = null, terrain, aim, calib = false, mood, after } = scene;
  const geo = camera.geo();
  const board = { fx } as BoardState;
  const stretched = geo.cell * Math.max(1, across / FOREST.across); // beneath every square of the scene
  ctx.drawImage(forest, geo.ox, geo.oy, FOREST.across * stretched, FOREST.down * stretched);
  if (mood) {
    ambiance.render(ctx, w, h, mood, 0.03, time, { overlay: true, noClear: true, geo });
    drawLights(ctx, mood.lights, geo, time);
  }
  drawTerrain(ctx, terrain, geo);
  drawGridLayer(ctx, w, h, grid, geo, calib, true);
  fxLayer.render(ctx, board, geo, time, { hoverId: hover });
  drawMinis(ctx, minis, geo, { activeId: active, hoverId: hover, time, showHidden: true, aim });
  after?.(ctx, geo, time);
}

/** Opens a scene of that name. */
function show(name: string): void {
  scene = (SCENES[name] ?? tokens)();
}

/** Plays a burst in the middle of what can be seen. */
function burst(): void {
  const size = { shape: "circle", sizeFt: 20, scorch: true } as const;
  fxLayer.spawnBurst({ ...area("fire", "circle", 20, scene.across / 2, scene.across / 4), ...size, mode: "burst" });
}

/** Shows a handout as the table does; a phone's lies over the whole screen. */
function give(words: string, place: handout.HandoutPlace = "ho-table"): Element {
  document.querySelector("[role=dialog]")?.remove();
  const img = "assets/marks/map.png";
  const card = handout.handoutCard({ id: "h1", title: "The customs lantern", text: words, img }, place);
  card.querySelector("img")?.setAttribute("src", portrait(1)); // this page has no assets
  document.body.append(card);
  if (place === "ho-table") handout.fitHandout(card);
  card.addEventListener("click", () => card.remove());
  return card;
}
const LETTER =
  "Forty steps are dry. Under the forty-first it burns, green and steady, and the water does not mind it.\n\nWhoever carries it may ask the tide one question.";

const DEEDS: Readonly<Record<string, () => void>> = {
  ...Object.fromEntries(Object.keys(SCENES).map((name) => [name, () => show(name)])),
  "a burst": burst,
  "a handout": () => void give(LETTER),
  "a ping": () => void showPing(innerWidth / 2, innerHeight / 2),
  "+": () => camera.zoomBy(1.25),
  "-": () => camera.zoomBy(0.8),
};
for (const [name, deed] of Object.entries(DEEDS)) {
  const button = document.createElement("button");
  button.textContent = name;
  button.addEventListener("click", deed);
  document.getElementById("scenes")?.append(button);
}

const kit = { BOARD_THEME, ...handout, give, showPing, tokenThumb, portrait, paintLayer, layers: Object.keys(LAYERS) };
export type LayersKit = typeof kit;
Object.assign(globalThis, { kit });

document.body.classList.toggle("plain", location.search.includes("plain"));
show(location.hash.slice(1));
requestAnimationFrame(function next(time) {
  perf.frameStart(time);
  paint(time);
  perf.frameEnd();
  if (!location.search.includes("still")) requestAnimationFrame(next); // the bench paints on its own
});
document.body.dataset.ready = "";
