// The sheet that asks for a name.
import { button, el, h } from "../../core/elements";
import { labelled, textField } from "../../core/fields";
import type { Outcome } from "../../core/outcome";
import { openSheet } from "../shared/shell";

/** What the sheet asks and does. */
export interface NameOptions {
  title: string;
  what?: string; // a word on what the name is for
  name: string; // to begin with
  max: number; // characters
  yes?: string; // "Save"
  missing?: string; // said to an empty name
  ifEmpty?: string; // or taken in its place
  save: (name: string) => Promise<Outcome>; // on a failure the sheet stays and says why
  after?: () => void; // once it is closed
}

/** Asks for a name, on one line and never empty. */
export function nameSheet(opts: NameOptions): void {
  const { title, what, name, max, yes = "Save", missing = "", ifEmpty = "", save, after } = opts;
  openSheet(title, (body, close) => {
    const alert = h("p", { class: "jw-alert", role: "alert", hidden: true });
    const say = (error: string) => {
      alert.textContent = error;
      alert.hidden = false;
    };
    const take = async () => {
      const given = field.value.replace(/\s+/g, " ").trim().slice(0, max).trim() || ifEmpty;
      if (!given) return say(missing);
      const { error } = await save(given);
      if (error) return say(error);
      close();
      after?.();
    };
    const onkeydown = (event: KeyboardEvent) => {
      if (event.key === "Enter" && !event.isComposing) void take();
    };
    const field = textField("Name", name, null, { maxlength: max, onkeydown });
    body.classList.add("jw-stack");
    if (what) body.append(el("p", null, what));
    body.append(
      labelled(field),
      h("div", { class: "jw-row jw-row-end" }, [button("Cancel", close), button(yes, () => void take(), "primary")]),
      alert,
    );
  });
}
