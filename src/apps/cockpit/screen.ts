// What the table display shows: board or world map, mood, tension, picture, and the word that the evening is recorded.

import { AMB_KEYS, SCENES } from "../../core/board/limits";
import { OUTPUT_RANGES } from "../../core/board/state";
import type { BoardState } from "../../core/board/types";
import type { Recording } from "../../core/bus/answers";
import type { BoardMessage } from "../../core/bus/types";
import { el } from "../../core/elements";
import { type Choices, check, oneOf, slider } from "../../core/fields";
import { followRecording } from "../../core/recording";
import { type Drawn, painted } from "../../core/repaint";
import { capital } from "../../core/words";
import { SCENE_NAMES } from "../../table/ambiance";
import { stepper } from "../shared/parts";
import { line, switchable, three, who } from "./parts";
import { screenPart } from "./players/way";
import { setDmPrefs } from "./prefs";
import { setRecording } from "./requests";
import type { Cockpit } from "./types";

const SHOWS: Choices<BoardState["tableShows"]> = [
  ["board", "The board"],
  ["world", "The world map"],
];

const TENSION_MAX = 8;

const PICTURE = [
  ["brightness", "Brightness"],
  ["saturation", "Colour"],
  ["motion", "Motion"],
  ["mapTint", "Mood on the map"],
] as const;

/** What moves over the board. */
const AIR: Readonly<Record<keyof BoardState["ambiance"], string>> = {
  dapple: "Drifting light",
  motes: "Fireflies",
  breath: "Slow glow",
};

const send = (w: Cockpit, ...board: BoardMessage[]) => w.say(w.desk.commit({ board }));

/** Whether the table shows the board or the world map. */
export const showsChoice = (w: Cockpit): HTMLElement =>
  oneOf("The table shows", SHOWS, w.desk.board.tableShows, (v) => send(w, { t: "tableshow", v }));

/** Mounts the panel. Answers what draws it anew. */
export function mountScreen(host: HTMLElement, w: Cockpit): () => void {
  let recording: Recording = "stopped";
  const record = async (state: Recording) => {
    const answer = await setRecording(state);
    if (answer.ok) recording = state;
    else w.say(`The players were not told: ${answer.error}`);
    repaint();
  };
  const repaint = painted(host, () => draw(w, recording, record));
  followRecording(w.bus, ({ words }) => {
    recording = words ? (words.includes("paused") ? "paused" : "recording") : "stopped";
    repaint();
  });
  return repaint;
}

function draw(w: Cockpit, recording: Recording, record: (state: Recording) => void): Drawn {
  const { scene, doom, ambiance, turnStrip, ...board } = w.desk.board;
  const tension = (by: number) => () => {
    const v = Math.max(0, Math.min(TENSION_MAX, doom + by));
    if (v !== doom) send(w, { t: "doom", v });
  };
  const picture = ([k, name]: (typeof PICTURE)[number]) => {
    const [min, max] = OUTPUT_RANGES[k];
    return line(
      name,
      slider(name, board[k], (v) => send(w, { t: "output", k, v }), { min, max, step: 0.05 }),
    );
  };
  return [
    who("The table shows"),
    showsChoice(w),
    ...screenPart(w),
    el("h3", null, "Mood"),
    three(
      ...SCENES.map((v) =>
        switchable(capital(SCENE_NAMES[v].toLowerCase()), v === scene, () => send(w, { t: "scene", v }), "small"),
      ),
    ),
    line("Tension", stepper(["Less", "More"], doom, tension(-1), tension(1))),
    el("h3", null, "Over the board"),
    check("Whose turn it is", turnStrip, (v) => {
      setDmPrefs({ hidesTurn: !v });
      send(w, { t: "output", k: "turnStrip", v });
    }),
    three(
      ...AMB_KEYS.map((k) =>
        switchable(AIR[k], ambiance[k], () => send(w, { t: "amb:set", k, v: !ambiance[k] }), "small"),
      ),
    ),
    el("h3", null, "Picture"),
    ...PICTURE.map(picture),
    el("h3", null, "Recording"),
    oneOf<Recording>(
      "Recording",
      [
        ["stopped", "Off"],
        ["recording", "On"],
        ["paused", "Paused"],
      ],
      recording,
      record,
    ),
    el("p", "hint", "Kestrelon records nothing itself. This tells everybody that you do."),
  ];
}
