// The beasts that a druid may become. Choosing one only opens its stat block.
import { crText, editionOf, loadFailed, loadMonsters } from "../../../catalogue/data";
import { packMark } from "../../../catalogue/packs";
import type { MonsterRow } from "../../../catalogue/rows";
import { button, card, el, h, hint } from "../../../core/elements";
import { textField } from "../../../core/fields";
import { counted } from "../../../core/words";
import { classEntryOf } from "../../../rules/classes";
import { classLevel } from "../../../rules/tables";
import type { Sheet } from "../../../rules/types";
import { markChip, tallSheet } from "../app/frame";
import { sheet } from "../app/sheets";
import { openStatblock } from "./statblock";
import { formPrinting, legalForms, wildShapeGate } from "./wildshape/gate";

/** The card that tells what forms are allowed and opens their list; null below druid level 2. */
export function wildShapeCard(s: Sheet): HTMLElement | null {
  const druid = classEntryOf(s, "Druid");
  const level = classLevel(s, "Druid");
  if (!druid || level < 2) return null;
  const gate = wildShapeGate(s);
  const isArchdruid = level >= 20 && editionOf(druid.def) === "classic";
  const limits = [
    `CR ${crText(gate.crMax)} or lower`,
    gate.noFly && ", no flying speed",
    gate.noSwim && ", no swimming speed",
    gate.moon && " · Circle of the Moon",
    isArchdruid && " · unlimited uses (Archdruid)",
  ];
  return card(
    "Wild Shape",
    hint(limits.filter(Boolean).join("")),
    button("Browse beast forms", () => openForms(s)),
  );
}

// ---------------------------------------------------------------- the list of forms

/** Forms shown at a time. */
const SHOWN = 250;

/** Opens the beasts that the druid may become now. */
export function openForms(s: Sheet): void {
  const gate = wildShapeGate(s);
  sheet(`Wild Shape — CR ${crText(gate.crMax)} or lower`, (body) => {
    tallSheet(body);
    const list = el("div");
    const loading = hint("loading the bestiary (~12 MB, once per session)…");
    list.append(loading);
    let forms: readonly MonsterRow[] | null = null;
    let needle = "";
    const paint = () => forms && list.replaceChildren(...formLines(forms, needle));
    const search = textField("search beasts", "", null, {
      type: "search",
      class: "find",
      placeholder: "search beasts",
      oninput: () => {
        needle = search.value.toLowerCase();
        paint();
      },
    });
    body.append(hint("Tap a beast to read its full statblock."), search, list);
    // The only control at first: with the focus it would bring up the keyboard.
    queueMicrotask(() => body.closest(".sheet")?.querySelector<HTMLElement>(".sheet-x")?.focus());
    loadMonsters().then(
      (all) => {
        forms = legalForms(all, gate, formPrinting(s));
        paint();
      },
      (failure) => {
        loading.textContent = `bestiary unavailable: ${failure instanceof Error ? failure.message : failure}`;
      },
    );
  });
}

function formLines(forms: readonly MonsterRow[], needle: string): HTMLElement[] {
  const found = forms.filter(({ name }) => name.toLowerCase().includes(needle));
  if (found.length) return [hint(counted(found.length, "form")), ...found.slice(0, SHOWN).map(formLine)];
  if (loadFailed("monsters.json"))
    return [el("p", "hint warn", "the bestiary did not load on this device — tap Browse beast forms again to retry")];
  return [hint(needle ? `no beast matches “${needle}”` : "no legal beast form matches")];
}

/** Opens the very row: another creature may have the same name. */
function formLine(row: MonsterRow): HTMLElement {
  const mark = packMark(row);
  const made = button("", () => void openStatblock(row), "way");
  made.append(
    h("span", null, [el("b", null, row.name), mark && " ", mark && markChip(mark)]),
    el("span", "hint", `CR ${crText(row.cr)} · AC ${row.ac ?? "—"} · ${row.hp ?? "—"} hp`),
  );
  return made;
}
