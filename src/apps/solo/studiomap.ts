// The map of an adventure's scenes, in columns by how many choices they lie from the start.
import { button, el, h } from "../../core/elements";
import { type Drawn, keepDrawn } from "../../core/repaint";
import { own } from "../../rules/tables/namemap";
import type { Adventure } from "./format";
import { links, reachable } from "./lint";
import { edited, openScene, problemsOf, studio } from "./studiostate";

/** Places in the map's own units, which are pixels at first. */
export interface SceneMap {
  width: number;
  height: number;
  boxes: Map<string, { column: number; x: number; y: number }>; // by scene id, top left corner
  curves: { from: string; to: string; back: boolean; path: string }[]; // `back`: not to the right; `path`: SVG path data
}

const BOX = { width: 176, height: 46 };
const PITCH = { x: BOX.width + 70, y: BOX.height + 18 };
const MARGIN = 20;

/** Lays the scenes out. A choice that leads to no scene has no curve. */
export function layoutScenes(adventure: Adventure): SceneMap {
  const depths = reachable(adventure);
  const deepest = Math.max(0, ...depths.values());
  const rows: number[] = []; // scenes so far, by column
  const boxes: SceneMap["boxes"] = new Map();
  for (const id of Object.keys(adventure.scenes)) {
    const column = depths.get(id) ?? deepest + 1; // what nothing leads to stands last
    const row = rows[column] ?? 0;
    rows[column] = row + 1;
    boxes.set(id, { column, x: MARGIN + column * PITCH.x, y: MARGIN + row * PITCH.y });
  }
  const curves = [...links(adventure)].flatMap(([from, targets]) =>
    targets.flatMap((to) => {
      const [source, target] = [boxes.get(from), boxes.get(to)];
      return source && target ? { from, to, ...curve(source, target) } : [];
    }),
  );
  return {
    width: 2 * MARGIN + rows.length * PITCH.x,
    height: 2 * MARGIN + Math.max(0, ...rows.filter(Boolean)) * PITCH.y,
    boxes,
    curves,
  };
}

type Box = { column: number; x: number; y: number };

/** From side to side where the story goes on, else from edge to edge. */
function curve(source: Box, target: Box): { back: boolean; path: string } {
  const back = target.column <= source.column;
  const isDown = target.y > source.y;
  const edge = (box: Box, isLower: boolean) => [box.x + BOX.width / 2, box.y + (isLower ? BOX.height : 0)] as const;
  const [x1, y1] = back ? edge(source, isDown) : [source.x + BOX.width, source.y + BOX.height / 2];
  const [x2, y2] = back ? edge(target, !isDown) : [target.x, target.y + BOX.height / 2];
  const half = (x1 + x2) / 2;
  return { back, path: `M${x1},${y1}C${half} ${y1} ${half} ${y2} ${x2},${y2}` };
}

// ---------------------------------------------------------------- drawn

const SVG = "http://www.w3.org/2000/svg";

function shape<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attrs: Readonly<Record<string, string | number>>,
  text = "",
): SVGElementTagNameMap[Tag] {
  const made = document.createElementNS(SVG, tag);
  for (const [name, value] of Object.entries(attrs)) made.setAttribute(name, `${value}`);
  if (text) made.textContent = text;
  return made;
}

const keepMap = keepDrawn<HTMLElement>();

/** The map, to move around in and to open scenes from. It is drawn anew only after a change. */
export function viewMap(): Drawn {
  const adventure = edited();
  if (!adventure) return [];
  const made = keepMap([adventure, problemsOf()], () => drawMap(adventure));
  for (const box of made.querySelectorAll<SVGGElement>("[data-scene]")) {
    box.classList.toggle("open", box.dataset.scene === studio.editor?.sel);
  }
  return [made];
}

function drawMap(adventure: Adventure): HTMLElement {
  const map = layoutScenes(adventure);
  const count = map.boxes.size;
  const how = `${count} scenes, laid out left to right by how many choices they are from the start. Tap a scene to edit it. Drag to move around; use the buttons to zoom.`;
  const drawing = shape("svg", { viewBox: `0 0 ${map.width} ${map.height}`, role: "group" });
  drawing.ariaLabel = `Map of ${count} scenes and their links`;
  const flaws = new Map(problemsOf().map(({ scene, code }) => [`${code} ${scene}`, code]));
  drawing.append(
    ...map.curves.map(({ path, back }) => shape("path", { d: path, ...(back && { class: "back" }) })),
    ...[...map.boxes].map(([id, place]) =>
      sceneBox(id, place, adventure, flaws.has(`dead-end ${id}`), flaws.has(`unreachable ${id}`)),
    ),
  );
  const frame = h("div", { class: "so-map" });
  frame.append(drawing);
  const camera = moving(frame, drawing, map, adventure.id);
  return h("div", { class: "jw-stack" }, [
    el("p", null, how),
    h("p", { class: "jw-small" }, [
      h("span", { class: "so-key" }, [el("i", "marked"), "marked: nothing leads there, or no way out"]),
      h("span", { class: "so-key" }, [el("i", "ending"), "double rule: an ending"]),
    ]),
    frame,
    h("div", { class: "jw-row" }, [
      button("Zoom in", () => camera.zoom(1 / 1.3)),
      button("Zoom out", () => camera.zoom(1.3)),
      button("Show all", camera.showAll),
    ]),
  ]);
}

const LONGEST = 22; // characters of a title that fit

