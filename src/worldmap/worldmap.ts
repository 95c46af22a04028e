// The campaign's world map, in three places. An element is mounted once; hide it and call `refresh` when it shows again.
import "/styles/worldmap.css";
import { el, h } from "../core/elements";
import { type MapBus, type MapElements, newMount } from "./mount";
import { mountGroups } from "./panels";
import { renderPicker, showDamaged } from "./picker";
import { followTable, loadState, showDocument } from "./sync";
import { wireTools } from "./tools";
import { requestRender, watchStage } from "./view";

/** A hold on a mounted map. */
export interface WorldMapHandle {
  refresh: () => Promise<void>; // reads the map again; settles when that is done and never rejects
  destroy: () => void; // stops it; unsaved edits still go out
}

/** The DM's editor. */
export function initWorldMapDM(el: HTMLElement, bus: MapBus | null): WorldMapHandle {
  return initWorldMap(el, bus, true);
}

/** The map on a player's phone. */
export function initWorldMapPlayer(el: HTMLElement, bus: MapBus | null): WorldMapHandle {
  return initWorldMap(el, bus, false);
}

/** The map on the table display: what players see, whatever key the window holds. */
export function initWorldMapTable(
  el: HTMLElement,
  bus: MapBus | null,
  enlarged: () => number = () => 1,
): WorldMapHandle {
  return initWorldMap(el, bus, false, "/api/worldmap?view=player", enlarged);
}

function initWorldMap(
  root: HTMLElement,
  bus: MapBus | null,
  isDM: boolean,
  src = "/api/worldmap",
  enlarged?: () => number,
): WorldMapHandle {
  const m = newMount({ isDM, src, bus: bus?.on ? bus : null, els: buildElements(root, isDM) });
  if (enlarged) m.enlarged = enlarged;
  m.ui.document = () => showDocument(m);
  if (isDM) {
    m.ui.picker = (error) => renderPicker(m, error);
    m.ui.damaged = (backups) => showDamaged(m, backups);
    mountGroups(m);
  }
  const ends = [wireTools(m), watchStage(m), followTable(m)];
  void loadState(m);
  requestRender(m);
  return {
    refresh: () => loadState(m),
    destroy: () => {
      if (m.destroyed) return;
      m.destroyed = true;
      for (const end of ends) end();
    },
  };
}

/** Puts the map's elements into the one that it was given. */
function buildElements(root: HTMLElement, isDM: boolean): MapElements {
  const card = el("div", "wm-card");
  const empty = h("div", { class: "wm-empty" }, [card]);
  const canvas = h("canvas", { role: "img", "aria-label": "The world map" });
  const tip = h("div", { class: "wm-tip", role: "status", hidden: true });
  const editor = isDM
    ? {
        bar: h("div", { class: "wm-bar", role: "toolbar", "aria-label": "World map" }),
        status: h("span", { class: "wm-status", role: "status" }),
        pinEdit: h("div", { class: "wm-pinedit", role: "group", "aria-label": "Pin" }),
        groups: el("div", "wm-groups"),
      }
    : { bar: null, status: null, pinEdit: null, groups: null };
  if (editor.status) editor.bar.append(editor.status);
  const stage = h("div", { class: "wm-stage" }, [canvas, empty, editor.pinEdit, tip]);
  const body = h("div", { class: "wm-body" }, [stage, editor.groups]);
  root.classList.add("wm-root");
  root.replaceChildren(...(editor.bar ? [editor.bar] : []), body);
  return { root, stage, canvas, empty, card, tip, ...editor };
}
