// The guided build: one sheet that walks the open character through its steps. It has no copy to work on, so that closing it
// half-way leaves a character that can be used.
import { counted } from "../../../core/words";
import "/styles/build.css";
import { button, el, h, hint, row } from "../../../core/elements";
import { showFocus } from "../../../core/keyboard";
import { fill } from "../../../core/repaint";
import type { BuildIssue, BuildStep, RulesRefs, Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { derived, followed, rulesNow } from "../app/derived";
import { edit } from "../app/edit";
import { hooks } from "../app/hooks";
import { saveNow } from "../app/save";
import { closeSheet, sheet, toast } from "../app/sheets";
import { TERMS } from "./glossary";
import {
  activeSteps,
  carriedAbilityPicks,
  firstOpenStep,
  hereFix,
  issuesOn,
  type StepEntry,
  stepDone,
  stepList,
} from "./order";
import { fillRest } from "./scoring";
import { type Go, missingWords, paintStep } from "./steps";

/** Where the player is. It outlives the sheet's content, which is built anew when a picker over it closes. */
interface Walk {
  at: BuildStep; // by its id: a pick can change the order
  visited: Set<BuildStep>; // where the player has stood, and what lay before the step that the build opened on
  order: string; // all ten steps, as the player last saw them
  scroll: number; // how far down the page of this step, in pixels
}

/**
 * Opens the build on a step, or on the first that the open character has not done; on Review for one that it does not have.
 * Screens call `hooks.openBuild`, which sees to it that the rules are there.
 */
export function openWizard(startStep: BuildStep | null): void {
  const at = startStep ?? firstStep();
  const walk: Walk = { at, visited: new Set(), order: "", scroll: 0 };
  sheet("Guided build", (body) => show(body, walk));
}

function firstStep(): BuildStep {
  try {
    const s = derived();
    if (s) return firstOpenStep(s);
  } catch {
    // The page says that the character cannot be worked out.
  }
  return stepList(char)[0]?.id ?? "review";
}

function show(body: HTMLElement, walk: Walk): void {
  const box = body.closest<HTMLElement>(".sheet");
  box?.classList.add("tall", "wiz");
  box?.parentElement?.classList.add("building");
  const strip = h("div", { class: "strip steps", role: "group", "aria-label": "Steps" });
  let shown: BuildStep | null = null;

  const go = (id: BuildStep) => {
    walk.at = id;
    repaint();
  };
  /** Once the page stands: at its top when it is another one, else where the player was. */
  const settle = () => {
    if (!box?.contains(body)) return;
    const isNew = shown !== walk.at;
    if (isNew && shown) walk.scroll = 0;
    if (box.scrollTop !== walk.scroll) box.scrollTop = walk.scroll;
    const current = strip.querySelector<HTMLElement>('[aria-current="step"]');
    // The field that stands where the pressed button stood must not call up the keyboard.
    if (isNew && shown) current?.focus({ preventScroll: true });
    if (isNew && current)
      strip.scrollLeft = current.offsetLeft - strip.offsetLeft - (strip.clientWidth - current.offsetWidth) / 2;
    shown = walk.at;
    showFocus(); // a key may have moved it since the place was noted
  };
  box?.addEventListener(
    "scroll",
    () => {
      if (body.isConnected && shown === walk.at) walk.scroll = box.scrollTop;
    },
    { passive: true },
  );

  const repaint = followed(
    body,
    (s) => {
      const refs = rulesNow();
      if (!refs) return [hint("loading…")];
      queueMicrotask(settle);
      return page(s, refs, walk, strip, go);
    },
    (why) => [
      hint(
        `This character could not be built from its content (${why}). A content pack may be broken - remove it on the Packs screen.`,
      ),
    ],
  );
}

// ---------------------------------------------------------------- one step

function page(s: Sheet, refs: RulesRefs, walk: Walk, strip: HTMLElement, go: Go): HTMLElement[] {
  const steps = activeSteps(s);
  if (!steps.some(({ id }) => id === walk.at)) walk.at = "review";
  const idx = steps.findIndex(({ id }) => id === walk.at);
  const { id, label } = steps[idx]!;
  followOrder(s, walk, steps.slice(0, idx));

  fill(
    strip,
    steps.map((step) => chip(s, step, step.id === id, go)),
  );
  const pane = el("div", "stack");
  paintStep(pane, refs, s, id, idx === 0, go);
  return [
    strip,
    titleRow(`Step ${idx + 1} of ${steps.length} · ${label}`, id),
    ...state(s, steps, idx, go),
    pane,
    ...importRow(id, idx),
    ...(id === "review" && s.issues.length ? fillRow(s, refs, go) : []),
    navigation(s, steps, idx, walk, go),
  ];
}

function titleRow(title: string, id: BuildStep): HTMLElement {
  const explain = () =>
    sheet("What these words mean", (body) => {
      body.append(
        h(
          "dl",
          { class: "facts" },
          TERMS[id].flatMap(([word, meaning]) => [el("dt", null, word), el("dd", null, meaning)]),
        ),
      );
    });
  return h("div", { class: "row spread titled" }, [hint(title), button("Explain the words", explain, "quiet small")]);
}

/** Tells of an order that has changed since the player last saw it. */
function followOrder({ char }: Sheet, walk: Walk, before: readonly StepEntry[]): void {
  const list = stepList(char);
  const order = list.map(({ id }) => id).join();
  if (!walk.order) for (const { id } of before) walk.visited.add(id);
  else if (walk.order !== order)
    toast(
      list[0]?.id === "race"
        ? "The 2014 printing builds Race first, so the steps are reordered: Race is now step 1."
        : "The 2024 printing builds Class, Background and Race first, so the steps are reordered.",
    );
  walk.order = order;
  walk.visited.add(walk.at);
}

function chip(s: Sheet, { id, label }: StepEntry, isCurrent: boolean, go: Go): HTMLElement {
  const isDone = stepDone(s, id);
  const made = button(label, () => go(id), isDone ? "done" : "todo");
  made.classList.toggle("active", isCurrent);
  made.ariaLabel = isCurrent ? label : `${label}, ${isDone ? "done" : "still to do"}`;
  if (isCurrent) made.setAttribute("aria-current", "step");
  return made;
}

/** What the step still lacks, or that it lacks nothing. */
function state(s: Sheet, steps: readonly StepEntry[], idx: number, go: Go): HTMLElement[] {
  const { id, label } = steps[idx]!;
  const issues = issuesOn(s, id);
  const carried = carriedAbilityPicks(s, id, steps, idx);
  const isWarned = s.warningsAt.some(({ at, unset }) => at === id && !unset);
  const isComplete = !issues.length && id !== "review" && !carried.length && !isWarned;
  const made: HTMLElement[] = isComplete
    ? [el("p", "hint complete", "This step is complete. Change anything you like, or go on.")]
    : issues.slice(0, 1).map((issue) => missing(issue, hereFix(issue.fix, label)));
  if (issues.length > 1)
    made.push(
      h("details", { class: "entry" }, [
        el("summary", null, `+${issues.length - 1} more still to do on this step`),
        ...issues.slice(1).map((issue) => missing(issue, hereFix(issue.fix, label))),
      ]),
    );
  if (carried.length)
    made.push(
      ...carried.map(({ name, missing }) =>
        el(
          "p",
          "missing",
          `${name} also grants an ability increase${missing > 1 ? ` (${missing} of them)` : ""}, and it is not assigned yet. It is assigned on the Abilities step, which you have already passed.`,
        ),
      ),
      button("Assign it on Abilities", () => go("abilities")),
    );
  return made;
}

const missing = (issue: BuildIssue, fix: string) => h("p", { class: "missing" }, missingWords(issue, fix));

// ---------------------------------------------------------------- below the page

function importRow(id: BuildStep, idx: number): HTMLElement[] {
  const { contentPacks } = hooks;
  if (!contentPacks || (idx !== 0 && id !== "review")) return [];
  const why =
    id === "review"
      ? "Missing something? Add a race, class, spell or feat as an .xml compendium or a .json pack."
      : "Missing a race, class, spell or feat? Add your own content — an .xml compendium or a .json pack.";
  const told = hint(why);
  told.classList.add("wide");
  return [row(button("Import content", contentPacks), told)];
}

function fillRow(s: Sheet, refs: RulesRefs, go: Go): HTMLElement[] {
  const told = hint(
    "Picks sensible choices for every one still empty: skills, tools, languages, masteries and ability bonuses, and a species feat. Spells, a subclass and the name stay yours. Change any of it after.",
  );
  told.classList.add("tight");
  return [button("Fill the rest for me", () => fillIn(s, refs, go), "block"), told];
}

function fillIn(s: Sheet, refs: RulesRefs, go: Go): void {
  let made = 0;
  edit((c) => {
    made = fillRest(c, s, refs);
    return made ? undefined : false;
  }, s);
  const open = issuesNow(s).map(({ step }) => step);
  const steps = activeSteps(s);
  const labels = [...new Set(open)].flatMap((id) => steps.find((step) => step.id === id)?.label ?? []).join(", ");
  const filled = `Filled ${counted(made, "pick")}`;
  toast(
    made
      ? `${filled} - ${labels ? `still yours to choose: ${labels}` : "ready to finish"}`
      : `Nothing left that can be filled for you${labels && ` - choose on: ${labels}`}`,
  );
  go(steps.find(({ id }) => open.some((step) => step === id))?.id ?? "review");
}

/** What is missing after an edit; what was missing before it where that cannot be worked out. */
function issuesNow(before: Sheet): readonly BuildIssue[] {
  try {
    return derived()?.issues ?? before.issues;
  } catch {
    return before.issues; // the page itself says so
  }
}

/** Back and on, at the thumb. A step that was passed over comes first. */
function navigation(s: Sheet, steps: readonly StepEntry[], idx: number, walk: Walk, go: Go): HTMLElement {
  const [before, after] = [steps[idx - 1], steps[idx + 1]];
  const skipped = steps.slice(0, idx).find(({ id }) => !walk.visited.has(id) && !stepDone(s, id));
  const made = el("nav", "foot");
  if (before) made.append(button(`‹ ${before.label}`, () => go(before.id)));
  if (!after) made.append(button(s.issues.length ? "Close (unfinished)" : "Finish", finish, "wiz-next"));
  else if (skipped) made.append(button(`${skipped.label} (still to do) ›`, () => go(skipped.id), "wiz-next"));
  else {
    const isDone = !!steps[idx] && stepDone(s, steps[idx].id); // until then, the way on is not the next thing to do
    made.append(button(`${after.label} ›`, () => go(after.id), isDone ? "wiz-next" : "wiz-next early"));
  }
  return made;
}

function finish(): void {
  const s = derived();
  if (s && !s.issues.length)
    edit((c) => {
      c.build = { done: true };
    }, s);
  void saveNow();
  closeSheet();
}
