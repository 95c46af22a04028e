// Handouts, the texts that players may read, and the world map with its editor.
import { button, el, h, hint } from "../../core/elements";
import { loadLate } from "../../core/late";
import { painted } from "../../core/repaint";
import type { WorldMapHandle } from "../../worldmap/worldmap";
import { mountWaiting } from "./fight";
import { two } from "./parts";
import { showsChoice } from "./screen";
import { openBook } from "./story/book";
import { followHandouts, handoutsPart, readShown } from "./story/handouts";
import { bookPage, type TextsView, textPart } from "./story/texts";
import type { Cockpit } from "./types";

/** Mounts the panel. Answers what draws it anew. */
export function mountStory(host: HTMLElement, w: Cockpit): () => void {
  const view: TextsView = { book: openBook(w.paint), open: null, section: null, find: "" };
  const texts = h("main", { class: "ck-stage ck-book", "aria-label": "The campaign's texts" });
  const world = worldPage(w);
  followHandouts(w);
  w.bus.on((msg) => {
    if (msg.t === "cc:shared" && view.book.doc()) void view.book.read();
  });

  addEventListener("pagehide", () => {
    const field = document.activeElement; // which tells of its text only when it is left
    if (field?.matches("input, textarea") && (host.contains(field) || texts.contains(field)))
      field.dispatchEvent(new Event("change"));
    view.book.leave();
  });

  const openTexts = () => {
    void view.book.read();
    w.cover(texts);
  };
  const toBoard = () => {
    view.open = null;
    w.cover(null);
  };
  const repaintTexts = painted(texts, () => (texts.isConnected ? bookPage(w, view) : []));
  const repaint = painted(host, () => {
    if (texts.isConnected) {
      const text = textPart(w, view);
      if (text) return text;
    }
    const ways = texts.isConnected
      ? [button("Back to the board", toBoard, "small")]
      : [button("What players read", openTexts, "small"), button("World map", world.open, "small")];
    return [...handoutsPart(w), h("div", { class: "ck-rule" }, [two(...ways)])];
  });
  let wasOpen = false;
  return () => {
    const isOpen = w.panel === "story";
    if (isOpen && !wasOpen) void readShown(w);
    wasOpen = isOpen;
    if (isOpen) repaintTexts();
    if (isOpen) repaint();
    world.paint();
  };
}

/** The world map over the whole window, mounted when it is first opened. */
function worldPage(w: Cockpit): { open: () => void; paint: () => void } {
  const waiting = button("", null, "ck-waits");
  const stage = el("div");
  const bar = el("div", "ck-tools");
  const page = h("main", { class: "ck-world", "aria-label": "The world map" }, [waiting, stage, bar]);
  const paintWaiting = mountWaiting(waiting, w);
  const paintBar = painted(bar, () => [
    button("Back to the story", () => w.cover(null)),
    el("span", "end", "The table shows"),
    showsChoice(w),
  ]);
  let map: WorldMapHandle | null = null;

  const mount = async () => {
    try {
      const { initWorldMapDM } = await loadLate(() => import("../../worldmap/worldmap"), "initWorldMapDM");
      map ??= initWorldMapDM(stage, w.bus);
    } catch (failure) {
      console.error("[cockpit] world map unavailable", failure);
      stage.replaceChildren(
        hint("The world map could not be loaded."),
        button("Try again", () => void mount()),
      );
    }
  };
  return {
    open: () => {
      w.cover(page);
      if (map) void map.refresh();
      else void mount();
    },
    paint: () => {
      paintWaiting();
      paintBar();
    },
  };
}
