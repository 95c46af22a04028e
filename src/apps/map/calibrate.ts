// The Calibrate tab: measuring the screen with a card, a ruler or its diagonal.
import { newId } from "../../core/chance";
import { button, el, h } from "../../core/elements";
import { oneOf } from "../../core/fields";
import type { Outcome } from "../../core/outcome";
import type { Drawn } from "../../core/repaint";
import { namedLine } from "../shared/parts";
import { confirmSheet, shell, toast } from "../shared/shell";
import * as calib from "./calib";
import { MEASURES, type Measure, type Measuring } from "./calibrate/measures";
import { withId } from "./choice";
import { nameSheet } from "./namesheet";
import { readout, validPpi } from "./scale";
import { profiles, removeProfile, saveProfile, setActive } from "./store";
import type { CalibrationMethod, CalibrationProfile } from "./types";

const measuring: Measuring = { method: "card", ppi: 0, unit: "in", diagonal: "" };

const redraw = () => shell()?.rerender("calibrate");

/** Everything in the tab, as wide as its pane is now. */
export function draw(): Drawn {
  const force = calib.current();
  measuring.ppi ||= force.ppi;
  const made = h("div", { class: "mp-true" }, [inForce(force), bench(), saved(force)]);
  made.style.setProperty("--ppi", `${force.ppi}`);
  return [made];
}

/** First what holds now, against something that can be measured. */
function inForce(force: calib.CalibrationInForce): HTMLElement {
  const what = force.calibrated
    ? "Hold a ruler to the square: each side should be exactly one inch. If not, calibrate again below."
    : "Not calibrated: this square is a guess at an inch. Calibrate below so a map's squares fit 28 mm minis.";
  const square = h("div", {
    id: "mpCheckSquare",
    class: "mp-inch",
    role: "img",
    "aria-label": "A check square that should measure one inch on each side",
  });
  square.append(el("span", null, "1 in"));
  return h("section", { id: "mpCalCheck", class: "jw-stack" }, [
    el("h2", "jw-h2", "On this screen"),
    withId("mpCalState", el("p", null, calib.describe(force))),
    h("div", { class: "mp-check" }, [square, withId("mpCalReadout", el("p", "mp-said", readout(1, force.calibrated)))]),
    el("p", null, what),
    el("p", "jw-meta", `Display ${force.key}`),
  ]);
}

// ---------------------------------------------------------------- measuring

/** How wide a card or a ruler may be drawn: from the text's edge to the pane's. */
function benchWidth(): number {
  const pane = shell()?.pane("calibrate");
  const width = pane?.clientWidth || innerWidth;
  const edge = pane ? Number.parseFloat(getComputedStyle(pane).paddingLeft) : 16;
  // Beside the other column: see mp-true in map.css.
  const column = matchMedia("(min-width: 900px)").matches ? ((width - 2 * edge - 40) * 1.2) / 2.2 : width - edge;
  return Math.max(200, column - 2);
}

function bench(): HTMLElement {
  const result = h("p", { id: "mpCalResult", class: "mp-said", "aria-live": "polite" });
  const say = (text: string) => {
    result.textContent = text;
  };
  const measure = MEASURES[measuring.method].draw(measuring, { width: benchWidth(), say, redraw });
  const ways = Object.entries(MEASURES).map(([method, { name }]) => [method as CalibrationMethod, name] as const);
  const methods = oneOf("Calibrate with", ways, measuring.method, (method) => {
    measuring.method = method;
    redraw();
  });
  for (const [at, [method]] of ways.entries()) methods.children[at]!.id = `mpCalM-${method}`;
  const note =
    'A projector\'s inch changes with its distance from the table, so each set-up gets its own profile - "Projector, 2 m" - and you pick it here before the game.';
  return h("section", { class: "jw-stack jw-card" }, [
    el("h2", "jw-h2", "Calibrate"),
    methods,
    h("div", { id: "mpCalWork", class: "jw-stack" }, measure.nodes),
    result,
    h("div", { class: "jw-row" }, [
      withId(
        "mpCalSave",
        button("Save for this screen", () => void save(measure), "primary"),
      ),
      withId(
        "mpCalSaveProjector",
        button("Save as a projector", () => askProjector(measure)),
      ),
    ]),
    el("p", "jw-meta", note),
  ]);
}

