// The player's notes, the character's story, and the private line to the DM.
import { NOTES_MAX, normalizeStory, STORY_MAX } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import { pick } from "../../../core/chance";
import { button, card, el, hint } from "../../../core/elements";
import { labelled, textArea } from "../../../core/fields";
import { keepDrawn } from "../../../core/repaint";
import { backgroundTables } from "../../../rules/effects";
import type { Sheet } from "../../../rules/types";
import { bus, char, playerMode } from "../app/app";
import { noteOpen } from "../app/edit";
import { markDirtySilently } from "../app/save";
import { closeSheet, sheet, toast } from "../app/sheets";
import { NOTE_DM_MAX, STORY_FIELDS } from "./fields";

/** A text area whose words go to the character that it was drawn for, letter by letter, so that nothing is lost with the page. */
function writtenArea(
  label: string,
  text: string,
  rows: number,
  max: number,
  write: (c: CharacterRecord, text: string) => void,
): HTMLTextAreaElement {
  const isSame = noteOpen();
  const field = textArea(label, text, null, { rows, maxlength: max });
  field.addEventListener("input", () => {
    if (!char || !isSame()) return;
    write(char, field.value.slice(0, max));
    markDirtySilently(); // no repaint under the typing finger; the save waits for a pause
  });
  return field;
}

/** The card as it stands, with a way to show what another window has written meanwhile. */
const kept = keepDrawn<{ made: HTMLElement; show: (c: CharacterRecord) => void }>();

/**
 * The card "Notes & backstory" of the open character; its element has the id "notesCard". It saves as the player types and
 * never asks for a repaint. For the same character it is the same card again, with whatever is being written in it.
 */
export function notesCard(s: Pick<Sheet, "bg"> | null): HTMLElement {
  if (char) normalizeStory(char);
  const { made, show } = kept([char?.id, s?.bg], () => drawCard(char, s));
  if (char) show(char);
  return made;
}

function drawCard(c: CharacterRecord | null, s: Pick<Sheet, "bg"> | null) {
  const made = card("Notes & backstory");
  made.id = "notesCard";
  if (!c) return { made, show: () => {} };
  const notes = writtenArea("Notes", c.notes, 6, NOTES_MAX, (to, text) => {
    to.notes = text;
  });
  notes.placeholder = "Names, clues, debts, what the DM promised...";
  made.append(labelled(notes));

  const tables = s?.bg ? backgroundTables(s.bg) : {};
  const fields = STORY_FIELDS.map(({ key, label, rows }) => {
    const field = writtenArea(label, c.story[key], rows, STORY_MAX, (to, text) => {
      to.story[key] = text;
    });
    made.append(labelled(field));
    const table = key === "backstory" ? undefined : tables[key];
    if (table) made.append(button(`Suggestions (d${table.die})`, () => suggest(label, table, field), "small"));
    return [field, key] as const;
  });
  if (playerMode() === "hosted") made.append(...dmLine());

  const show = (now: CharacterRecord) => {
    const put = (field: HTMLTextAreaElement, text: string) => {
      if (field.value !== text) field.value = text;
    };
    put(notes, now.notes);
    for (const [field, key] of fields) put(field, now.story[key]);
  };
  return { made, show };
}

/** Rows of the background's table to tap or to roll. */
function suggest(
  label: string,
  { die, rows }: { die: number; rows: readonly string[] },
  field: HTMLTextAreaElement,
): void {
  const add = (row: string) => {
    const before = field.value.trim();
    field.value = (before ? `${before}\n${row}` : row).slice(0, STORY_MAX);
    field.dispatchEvent(new Event("input"));
    closeSheet();
  };
  const roll = () => {
    const n = pick(rows.map((_, i) => i)) ?? 0;
    add(rows[n] ?? "");
    toast(`rolled ${n + 1} on the d${die}`);
  };
  sheet(label, (body) => {
    body.append(
      hint(`From your background. Tap one to add it, or roll the d${die}.`),
      button(`Roll d${die}`, roll, "rolls"),
      ...rows.map((row, i) => button(`${i + 1}. ${row}`, () => add(row), "block telling")),
    );
  });
}

// ---------------------------------------------------------------- the line to the DM

function dmLine(): HTMLElement[] {
  const field = textArea("Message the DM", "", null, {
    rows: 2,
    maxlength: NOTE_DM_MAX,
    placeholder: "I pocket the gem while nobody looks...",
  });
  const send = () => {
    const text = field.value.trim().slice(0, NOTE_DM_MAX);
    if (!text) {
      toast("write the message first");
      return;
    }
    if (!char?.id) return;
    field.value = "";
    sendNoteToDm(char.id, text, () => {
      if (!field.value) field.value = text;
      else if (text.length + field.value.length < NOTE_DM_MAX) field.setRangeText(`${text}\n`, 0, 0, "preserve"); // above the next one, which is being written
    });
  };
  const box = el("div", "apart");
  const shown = labelled(field);
  shown.querySelector("span")!.textContent = "Message the DM (only the DM sees it)";
  box.append(shown);
  return [box, button("Send to the DM", send)];
}

let sent = 0; // of this page
let lost: Map<string, () => void> | null = null; // by message id, what gives the words back

/**
 * Sends the DM a line that nobody else sees; `text` is trimmed and within its limit. When it does not arrive it says so and
 * calls `onLost`, so that the player gets the words back.
 */
export function sendNoteToDm(charId: string, text: string, onLost?: () => void): void {
  if (!lost) {
    const waitingFor = new Map<string, () => void>();
    lost = waitingFor;
    bus.onBridgeError((type, why, msg) => {
      if (type !== "note:dm") return;
      // It may come from within the send, before "sent to the DM".
      setTimeout(() => toast(`your message did not reach the DM - ${why}`, "warn"));
      const id = msg && "id" in msg ? `${msg.id}` : "";
      waitingFor.get(id)?.();
      waitingFor.delete(id);
    });
  }
  sent += 1;
  const id = `nd:${Date.now().toString(36)}${sent.toString(36)}`;
  if (onLost) lost.set(id, onLost);
  bus.send({ t: "note:dm", id, charId, text });
  toast("sent to the DM");
}
