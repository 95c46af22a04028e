// Letters, sketches and price lists: on the table, on all phones, or for some players alone.

import type { ShownHandout } from "../../../core/bus/answers";
import type { MessageOf } from "../../../core/bus/types";
import { newId } from "../../../core/chance";
import { button, el, h } from "../../../core/elements";
import { labelled, oneOf, textArea, textField } from "../../../core/fields";
import { namedLine } from "../../shared/parts";
import { switchable, two, who } from "../parts";
import { readHandouts } from "../requests";
import { roster } from "../roster";
import type { Cockpit } from "../types";
import { picturePart } from "./picture";

type To = Exclude<ShownHandout["to"], "char">;

/** The handout in the form. */
interface Draft {
  id: string;
  title: string;
  text: string;
  img: string;
  to: To;
  chars: string[]; // for "chars"
  isShown: boolean; // the players have it already
}

const blank = (): Draft => ({ id: newId(), title: "", text: "", img: "", to: "both", chars: [], isShown: false });

let draft = blank();
let shown: ShownHandout[] = []; // not taken back, the newest first

/** Reads again what players have. A failed reading keeps what was there. */
export async function readShown(w: Cockpit): Promise<void> {
  const read = await readHandouts();
  if (read.ok) shown = read.handouts.toSorted((a, b) => b.at - a.at);
  else w.say(`The handouts could not be read: ${read.error}`);
  w.paint();
}

/** Follows what lies on the table display, whichever window put it there. */
export function followHandouts(w: Cockpit): void {
  w.bus.on((msg, { catchup }) => {
    if (msg.t === "handout:show" && !catchup && (msg.to === "table" || msg.to === "both")) w.onTable = msg.title;
    else if (msg.t === "handout:clear") w.onTable = null;
    else if (msg.t === "handout:revoke" && shown.some(({ id, title }) => id === msg.id && title === w.onTable))
      w.onTable = null;
    else return;
    w.paint();
  });
}

const nameOf = (charId: string) => roster.characters.find(({ id }) => id === charId)?.name ?? "somebody";

/** Who has a handout, in words. */
function having({ to, char, chars = [] }: ShownHandout): string {
  if (to === "table") return "was on the table";
  if (to === "phones" || to === "both") return "every player has it";
  const names = (char ? [char] : chars).map(nameOf);
  return `${names.join(" and ")} ${names.length === 1 ? "has" : "have"} it`;
}

function show(w: Cockpit): void {
  const { id, title, text, img, to, chars } = draft;
  const isEmpty = !title.trim() && !text.trim() && !img;
  const isForNobody = to === "chars" && !chars.length;
  if (isEmpty || isForNobody) {
    w.say(isEmpty ? "Give it a title, a text or a picture first" : "Say first who gets it");
    return;
  }
  const msg: MessageOf<"handout:show"> = {
    t: "handout:show",
    id,
    title,
    text,
    to,
    ...(img && { img }),
    ...(to === "chars" && { chars }),
  };
  w.bus.send(msg);
  draft.isShown = true;
  const { t: _, _mid, ...kept } = msg;
  shown = [{ ...kept, at: Date.now() }, ...shown.filter((one) => one.id !== id)];
  w.paint();
}

/** The form for a handout, and what players have by now. */
export function handoutsPart(w: Cockpit): HTMLElement[] {
  const on = draft;
  const fresh = () => {
    draft = blank();
    w.paint();
  };
  const takeAllBack = () => {
    w.bus.send({ t: "handout:clear" });
    shown = [];
    w.paint();
  };
  const use = (path: string) => {
    on.img = path;
  };
  const people = roster.characters.map(({ id, name }) => {
    const isIn = on.chars.includes(id);
    const toggle = () => {
      on.chars = isIn ? on.chars.filter((one) => one !== id) : [...on.chars, id];
      w.paint();
    };
    return switchable(name, isIn, toggle, "small");
  });
  const title = textField("Title", on.title, null, {
    maxlength: 80,
    oninput: () => {
      on.title = title.value;
    },
  });
  const text = textArea("Text", on.text, null, {
    rows: 4,
    maxlength: 2000,
    oninput: () => {
      on.text = text.value;
    },
  });
  return [
    who("Handout", "", button("New", fresh, "small")),
    labelled(title),
    labelled(text),
    ...picturePart(w, { id: on.id, img: on.img, alt: "The handout's picture", use }),
    el("h3", null, "Who sees it"),
    oneOf<To>(
      "Who sees it",
      [
        ["table", "Table"],
        ["phones", "Phones"],
        ["both", "Both"],
        ["chars", "Some"],
      ],
      on.to,
      (to) => {
        on.to = to;
        w.paint();
      },
    ),
    ...(on.to === "chars" ? [two(...people)] : []),
    h("div", { class: "row" }, [button(on.isShown ? "Show it again" : "Show it", () => show(w), "primary block")]),
    ...shown.map((one, i) => {
      const back = () => {
        w.bus.send({ t: "handout:revoke", id: one.id });
        shown = shown.filter(({ id }) => id !== one.id);
        w.paint();
      };
      const edit = () => {
        const { id, title = "", text = "", img = "", to, char } = one;
        draft = {
          id,
          title,
          text,
          img,
          to: to === "char" ? "chars" : to,
          chars: one.chars ?? (char ? [char] : []),
          isShown: true,
        };
        w.paint();
      };
      const made = namedLine(
        one.title || "A handout",
        having(one),
        button("Open", edit, "small"),
        button("Take back", back, "small"),
      );
      if (i === 0) made.classList.add("ck-rule");
      return made;
    }),
    ...(shown.length > 1 ? [h("div", { class: "row" }, [button("Take all back", takeAllBack, "small danger")])] : []),
  ];
}
