// Showing the document's picture. The old one stays until the new one is decoded, which shows once all of its fog is made.
import { closePicture, type Picture } from "../../core/picture";
import type { MapMount } from "../mount";
import { inSlices, type Steps } from "../slices";
import {
  buildMips,
  clampView,
  dropNames,
  dropPicture,
  dropPulled,
  fitView,
  prepareNames,
  readPicture,
  rebuildFog,
  requestRender,
  setupFog,
} from "../view";
import { markDirty } from "./save";

/** The words of a viewer's card while there is no map, and while the table cannot show it. */
const NOT_YET =
  "The world map has not been revealed yet — the DM has not chosen one. It will appear here the moment they do.";

/** Lays the card for "no map" over the stage: in the editor the picker, with `message` as its error. */
export function showEmpty(m: MapMount, message = ""): void {
  m.els.empty.classList.add("on");
  if (m.isDM) m.ui.picker(message);
  else sayOnCard(m, NOT_YET);
}

/** Fills a viewer's card. */
export function sayOnCard({ els: { card } }: MapMount, words: string): void {
  const heading = document.createElement("h3");
  heading.textContent = "World map";
  const text = document.createElement("p");
  text.textContent = words;
  card.replaceChildren(heading, text);
}

/** Takes away the card that lies over the stage while there is no map. */
export function hideEmpty(m: MapMount): void {
  m.els.empty.classList.remove("on");
}

/** Shows what came in. */
export function showDocument(m: MapMount): void {
  if (m.state.image) loadImage(m, m.state.image);
  else {
    dropPicture(m);
    showEmpty(m);
  }
  void prepareNames(m);
  requestRender(m);
  m.ui.groups();
}

/** Shows the document's picture. One that cannot be decoded gives way to the map before it, or to the empty stage. */
export function loadImage(m: MapMount, path: string): void {
  if (m.img && m.imgPath === path) {
    m.loading = null; // a picker that the DM has opened over it stays
    rebuildFog(m);
    requestRender(m);
  } else if (m.loading?.path !== path) void load(m, path);
}

async function load(m: MapMount, path: string): Promise<void> {
  const loading = { path };
  m.loading = loading;
  const isWanted = () => m.loading === loading && m.state.image === path && !m.destroyed;
  const img = await readPicture(path).catch(() => null);
  if (img && isWanted() && (await makeReady(m, loading, img))) {
    closePicture(m.replaced?.img);
    m.replaced = null;
    hideEmpty(m);
    if (m.state.w === img.w && m.state.h === img.h) return;
    Object.assign(m.state, { w: img.w, h: img.h });
    markDirty(m);
    return;
  }
  closePicture(img);
  if (isWanted()) giveWay(m, path);
  else if (m.loading === loading) m.loading = null;
}

/**
 * Makes all that a picture needs, and shows it only then. Answers false where the device has no room for that, or once another
 * picture is wanted.
 */
async function makeReady(m: MapMount, loading: { path: string }, img: Picture): Promise<boolean> {
  dropPicture(m); // there may not be room for both
  m.loading = loading;
  const { reveals, groups } = m.state;
  let hasFog = false;
  const steps = function* (): Steps {
    yield* buildMips(m, img);
    hasFog = yield* setupFog(m, img);
  };
  const isDone = await inSlices(steps(), () => m.loading === loading && !m.destroyed);
  if (!isDone || !hasFog || m.state.image !== loading.path) return false;
  Object.assign(m, { img, imgPath: loading.path, loading: null });
  if (m.state.reveals !== reveals || m.state.groups !== groups) rebuildFog(m);
  fitView(m);
  requestRender(m);
  m.lifted?.addEventListener("contextrestored", ({ target }) => target === m.lifted && void remake(m, img));
  return true;
}

/** Some phones take the canvases of a page that is out of sight, and give them back empty. */
async function remake(m: MapMount, img: Picture): Promise<void> {
  const { view, imgPath: path } = m;
  m.img = null; // it is still good
  dropNames(m);
  dropPulled(m);
  void prepareNames(m);
  if (!(await makeReady(m, { path }, img))) return;
  m.view = { ...view, fit: m.view.fit };
  clampView(m);
}

/** Puts the map back that a picture was to replace, or says that there is none. */
function giveWay(m: MapMount, path: string): void {
  dropPicture(m);
  requestRender(m);
  const { replaced } = m;
  if (replaced?.path !== path) {
    if (!m.state.w) m.state.image = null; // it never was a map
    showEmpty(m, `Could not load "${path}" — is the file still there?`);
    return;
  }
  const { state, undo, selection, img, imgPath } = replaced;
  Object.assign(m, { state, selection, undoStack: undo, replaced: null });
  if (img) void makeReady(m, { path: imgPath }, img);
  m.ui.groups();
  markDirty(m); // the switch may have been saved
  showEmpty(m, `Could not load "${path}" — your current map was kept.`);
}
