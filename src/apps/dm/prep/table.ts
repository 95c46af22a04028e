// A session as it is read at the table, one part open at a time, with its fights ready to run.
import { button, type Child, el, h } from "../../../core/elements";
import { check, labelled, textArea } from "../../../core/fields";
import { openSheet, shell } from "../../shared/shell";
import { runEncounter } from "../fightdesk";
import { monsterWords } from "../markdown";
import { findByName, linkify, linkTo, prose } from "../notebook";
import { exportSheet } from "../prepio";
import { S, save } from "../store";
import type { AfterPlay, CastCard, PrepSession, SavedEncounter } from "../types";
import { editSession } from "./sessionform";

/** Opens a stored session to read from. What is ticked and noted there is kept at once. */
export function openAtTable(session: PrepSession): void {
  const { title, date, sections } = session;
  const { cheat, open, hooks, cast, places, toolbox, cold, pre, after } = sections;
  openSheet(
    title || "Session",
    (body, close) => {
      const leaveFor = (next: () => void) => () => {
        close();
        next();
      };
      const run = (fight: SavedEncounter) => leaveFor(() => void runEncounter(fight));
      const fights = toolbox.flatMap((id) => S.encounters.find((one) => one.id === id) ?? []);
      body.classList.add("jw-stack");
      body.append(
        el("p", "jw-meta", `${date} · AT THE TABLE`),
        h("div", { class: "jw-row" }, [
          button(
            "Edit",
            leaveFor(() => editSession(session)),
          ),
          button("Export or send", () => exportSheet(session)),
        ]),
        h("div", null, [
          part("DM Cheat Sheet", cheat.trim(), cheatSheet(cheat), true),
          part("State at Open", open.trim(), prose(open)),
          part(
            "Hooks",
            hooks.length,
            hooks.flatMap(({ text, anchors, pressure }, i) => [
              h("p", null, [`${i + 1}. `, ...linkify(text)]),
              ...said("Anchors", anchors),
              ...said("Pressure", pressure),
            ]),
          ),
          part("Cast", cast.length, cast.flatMap(person)),
          part(
            "Places",
            places.length,
            places.flatMap(({ name, tags, can }) => [
              el("h4", null, name),
              ...(tags ? [h("p", null, linkify(tags))] : []),
              ...(can ? [h("p", null, linkify(can))] : []),
            ]),
          ),
          part(
            "Encounter Toolbox",
            toolbox.length,
            fights.map((fight) => fightLine(fight, run(fight))),
          ),
          part(
            "Cold Close options",
            cold.length,
            cold.map((image, i) => h("p", null, [`${i + 1}. `, ...linkify(image)])),
          ),
          part(
            "Pre-Decisions",
            pre.length,
            pre.map((decision) => {
              const box = check("", decision.done, (isDone) => {
                decision.done = isDone;
                keep();
              });
              box.append(h("span", null, linkify(decision.text)));
              return h("div", null, [box]);
            }),
          ),
          part("After-Play Notes", true, afterFields(after)),
        ]),
      );
    },
    { wide: true },
  );
}

function keep(): void {
  save("sessions");
  shell()?.rerender("prep");
}

/** A part to open. It says how much is in it, or that there is nothing. */
function part(heading: string, full: string | number | boolean, content: readonly Child[], isOpen = false) {
  return h("details", { class: "dm-part", open: isOpen }, [
    h("summary", null, [
      full ? heading : `${heading} (empty)`,
      typeof full === "number" && full > 0 && el("small", null, full),
    ]),
    h("div", { class: "jw-prose" }, content),
  ]);
}

const cheatSheet = (text: string): HTMLElement[] => [
  text.trim() ? h("div", { class: "dm-cheat" }, prose(text)) : el("p", "jw-meta", "Nothing on the cheat sheet."),
];

/** A word for what follows it; nothing for an empty text. */
const said = (word: string, text: string): HTMLElement[] =>
  text ? [h("p", null, [el("b", null, word), " ", ...linkify(text)])] : [];

const person = ({ name, mannerism, tic, wants, wont, lines, beat }: CastCard): HTMLElement[] => [
  h("h4", null, [findByName(name) ? linkTo(name) : name]),
  ...said("Mannerism", mannerism),
  ...said("Voice", tic),
  ...said("Wants", wants),
  ...said("Won't", wont),
  ...lines.filter(Boolean).map((line) => h("p", null, ["“", ...linkify(line), "”"])),
  ...said("If", beat),
];

function fightLine(fight: SavedEncounter, run: () => void): HTMLElement {
  const { name, exit } = fight;
  const way = button("Run in Fight", run, "primary");
  way.ariaLabel = `Run ${name} in Fight`;
  return h("div", { class: "line named" }, [
    h("span", null, [
      el("b", null, name),
      el("small", null, monsterWords(fight)),
      exit && h("small", null, [el("b", null, "Exit"), " ", ...linkify(exit)]),
    ]),
    way,
  ]);
}

const AFTER: readonly (readonly [keyof AfterPlay, string])[] = [
  ["diverged", "Diverged"],
  ["canon", "New canon"],
  ["threads", "Threads"],
  ["next", "For next session"],
];

/** Written after the game, often on a phone that is put away in the middle of a sentence: each letter is kept. */
const afterFields = (after: AfterPlay): HTMLElement[] => [
  h(
    "div",
    { class: "jw-stack" },
    AFTER.map(([key, name]) =>
      labelled(
        textArea(name, after[key], null, {
          rows: 2,
          maxlength: 8000,
          oninput: ({ target }) => {
            after[key] = (target as HTMLTextAreaElement).value;
            save("sessions");
          },
        }),
      ),
    ),
  ),
];
