// Dark gifts, secrets and other options that a DM grants. Nothing is derived from them and no prerequisite is tested.
import {
  type CharOptionCatalogue,
  charOptionsNow,
  editionOf,
  findCharOption,
  loadCharOptions,
  pickerNote,
} from "../../../catalogue/data";
import type { CharOptionRow } from "../../../catalogue/rows";
import type { CharOptionPick } from "../../../character/types";
import { button, card, el, h, hint } from "../../../core/elements";
import { rulesText } from "../../../reading/typeset";
import { char } from "../app/app";
import { rulesChanged } from "../app/derived";
import { edit } from "../app/edit";
import { browsePicker } from "../guide/picker";
import { CHAROPT_TITLE, charOptionDetail, charOptionKey, hasCharOption } from "./gifts";

/** The card that lists, adds and removes what the DM grants. `inBuild`: on the build's last step, where that is optional. */
export function charOptionsCard(inBuild: boolean): HTMLElement {
  const made = card(
    CHAROPT_TITLE,
    hint(
      inBuild
        ? "Optional. Only if your DM has granted one — a Dark Gift, a Supernatural Gift, a Character Secret. Nothing here is needed to finish."
        : "Dark Gifts, Supernatural Gifts, Character Secrets and the other options a DM grants. A prerequisite is shown, not checked: your DM decides.",
    ),
  );
  const cat = charOptionsNow();
  if (!cat) {
    made.append(hint("loading…"));
    askAgain();
    return made;
  }
  const held = heldOptions();
  made.append(
    ...held.map((option) => optionRow(option, cat)),
    ...(held.length ? [] : [hint("None yet.")]),
    ...waysToAdd(cat),
  );
  return made;
}

/** Asks for the catalogue, and has every screen drawn again when it answers. */
function askAgain(): void {
  void loadCharOptions().then(rulesChanged);
}

const heldOptions = (): CharOptionPick[] => (Array.isArray(char?.charOptions) ? char.charOptions : []);

function waysToAdd(cat: CharOptionCatalogue): HTMLElement[] {
  if (cat.failed)
    return [
      hint("The list of character options could not be loaded just now."),
      button("Try again", askAgain, "small"),
    ];
  if (cat.options.length) return [button("+ Add gift or option", () => openOptions(cat.options))];
  return [
    hint(
      cat.srd
        ? "There are no character options in this edition. The SRD (CC-BY-4.0) has none of them: they are Dungeon Master's Guide and adventure content. If your DM grants one, keep it in your notes."
        : "There are no character options in this content package.",
    ),
  ];
}

// ---------------------------------------------------------------- one that is held

const kindOf = (row: CharOptionRow): string => row.type_label || row.type || "";

function optionRow(option: CharOptionPick, cat: CharOptionCatalogue): HTMLElement {
  const row = cat.failed ? null : findCharOption(cat.options, option);
  const badges = [
    row && kindOf(row),
    row?.source || option.source,
    row?.ua && "UA",
    !row && !cat.failed && "not in this package",
  ];
  const summary = h("summary", null, [
    h("span", null, [
      el("span", "name", option.name),
      ...badges.flatMap((text) => (text ? [el("span", "badge", text)] : [])),
    ]),
  ]);
  // Only in the opened row: a stray tap must not drop what the DM gave.
  const remove = button(`Remove ${option.name}`, () => removeOption(option), "danger small");
  return h("details", { class: "entry" }, [summary, ...textOf(row, cat), remove]);
}

function textOf(row: CharOptionRow | null, { failed }: CharOptionCatalogue): HTMLElement[] {
  if (row)
    return [
      hint(row.prerequisite ? `Prerequisite: ${row.prerequisite}` : "No prerequisite"),
      row.text ? rulesText(row.text) : hint("No text in the dataset for this option."),
    ];
  return [
    hint(
      failed
        ? "Its text could not be loaded just now."
        : "The content package loaded here does not carry this option, so its text cannot be shown. It stays on the sheet.",
    ),
  ];
}

function removeOption(option: CharOptionPick): void {
  edit((c) => {
    const at = heldOptions().findIndex((one) => charOptionKey(one) === charOptionKey(option));
    if (at < 0) return false;
    c.charOptions = c.charOptions.toSpliced(at, 1);
  });
}

// ---------------------------------------------------------------- adding one

function openOptions(options: readonly CharOptionRow[]): void {
  const charEd = char?.edition ?? "classic";
  browsePicker({
    title: CHAROPT_TITLE,
    items: options,
    charEd,
    startEdition: options.some((row) => editionOf(row) === charEd) ? charEd : "all",
    kinds: { label: "Type", of: (row) => kindOf(row) || "Other" },
    note: pickerNote(options, charEd, "Your DM grants these. A prerequisite is shown, not checked."),
    meta: (row) => `${kindOf(row)}${row.prerequisite ? ` · requires ${row.prerequisite}` : ""}`,
    disabled: (row) => (hasCharOption(row) ? "already taken" : null),
    detail: charOptionDetail,
    takeLabel: ({ name }) => `Take ${name}`,
    onPick: (row) => {
      edit((c) => {
        if (hasCharOption(row)) return false;
        const { name, source, type } = row;
        c.charOptions = [...heldOptions(), { name, ...(source && { source }), ...(type && { type }) }];
      });
    },
  });
}
