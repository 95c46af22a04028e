// Choosing spells by name: which ones a list may hold, and the sheet that fills it.
import "/styles/build.css";
import {
  bareSpellName,
  foldSearch,
  loadFailed,
  loadSpells,
  SPELL_ORD,
  setShowUA,
  showUA,
  spellRangeText,
  spellSearchText,
  spellsByName,
} from "../../../catalogue/data";
import { packMark } from "../../../catalogue/packs";
import type { Edition, SpellRow } from "../../../catalogue/rows";
import { SPELL_LISTS } from "../../../character/spellstore";
import { button, el, h, hint } from "../../../core/elements";
import { check, oneOf } from "../../../core/fields";
import { rulesText } from "../../../reading/typeset";
import { isKeptFree } from "../../../rules/spellcasting";
import type { GrantedSpell, Savant } from "../../../rules/types";
import { char } from "../app/app";
import { derived } from "../app/derived";
import { noteOpen } from "../app/edit";
import { kv, markChip, tallSheet } from "../app/frame";
import { markDirty, markDirtySilently, saveNow } from "../app/save";
import { sheet, sheetBack, toast } from "../app/sheets";
import { badge, type LineState, pagedList, pickLine, searchField } from "./picker/lines";
import { rankByName } from "./picker/match";
import { type EditionMode, printingFilter } from "./picker/printing";
import { poolOf, type SpellPoolOptions } from "./spellchooser/pool";
import { gistOf } from "./words";

export type { SpellPoolOptions } from "./spellchooser/pool";

/** The spells a picker may offer, one row a name, by level and name. */
export function spellPool(all: readonly SpellRow[], opts: SpellPoolOptions = {}): SpellRow[] {
  return poolOf(all, { ...opts, keep: opts.keep ?? heldSpellNames() });
}

/** Every name on the open character's own lists. */
function heldSpellNames(): string[] {
  return SPELL_LISTS.flatMap((list) => char?.spells?.[list] ?? []);
}

export interface SpellChooserOptions {
  title: string;
  need: number; // names the list is owed
  target: () => string[]; // the list, asked for at every tap, since a reload replaces the character; filled in place
  pool?: readonly SpellRow[]; // what to offer, or …
  poolFor?: (mode: EditionMode) => SpellRow[]; // … how to make it, which adds the filter by printing
  ed?: Edition; // printing to open on, "classic" when absent
  note?: string;
  held?: ReadonlyMap<string, string>; // bare name to where the character has it: marked, and refused
  savant?: Savant; // so many of those chosen are of one school
  exact?: boolean; // Done wants exactly `need`
  more?: string; // what names beyond `need` are, where those are welcome; without it they are refused
  onChange?: () => void; // after every change of the list
  onClose?: () => void; // once, in whatever way the chooser is left; before `onDone`
  onDone?: () => void; // after Done closed the sheet; not when it is left in another way
}

/** A spell's level as a badge says it. */
const levelWord = (level: number): string => (level ? (SPELL_ORD[level] ?? `${level}th`) : "cantrip");

/** How near to its end a list is scrolled before more of it is drawn. */
const NEAR_END = 200; // px

