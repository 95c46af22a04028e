// A sheet to write in that loses nothing: however it is left, what was changed can still be saved.
import { button, el, h } from "../../core/elements";
import { openSheet } from "../shared/shell";

/** What is written in, and what becomes of it. */
export interface Form<Value> {
  content: readonly HTMLElement[]; // the fields, top to bottom
  read: () => Value; // what they hold now, as plain data
  save: (value: Value) => boolean; // false when it cannot be: then it has said why
  remove?: () => Promise<boolean>; // asks whether to delete the record, and does so; false when it stays
  cancel?: true; // offers to leave without saving
  verb?: string; // on the button that saves: "Save"
}

/** Opens a form with its buttons at the foot of the sheet. */
export function openEditor<Value>(title: string, form: Form<Value>): void {
  const before = JSON.stringify(form.read());
  let isDone = false;

  const finish = () => {
    isDone = true;
    sheet.close();
  };
  const save = () => {
    if (form.save(form.read())) finish();
  };
  const foot = h("div", { class: "jw-foot" }, [
    form.remove && button("Delete", () => void form.remove?.().then((isGone) => isGone && finish()), "danger"),
    form.cancel && button("Cancel", finish),
    button(form.verb ?? "Save", save, "primary"),
  ]);

  // The same fields again, as they were left.
  const open = () =>
    openSheet(
      title,
      (body) => {
        body.classList.add("jw-stack");
        body.append(...form.content, foot);
      },
      {
        wide: true,
        sticky: true,
        onClose: () => {
          if (!isDone && JSON.stringify(form.read()) !== before) ask();
        },
      },
    );

  const ask = () => {
    let next: () => void = () => {
      sheet = open();
    };
    openSheet(
      "Save what you changed?",
      (body, close) => {
        const then = (act: () => void) => () => {
          next = act;
          close();
        };
        const saveNow = () => {
          if (form.save(form.read())) isDone = true;
          else sheet = open();
        };
        body.classList.add("jw-stack");
        body.append(
          el("p", "jw-prose", "It was not saved yet."),
          h("div", { class: "jw-row" }, [
            button("Save", then(saveNow), "primary"),
            button("Go on writing", close),
            button(
              "Discard it",
              then(() => {}),
              "danger",
            ),
          ]),
        );
      },
      { onClose: () => next() },
    );
  };

  let sheet = open();
}
