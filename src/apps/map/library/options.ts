// What can be done with one map.
import { button, el } from "../../../core/elements";
import type { Outcome } from "../../../core/outcome";
import { openSendSheet } from "../../shared/linkui";
import { confirmSheet, openSheet, shell, toast } from "../../shared/shell";
import { alignMap, showMap } from "../layers";
import { toLink } from "../linkmap";
import { nameSheet } from "../namesheet";
import { addScene, removeMap, scenes, updateMap, updateScene } from "../store";
import type { MapRecord } from "../types";
import { blankSheet } from "./blank";

/** How large a map is, or that nobody knows yet. */
export function sizeLine({ kind, w, h, grid }: MapRecord): string {
  if (kind === "blank") return "blank grid";
  const { cellPx } = grid;
  if (!cellPx) return `${w} x ${h} px · grid not aligned`;
  return `${Math.round(w / cellPx)} x ${Math.round(h / cellPx)} squares`;
}

/** Says how something went, and shows the library as it is now. */
function tell({ error }: Outcome, done: string): void {
  toast(error ?? done, { kind: error ? "warn" : "ok" });
  shell()?.rerender("maps");
}

/** Opens a map's options. */
export function mapSheet(rec: MapRecord): void {
  const { name, kind, notes } = rec;
  openSheet(name, (body, close) => {
    const offer = (label: string, onTap: () => void, cls = "") => body.append(button(label, onTap, `block ${cls}`));
    /** Another screen follows. */
    const leave = (next: () => void) => () => {
      close();
      next();
    };
    body.classList.add("jw-stack");
    body.append(el("p", "jw-meta", sizeLine(rec) + (kind === "sample" ? " · sample map" : "")));
    if (notes) body.append(el("p", null, notes));
    offer(
      "Show on the table",
      leave(() => void showMap(rec)),
      "primary",
    );
    if (kind === "blank") {
      offer(
        "Change the surface",
        leave(() => blankSheet(rec)),
      );
    } else {
      const align = rec.grid.cellPx ? "Align the grid again" : "Align the grid";
      offer(
        align,
        leave(() => void alignMap(rec)),
      );
    }
    offer(
      "Rename",
      leave(() => rename(rec)),
    );
    if (kind !== "blank") offer("Send to another device", () => void send(rec, close));
    offer(
      "Add to a scene",
      leave(() => sceneSheet(rec)),
    );
    offer(
      kind === "sample" ? "Remove from the library" : "Delete",
      leave(() => void remove(rec)),
      "danger",
    );
  });
}

async function remove({ id, name, kind }: MapRecord): Promise<void> {
  const question =
    kind === "sample"
      ? 'The sample map leaves the library. "Put back the sample maps" brings it back.'
      : "The map and its picture are deleted from this device and from every scene. This cannot be undone.";
  if (!(await confirmSheet(`Delete ${name}?`, question, { yes: "Delete", danger: true }))) return;
  tell(await removeMap(id), `Deleted ${name}.`);
}

async function send(rec: MapRecord, close: () => void): Promise<void> {
  toast(`Getting ${rec.name} ready to send...`);
  const made = await toLink(rec);
  if (!made.ok) return toast(made.error, { kind: "warn" });
  close();
  openSendSheet(made.env, { appId: "map", to: [], codeOk: false });
}

function rename({ id, name }: MapRecord): void {
  nameSheet({
    title: "Rename",
    name,
    max: 80,
    missing: "A map needs a name.",
    save: (given) => updateMap(id, { name: given }),
    after: () => shell()?.rerender("maps"),
  });
}

/** Asks for the scene that a map is to join. */
function sceneSheet({ id, name }: MapRecord): void {
  openSheet(`Add ${name} to a scene`, (body, close) => {
    body.classList.add("jw-stack");
    if (!scenes().length) {
      body.append(el("p", null, "No scenes yet. A scene is the maps for one session, in order."));
    }
    for (const scene of scenes()) {
      const isIn = scene.items.includes(id);
      const add = async () => {
        const written = await updateScene(scene.id, { items: [...scene.items, id] });
        close();
        tell(written, `Added to ${scene.name}.`);
      };
      const made = button(`${isIn ? "Already in" : "Add to"} ${scene.name}`, () => void add(), "block");
      made.disabled = isIn;
      body.append(made);
    }
    const begin = async () => {
      const made = await addScene(`Session ${scenes().length + 1}`);
      if (!made.ok) return toast(made.error, { kind: "warn" });
      const { scene } = made;
      const written = await updateScene(scene.id, { items: [id] });
      close();
      tell(written, `Made ${scene.name}.`);
    };
    body.append(button("New scene with this map", () => void begin(), "primary block"));
  });
}
