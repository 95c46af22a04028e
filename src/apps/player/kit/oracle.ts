// The Kit's sections for play without a DM: the oracle with its generators and log, and the library.
import { isRecord } from "../../../character/values";
import { die } from "../../../core/chance";
import { button, card, el, hint, way, ways } from "../../../core/elements";
import { dropDown, labelled, textField } from "../../../core/fields";
import { asText } from "../../../core/read";
import { feel } from "../../../feel/feel";
import { go } from "../../../link/suite";
import { writeKey } from "../app/device";
import { int, loadJson } from "./common";
import { mountCompendium } from "./compendium";
import { GENERATOR_NAMES, generate, makeName, oracleWord, twist } from "./fortune";
import { LIKELY, type NameStyle } from "./tables";

// ---------------------------------------------------------------- the log

/** One line of the log, of which the newest 20 are stored, newest first. */
export interface KitLogEntry {
  k: string; // "Oracle", or the generator's name; at most 30 characters
  text: string; // what was shown, at most 300 characters
  at: number; // when, ms since the epoch
}

const LOG_MAX = 20;

const entryOf = (k: string, text: string, at: number): KitLogEntry => ({
  k: k.slice(0, 30),
  text: text.slice(0, 300),
  at,
});

function readLog(): KitLogEntry[] {
  const stored = loadJson("jwp_oracle_log");
  return (Array.isArray(stored) ? stored : [])
    .flatMap((one) => (isRecord(one) && typeof one.text === "string" ? [{ ...one, text: one.text }] : []))
    .slice(0, LOG_MAX)
    .map((one: { k?: unknown; text: string; at?: unknown }) => entryOf(asText(one.k), one.text, int(one.at, 0)));
}

let log = readLog();
let paintLog = () => {};

function keep(entries: KitLogEntry[]): void {
  log = entries.slice(0, LOG_MAX);
  writeKey("jwp_oracle_log", JSON.stringify(log)); // a full device keeps it until the page closes
  paintLog();
}

const note = (k: string, text: string) => keep([entryOf(k, text, Date.now()), ...log]);

// ---------------------------------------------------------------- the section

/** Where an answer or a result appears; screen readers hear it. */
function output(role: "status" | null): HTMLElement {
  const made = el("div", "kit-said");
  if (role) made.role = role;
  else made.ariaLive = "polite";
  return made;
}

function askCard(): HTMLElement {
  const question = textField("Question (optional)", "", null, { maxlength: 120, placeholder: "Is the gate guarded?" });
  let likely = LIKELY.find(({ t }) => t === 50)!;
  const odds = dropDown(
    "How likely",
    LIKELY.map((one) => [one, `${one.label} (${one.t}%)`] as const),
    likely,
    (one) => {
      likely = one;
    },
  );
  const said = output("status");

  const ask = () => {
    const r = die(100);
    const word = oracleWord(likely.t, r);
    const more = twist();
    said.replaceChildren(
      el("b", null, word),
      ...(more ? [el("p", null, `…${more}`)] : []),
      el("p", "num", `d100 rolled ${r} against ${likely.t} (${likely.label.toLowerCase()})`),
    );
    const asked = question.value.trim();
    note("Oracle", `${asked && `${asked} - `}${word}${more ? `, ${more}` : "."}`);
    feel(r <= likely.t ? "success" : "tap");
  };

  const line = el("div", "kit-ask");
  line.append(labelled(odds), button("Ask", ask, "primary rolls"));
  return card("Ask the oracle", labelled(question), line, said);
}

const STYLES: readonly (readonly [NameStyle, string])[] = [
  ["common", "Common"],
  ["elvish", "Elvish"],
  ["dwarvish", "Dwarvish"],
  ["orcish", "Orcish"],
];

/** Longer results are sentences, and set as such. */
const NAME_MAX = 40;

function generatorsCard(): HTMLElement {
  const said = output(null);
  const show = (kind: string, text: string) => {
    said.replaceChildren(el("span", "lab", kind), el(text.length > NAME_MAX ? "p" : "b", null, text));
    note(kind, text);
    feel("tap");
  };
  let style: NameStyle = "common";
  const styles = dropDown("Name style", STYLES, style, (one) => {
    style = one;
  });
  const names = el("div", "kit-ask");
  names.append(
    labelled(styles),
    button("Name", () => show("Name", makeName(style))),
  );
  const others = el("div", "grid3");
  others.append(...GENERATOR_NAMES.map((kind) => button(kind, () => show(kind, generate(kind)))));
  return card("Generators", names, others, said);
}

function logCard(): HTMLElement {
  const list = el("ul", "kit-log");
  const empty = hint("Answers and generated results collect here.");
  const wipe = button("Clear log", () => keep([]), "quiet");
  paintLog = () => {
    const lines = log.map(({ k, text }) => {
      const line = el("li");
      line.append(el("span", "lab", k), el("span", null, text));
      return line;
    });
    list.replaceChildren(...lines);
    empty.hidden = log.length > 0;
    wipe.disabled = !log.length;
  };
  paintLog();
  return card("This session", empty, list, wipe);
}

/** Fills the Oracle section. */
export function buildOracle(pane: HTMLElement): void {
  pane.append(askCard(), generatorsCard(), logCard());
}

/** Fills the Library section with the compendium, or with why it did not open, and the way to everything else. */
export function buildLibrary(pane: HTMLElement): void {
  const host = el("div");
  const codex = way("Open the Codex", "The whole rules glossary, classes and species too.", () => void go("codex"));
  pane.append(host, card("More rules", ways(codex)));
  try {
    mountCompendium(host);
  } catch (failure) {
    console.error("[kit] compendium not opened", failure);
    host.replaceChildren(
      card("Library", hint("The library could not open on this device. Reload the app and try again.")),
    );
  }
}
