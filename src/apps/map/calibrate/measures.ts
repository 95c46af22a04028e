// Three ways to measure a screen, each with its controls.
import { button, el, h, iconButton } from "../../../core/elements";
import { numberField, oneOf, shownSlider } from "../../../core/fields";
import { clamp } from "../../../core/geo";
import { screenSize } from "../calib";
import { withId } from "../choice";
import {
  CARD_MM,
  cardBoxHeight,
  cardBoxWidth,
  PPI_MAX,
  PPI_MIN,
  ppiFromCard,
  ppiFromDiagonal,
  ppiFromRuler,
  rulerSpacing,
  validPpi,
} from "../scale";
import type { CalibrationMethod } from "../types";

/** What the tab is at, until the page closes. */
export interface Measuring {
  method: CalibrationMethod; // shown
  ppi: number; // as the card's box and the ruler's marks are drawn now
  unit: "in" | "cm"; // of the ruler
  diagonal: string; // as typed
}

/** What is measured with. */
export interface Measure {
  nodes: HTMLElement[];
  read: () => number | null; // px an inch, if it comes to any
}

/** Where a measure is drawn. */
export interface Bench {
  width: number; // px that it may take
  say: (text: string) => void; // what it comes to
  redraw: () => void; // after another unit
}

const FINE = 0.2; // px an inch

const one = (n: number) => n.toFixed(1);

/** A slider over px an inch with two buttons for the last steps; `changed` also hears of the first value. */
function ppiSlider(m: Measuring, name: string, id: string, max: number, limit: number, changed: () => void) {
  const top = Math.ceil(max * 10) / 10;
  const set = (ppi: number) => {
    m.ppi = clamp(ppi, PPI_MIN, limit);
    changed();
  };
  const slide = shownSlider(name, m.ppi, one, (ppi) => set(Math.min(ppi, max)), {
    id,
    min: PPI_MIN,
    max: top,
    step: 0.1,
  });
  const follow = (ppi: number) => {
    set(ppi);
    const field = slide.querySelector("input")!;
    field.value = `${m.ppi}`;
    field.ariaValueText = slide.querySelector("output")!.textContent = one(m.ppi);
  };
  const step = (words: string, by: number) =>
    withId(
      `mpCal${words}`,
      button(words, () => follow(m.ppi + by)),
    );
  const fine = h("div", { class: "jw-row" }, [
    el("span", "jw-label", "Fine"),
    step("Smaller", -FINE),
    step("Larger", FINE),
  ]);
  return { nodes: [slide, fine], follow };
}

// ---------------------------------------------------------------- a bank card

/** The largest inch at which a card fits a width: upright, with its short side across. */
export const largestFor = (width: number) => Math.min(PPI_MAX, ppiFromCard(width, true));

function byCard(m: Measuring, { width, say }: Bench): Measure {
  const max = Math.max(PPI_MIN, largestFor(width));
  m.ppi = clamp(m.ppi, PPI_MIN, max);
  /** It lies across as long as there is room, then it is turned. */
  const isUpright = () => cardBoxWidth(m.ppi, false) > width;

  const how = el("p");
  const handle = withId("mpCardHandle", iconButton("corner", "Drag to size the box; arrow keys nudge it"));
  const box = h("div", { id: "mpCardBox", class: "mp-card" }, [
    h("span", { role: "img", "aria-label": "A box to match to a bank card", text: "85.60 x 53.98 mm card" }),
    handle,
  ]);
  const show = () => {
    const upright = isUpright();
    const across = cardBoxWidth(m.ppi, upright);
    box.style.width = `${across.toFixed(2)}px`;
    box.style.height = `${cardBoxHeight(m.ppi, upright).toFixed(2)}px`;
    const where = upright ? " (upright here, short side across)." : ".";
    const text = `Hold any bank card or ID card flat against the glass with its corner in the box's top-left corner. Make the box exactly the size of the card${where}`;
    if (how.textContent !== text) how.textContent = text;
    const side = (upright ? CARD_MM.h : CARD_MM.w).toFixed(2);
    say(`Box ${one(across)} px across = ${side} mm, so ${one(m.ppi)} px per inch.`);
  };
  const { nodes, follow } = ppiSlider(m, "Card size", "mpCardRange", max, max, show);

  handle.addEventListener("pointerdown", (event) => {
    event.preventDefault();
    handle.focus({ preventScroll: true });
    handle.setPointerCapture(event.pointerId);
    const upright = isUpright();
    const start = cardBoxWidth(m.ppi, upright) - event.clientX;
    const move = ({ clientX }: PointerEvent) => follow(ppiFromCard(start + clientX, upright));
    handle.addEventListener("pointermove", move);
    handle.addEventListener("lostpointercapture", () => handle.removeEventListener("pointermove", move), {
      once: true,
    });
  });
  handle.addEventListener("keydown", (event) => {
    const by = { ArrowRight: FINE, ArrowUp: FINE, ArrowLeft: -FINE, ArrowDown: -FINE }[event.key];
    if (!by) return;
    event.preventDefault();
    follow(m.ppi + by);
  });
  show();
  return { nodes: [how, box, ...nodes], read: () => m.ppi };
}

