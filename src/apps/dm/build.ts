// The Build tab: the encounter being built, and the campaign's saved ones.
import { el, h } from "../../core/elements";
import { type Drawn, painted, type Repaint } from "../../core/repaint";
import { shell, WIDE, wide } from "../shared/shell";
import { bestiary } from "./bestiary";
import { addToDraft, desk, emptyDraft } from "./build/desk";
import { draftView } from "./build/draft";
import { savedView } from "./build/saved";
import { monsters } from "./data";
import { on } from "./store";

export { receiveEncounter } from "./build/arrive";
export { addToDraft } from "./build/desk";

on("campaign", (isOther) => {
  if (isOther) desk.draft = emptyDraft();
});

globalThis.matchMedia?.(WIDE).addEventListener("change", () => shell()?.rerender("build"));

let redrawDraft: Repaint = () => {};
let redrawSaved: Repaint = () => {};

desk.redraw = (what) => {
  redrawDraft();
  if (what === "all") redrawSaved();
};

let isRated = false; // ratings and experience points come with the bestiary

/** What stands in the tab. */
export function draw(): Drawn {
  const draft = el("div", "jw-stack");
  redrawDraft = painted(draft, draftView());
  const saved = el("section");
  redrawSaved = painted(saved, savedView);
  if (!isRated) {
    void monsters().then((known) => {
      isRated = known.length > 0;
      desk.redraw("all");
    });
  }

  const beasts = wide()
    ? h("section", { class: "dm-find" }, [
        el("h2", "jw-h2 dm-head", "Bestiary"),
        bestiary("Add to the encounter", addToDraft),
      ])
    : null;
  return [h("div", { class: "jw-columns dm-build" }, [beasts, h("section", { class: "jw-stack" }, [draft, saved])])];
}