function sceneBox(id: string, { x, y }: Box, adventure: Adventure, isDead: boolean, isLost: boolean): SVGGElement {
  const { title, end, choices } = own(adventure.scenes, id)!;
  const isStart = id === adventure.start;
  const what = end ?? `${choices.length} choice${choices.length === 1 ? "" : "s"}`;
  const box = shape("g", { tabindex: 0, role: "button", "data-scene": id });
  if (isDead || isLost) box.classList.add("marked");
  const facts = [isStart && "the start", end && "an ending", isDead && "no way out", isLost && "nothing leads here"];
  box.ariaLabel = [title, ...facts.filter(Boolean)].join(", ");
  box.append(shape("rect", { x, y, ...BOX }));
  if (end) box.append(shape("rect", { x: x + 3, y: y + 3, width: BOX.width - 6, height: BOX.height - 6 }));
  const letters = [...title];
  box.append(
    shape(
      "text",
      { x: x + 10, y: y + 20 },
      letters.length > LONGEST ? `${letters.slice(0, LONGEST - 1).join("")}…` : title,
    ),
    shape(
      "text",
      { x: x + 10, y: y + 37 },
      `${isStart ? "start · " : ""}${what}${isDead ? " · no way out" : isLost ? " · unreached" : ""}`,
    ),
  );
  return box;
}

// ---------------------------------------------------------------- moved

/** So far a press may move and still open a scene, in the map's units. */
const STILL = 6;
const LEAST = { width: 200, height: 150 };

/** Where the author was on the map, in its units, and how large it showed, in pixels. */
interface Camera {
  id: string; // of the adventure
  view: { x: number; y: number; width: number; height: number };
  size: { width: number; height: number }; // 0 until it has shown
}

let camera: Camera | null = null;

const newCamera = (id: string): Camera => ({
  id,
  view: { x: 0, y: 0, width: 360, height: 400 },
  size: { width: 0, height: 0 },
});

/**
 * Lets the map be dragged and zoomed, and its scenes be opened. Dragged, the drawing moves as a whole: to lay hundreds of texts
 * out anew takes a phone longer than a frame.
 */
function moving(
  frame: HTMLElement,
  drawing: SVGSVGElement,
  map: SceneMap,
  id: string,
): { zoom: (by: number) => void; showAll: () => void } {
  if (camera?.id !== id) camera = newCamera(id);
  const { view, size } = camera;
  let scale = 0; // pixels to a unit
  let press: { x: number; y: number; from: { x: number; y: number } } | null = null;
  let isDrag = false;

  const look = () => {
    const fits = Math.min(size.width / view.width, size.height / view.height) || 1;
    if (fits !== scale) {
      scale = fits;
      drawing.setAttribute("width", `${map.width * scale}`);
      drawing.setAttribute("height", `${map.height * scale}`);
    }
    const left = size.width / 2 - (view.x + view.width / 2) * scale;
    const top = size.height / 2 - (view.y + view.height / 2) * scale;
    drawing.style.transform = `translate(${left}px, ${top}px)`;
  };
  const zoom = (by: number) => {
    const width = Math.max(LEAST.width, Math.min(view.width * by, 1.5 * map.width));
    const height = Math.max(LEAST.height, Math.min(view.height * by, 1.5 * map.height));
    view.x += (view.width - width) / 2;
    view.y += (view.height - height) / 2;
    Object.assign(view, { width, height });
    look();
  };
  const showAll = () => {
    Object.assign(view, { x: 0, y: 0, width: map.width, height: map.height });
    look();
  };

  // At true size first; a phone that is turned keeps the size of the letters.
  new ResizeObserver(([entry]) => {
    const { width = 0, height = 0 } = entry?.contentRect ?? {};
    if (!width || !height) return; // out of sight
    if (size.width) {
      view.width *= width / size.width;
      view.height *= height / size.height;
    } else Object.assign(view, { width, height });
    Object.assign(size, { width, height });
    look();
  }).observe(frame);
  look(); // in its size before it is laid out for the first time

  frame.addEventListener("pointerdown", ({ clientX, clientY, isPrimary }) => {
    if (!isPrimary) return;
    press = { x: clientX, y: clientY, from: { x: view.x, y: view.y } };
    isDrag = false;
  });
  frame.addEventListener("pointermove", ({ clientX, clientY, pointerId, isPrimary, buttons }) => {
    if (!buttons) press = null; // let go elsewhere
    if (!press || !isPrimary) return;
    const [dx, dy] = [(clientX - press.x) / scale, (clientY - press.y) / scale];
    if (!isDrag && Math.abs(dx) + Math.abs(dy) > STILL) {
      isDrag = true;
      frame.setPointerCapture(pointerId);
    }
    view.x = press.from.x - dx;
    view.y = press.from.y - dy;
    look();
  });
  const letGo = () => {
    press = null;
    setTimeout(() => {
      isDrag = false; // after the click that the release may bring
    });
  };
  frame.addEventListener("pointerup", letGo);
  frame.addEventListener("pointercancel", letGo);
  frame.addEventListener(
    "wheel",
    (event) => {
      event.preventDefault();
      zoom(event.deltaY > 0 ? 1.15 : 1 / 1.15);
    },
    { passive: false },
  );

  const open = ({ target }: Event) => {
    const id = target instanceof Element && target.closest<SVGGElement>("[data-scene]")?.dataset.scene;
    if (id && !isDrag) openScene(id);
  };
  frame.addEventListener("click", open);
  frame.addEventListener("focusin", ({ target }) => {
    const box =
      target instanceof SVGElement && target.matches(":focus-visible") && map.boxes.get(target.dataset.scene ?? "");
    if (!box) return;
    const isInView =
      box.x >= view.x &&
      box.y >= view.y &&
      box.x + BOX.width <= view.x + view.width &&
      box.y + BOX.height <= view.y + view.height;
    if (isInView) return;
    view.x = box.x + (BOX.width - view.width) / 2;
    view.y = box.y + (BOX.height - view.height) / 2;
    look();
  });
  frame.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    open(event);
  });
  return { zoom, showAll };
}
