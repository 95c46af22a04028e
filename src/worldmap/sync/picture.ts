// Showing the document's picture. The old one stays, with its fog, until the new one can be drawn.
import type { MapMount } from "../mount";
import { buildMips, dropPicture, fitView, rebuildFog, requestRender, setupFog } from "../view";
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
  requestRender(m);
  m.ui.groups();
}

const addressOf = (path: string) => encodeURI(path).replace(/[?#]/g, encodeURIComponent);

/** Shows the document's picture. One that cannot be decoded gives way to the map before it, or to the empty stage. */
export function loadImage(m: MapMount, path: string): void {
  if (m.img && m.imgPath === path) {
    m.loading = ""; // a picker that the DM has opened over it stays
    rebuildFog(m);
    requestRender(m);
    return;
  }
  if (m.loading === path) return;
  m.loading = path;
  const img = new Image();
  const settle = (show: () => void) => () => {
    if (m.loading !== path || m.destroyed) return;
    m.loading = "";
    if (m.state.image !== path) return;
    show();
    requestRender(m);
  };
  const fail = settle(() => giveWay(m, path));
  try {
    img.src = addressOf(path);
  } catch {
    fail(); // a name that no address can hold
    return;
  }
  img.decode().then(
    settle(() => showPicture(m, path, img)),
    fail,
  );
}

function showPicture(m: MapMount, path: string, img: HTMLImageElement): void {
  dropPicture(m);
  Object.assign(m, { img, imgPath: path });
  buildMips(m);
  if (!setupFog(m)) {
    giveWay(m, path);
    return;
  }
  m.replaced = null;
  fitView(m);
  hideEmpty(m);
  const { naturalWidth: w, naturalHeight: h } = img;
  if (m.state.w === w && m.state.h === h) return;
  Object.assign(m.state, { w, h });
  markDirty(m);
}

/** Puts the map back that a picture was to replace, or says that there is none. */
function giveWay(m: MapMount, path: string): void {
  dropPicture(m);
  const { replaced } = m;
  if (replaced?.path !== path) {
    if (!m.state.w) m.state.image = null; // it never was a map
    showEmpty(m, `Could not load "${path}" — is the file still there?`);
    return;
  }
  const { state, undo, selection, img, imgPath } = replaced;
  Object.assign(m, { state, selection, undoStack: undo, replaced: null, img, imgPath });
  if (img) {
    buildMips(m);
    if (!setupFog(m)) dropPicture(m);
  }
  m.ui.groups();
  markDirty(m); // the switch may have been saved
  showEmpty(m, `Could not load "${path}" — your current map was kept.`);
}
