// A session as it is read at the table, one part open at a time, with its fights ready to run.
import { button, type Child, el, h } from "../../../core/elements";
import { check, labelled, textArea } from "../../../core/fields";
import { openSheet, shell } from "../../shared/shell";
import { runEncounter } from "../fightdesk";
import { monsterWords } from "../markdown";
import { findByName, linkify, linkTo, prose } from "../notebook";
import { exportSheet } from "../prepio";
import { S, save } from "../store";
import type { AfterPlay, CastCard, PrepDecision, PrepSession, SavedEncounter } from "../types";
import { editSession } from "./sessionform";

/** Opens a stored session to read from. What is ticked and noted there is kept at once. */
export function openAtTable(session: PrepSession): void {
  const { title, date } = session;
  openSheet(
    title || "Session",
    (body, close) => {
      const leaveFor = (next: () => void) => () => {
        close();
        next();
      };
      const edit = leaveFor(() => editSession(session));
      body.classList.add("jw-stack");
      body.append(
        el("p", "jw-meta", `${date} · AT THE TABLE`),
        h("div", { class: "jw-row" }, [button("Edit", edit), button("Export or send", () => exportSheet(session))]),
        h(
          "div",
          null,
          partsOf(session, (fight) => leaveFor(() => void runEncounter(fight))),
        ),
      );
    },
    { wide: true },
  );
}

function partsOf({ sections }: PrepSession, running: (fight: SavedEncounter) => () => void): HTMLElement[] {
  const { cheat, open, hooks, cast, places, toolbox, cold, pre, after } = sections;
  const fights = toolbox.flatMap((id) => S.encounters.find((one) => one.id === id) ?? []);
  const gone = toolbox.length && !fights.length ? [el("p", "jw-meta", "Its encounters were deleted.")] : [];
  const numbered = (text: string, i: number) => h("p", null, [`${i + 1}. `, ...linkify(text)]);
  const cheatSheet = cheat.trim()
    ? h("div", { class: "jw-prose dm-cheat" }, prose(cheat))
    : el("p", "jw-meta", "Nothing on the cheat sheet.");
  return [
    part("DM Cheat Sheet", cheat.trim() !== "", [cheatSheet], true),
    part("State at Open", open.trim() !== "", [page(prose(open))], !cheat.trim() && open.trim() !== ""),
    part("Hooks", hooks.length, [
      page(
        hooks.flatMap(({ text, anchors, pressure }, i) => [
          numbered(text, i),
          ...said("Anchors", anchors),
          ...said("Pressure", pressure),
        ]),
      ),
    ]),
    part("Cast", cast.length, [page(cast.flatMap(person))]),
    part("Places", places.length, [
      page(
        places.flatMap(({ name, tags, can }) => [
          el("h3", null, name),
          ...[tags, can].filter(Boolean).map((text) => h("p", null, linkify(text))),
        ]),
      ),
    ]),
    part("Encounter Toolbox", fights.length || gone.length > 0, [
      ...fights.map((fight) => fightLine(fight, running(fight))),
      ...gone,
    ]),
    part("Cold Close options", cold.length, [page(cold.map(numbered))]),
    part("Pre-Decisions", pre.length, [page(pre.map(decisionLine))]),
    part("After-Play Notes", true, [afterFields(after)]),
  ];
}

/** A part to open. It says how much is in it, or that there is nothing. */
function part(heading: string, full: number | boolean, content: readonly HTMLElement[], isOpen = false): HTMLElement {
  return h("details", { class: "dm-part", open: isOpen }, [
    h("summary", null, [
      full ? heading : `${heading} (empty)`,
      typeof full === "number" && full > 0 && el("small", null, full),
    ]),
    ...content,
  ]);
}

/** Text to be read. */
const page = (content: readonly Child[]): HTMLElement => h("div", { class: "jw-prose" }, content);

/** A word for what follows it; nothing for an empty text. */
const said = (word: string, text: string): HTMLElement[] =>
  text ? [h("p", null, [el("b", null, word), " ", ...linkify(text)])] : [];

const person = ({ name, mannerism, tic, wants, wont, lines, beat }: CastCard): HTMLElement[] => [
  h("h3", null, [findByName(name) ? linkTo(name) : name]),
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
  way.setAttribute("aria-description", name);
  return h("div", { class: "line named" }, [
    h("span", null, [
      el("b", null, name),
      el("small", null, monsterWords(fight)),
      exit && h("small", null, [el("b", null, "Exit"), " ", ...linkify(exit)]),
    ]),
    way,
  ]);
}

function decisionLine(decision: PrepDecision): HTMLElement {
  const box = check("", decision.done, (isDone) => {
    decision.done = isDone;
    save("sessions");
    shell()?.rerender("prep");
  });
  box.append(h("span", null, linkify(decision.text)));
  return h("div", null, [box]);
}

const AFTER: readonly (readonly [keyof AfterPlay, string])[] = [
  ["diverged", "Diverged"],
  ["canon", "New canon"],
  ["threads", "Threads"],
  ["next", "For next session"],
];

/** Written after the game, often on a phone that is put away in the middle of a sentence: each letter is kept. */
const afterFields = (after: AfterPlay): HTMLElement =>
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
  );
