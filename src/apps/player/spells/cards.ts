// One spell as a card that opens to its full text, and the box that finds spells by name.
import { foldSearch, spellRangeText, spellsByName } from "../../../catalogue/data";
import { packMark } from "../../../catalogue/packs";
import type { Edition, SpellRow } from "../../../catalogue/rows";
import { isDead } from "../../../character/record";
import { button, el, h, hint } from "../../../core/elements";
import { fill, keepDrawn, soon } from "../../../core/repaint";
import { rulesText } from "../../../reading/typeset";
import { char } from "../app/app";
import { markChip, modText } from "../app/frame";
import { openCast } from "./cast";
import { castLevelOf, spellRolls } from "./dice";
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

/** Lets a button be pressed, unless the open character is at 0 hit points. */
function letAct(act: HTMLButtonElement): void {
  act.disabled = isOut();
  const why = act.disabled ? OUT : "";
  if (act.title !== why) act.title = why;
}

/** A button that nobody at 0 hit points can press. */
export function actButton(words: string, onTap: () => void, cls: string): HTMLButtonElement {
  const act = button(words, onTap, cls);
  letAct(act);
  return act;
}

/** A spell's card, which may stay on the page for as long as the spell does. */
export interface SpellCard {
  node: HTMLElement;
  /** Hands it the numbers of whatever gives the spell, and what takes it off its list: null where it cannot be removed. */
  give: (sheet: SpellSheet, onRemove: (() => void) | null) => void;
  show: () => void; // brings it up to date when it is open; to be called at each repaint
}

/**
 * A closed card. A name without a row keeps its card, so that a removed pack costs nobody a spell; `unread`: the spells did not
 * arrive, which tells nothing about this one.
 */
