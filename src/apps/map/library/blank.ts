// The sheet for a plain ground with nothing but the grid on it.
import { newId } from "../../../core/chance";
import { button, el, h } from "../../../core/elements";
import { openSheet, shell, toast } from "../../shared/shell";
import { choice, ink } from "../choice";
import { showMap } from "../layers";
import { byId, SURFACES } from "../pigments";
import { addRecord, GRID_TYPES, updateMap } from "../store";
import type { BlankMap, GridShape, SurfaceId } from "../types";

/** Opens it for a new grid, or to change one. */
export function blankSheet(existing?: BlankMap): void {
  let surface: SurfaceId = existing?.surface ?? "bone";
  let shape: GridShape = existing && existing.grid.type !== "none" ? existing.grid.type : "square";

  const change = async (rec: BlankMap) => {
    const { error } = await updateMap(rec.id, { surface, grid: { ...rec.grid, type: shape } });
    if (error) toast(error, { kind: "warn" });
    shell()?.rerender("maps");
  };
  const make = () => {
    const rec: BlankMap = {
      id: `b${newId()}`,
      name: `${byId(SURFACES, surface).name} grid`,
      kind: "blank",
      surface,
      w: 0,
      h: 0,
      grid: { type: shape, cellPx: 0, offsetX: 0, offsetY: 0, feet: 5 },
      tint: "daylight",
      notes: "",
      created: Date.now(),
    };
    void addRecord(rec).then(({ error }) => error && toast(error, { kind: "warn" }));
    shell()?.rerender("maps");
    void showMap(rec);
  };

  openSheet(existing ? "Change the surface" : "A blank grid", (body, close) => {
    const done = () => {
      close();
      if (existing) void change(existing);
      else make();
    };
    body.classList.add("jw-stack");
    body.append(
      el(
        "p",
        null,
        "For a fight with no map: a plain surface with the calibrated grid on it. Light surfaces project best.",
      ),
      choice(
        "Surface",
        SURFACES.map(({ id, name }) => [id, name] as const),
        surface,
        (id) => {
          surface = id;
        },
        (id) => ink(byId(SURFACES, id).ground),
      ),
      choice("Grid", GRID_TYPES, shape, (type) => {
        shape = type;
      }),
      h("div", { class: "jw-row jw-row-end" }, [
        button("Cancel", close),
        button(existing ? "Save" : "Show it", done, "primary"),
      ]),
    );
  });
}