function askProjector(measure: Measure): void {
  nameSheet({
    title: "Save as a projector",
    what: "Name this set-up so you can pick it again: where the projector stands, how high.",
    name: "Projector",
    max: 40,
    ifEmpty: "Projector",
    save: async (name) => {
      void save(measure, name);
      return { ok: true };
    },
  });
}

/** Saves what was measured: for this screen, or as a projector's set-up of that name. */
async function save(measure: Measure, projector?: string): Promise<void> {
  const ppi = measure.read();
  if (!validPpi(ppi)) return toast("Set the size first.", { kind: "warn" });
  const display = calib.current().key;
  const own = projector === undefined && profiles().find((p) => p.display === display && !p.projector);
  const profile: CalibrationProfile = {
    ...(own || { id: `p${newId()}`, name: projector ?? "This screen", created: Date.now() }),
    ...{ ppi, method: measuring.method, display, projector: projector !== undefined },
  };
  const { error } = await saveProfile(profile, display);
  if (error) return toast(error, { kind: "warn" });
  const news = `Saved: ${profile.name}, ${ppi.toFixed(1)} px per inch. 1 square = 1.00 in on this screen.`;
  toast(news, { kind: "ok" });
  measuring.ppi = ppi;
  redraw();
  // Once it is drawn.
  requestAnimationFrame(() => document.getElementById("mpCalCheck")?.scrollIntoView({ block: "start" }));
}

// ---------------------------------------------------------------- what was kept

function saved(force: calib.CalibrationInForce): HTMLElement {
  const none = "None yet. The first one you save is used on this screen from then on.";
  const list = profiles().map((p) => h("li", null, [profileLine(p, p === force.profile)]));
  return h("section", { class: "jw-stack" }, [
    el("h2", "jw-h2", "Saved calibrations"),
    list.length ? h("ul", { id: "mpProfiles", class: "jw-list" }, list) : el("p", null, none),
  ]);
}

function profileLine(p: CalibrationProfile, isInUse: boolean): HTMLElement {
  const { name, ppi, method, display } = p;
  const how = Object.hasOwn(calib.METHOD_NAMES, method) ? calib.METHOD_NAMES[method] : method;
  const what = el("span", "num", `${ppi.toFixed(1)} px/in · ${how} · ${display}`);
  const act = (label: string, onTap: () => void, cls: string) => {
    const made = button(label, onTap, cls);
    made.ariaLabel = `${label} ${name}`;
    return made;
  };
  return namedLine(
    isInUse ? `${name} - in use` : name,
    what,
    isInUse ? null : act("Use", () => void use(p), "small"),
    act("Delete", () => void remove(p), "small danger"),
  );
}

/** Says how a change went, and shows what holds now. */
function tell({ error }: Outcome, done: string | null): void {
  if (error ?? done) toast(error ?? done, { kind: error ? "warn" : "ok" });
  redraw();
}

async function use({ id, name, ppi }: CalibrationProfile): Promise<void> {
  const written = await setActive(calib.current().key, id);
  if (validPpi(ppi)) measuring.ppi = ppi;
  tell(written, `Using ${name} on this screen.`);
}

async function remove({ id, name }: CalibrationProfile): Promise<void> {
  const question =
    "This calibration is forgotten. Maps on this screen go back to an estimate until you calibrate again.";
  if (!(await confirmSheet(`Delete ${name}?`, question, { yes: "Delete", danger: true }))) return;
  tell(await removeProfile(id), null);
}
