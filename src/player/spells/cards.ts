// One spell as a card that opens to its full text, and the box that finds spells by name.
import { foldSearch, spellRangeText, spellsByName } from "../../catalogue/data";
import { packMark } from "../../catalogue/packs";
import type { Edition, SpellRow } from "../../catalogue/rows";
import { isDead } from "../../character/record";
import { button, el, h, hint } from "../../core/elements";
import { char } from "../app/app";
import { markChip, modText, prose } from "../play/frame";
import { openCast } from "./cast";
import { spellRolls } from "./dice";
import type { SpellSheet } from "./slots";
import { isSummonSpell, openSummon } from "./summons";

// ---------------------------------------------------------------- finding a spell's row

let made: { from: readonly SpellRow[]; ed: Edition; byName: ReadonlyMap<string, SpellRow> } | null = null;

/** The rows by lower-case name, in the open character's printing. Built again only after a change of printing or packs. */
export function index(list: readonly SpellRow[]): ReadonlyMap<string, SpellRow> {
  const ed = char?.edition ?? "classic";
  if (made?.from !== list || made.ed !== ed) made = { from: list, ed, byName: spellsByName(list, ed) };
  return made.byName;
}

// ---------------------------------------------------------------- the card

/** Whether the open character can act at all. */
export const isOut = (): boolean => !!char && (char.hp?.cur === 0 || isDead(char));

const OUT = "unconscious or dead - no actions";

/** A button that nobody at 0 hit points can press. */
export function actButton(words: string, onTap: () => void, cls: string): HTMLButtonElement {
  const act = button(words, onTap, cls);
  act.disabled = isOut();
  if (act.disabled) act.title = OUT;
  return act;
}

/**
 * A closed card. A name without a row keeps its card, so that a removed pack costs nobody a spell. `sheet` has the numbers
 * of whatever gives the spell; without `onRemove` the card cannot be removed.
 */
export function spellNode(
  spell: SpellRow | null,
  name: string,
  sheet: SpellSheet,
  onRemove: (() => void) | null,
): HTMLElement {
  const head = el("span");
  head.append(el("span", "sp-name", name), ...(spell ? headOf(spell) : [el("span", "badge warn", "NO ENTRY"), " "]));
  head.append(el("span", "src", spell ? [spell.school, spell.casting_time].filter(Boolean).join(" · ") : "name kept"));
  const summary = el("summary");
  summary.append(head);
  const card = el("details", "entry spell");
  card.append(summary);

  // A sheet holds dozens of spells, of which few are opened.
  const write = () => {
    if (card.childElementCount > 1) return;
    const remove = onRemove ? [button("remove", onRemove, "small danger")] : [];
    card.append(...(spell ? inside(spell, name, sheet, remove) : missing(name, remove)));
  };
  summary.addEventListener("click", write);
  card.addEventListener("toggle", write);
  return card;
}

function headOf(spell: SpellRow): (Node | string)[] {
  const mark = packMark(spell);
  const badges = [
    ...(mark ? [markChip(mark)] : []),
    ...(spell.concentration ? [el("span", "badge", "Concentration")] : []),
    ...(spell.ritual ? [el("span", "badge", "Ritual")] : []),
  ];
  return badges.flatMap((badge) => [badge, " "]);
}

function inside(spell: SpellRow, name: string, sheet: SpellSheet, remove: readonly HTMLElement[]): HTMLElement[] {
  const { duration, components, materials, cast, edition = "classic" } = spell;
  const { casting } = sheet;
  const takes = `${components || "—"}${materials ? ` (${materials})` : ""}`;
  const stats = `Range ${spellRangeText(spell) || "—"} · Duration ${duration || "—"} · Components ${takes}`;

  const can = el("div", "can");
  const badge = (text: string, aria = "") => {
    const one = el("span", "badge", text);
    if (aria) one.ariaLabel = aria;
    can.append(one);
  };
  if (cast?.attack && casting) badge(`atk ${modText(casting.atk)}`);
  if (cast?.save && casting) badge(`${cast.save} save DC ${casting.dc}`);
  const { rolls, notes } = spellRolls(spell, name, sheet);
  for (const { expr, kind, aria } of rolls) badge(kind === "heal" ? `${expr} healing` : expr, aria);
  for (const note of notes) badge(note);
  if (casting) can.append(actButton("Cast", () => openCast(spell, name, sheet), "small primary"));
  const ed = edition ?? "classic";
  if (isSummonSpell(name, ed)) can.append(actButton("⚑ Summon", () => openSummon(name, ed), "small"));
  can.append(...remove);

  const mark = packMark(spell);
  return [hint(stats), ...(mark ? [hint(mark.note)] : []), can, prose(spell.description ?? "")];
}

function missing(name: string, remove: readonly HTMLElement[]): HTMLElement[] {
  const can = el("div", "can");
  can.append(...remove);
  const why = `Nothing called “${name}” is in the bundled spell list or in any content pack on this device. The name is kept, so it survives a dataset rebuild — and if it came from a content pack you removed, importing that pack again brings its text back.`;
  return [...(remove.length ? [can] : []), prose(why)];
}

// ---------------------------------------------------------------- finding one on the sheet

let query = ""; // as typed; it outlives repaints and characters, and is never stored

/** A letter with an accent matches the one without. */
const fold = (text: string) => foldSearch(text.normalize("NFD").replace(/[\u0300-\u036f]/g, "")).trim();

/** The search box, with what was typed before. It filters the cards in `pane`. */
export function filterBox(pane: HTMLElement): HTMLElement {
  const field = h("input", {
    class: "find",
    id: "spellFilter",
    type: "search",
    placeholder: "find a spell on this sheet",
    "aria-label": "Find a spell on this sheet",
    enterkeyhint: "search",
    autocomplete: "off",
  });
  field.value = query;
  const search = () => {
    query = field.value;
    applySpellFilter(pane);
  };
  field.addEventListener("input", search);
  field.addEventListener("keydown", (event) => {
    const { key, isComposing } = event;
    if (key === "Enter" && !isComposing && query.trim()) {
      event.preventDefault(); // or the same press would go on to what has the focus then
      showFirst(pane);
    }
    if (key !== "Escape") return;
    field.value = "";
    search();
  });
  const none = h("p", { class: "hint spell-filter-none", role: "status" });
  none.hidden = true;
  const box = el("div", "spell-find");
  box.append(field, none);
  return box;
}

/** Goes to the first match, which may stand far below the box, and opens it when there is no other. */
function showFirst(pane: HTMLElement): void {
  const [first, other] = pane.querySelectorAll<HTMLElement>(".spell:not([hidden]) > summary");
  if (!first) return;
  first.focus({ preventScroll: true }); // which also puts the phone's keyboard away
  if (!other && !first.parentElement?.hasAttribute("open")) first.click();
  first.scrollIntoView({ block: "center" });
}

/** Shows the cards in `pane` whose names match the box and hides the others. Run it after every repaint. */
export function applySpellFilter(pane: HTMLElement): void {
  const wanted = fold(query);
  let shown = 0;
  for (const card of pane.querySelectorAll<HTMLElement>(".spell")) {
    const isShown = !wanted || fold(card.querySelector(".sp-name")?.textContent ?? "").includes(wanted);
    if (card.hidden === isShown) card.hidden = !isShown;
    if (isShown) shown += 1;
  }
  const none = pane.querySelector<HTMLElement>(".spell-filter-none");
  if (!none) return;
  none.hidden = !wanted || shown > 0;
  none.textContent = none.hidden ? "" : `No spell on this sheet matches "${query.trim()}".`;
}
