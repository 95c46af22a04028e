// A sheet to write in that loses nothing: however it is left, what was changed can still be saved.
import { button, el, h } from "../../core/elements";
import { openSheet } from "../shared/shell";
import { onLeaving } from "./store";

/** What is written in, and what becomes of it. */
export interface Form<Value> {
  content: readonly HTMLElement[]; // the fields, top to bottom
  read: () => Value; // what they hold now, as plain data
  save: (value: Value) => boolean; // false when it cannot be: then it has said why
  soFar?: SoFar; // for long texts: a phone may end the app while it is out of sight
  remove?: () => Promise<boolean>; // asks whether to delete the record, and does so; false when it stays
  cancel?: true; // offers to leave without saving
  verb?: string; // on the button that saves: "Save"
  enter?: true; // the Enter key saves too, from any field of one line
}

/** Keeps what is not saved yet. */
export interface SoFar {
  keep: () => void; // whenever the app goes out of sight
  drop: () => void; // the sheet is left without saving: all is as it was before
}

/** Opens a form with its buttons at the foot of the sheet. */
export function openEditor<Value>(title: string, form: Form<Value>): void {
  const before = JSON.stringify(form.read());
  const isChanged = () => JSON.stringify(form.read()) !== before;
  let isDone = false;
  let isAside = false;
  const stop = onLeaving(() => {
    if (!form.soFar || !isChanged()) return;
    form.soFar.keep();
    isAside = true;
  });

  const finish = () => {
    isDone = true;
    stop();
    sheet.close();
  };
  const leave = () => {
    stop();
    if (isAside) form.soFar?.drop();
  };
  const save = () => {
    if (form.save(form.read())) finish();
  };
  const foot = h("div", { class: "jw-foot" }, [
    form.remove && button("Delete", () => void form.remove?.().then((isGone) => isGone && finish()), "danger"),
    form.cancel &&
      button("Cancel", () => {
        leave();
        finish();
      }),
    button(form.verb ?? "Save", save, "primary"),
  ]);

  const saveWithEnter = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.isComposing || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault(); // or the key also presses what gets the focus
    save();
  };

  // The same fields again, as they were left.
  const open = () =>
    openSheet(
      title,
      (body) => {
        body.classList.add("jw-stack");
        body.append(...form.content, foot);
        if (form.enter) body.addEventListener("keydown", saveWithEnter);
      },
      {
        wide: true,
        sticky: true,
        onClose: () => {
          if (isDone) return;
          if (isChanged()) ask();
          else leave();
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
          if (form.save(form.read())) stop();
          else sheet = open();
        };
        body.classList.add("jw-stack");
        body.append(
          el("p", "jw-prose", "It was not saved yet."),
          h("div", { class: "jw-row" }, [
            button("Save", then(saveNow), "primary"),
            button("Go on writing", close),
            button("Discard it", then(leave), "danger"),
          ]),
        );
      },
      { onClose: () => next() },
    );
  };

  let sheet = open();
}