/** Opens the chooser over any open sheet. Names in the list that the pool lacks stand first, so that they can be taken off. */
export function chooseSpells(o: SpellChooserOptions): void {
  const { need, target, poolFor, ed = "classic" } = o;
  const isUnread = loadFailed("spells.json");
  let printing: EditionMode = ed;
  let pools: Readonly<Record<EditionMode, readonly SpellRow[]>> | null = null; // by printing
  let pool: readonly SpellRow[] = o.pool ?? [];
  let known: ReadonlyMap<string, SpellRow> = new Map(); // every spell, for names that the pool lacks
  let level: number | null = null; // null for every level
  let query = "";
  let isNarrowed = false; // the search or the level hides some of the pool
  let shown = ""; // what the count line says of the list

  // ---- above and below the list

  const tally = h("p", { class: "tally", role: "status" });
  const done = button("", () => {
    if (o.exact && target().length !== need) return toast(`choose exactly ${need}`);
    sheetBack();
    o.onDone?.();
  });
  const refreshHead = () => {
    const count = target().length;
    tally.textContent = `${count} of ${need} chosen · ${shown}`;
    tally.className = count > need && !o.more ? "tally hint warn" : "tally";
    done.textContent = count < need ? `Done (${need - count} still to pick)` : "Done";
    done.classList.toggle("wiz-next", count === need);
  };

  const filter = printingFilter(printing, (mode) => {
    printing = mode;
    renewPool();
  });
  const readPools = () => {
    if (!poolFor) return;
    pools = { classic: poolFor("classic"), one: poolFor("one"), all: poolFor("all") };
    filter.relabel({ classic: pools.classic.length, one: pools.one.length, all: pools.all.length });
  };
  const switchUA = check("show UA spells", showUA(), (isOn) => {
    setShowUA(isOn);
    readPools();
    renewPool();
  });
  const levels = el("div");
  const field = searchField("search spells · name or text", (typed) => {
    query = typed;
    search();
  });

  // ---- the list

  const list = pagedList<SpellRow>({
    lineOf: (spell) => lineOf(spell),
    tell(count, total) {
      const all = isNarrowed ? `${total} matching, from ${pool.length}` : total;
      shown = total ? `showing ${count} of ${all}` : "no spell matches that";
      refreshHead();
    },
  });
  const nothing = hint("nothing matches");

  /** What is in the list and not in the pool: struck from the book, given free by now, or above the limit. */
  const strays = (): SpellRow[] => {
    const offered = new Set(pool.map(({ name }) => name));
    return [...new Set(target())]
      .filter((name) => !offered.has(name))
      .map((name) => known.get(name.toLowerCase()) ?? { name });
  };

  let onlySchool = "";
  /** The school that the places left are for: nothing else is shown then but what is chosen. */
  const schoolLeft = () => {
    const names = target();
    if (o.more && names.length >= need) return "";
    if (!o.savant || names.length >= need) return onlySchool;
    const schools = names.map((name) => known.get(name.toLowerCase())?.school);
    return isKeptFree(o.savant, need, schools, "") ? o.savant.school : "";
  };

  const search = (isAnotherPool = false) => {
    onlySchool = schoolLeft();
    const wanted = foldSearch(query).trim();
    const passes = (spell: SpellRow) =>
      (!onlySchool || spell.school === onlySchool || target().includes(spell.name)) &&
      (level === null || (spell.level ?? 0) === level) &&
      (!wanted || foldSearch(spell.name).includes(wanted) || spellSearchText(spell).includes(wanted));
    const found = rankByName(pool.filter(passes), wanted, ({ name }) => foldSearch(name));
    const hits = [...strays().filter(passes), ...found];
    isNarrowed = found.length < pool.length;
    list.fill(hits, isAnotherPool);
    nothing.hidden = hits.length > 0;
  };

  const renewPool = () => {
    pool = pools?.[printing] ?? pool;
    const present = [...new Set(pool.map((spell) => spell.level ?? 0))].sort((a, b) => a - b);
    if (level !== null && !present.includes(level)) level = null;
    const words = (one: number) => (one ? (SPELL_ORD[one] ?? `${one}th`) : "Cantrip");
    const chips = oneOf<number | null>(
      "Spell level",
      [[null, "All"], ...present.map((one) => [one, words(one)] as const)],
      level,
      (chosen) => {
        level = chosen;
        search();
      },
    );
    chips.className = "chips levels";
    levels.replaceChildren(...(present.length > 1 ? [chips] : []));
    search(true);
  };

  // ---- a spell

  const lineOf = (spell: SpellRow) => {
    const { name } = spell;
    const isStray = !pool.includes(spell);
    const isChosen = () => target().includes(name);
    const heldFrom = () => (isChosen() ? undefined : o.held?.get(bareSpellName(name)));
    const state = (): LineState => {
      const mark = packMark(spell);
      const from = heldFrom();
      const badges = [
        mark && markChip(mark),
        spell.level !== undefined && badge(levelWord(spell.level ?? 0)),
        spell.school && badge(spell.school),
        spell.concentration && badge("Concentration"),
        spell.ritual && badge("Ritual"),
        isChosen() && badge("✓"),
        isStray && !isUnread && badge("not on this list", "warn"),
        from && badge(`known: ${from}`, "warn"),
      ];
      return {
        name,
        badges: badges.filter((one): one is HTMLElement => !!one),
        about: [spell.casting_time, spellRangeText(spell)].filter(Boolean).join(" · "),
        gist: gistOf(spell.description ?? ""),
        act: `${isChosen() ? "Remove" : "Choose"} ${name}`,
        isChosen: isChosen(),
        isBarred: !!from,
      };
    };
    const toggle = () => {
      const from = heldFrom();
      if (from) return toast(`${name} is already yours from ${from} - choose another`);
      const names = target();
      if (isChosen()) names.splice(0, names.length, ...names.filter((one) => one !== name));
      else if (names.length >= need && !o.more) return toast(`that is all ${need}, remove one first`);
      else names.push(name);
      if (o.more && names.length > need && isChosen()) toast(`${name} is ${o.more}`);
      o.onChange?.();
      line.redraw();
      refreshHead();
      if (schoolLeft() === onlySchool) return;
      search();
      if (onlySchool) toast(`the places left are for spells of the ${onlySchool} school`);
    };
    const line = pickLine(state, toggle, (box) => spellDetail(spell, box));
    return line;
  };

  readPools();
  renewPool();
  const sift = h("div", { class: "sift" }, [filter.node, switchUA]);
  const foot = h("nav", { class: "foot" }, [done]);
  const unread = el("p", "hint warn", "The spells did not load on this device. Try again once the connection is back.");
  const content = [
    tally,
    ...(isUnread ? [unread] : []),
    ...(o.note ? [hint(o.note)] : []),
    field,
    ...(poolFor ? [sift] : []),
    levels,
  ];
  sheet(
    o.title,
    (body) => {
      body.append(...content, ...list.nodes, nothing, foot);
      tallSheet(body);
      const box = body.closest(".sheet");
      const growNearEnd = () => {
        if (box && box.scrollHeight - box.scrollTop - box.clientHeight < NEAR_END) list.grow();
      };
      box?.addEventListener("scroll", growNearEnd, { passive: true });
    },
    o.onClose,
  );
  void loadSpells().then((all) => {
    known = spellsByName(all, ed);
    if (strays().length || schoolLeft() !== onlySchool) search();
  });
}

