// The open adventure judged, and as one text.
import { button, el, h } from "../../core/elements";
import { textArea } from "../../core/fields";
import { type Drawn, keepDrawn } from "../../core/repaint";
import { own } from "../../rules/tables/namemap";
import { confirmSheet, toast } from "../shared/shell";
import type { Adventure } from "./format";
import { type LintFinding, stats } from "./lint";
import { exportLosses } from "./losses";
import { toMarkdown } from "./markdown";
import { problemText } from "./reading";
import { alertLine, CODE, typed } from "./studio/fields";
import { choiceSheet } from "./studiochoice";
import { readWhole } from "./studioedit";
import { openHelp } from "./studiohelp";
import { edited, goTo, openScene, problemsOf, replaceEdited, type StudioView, studio, turnTo } from "./studiostate";

const many = (n: number, thing: string) => `${n} ${thing}${n === 1 ? "" : "s"}`;

/** What is wrong with the adventure, and the way to each place. */
export function viewCheck(): Drawn {
  const adventure = edited();
  if (!adventure) return [];
  const { scenes, endings, checks, fights, words } = stats(adventure);
  const findings = problemsOf();
  const errors = findings.filter(({ level }) => level === "error").length;
  const looks = findings.length - errors;
  const verdict = errors
    ? `${many(errors, "problem")} to fix before it can be played or shared.`
    : `Ready to play.${looks ? ` ${many(looks, "thing")} worth a look.` : ""}`;
  return [
    h("div", { class: "so-page" }, [
      el(
        "p",
        "jw-small",
        `${scenes} scenes · ${endings} endings · ${checks} checks · ${fights} fights · ${words} words`,
      ),
      h("p", { class: errors ? "so-verdict warn" : "so-verdict", role: "status", text: verdict }),
      findings.length > 0 &&
        h(
          "ul",
          { class: "so-found" },
          findings.map((finding) => found(finding, adventure)),
        ),
    ]),
  ];
}

/** Where a fault lies that stands in no scene. */
const VIEW_OF: { [Code in LintFinding["code"]]?: readonly [StudioView, string] } = {
  "unused-flag": ["things", "Items & flags"],
  "unused-item": ["things", "Items & flags"],
  "no-start": ["details", "Details"],
  "bad-start": ["details", "Details"],
  "no-title": ["details", "Details"],
};

function found({ level, code, scene, choice, msg }: LintFinding, adventure: Adventure): HTMLElement {
  const isError = level === "error";
  const elsewhere = VIEW_OF[code];
  const go = button(
    "Go to",
    () => {
      if (scene !== null) openScene(scene);
      else if (elsewhere) goTo({ view: elsewhere[0], editing: false });
      if (scene !== null && choice !== null) choiceSheet(scene, choice);
    },
    "small",
  );
  go.ariaLabel = `Go to ${scene === null ? elsewhere?.[1] : own(adventure.scenes, scene)?.title || scene}`;
  return h("li", { class: isError && "fix" }, [
    el("span", null, isError ? "Fix" : "Look"),
    el("span", null, msg),
    (scene !== null || elsewhere) && go,
  ]);
}

// ---------------------------------------------------------------- as text

/** Faults of a text that are listed. */
const MOST_ERRORS = 15;

/** What was typed and not applied, for whoever looks something up in another view. */
let draft: { id: string; from: string; text: string } | null = null;

const keepText = keepDrawn<Drawn>();

/** The whole adventure as text to edit. Nothing changes until it reads without an error. */
export function viewMarkdown(): Drawn {
  const adventure = edited();
  return adventure ? keepText([adventure, studio.editor], () => asText(adventure)) : [];
}

function asText(adventure: Adventure): Drawn {
  const { id } = adventure;
  const kept = draft?.id === id ? draft : null;
  const from = kept?.from ?? toMarkdown(adventure);
  const how =
    "The whole adventure as Solo Markdown. Edit it here or in any text editor, then apply. Nothing changes unless it reads cleanly.";
  const alert = alertLine();
  const text = textArea("The adventure in Solo Markdown", kept?.text ?? from, null, {
    ...CODE,
    rows: 22,
    ...typed((written) => {
      draft = written === from ? null : { id, from, text: written };
    }),
  });
  const drop = () => {
    draft = null;
    turnTo({});
  };
  const unapplied = h("div", { class: "jw-row" }, [
    el("span", "told", "This is your text as you left it. It is not applied yet."),
    button("Discard it", drop, "small"),
  ]);
  return [
    h("div", { class: "jw-stack" }, [
      el("p", null, how),
      kept && unapplied,
      text,
      alert.el,
      h("div", { class: "jw-row jw-row-end" }, [
        button("Help", openHelp),
        button("Apply", () => void apply(text.value, from, alert.say), "primary"),
      ]),
    ]),
  ];
}

async function apply(text: string, from: string, say: (text: string) => void): Promise<void> {
  const old = edited();
  if (!old) return;
  const { adventure, errors } = readWhole(text, old);
  say((errors ?? []).slice(0, MOST_ERRORS).map(problemText).join("\n"));
  if (!adventure || !(await mayReplace(old, from))) return;
  draft = null;
  replaceEdited(adventure);
  const { sel = null } = studio.editor ?? {};
  turnTo({ sel: sel !== null && own(adventure.scenes, sel) ? sel : adventure.start });
  toast("Applied.", { kind: "ok" });
}

/** Asks where the text never held all of the adventure, or where the adventure has changed since it was written out. */
async function mayReplace(old: Adventure, from: string): Promise<boolean> {
  const losses = exportLosses(old, "markdown");
  if (toMarkdown(old) !== from)
    losses.unshift("The adventure was changed in another view since this text was written out.");
  if (!losses.length) return true;
  const more = losses.length > 3 ? ` And ${losses.length - 3} more.` : "";
  return confirmSheet("Replace the whole adventure?", `${losses.slice(0, 3).join(" ")}${more}`, {
    yes: "Replace",
    danger: true,
  });
}
