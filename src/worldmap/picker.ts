// Choosing the map's picture, and what to do about a damaged map. Another picture starts a new map, after a second press.
import { humanSize, uploadFile } from "../core/bus/upload";
import { button, el, h, hint, row } from "../core/elements";
import { dropDown, textField } from "../core/fields";
import { asText, isRecord, record } from "../core/read";
import { isConfirmed } from "./confirm";
import { blankState, type WorldMapBackup } from "./document";
import type { ManifestMap, MapMount } from "./mount";
import { hideEmpty, loadImage, loadState, markDirty } from "./sync";
import { drawStatus, dropPicture, hasPicture, requestRender } from "./view";

const or = () => el("p", "hint", "— or —");

/** A line for what went wrong. */
function trouble(text: string) {
  const line = el("p", "told warn", text);
  line.setAttribute("role", "status");
  const say = (words: string) => {
    line.textContent = words;
    line.hidden = !words;
  };
  say(text);
  return { line, say };
}

// ---------------------------------------------------------------- choosing

/** Fills the card with the ways to choose a picture. `error` stands below them; "" for none. */
export function renderPicker(m: MapMount, error: string): void {
  const { line, say } = trouble(error);
  const hasMap = m.state.image !== null;
  const use = (pressed: HTMLButtonElement, path: string, w: number, h: number) => {
    if (m.baseDoc) useMap(m, pressed, path, w, h);
    else say("The map that the table has could not be read yet. Try again in a moment.");
  };
  m.els.card.replaceChildren(
    el("h2", null, hasMap ? "Change the world map" : "Choose a world map"),
    hint(
      "This is the big campaign map the party uncovers as they adventure. Fog hides everything until you reveal it.",
    ),
    listed(m, use, say),
    or(),
    ...uploaded(m, use, say),
    or(),
    ...named(use, say),
    line,
  );
  if (!hasMap) return;
  const keep = () => {
    hideEmpty(m);
    if (m.state.image && !hasPicture(m)) loadImage(m, m.state.image);
  };
  m.els.card.append(
    row(button("Keep current map", keep)),
    hint("Switching to a different image resets reveals, pins and groups (double-press to confirm)."),
  );
}

type Use = (pressed: HTMLButtonElement, path: string, w: number, h: number) => void;
type Say = (words: string) => void;

/** The pictures that the table has. */
function listed(m: MapMount, use: Use, say: Say): HTMLElement {
  let chosen: ManifestMap | null = null;
  const host = el("span", "wm-list");
  const offer = (choices: readonly (readonly [ManifestMap | null, string])[]) =>
    host.replaceChildren(dropDown("Pictures of this table", choices, null, (map) => (chosen = map)));
  offer([[null, "loading asset maps…"]]);
  void loadManifest(m).then((maps) => {
    const words = ({ name, pack, w, h }: ManifestMap) =>
      `${name} (${[pack, w && h && `${w}×${h}`].filter(Boolean).join(", ")})`;
    if (maps.length) offer([[null, "— pick an asset map —"], ...maps.map((map) => [map, words(map)] as const)]);
    else offer([[null, "no asset maps found"]]);
  });
  const pick = button("Use", () => {
    if (chosen) use(pick, chosen.path, chosen.w, chosen.h);
    else say("Pick a map from the list first.");
  });
  return row(host, pick);
}

/** A picture from this computer. */
function uploaded(m: MapMount, use: Use, say: Say): HTMLElement[] {
  const status = h("span", { class: "hint", role: "status" });
  const chooser = h("input", {
    type: "file",
    accept: ".png,.jpg,.jpeg,.webp,.gif",
    hidden: true,
    "aria-label": "Map image",
  });
  const choose = button("Choose an image…", () => chooser.click());
  const offer = button("Use this map");
  const line = row(choose, status);
  chooser.addEventListener("change", async () => {
    const [file] = chooser.files ?? [];
    chooser.value = ""; // the same file can be chosen again
    if (!file) return;
    say("");
    status.textContent = "uploading…";
    choose.disabled = true;
    try {
      const onProgress = (fraction: number) => {
        status.textContent = `${Math.round(100 * fraction)}%`;
      };
      const { path, w, h, size } = await uploadFile(file, { pack: "worldmap", kind: "map-image", onProgress });
      status.textContent = `uploaded ${w && h ? `${w}×${h} · ` : ""}${humanSize(size)}`;
      m.manifestMaps = null;
      if (m.state.image) {
        offer.onclick = () => use(offer, path, w ?? 0, h ?? 0);
        line.append(offer);
      } else use(choose, path, w ?? 0, h ?? 0);
    } catch (failure) {
      status.textContent = "";
      say(`upload failed: ${failure instanceof Error ? failure.message : failure}`);
    } finally {
      choose.disabled = false;
    }
  });
  return [hint("Upload a map image from this computer:"), line, chooser];
}