// ---------------------------------------------------------------- a ruler

function byRuler(m: Measuring, { width, say, redraw }: Bench): Measure {
  const room = width - 8;
  const strip = h("div", { id: "mpRuler", class: "mp-ruler", role: "img", "aria-label": "On-screen ruler marks" });
  strip.style.width = `${width}px`;
  const mark = (at: number, length: number, number?: number) => {
    const made = el("i", null, number);
    made.style.left = `${at}px`;
    made.style.setProperty("--length", `${length}px`);
    return made;
  };
  const show = () => {
    const spacing = rulerSpacing(m.ppi, m.unit);
    const marks: HTMLElement[] = [];
    const parts = m.unit === "in" ? 4 : 2;
    const whole = Math.floor(room / spacing);
    for (let i = 0; i <= whole; i++) {
      marks.push(mark(i * spacing, 30, i));
      for (let part = 1; i < whole && part < parts; part++) {
        marks.push(mark((i + part / parts) * spacing, m.unit === "in" && part === 2 ? 20 : 12));
      }
    }
    strip.replaceChildren(...marks);
    const unit = m.unit === "in" ? "inch" : "cm";
    say(`Marks ${one(spacing)} px apart = 1 ${unit}, so ${one(m.ppi)} px per inch.`);
  };
  const units = oneOf<Measuring["unit"]>(
    "Ruler units",
    [
      ["in", "Inches"],
      ["cm", "Centimetres"],
    ],
    m.unit,
    (unit) => {
      m.unit = unit;
      redraw();
    },
  );
  for (const [at, unit] of ["in", "cm"].entries()) units.children[at]!.id = `mpRulerUnit-${unit}`;
  const max = Math.max(PPI_MIN, Math.min(PPI_MAX, ppiFromRuler(room, m.unit)));
  const { nodes } = ppiSlider(m, "Mark spacing", "mpRulerRange", max, PPI_MAX, show);
  show();
  const how =
    "Lay a ruler along the marks below, its zero on the first mark, and move the slider until the numbered marks sit on the ruler's.";
  return { nodes: [el("p", null, how), units, strip, ...nodes], read: () => m.ppi };
}

// ---------------------------------------------------------------- the screen's diagonal

function byDiagonal(m: Measuring, { say }: Bench): Measure {
  const size = screenSize();
  const read = () => {
    const ppi = ppiFromDiagonal(size.w, size.h, Number.parseFloat(m.diagonal));
    return validPpi(ppi) ? ppi : null;
  };
  const show = () => {
    const ppi = read();
    const across = Math.round(Math.hypot(size.w, size.h));
    if (ppi) say(`${across} px across the diagonal / ${Number.parseFloat(m.diagonal)} in = ${one(ppi)} px per inch.`);
    else say(m.diagonal ? "That size does not fit this screen - check the number." : "");
  };
  const field = numberField("Diagonal in inches", null, null, {
    ...{ id: "mpDiagonal", inputmode: "decimal", min: 1, max: 400, step: 0.1 },
    oninput: () => {
      m.diagonal = field.validity.badInput ? "?" : field.value;
      show();
    },
  });
  field.value = m.diagonal;
  show();
  const how =
    "Type the size of the screen, corner to corner, in inches - the number the maker gives (10.1, 11, 55). For a projector, measure the projected picture's diagonal on the table.";
  return {
    nodes: [
      el("p", null, how),
      h("label", { class: "field" }, [el("span", null, "Diagonal in inches"), field]),
      el("p", "jw-meta", `This screen: ${size.w} x ${size.h} px`),
    ],
    read,
  };
}

/** Each way with what it is called. */
export const MEASURES: Readonly<
  Record<CalibrationMethod, { name: string; draw: (m: Measuring, on: Bench) => Measure }>
> = {
  card: { name: "Bank card", draw: byCard },
  ruler: { name: "Ruler", draw: byRuler },
  diagonal: { name: "Screen size", draw: byDiagonal },
};