export function spellNode(spell: SpellRow | null, name: string, unread = false): SpellCard {
  const head = el("span");
  const noEntry = unread ? [] : [el("span", "badge warn", "NO ENTRY"), " "];
  const about = spell ? [spell.school, spell.casting_time].filter(Boolean).join(" · ") : "name kept";
  head.append(el("span", "sp-name", name), ...(spell ? headOf(spell) : noEntry));
  head.append(el("span", "src", unread ? "not loaded yet" : about));
  const summary = el("summary");
  summary.append(head);
  const node = el("details", "entry spell");
  node.append(summary);

  let given: { sheet: SpellSheet; onRemove: (() => void) | null } | null = null;
  const remove = button("remove", () => given?.onRemove?.(), "small danger");
  // A sheet holds dozens of spells, of which few are opened.
  let body: Body | null = null;
  const write = () => {
    if (!given) return;
    if (!body) {
      body = spell ? inside(spell, name) : missing(unread ? NOT_LOADED : noEntryWords(name));
      node.append(...body.nodes);
    }
    body.show(given.sheet, given.onRemove ? [remove] : []);
  };
  summary.addEventListener("pointerdown", write); // by the time that the finger lifts it is there
  summary.addEventListener("click", write);
  const show = () => {
    if (node.open) write();
  };
  node.addEventListener("toggle", show);
  return {
    node,
    show,
    give: (sheet, onRemove) => {
      given = { sheet, onRemove };
    },
  };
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

/** What stands in an open card. The rules text is written once; what can be done, and the numbers, follow the character. */
interface Body {
  nodes: readonly HTMLElement[];
  show: (sheet: SpellSheet, remove: readonly HTMLElement[]) => void;
}

function inside(spell: SpellRow, name: string): Body {
  const { duration, components, materials, edition } = spell;
  const takes = `${components || "—"}${materials ? ` (${materials})` : ""}`;
  const stats = `Range ${spellRangeText(spell) || "—"} · Duration ${duration || "—"} · Components ${takes}`;
  const mark = packMark(spell);
  const can = el("div", "can");
  const nodes = [hint(stats), ...(mark ? [hint(mark.note)] : []), can, rulesText(spell.description ?? "")];

  let of: SpellSheet | null = null;
  const cast = button("Cast", () => of && openCast(spell, name, of), "small primary");
  const ed = edition ?? "classic";
  const summons = isSummonSpell(name, ed) ? [button("⚑ Summon", () => openSummon(name, ed), "small")] : [];
  const badges = keepDrawn<HTMLElement[]>();
  const show: Body["show"] = (sheet, remove) => {
    of = sheet;
    for (const act of [cast, ...summons]) letAct(act);
    const said = badges([sheet, castLevelOf(name)], () => badgesOf(spell, name, sheet));
    const { casting } = sheet;
    const canCast = casting && (!casting.ritualOnly || (spell.ritual && casting.ritualCaster));
    fill(can, [...said, ...(canCast ? [cast] : []), ...summons, ...remove]);
  };
  return { nodes, show };
}

/** What the spell does in this character's hands: its attack or save, its dice, and what is to be known of them. */
function badgesOf(spell: SpellRow, name: string, sheet: SpellSheet): HTMLElement[] {
  const { casting } = sheet;
  const { attack, save } = spell.cast ?? {};
  const { rolls, notes } = spellRolls(spell, name, sheet);
  const dice = rolls.map(({ expr, kind, aria }) => {
    const badge = el("span", "badge", kind === "heal" ? `${expr} healing` : expr);
    if (aria) badge.ariaLabel = aria;
    return badge;
  });
  const badge = (text: string) => el("span", "badge", text);
  return [
    ...(attack && casting ? [badge(`atk ${modText(casting.atk)}`)] : []),
    ...(save && casting ? [badge(`${save} save DC ${casting.dc}`)] : []),
    ...dice,
    ...notes.map(badge),
  ];
}

const NOT_LOADED = "The spells did not load on this device. They come once the connection is back.";

const noEntryWords = (name: string) =>
  `Nothing called “${name}” is in the bundled spell list or in any content pack on this device. The name is kept, so it survives a dataset rebuild — and if it came from a content pack you removed, importing that pack again brings its text back.`;

function missing(why: string): Body {
  const can = el("div", "can");
  return {
    nodes: [can, rulesText(why)],
    show: (_, remove) => {
      fill(can, remove);
      can.hidden = !remove.length;
    },
  };
}

// ---------------------------------------------------------------- finding one on the sheet

let query = ""; // as typed; it outlives repaints and characters, and is never stored

/** A letter with an accent matches the one without. */
const fold = (text: string) => foldSearch(text).trim();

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
  const filter = () => applySpellFilter(pane);
  const filterNext = soon(filter, { isLater: () => true }); // the letter shows first
  const search = () => {
    query = field.value;
    filterNext();
  };
  field.addEventListener("input", search);
  field.addEventListener("keydown", (event) => {
    const { key, isComposing } = event;
    if (key === "Enter" && !isComposing && query.trim()) {
      event.preventDefault(); // or the same press would go on to what has the focus then
      filter();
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

const folded = new WeakMap<Element, string>(); // what a card is found by; its name stays

function nameIn(card: Element): string {
  const name = folded.get(card) ?? fold(card.querySelector(".sp-name")?.textContent ?? "");
  folded.set(card, name);
  return name;
}

/** Shows the cards in `pane` whose names match the box and hides the others. Run it after every repaint. */
export function applySpellFilter(pane: HTMLElement): void {
  const wanted = pane.querySelector("#spellFilter") ? fold(query) : ""; // who does not cast has no box to empty
  let shown = 0;
  for (const card of pane.querySelectorAll<HTMLElement>(".spell")) {
    const isShown = !wanted || nameIn(card).includes(wanted);
    if (card.hidden === isShown) card.hidden = !isShown;
    if (isShown) shown += 1;
  }
  const none = pane.querySelector<HTMLElement>(".spell-filter-none");
  if (!none) return;
  none.hidden = !wanted || shown > 0;
  none.textContent = none.hidden ? "" : `No spell on this sheet matches "${query.trim()}".`;
}
