// Handing things and coins to another player's character. The table's server moves them between both sheets at once; this
// phone asks, and changes its own sheet only by the grant that comes back.

import type { InventoryEntry } from "../../../character/types";
import type {
  CoinTransfer,
  ItemTransfer,
  TransferReply,
  TransferRequest,
  TransferTarget,
  TransferTargets,
} from "../../../core/bus/answers";
import { ask, type Refused } from "../../../core/bus/ask";
import { newId } from "../../../core/chance";
import { button, el, hint } from "../../../core/elements";
import { check, numberField } from "../../../core/fields";
import type { Outcome } from "../../../core/outcome";
import { listOf } from "../../../gear/grantwords";
import { contentsDeep } from "../../../gear/inventory";
import { isContainer } from "../../../rules/tables";
import { char, storeCapabilities } from "../app/app";
import { saveNow } from "../app/save";
import { closeSheet, sheet, toast } from "../app/sheets";
import { applyGrant } from "./grants";
import { stillHeld } from "./use";

// ---------------------------------------------------------------- asking

/** Whether giving is offered: only at a table. */
export function canGive(): boolean {
  return storeCapabilities().id === "hosted" && !!char?.id;
}

/** Why the table moved nothing, in its own words if it has any. */
const refusal = ({ status, words, error }: Refused): Outcome<never> => ({
  ok: false,
  error: status && !words ? `HTTP ${status}` : error,
});

/** Who may receive something, without the open character. */
export async function loadTargets(): Promise<Outcome<{ targets: TransferTarget[] }>> {
  const answer = await ask<TransferTargets>("/api/transfer-targets");
  if (!answer.ok) return refusal(answer);
  const { targets } = answer.said;
  const listed = Array.isArray(targets) ? targets : [];
  return { ok: true, targets: listed.filter((one) => one?.id && one.id !== char?.id) };
}

/**
 * Saves the open character, asks for the transfer and applies the grant that comes back. A failure changes nothing here: if
 * only the answer was lost, the grant still comes over the bus.
 */
export async function postTransfer(body: TransferRequest): Promise<Outcome> {
  await saveNow(); // the table moves what the player sees
  const answer = await ask<TransferReply>("/api/transfer", body);
  if (!answer.ok) return refusal(answer);
  if (answer.said.grant) applyGrant(answer.said.grant);
  return { ok: true };
}

// ---------------------------------------------------------------- sheets

/** Adds the choice of a receiver to a sheet; its value is the id chosen, "" for none yet. */
export function targetPicker(body: HTMLElement): HTMLSelectElement {
  const made = el("select");
  made.ariaLabel = "To";
  const fill = (...choices: [id: string, words: string][]) => {
    made.replaceChildren(
      ...choices.map(([id, words]) => {
        const option = el("option", null, words);
        option.value = id;
        return option;
      }),
    );
  };
  fill(["", "loading the party…"]);
  made.disabled = true;
  const line = el("label", "field");
  line.append(el("span", null, "To"), made);
  const told = hint("");
  told.setAttribute("role", "status");
  body.append(line, told);
  void loadTargets().then((found) => {
    if (!found.ok) {
      told.textContent = `the party could not be read (${found.error})`; // the list itself may cut it off
      return fill(["", told.textContent]);
    }
    if (!found.targets.length) return fill(["", "nobody else is at the table yet"]);
    fill(["", "choose who gets it…"], ...found.targets.map(({ id, name }): [string, string] => [id, name]));
    made.disabled = false;
  });
  return made;
}

/** The id of the receiver chosen; "", and the player told, when there is none. */
export function chosenTarget(picker: HTMLSelectElement): string {
  if (!picker.value) toast("choose who gets it first");
  return picker.value;
}

/** A button that asks for one transfer, again under the same id when it failed. `plan` answers null after telling why not. */
export function giveButton(
  words: string,
  plan: () => Omit<ItemTransfer, "id" | "from"> | Omit<CoinTransfer, "id" | "from"> | null,
  failed: (why: string) => string,
  { id = newId(), onDone }: { id?: string; onDone?: () => void } = {},
): HTMLButtonElement {
  const made = button(
    words,
    async () => {
      const body = char && plan();
      if (!body) return;
      made.disabled = true;
      const done = await postTransfer({ id, from: char!.id, ...body });
      made.disabled = false;
      if (!done.ok) return toast(failed(done.error), "bad");
      onDone?.();
      if (made.isConnected) closeSheet(); // unless the player has left it meanwhile
    },
    "primary",
  );
  return made;
}

/** Opens the sheet that gives an entry. `onGone` runs when all of it has left. */
export function giveSheet(entry: InventoryEntry, onGone: () => void): void {
  sheet(`Give ${entry.name}`, (body) => {
    const to = targetPicker(body);
    const held = entry.qty || 1;
    const count = held > 1 ? numberField("How many", 1, null, { min: 1, max: held }) : null;
    if (count) {
      const line = el("label", "line coin");
      count.classList.add("short");
      line.append(el("span", null, "How many"), hint(`of ${held}`), count);
      body.append(line);
    }
    if (entry.note) body.append(hint(`Its note goes with it: “${entry.note}”`));
    if (entry.equipped || entry.attuned) {
      const attuned = entry.attuned ? " and not attuned (they attune to it themselves)" : "";
      const yours = held > 1 ? "what you keep stays as it is." : "giving it takes it off you.";
      body.append(hint(`It arrives unequipped${attuned}; ${yours}`));
    }
    const inside = char && isContainer(entry) ? contentsDeep(char.inventory, entry) : [];
    const along = inside.length ? check(`and what is inside (${inside.length}): ${listOf(inside)}`, true) : null;
    if (along) {
      body.append(along);
      if (held > 1) body.append(hint(`What is inside goes only when you give all ${held}.`));
    }
    const plan = () => {
      const target = chosenTarget(to);
      const live = target ? stillHeld(entry) : null;
      if (!live) return null;
      const qty = count ? Number.parseInt(count.value, 10) : 1;
      if (!(qty >= 1 && qty <= live.qty)) {
        toast(`give between 1 and ${live.qty}`);
        return null;
      }
      const isPacked = qty === live.qty && (along?.control as HTMLInputElement | null)?.checked;
      const named = ({ name, custom }: InventoryEntry) => ({ name, ...(custom && { custom }) });
      return {
        to: target,
        item: { name: live.name, custom: live.custom === true },
        qty,
        ...(isPacked && { contents: inside.map(named) }),
      };
    };
    const failed = (why: string) => `could not give ${entry.name} to ${to.selectedOptions[0]?.textContent}: ${why}`;
    const onDone = () => {
      if (!char?.inventory.includes(entry)) onGone();
    };
    body.append(giveButton("Give", plan, failed, { onDone }));
  });
}