/** A picture that somebody put into the table's folder. */
function named(use: Use, say: Say): HTMLElement[] {
  const name = textField("File name of the picture", "", null, {
    placeholder: "world.jpg",
    autocomplete: "off",
    spellcheck: "false",
  });
  const load = button("Load", () => {
    const file = name.value.trim().replace(/^[\\/]+/, "");
    if (!file) say("Type the image’s filename first.");
    else if (/[\\/]|\.\./.test(file)) say("Just the filename — the file must sit directly in worldmap\\.");
    else use(load, `worldmap/${file}`, 0, 0);
  });
  const where =
    "Put the picture into the folder “worldmap” among the table server’s data, on the computer that runs it, and type its file name:";
  return [hint(where), row(name, load)];
}

/** Makes a picture the map's. Another one starts a new map; the old one comes back if it cannot be shown. */
function useMap(m: MapMount, pressed: HTMLButtonElement, path: string, w: number, h: number): void {
  if (!path) return;
  const isSwitch = path !== m.state.image;
  if (isSwitch && m.state.image && !isConfirmed(pressed, "Sure? (resets reveals)")) return;
  if (isSwitch) {
    const { state, undoStack: undo, selection, img, imgPath, replaced } = m;
    const isLoading = replaced && replaced.path === state.image; // then the map before that one comes back
    if (isLoading) m.replaced = { ...replaced, path };
    else m.replaced = state.image ? { path, state, undo, selection, img, imgPath } : null;
    Object.assign(m, { state: blankState(), undoStack: [], selection: new Set() });
  }
  m.state.image = path;
  if (w && h) Object.assign(m.state, { w, h });
  dropPicture(m);
  loadImage(m, path);
  m.ui.groups();
  if (w && h) markDirty(m);
  drawStatus(m);
  requestRender(m);
}

/** The table's map pictures, the largest first; none when the list cannot be read. */
async function loadManifest(m: MapMount): Promise<ManifestMap[]> {
  if (m.manifestMaps) return m.manifestMaps;
  const answer = await fetch("assets/manifest.json", { cache: "no-store" }).catch(() => null);
  const { assets } = record(answer?.ok ? await answer.json().catch(() => null) : null);
  const maps = (Array.isArray(assets) ? assets : []).flatMap((asset): ManifestMap[] => {
    if (!isRecord(asset) || asset.kind !== "map-image" || asset.superseded || !asset.path) return [];
    const { path, name, id, pack, w, h } = asset;
    return [{ path: asText(path), name: asText(name || id), pack: asText(pack), w: Number(w) || 0, h: Number(h) || 0 }];
  });
  m.manifestMaps = maps.sort((a, b) => b.w * b.h - a.w * a.h);
  return m.manifestMaps;
}

// ---------------------------------------------------------------- a damaged map

/** Fills the card with the backups to restore, or a fresh start. */
export function showDamaged(m: MapMount, backups: readonly WorldMapBackup[]): void {
  const { line, say } = trouble("");
  const rows = backups.filter(isRecord).map((backup) => {
    const when = backup.when ? new Date(backup.when * 1000).toLocaleString() : asText(backup.name);
    const count = (n: unknown) => Math.floor(Number(n)) || 0;
    const restore = button("Restore", async () => {
      restore.disabled = true;
      const why = await restoreBackup(backup.name);
      restore.disabled = why === null;
      if (why !== null) return say(`Not restored: ${why}`);
      m.loadError = "";
      await loadState(m);
    });
    const words = `${when} · ${count(backup.reveals)} revealed · ${count(backup.pins)} pins`;
    return h("li", { class: "line" }, [el("span", null, words), restore]);
  });
  const anew = button("Choose a new map instead", () => {
    m.loadError = "";
    drawStatus(m);
    renderPicker(m, "");
  });
  m.els.card.replaceChildren(
    el("h2", null, "The world map file is damaged"),
    hint(
      "worldmap/state.json cannot be read, so nothing was loaded and nothing has been changed. The damaged file is kept beside the backups whatever you choose.",
    ),
    hint(rows.length ? "Restore a backup:" : "There are no backups to restore."),
    h("ul", null, rows),
    or(),
    row(anew),
    line,
  );
}

/** Has a backup put back; answers why it was not, or null. */
async function restoreBackup(name: string): Promise<string | null> {
  try {
    const answer = await fetch("/api/worldmap-restore", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ name }),
    });
    const said = record(await answer.json());
    return answer.ok ? null : asText(said.error) || "try again";
  } catch {
    return "the server could not be reached";
  }
}
