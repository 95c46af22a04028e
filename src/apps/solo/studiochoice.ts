// The sheet that edits one choice, with its check or its fight, what it takes and what it does.
import { button, h } from "../../core/elements";
import { type Choices, labelled, oneOf, textField, toggle } from "../../core/fields";
import { own } from "../../rules/tables/namemap";
import { openSheet } from "../shared/shell";
import { changed } from "./app/state";
import { monsterExists } from "./content";
import { type AdventureChoice, type AdventureEffect, MAX } from "./format";
import { effectsText, parseEffects } from "./grammar";
import { alertLine, CODE, into, scenePicker, typed, withAlert } from "./studio/fields";
import { type ChoiceForm, formOf, saveChoice } from "./studiochoice/form";
import { checkPart, fightPart, NEW } from "./studiochoice/parts";
import { edit, edited, touch, whenJudged } from "./studiostate";

/** A field for a list of effects. Hands on each list that reads without a fault; `ok` says whether the text now does. */
export function effectsField(
  label: string,
  list: readonly AdventureEffect[],
  onChange: (list: AdventureEffect[]) => void,
): { el: HTMLElement; ok: () => boolean } {
  const alert = alertLine();
  let known = effectsText(list);
  const read = (text: string) => {
    if (text === known) {
      alert.say("");
      return true;
    }
    const { effects, errors } = parseEffects(text);
    alert.say(errors.join(" "));
    if (errors.length) return false;
    known = text;
    onChange(effects);
    return true;
  };
  const field = textField(label, known, read, {
    ...CODE,
    placeholder: "item +brass-key; gold +10; hp -1d4 (cold water)",
  });
  const what = 'Separate effects with ";". item +id, flag +id, gold +10, xp +50, hp -1d6, cond +poisoned.';
  return { el: withAlert(field, alert, what), ok: () => read(field.value) };
}

const KINDS: Choices<ChoiceForm["kind"]> = [
  ["go", "Just go"],
  ["check", "Roll a check"],
  ["fight", "Start a fight"],
];

/** Opens the editor of a choice; index -1 for a new one. Nothing changes before "Done", or while a field is wrong. */
export function choiceSheet(sceneId: string, index: number): void {
  const adventure = edited();
  const scene = own(adventure?.scenes, sceneId);
  const was = scene?.choices[index] ?? null;
  if (!adventure || !scene || (index >= 0 && !was)) return;
  const form = structuredClone(formOf(was, sceneId, Object.keys(adventure.scenes)[0] ?? ""));

  openSheet(
    was ? "Edit choice" : "New choice",
    (body, close) => {
      const alert = alertLine();
      const isKind = new Map<ChoiceForm["kind"], HTMLElement>([
        ["check", checkPart(form, adventure)],
        ["fight", fightPart(form, adventure)],
      ]);
      const showKind = () => {
        for (const [kind, group] of isKind) group.hidden = kind !== form.kind;
      };
      showKind();
      const effects = effectsField("Effects when it succeeds", form.effects ?? [], into(form, "effects"));
      const change = (what: (choices: AdventureChoice[], at: number) => void) => {
        edit((now) => {
          const choices = own(now.scenes, sceneId)?.choices ?? [];
          const at = was ? choices.indexOf(was) : -1;
          if (at >= 0) what(choices, at);
        });
        close();
      };
      const remove = () => change((choices, at) => void choices.splice(at, 1));
      const up = () => change((choices, at) => void choices.splice(at - 1, 2, choices[at]!, choices[at - 1]!));
      let isBusy = false;
      const done = async () => {
        if (isBusy) return;
        isBusy = true;
        const canJudge = form.kind === "fight" && (await whenJudged());
        isBusy = false;
        const now = edited();
        if (!now || !body.isConnected) return; // closed meanwhile
        const filled = effects.ok() ? form : { ...form, effects: null };
        const errors = saveChoice(now, sceneId, was, filled, (name) => !canJudge || monsterExists(name));
        alert.say(errors.join("\n"));
        if (errors.length) return alert.el.scrollIntoView({ block: "center" });
        touch();
        changed();
        close();
      };
      body.classList.add("jw-stack");
      body.append(
        labelled(
          textField("What the hero does", form.label, null, {
            maxlength: MAX.label,
            placeholder: "Wade out to the bell",
            ...typed(into(form, "label")),
          }),
        ),
        oneOf("What happens", KINDS, form.kind, (kind) => {
          form.kind = kind;
          showKind();
        }),
        scenePicker("Goes to (on success or victory)", adventure, form.to, into(form, "to"), { after: NEW }),
        ...isKind.values(),
        labelled(
          textField("Needs (optional)", form.needs, null, {
            ...CODE,
            placeholder: "item brass-key & !flag alarm",
            ...typed(into(form, "needs")),
          }),
          'item id, !item id, flag id, !flag id, gold 5, skill Athletics 2 - joined with & or "or".',
        ),
        labelled(
          textField("Shown while it is not met (optional)", form.why, null, {
            maxlength: MAX.why,
            placeholder: "Needs the brass key",
            ...typed(into(form, "why")),
          }),
        ),
        toggle("Hide it until it is met", form.isHidden, into(form, "isHidden")),
        effects.el,
        alert.el,
        h("div", { class: "jw-row jw-row-end" }, [
          was && button("Delete", remove, "danger"),
          index > 0 && button("Move up", up),
          button("Done", () => void done(), "primary"),
        ]),
      );
    },
    { wide: true },
  );
}
