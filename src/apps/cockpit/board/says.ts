// The line over the board: what the next tap does, and what can be done with the area or light that is selected.
import { feetLeft } from "../../../combat/rules";
import type { Fx, Light } from "../../../core/board/types";
import { button, h, iconButton } from "../../../core/elements";
import { findById } from "../../../core/read";
import { fxStyleMeta } from "../../../table/effects";
import { LIGHT_TYPES } from "../../../table/lights";
import { turnOf } from "../people";
import { moveTo } from "../tokens";
import type { Cockpit } from "../types";
import { areaAt, turned } from "./aim";
import { take } from "./hand";
import { selectedThing } from "./stage";

const HUES = [
  ["Green", "#7df0c0"],
  ["Blue", "#7db8f0"],
  ["Violet", "#c08df0"],
  ["Rose", "#f08db0"],
  ["Gold", "#f0cf7d"],
] as const;

const TURN = 15;

/** Two buttons that turn something. */
const turners = (turn: (by: 1 | -1) => void) => [
  iconButton("turnleft", "Turn it to the left", () => turn(-1)),
  iconButton("turnright", "Turn it to the right", () => turn(1)),
];

/** The line, or null when there is nothing to say. */
export function saying(w: Cockpit): HTMLElement | null {
  const { hand, desk } = w;
  const line = (...content: (Node | string)[]) => h("div", { class: "ck-says", role: "status" }, content);
  const done = () => button("Done", () => take(w, null), "small");
  const commit = (text: string, ...board: NonNullable<Parameters<typeof desk.commit>[0]["board"]>) =>
    w.say(desk.commit({ text, board }));
  if (hand?.does === "place") {
    const { name, hidden } = hand.msg.mini;
    return line(`Tap the board: ${name}${hidden ? ", hidden" : ""}`, done());
  }
  if (hand?.does === "gather") return line("Tap where the heroes stand", done());
  if (hand?.does === "deploy") return line(`Tap where they stand: ${hand.name}`, done());
  if (hand?.does === "walk") {
    const mini = findById(desk.board.minis, hand.by);
    if (!mini) return null;
    const { to } = hand;
    const force = () => {
      const deed = to && moveTo(mini.id, to, desk.scene(), true);
      take(w, null);
      if (deed && typeof deed !== "string") w.say(desk.commit(deed));
    };
    const turn = turnOf(mini, desk.scene());
    const left = turn ? `, ${feetLeft(turn)} ft left` : "";
    return line(
      `Tap where ${mini.name} goes${left}`,
      ...(to ? [button("Put it there anyway", force, "small")] : []),
      done(),
    );
  }
  if (hand?.does === "aim" && hand.area) {
    const isRound = areaAt(hand, desk.board)?.shape === "circle";
    const buttons = isRound ? [] : turners((by) => take(w, turned(hand, by, desk.scene())));
    return line(`Tap where ${hand.opt.name} goes`, ...buttons, done());
  }
  if (hand) {
    const names = hand.picks.flatMap((id) => findById(desk.board.minis, id)?.name ?? []);
    const { name } = hand.opt;
    return line(names.length ? `${name} is for ${names.join(", ")}` : `Tap whom ${name} is for`, done());
  }

  const thing = selectedThing(w);
  if (thing?.kind === "fx" && w.tool === "areas") return areaLine(thing.one);
  if (thing?.kind === "light" && w.tool === "lights") return lightLine(thing.one);
  if (w.onTable === null) return null;
  const clear = () => w.bus.send({ t: "handout:clear", to: "table" });
  return line(`On the table: ${w.onTable || "a handout"}`, button("Take it off", clear, "small"));

  function areaLine({ id, style, sizeFt, shape, rot }: Fx): HTMLElement {
    const turn = (by: 1 | -1) => commit("An area is turned.", { t: "fx:rot", id, rot: (rot + by * TURN + 360) % 360 });
    return line(
      `${fxStyleMeta(style).label}, ${sizeFt} ft ${shape}`,
      ...(shape === "cone" || shape === "line" ? turners(turn) : []),
      button("Remove", () => commit("An area is removed.", { t: "fx:del", id }), "small"),
    );
  }

  function lightLine({ id, kind, color }: Light): HTMLElement {
    const type = LIGHT_TYPES.find((one) => one.id === kind);
    const hues = HUES.map(([name, hue]) => {
      const choice = button("", () => commit("A light changes its colour.", { t: "light:update", id, color: hue }));
      choice.ariaLabel = name;
      choice.ariaPressed = `${hue === color?.toLowerCase()}`;
      choice.style.setProperty("--hue", hue);
      return choice;
    });
    return line(
      type?.label ?? "Light",
      ...(type?.colorable ? [h("span", { class: "ck-hues", role: "group", "aria-label": "Its colour" }, hues)] : []),
      button("Remove", () => commit("A light is put out.", { t: "light:del", id }), "small"),
    );
  }
}
