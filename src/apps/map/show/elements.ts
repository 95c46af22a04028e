// The elements of a table view.
import { button, el, h } from "../../../core/elements";
import { icon } from "../../../core/icons";
import { withId } from "../choice";

const SVG = "http://www.w3.org/2000/svg";

/** The curve that lifts a picture's midtones. In sRGB, as pictures are: a filter counts in linear light unless told. */
function gammaFilter(): SVGElement {
  const make = (tag: string, attrs: Readonly<Record<string, string>>, ...kids: Element[]) => {
    const made = document.createElementNS(SVG, tag);
    for (const [name, value] of Object.entries(attrs)) made.setAttribute(name, value);
    made.append(...kids);
    return made;
  };
  const channels = ["feFuncR", "feFuncG", "feFuncB"].map((tag) => make(tag, { type: "gamma" }));
  const filter = make(
    "filter",
    { id: "mpGamma", "color-interpolation-filters": "sRGB", x: "0", y: "0", width: "1", height: "1" },
    make("feComponentTransfer", {}, ...channels),
  );
  return make("svg", { width: "0", height: "0", "aria-hidden": "true", class: "mp-defs" }, filter) as SVGElement;
}

/** A button of the rail, its drawing over its short label. */
export interface RailButton {
  id: string;
  label: string; // its name
  short?: string; // as shown, else the label
  icon: string;
  onTap: () => void;
  isOff?: boolean; // it leads nowhere, and says so when it is pressed
}

function railButton({ id, label, short = label, icon: name, onTap, isOff }: RailButton): HTMLButtonElement {
  const made = withId(id, button(short, onTap));
  made.ariaLabel = made.title = label;
  if (isOff) made.ariaDisabled = "true";
  made.prepend(icon(name));
  return made;
}

/** Everything of a view on a map of that name. */
export function showElements(name: string, rail: readonly RailButton[]): HTMLElement {
  const canvas = (id: string) => h("canvas", { id, "aria-hidden": "true" });
  const edge = withId("mpEdge", button(""));
  edge.ariaLabel = "Show the controls";
  const corner = withId("mpUnlock", button(""));
  corner.ariaLabel = "Map locked. Press and hold for one second to unlock.";
  corner.append(icon("claim"), el("span"));
  corner.hidden = true;
  const root = h(
    "section",
    { id: "mpShow", class: "jw-layer", role: "region", "aria-label": `Showing ${name}`, tabindex: -1 },
    [
      ...["mpMapCv", "mpGridCv", "mpMeasureCv"].map(canvas),
      h("div", { id: "mpSurface", role: "img", "aria-label": `${name} - drag to move, pinch to zoom` }),
      edge,
      h("p", { id: "mpReadout", "aria-live": "polite" }),
      h("aside", { id: "mpPanel", hidden: true }),
      h("nav", { id: "mpRail", "aria-label": "Map controls" }, rail.map(railButton)),
      corner,
      h("p", { id: "mpSay", "aria-live": "polite" }),
    ],
  );
  root.prepend(gammaFilter());
  return root;
}
