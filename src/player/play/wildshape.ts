// The beasts that a druid may become. Choosing one only opens its stat block.
import { crText, editionOf, loadFailed, loadMonsters, speedFlags } from "../../catalogue/data";
import { packMark } from "../../catalogue/packs";
import type { MonsterRow } from "../../catalogue/rows";
import { button, card, el, h, hint } from "../../core/elements";
import { textField } from "../../core/fields";
import { classEntryOf } from "../../rules/classes";
import { classLevel } from "../../rules/tables";
import type { Sheet } from "../../rules/types";
import { sheet } from "../app/sheets";
import { markChip, tallSheet } from "./frame";
import { openStatblock } from "./statblock";

/** Which forms are allowed. */
export interface WildShapeGate {
  crMax: number; // highest challenge rating
  noFly: boolean; // none that flies
  noSwim: boolean; // none that swims
  moon: boolean; // Circle of the Moon
}

/** The limits at the druid's own level, circle and printing. */
export function wildShapeGate(s: Sheet): WildShapeGate {
  const druid = classEntryOf(s, "Druid");
  const level = druid?.level ?? s.level;
  const circle = druid ? druid.subclass : (s.subclass?.name ?? "");
  const isClassic = editionOf(druid ? druid.def : s.cls) === "classic";
  const moon = /moon/i.test(circle);
  const noSwim = isClassic && level < 4;
  if (moon) {
    const crMax = level < 6 ? 1 : Math.max(1, Math.floor(level / 3));
    return { crMax, noFly: level < 8, noSwim, moon };
  }
  return { crMax: level < 4 ? 0.25 : level < 8 ? 0.5 : 1, noFly: level < 8, noSwim, moon };
}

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
    button("Browse beast forms", () => openForms(gate)),
  );
}

// ---------------------------------------------------------------- the list of forms

/** Forms shown at a time. */
const SHOWN = 250;

const { compare } = new Intl.Collator();

/** The beasts within the limits, the strongest first. */
export function legalForms(all: readonly MonsterRow[], { crMax, noFly, noSwim }: WildShapeGate): MonsterRow[] {
  const isLegal = ({ base_type, type, cr, speed }: MonsterRow) => {
    if (!/beast/i.test(base_type || type || "") || typeof cr !== "number" || cr > crMax + 0.001) return false;
    const { fly, swim } = speedFlags(speed);
    return !(noFly && fly) && !(noSwim && swim);
  };
  return all.filter(isLegal).sort((a, b) => Number(b.cr) - Number(a.cr) || compare(a.name, b.name));
}

function openForms(gate: WildShapeGate): void {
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
    loadMonsters().then(
      (all) => {
        forms = legalForms(all, gate);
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
  if (found.length)
    return [hint(`${found.length} form${found.length === 1 ? "" : "s"}`), ...found.slice(0, SHOWN).map(formLine)];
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
