// The name by which the DM knows this phone.
import { ask } from "../../../../core/bus/ask";
import { $, button, el, row } from "../../../../core/elements";
import { readKey, writeKey } from "../device";
import { toast } from "../sheets";

const NAME_KEY = "jwp_player_name";
const NAME_MAX = 32;
const ANSWER_LIMIT = 8_000; // ms

/** The player's name as last given on this device, at most 32 characters; "" for none. */
export function savedPlayerName(): string {
  return readKey(NAME_KEY) ?? "";
}

let tellNamed = () => {};

/** Settles when the player of this phone gives a name for the first time since the page has loaded. */
export const named = new Promise<void>((done) => {
  tellNamed = done;
});

/** Tells the table who holds this phone. False when it did not arrive; never rejects. */
export async function sendPlayerName(name: string): Promise<boolean> {
  return (await ask("/api/player-name", { name }, ANSWER_LIMIT)).ok; // the next start sends it again
}

/** Asks who is playing; only a change of name (`rename`) can be cancelled. One question at a time. */
export function askPlayerName(rename = false): void {
  if ($("nameGate")) return;
  // A dialog of the browser's own lies over every sheet, whichever of them open and close meanwhile.
  const gate = el("dialog");
  gate.id = "nameGate";
  const title = el("h2", null, rename ? "Change your name" : "Who is playing?");
  title.id = "nameGateTitle";
  gate.setAttribute("aria-labelledby", title.id);

  const field = el("input");
  field.maxLength = NAME_MAX;
  field.value = savedPlayerName();
  field.placeholder = "your name";
  field.ariaLabel = "your name";
  field.setAttribute("autocomplete", "nickname");
  field.enterKeyHint = "done";
  const missing = el("p", "told warn");
  missing.setAttribute("role", "alert");
  const save = button(rename ? "Save" : "Join the table", () => {}, "primary");
  save.type = "submit";

  const form = el("form");
  form.noValidate = true;
  form.append(
    title,
    el("p", null, "Your name, so the DM can tell the phones apart and hand you your character."),
    field,
    missing,
    row(save, ...(rename ? [button("Cancel", () => gate.remove(), "quiet")] : [])),
  );
  form.addEventListener("submit", async (event) => {
    event.preventDefault();
    if (save.disabled) return;
    const name = field.value.replace(/\s+/g, " ").trim().slice(0, NAME_MAX).trim();
    missing.textContent = name ? "" : "type a name first";
    if (!name) return field.focus();
    writeKey(NAME_KEY, name);
    tellNamed();
    save.disabled = true;
    const hasArrived = await sendPlayerName(name);
    gate.remove();
    if (!hasArrived) toast("the table did not get your name - it will try again next time you open the app");
    else if (rename) toast(`The DM now sees this phone as ${name}`);
  });

  // The sheets under it answer to the same keys.
  gate.addEventListener("keydown", (event) => event.stopPropagation());
  gate.addEventListener("close", () => {
    if (rename) gate.remove();
    else if (gate.isConnected) gate.showModal(); // Back closes a dialog even where Escape may not
  });
  gate.addEventListener("cancel", (event) => {
    if (!rename) event.preventDefault();
  });

  gate.append(form);
  document.body.append(gate);
  gate.showModal();
  field.focus();
}