/**
 * Opens the chooser once the spells are there, unless another character is open by then, or this one has been changed: its
 * list may belong to a class that it no longer has.
 */
export async function chooseWhenLoaded(optionsOf: (all: readonly SpellRow[]) => SpellChooserOptions): Promise<void> {
  const isSame = noteOpen();
  const before = derived();
  const all = await loadSpells();
  if (isSame() && derived() === before) chooseSpells(optionsOf(all));
}

/**
 * How a chooser reports what it changes on the open character. The screens behind it are told when it closes: drawing them at
 * every tap would be felt. `settle` runs before anything is reported.
 */
export function reported(settle: () => void = () => {}): Pick<SpellChooserOptions, "onChange" | "onClose" | "onDone"> {
  let isChanged = false;
  return {
    onChange() {
      settle();
      isChanged = true;
      markDirtySilently();
    },
    onClose() {
      if (isChanged) markDirty();
    },
    onDone: () => void saveNow(),
  };
}

function spellDetail(spell: SpellRow, box: HTMLElement): void {
  const level = spell.level ?? 0;
  kv(box, "Level", level ? `${levelWord(level)} level` : "cantrip");
  kv(box, "School", spell.school);
  kv(box, "Casting time", spell.casting_time);
  kv(box, "Range", spellRangeText(spell));
  kv(box, "Duration", spell.duration);
  kv(box, "Components", [spell.components, spell.materials && `(${spell.materials})`].filter(Boolean).join(" "));
  kv(box, "Classes", spell.classes);
  kv(box, "Concentration", spell.concentration ? "yes" : "");
  kv(box, "Ritual", spell.ritual ? "yes" : "");
  if (spell.description) box.append(rulesText(spell.description));
}

/** Spells added to a class list, by who adds them: the open character's subclass, or its background. */
export function expandedBySource(list: readonly GrantedSpell[]): { from: string; names: string[] }[] {
  const groups = new Map<string, string[]>();
  for (const { name, bg, from, subclass } of list) {
    const source = bg ? from : subclass || char?.subclass || "Your subclass";
    const names = groups.get(source);
    if (names) names.push(name);
    else groups.set(source, [name]);
  }
  return [...groups].map(([from, names]) => ({ from, names }));
}
