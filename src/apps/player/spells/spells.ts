// The Spells tab: slots, and every spell that the character has, with what may be added and removed.
import "/styles/spells.css";
import { bareSpellName, loadFailed, loadSpells, SPELL_ORD, spellLookup } from "../../../catalogue/data";
import type { SpellRow } from "../../../catalogue/rows";
import { button, card, el, h, hint, tile } from "../../../core/elements";
import { fill, keepDrawn } from "../../../core/repaint";
import { andList } from "../../../rules/grants";
import { prepChangeWords, secretsWords } from "../../../rules/spellcasting";
import { grantSourceNames } from "../../../rules/tables";
import type { CastingClass, GrantCasting, GrantOption, Sheet, SheetCasting } from "../../../rules/types";
import { edit } from "../app/edit";
import { modText } from "../app/frame";
import { hooks } from "../app/hooks";
import { toast } from "../app/sheets";
import { sheetTab } from "../app/sheettab";
import { tomeCard } from "../guide/grantspells";
import { fillList, listsOf, namesOf, type SpellList } from "../guide/spelllists";
import { grantUseWords, laterWords } from "../guide/words";
import { syncSpellOwners } from "../play/spellsummary";
import { atWill } from "./atwill";
import { actButton, applySpellFilter, filterBox, index, type SpellCard, spellNode } from "./cards";
import { openCast } from "./cast";
import { poolCard } from "./pools";
import { removeFrom, unprepare } from "./remove";
import { type SpellNumbers, type SpellSheet, slotPools } from "./slots";

const tab = sheetTab({ draw, nobody: "Pick a character first.", failed: "Spells unavailable" });

let host: HTMLElement | null = null;
let spells: readonly SpellRow[] | null = null; // null until they arrived; empty when that failed
let isUnread = false; // it failed

/** Draws the tab afresh. Open cards, the scroll position and the search stay, and only the newest repaint draws. */
export function refresh(): void {
  tab.refresh();
  void loadSpells().then((all) => {
    const failed = loadFailed("spells.json");
    if (all === spells && failed === isUnread) return;
    spells = all;
    isUnread = failed;
    tab.refresh();
  });
}

/** Keeps the tab's pane and draws it. */
export function init(pane: HTMLElement): void {
  host = pane;
  tab.init(pane);
  refresh();
}

/** Does nothing: nothing is kept that could grow old. */
export function invalidate(): void {}

// ---------------------------------------------------------------- the order of the cards

const keptNumbers = keepDrawn<HTMLElement>();
const keptFilter = keepDrawn<HTMLElement>();
const keptPools = keepDrawn<ReturnType<typeof poolCard>[]>();
const keptCards = keepDrawn<HTMLElement[]>();
const keptColumns = keepDrawn<HTMLElement[]>();

/** Whatever the rules read has changed when the sheet is another one. All else that the tab shows is brought up to date. */
function draw(s: Sheet): HTMLElement[] {
  if (!spells || !host) return [hint("loading…")];
  const pane = host;
  const { casting } = s;
  const cards = keptCards([s, spells, isUnread], () => {
    syncSpellOwners(s);
    queueMicrotask(() => applySpellFilter(pane)); // once the cards stand, and before anybody sees them
    return renewing(() =>
      casting ? casterCards(s, casting) : [...elsewhere(s), card("No spellcasting", hint(whyNot(s)))],
    );
  });
  for (const { show } of shownSpells.values()) show();
  if (!casting) return cards;
  const pools = keptPools([s], () => slotPools(s).map(poolCard));
  for (const { show } of pools) show();
  return [
    keptNumbers([s], () => numbersCard(casting)),
    keptFilter([pane], () => filterBox(pane)),
    ...keptColumns([pools, cards], () => inColumns([...pools.map(({ made }) => made), ...cards])),
  ];
}

function casterCards(s: Sheet, casting: SheetCasting): HTMLElement[] {
  const { lists, held } = casting.multiclass
    ? { lists: s.castingClasses.flatMap((one) => classCards(s, one)), held: [] }
    : onlyClassCards(s, casting);
  return [
    ...lists,
    ...casting.grantOptions.filter(({ chosen }) => chosen === null).map(unchosenCard),
    ...grantedCards(s, casting),
    ...held,
    ...elsewhere(s),
  ];
}

const columns = [0, 1, 2].map(() => el("div", "col"));

/** Cards one after the other, in columns of like height where the screen has room. Opening a spell moves no other column. */
function inColumns(cards: readonly HTMLElement[]): HTMLElement[] {
  const sizeOf = (one: HTMLElement) => 3 + one.querySelectorAll(".spell, .slot, .names button").length;
  const total = cards.reduce((sum, one) => sum + sizeOf(one), 0);
  const parts = columns.map((): HTMLElement[] => []);
  let above = 0;
  for (const one of cards) {
    const size = sizeOf(one);
    parts[Math.floor((columns.length * (above + size / 2)) / total)]?.push(one);
    above += size;
  }
  for (const [i, column] of columns.entries()) fill(column, parts[i] ?? []);
  return columns;
}

function whyNot({ castingLater, cls, char }: Sheet): string {
  if (castingLater) return `${castingLater.className} spellcasting ${laterWords(castingLater)}. Nothing to choose yet.`;
  if (!cls) return "Choose a class on the Sheet tab.";
  return `${cls.name}${char.subclass ? ` (${char.subclass})` : ""} does not cast spells.`;
}

function numbersCard({ dc, atk, abil, abilMod, schools, className }: SheetCasting): HTMLElement {
  const tiles = el("div", "tiles");
  tiles.append(
    tile(dc, "SPELL DC"),
    tile(modText(atk), "SPELL ATK"),
    tile(`${abil.toUpperCase()} ${modText(abilMod)}`, "ABILITY"),
  );
  const made = card("Spellcasting", tiles);
  if (schools) {
    const words = schools.join(" and ").toLowerCase();
    made.append(
      hint(
        `Your ${className} spells come from the Wizard list, ${words} spells - except the ones you learn at levels 3, 8, 14 and 20, which can be from any school.`,
      ),
    );
  }
  return made;
}

// ---------------------------------------------------------------- spells as cards

const sheets = new WeakMap<Sheet, Map<string, SpellSheet>>();

/** The sheet with the numbers of whatever gives a spell, the same one again for the same sheet. */
function sheetOf(s: Sheet, of: string, numbers: () => SpellNumbers): SpellSheet {
  const made = sheets.get(s) ?? new Map<string, SpellSheet>();
  sheets.set(s, made);
  const known = made.get(of) ?? { ...s, casting: numbers() };
  made.set(of, known);
  return known;
}

const ofClass = (s: Sheet, owner: CastingClass) => sheetOf(s, `class ${owner.key}`, () => owner);

/** What stays on the page while the tab is drawn anew, by its place. Moving it would have the browser lay it all out again. */
let shownSpells = new Map<string, SpellCard & { spell: SpellRow | null; words: string; unread: boolean }>();
let sections = new Map<string, HTMLElement>();
let before = { shownSpells, sections };

/** Draws the cards anew out of those from before; what is not used again is let go. */
function renewing<Drawn>(draw: () => Drawn): Drawn {
  before = { shownSpells, sections };
  shownSpells = new Map();
  sections = new Map();
  return draw();
}

/** Where a spell stands, and what can be done to it there. */
interface Place {
  at: string; // tells one card of a spell from another
  mark?: "listed" | "granted"; // costs a place on the list, or none
  remove?: () => void;
  words?: string; // how a grant lets it be cast
}

function spellCard(name: string, sheet: SpellSheet, { at, mark, remove, words = "" }: Place): HTMLElement {
  const spell = spellLookup(index(spells ?? []), name.toLowerCase());
  const id = `${at}\n${name}`;
  const old = before.shownSpells.get(id);
  const unread = !spell && isUnread;
  const isSame = old?.spell === spell && old.words === words && old.unread === unread;
  const made = isSame ? old : { ...spellNode(spell, name, unread), spell, words, unread };
  shownSpells.set(id, made);
  const { node } = made;
  made.give(sheet, remove ?? null);
  if (made === old) return node;
  if (mark) node.classList.add(mark);
  if (words) node.querySelector(".src")?.before(el("span", "badge", words), " ");
  return node;
}

/** A card with spells under its heading; `at` tells it from the others. */
function spellsCard(at: string, title: string, ...content: (HTMLElement | string)[]): HTMLElement {
  const made = before.sections.get(at) ?? card(null);
  sections.set(at, made);
  fill(made, [el("h3", null, title), ...content]);
  return made;
}

/** The same, with how many there are of how many. */
function countedCard(at: string, title: string, have: number, max: number, ...content: HTMLElement[]): HTMLElement {
  const made = spellsCard(at, title, ...content);
  made.querySelector("h3")?.append(" ", el("span", "num", `${have} / ${max}`));
  return made;
}

const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
const levelWord = (level: number) => SPELL_ORD[level || 1] ?? `${level}th`;
const levelOf = (name: string) => spellLookup(index(spells ?? []), name.toLowerCase())?.level;
const places = (n: number, one: string, more: string) => (n === 1 ? one : more);

// ---------------------------------------------------------------- one casting class

/** Cantrips and the spellbook, and the spells known or prepared level by level: what subclasses bring stands between them. */
function onlyClassCards(s: Sheet, casting: SheetCasting): Record<"lists" | "held", HTMLElement[]> {
  const { cantrips, spells: levelled } = listsOf(s, casting);
  const book = levelled.find(({ list }) => list === "book");
  const held = levelled.find(({ list }) => list !== "book");
  return {
    lists: [...cantrips.map((entry) => cantripsCard(s, entry)), ...(book ? [bookCard(s, casting, book)] : [])],
    held: held ? heldCards(s, casting, held) : [],
  };
}

function cantripsCard(s: Sheet, entry: SpellList): HTMLElement {
  const names = s.char.spells.cantrips;
  const over = names.length - entry.need;
  const note = "Cantrips cost no slot and their damage scales at levels 5, 11 and 17.";
  return countedCard(
    "cantrips",
    "Cantrips",
    names.length,
    entry.need,
    ...(over > 0 ? [hint(`over the limit by ${over} — remove some`)] : []),
    ...names.map((name) => spellCard(name, s, { at: "cantrips", remove: () => removeFrom(s, entry, name) })),
    button("+ Add cantrip", () => fillList(s, { ...entry, note })),
  );
}

/** A spellbook takes every spell that its wizard finds in play, on top of those that the levels bring. */
const COPIED = "copied as a spell that you found in play";

function bookCard(s: Sheet, casting: SheetCasting, entry: SpellList): HTMLElement {
  const names = [...(s.char.spells.book ?? [])].sort(byText);
  const prepared = new Set(s.char.spells.prepared);
  const byName = index(spells ?? []);
  const chips = names.map((name) => {
    const spell = spellLookup(byName, name.toLowerCase());
    const line = el("li", null, name);
    if (spell) line.append(el("span", null, ` · ${spell.level ? levelWord(spell.level) : "cantrip"}`));
    if (spell?.ritual && casting.ritualCaster && !prepared.has(name)) {
      line.append(actButton("Cast as ritual", () => openCast(spell, name, s, true), "small"));
    }
    return line;
  });
  const note = `Up to ${levelWord(casting.pickMaxLevel ?? casting.maxLevel)} level — the highest level your classes may learn.`;
  return countedCard(
    "book",
    "Spellbook",
    names.length,
    entry.need,
    hint(
      "Six spells at level 1, two more each level after. You prepare from this book — the book itself is not a daily limit.",
    ),
    names.length ? h("ul", { class: "names" }, chips) : hint("empty — add your starting spells"),
    button("+ Copy spells into the book", () =>
      fillList(s, { ...entry, note, more: COPIED }, () => unprepare(s, null)),
    ),
  );
}

function heldCards(s: Sheet, casting: SheetCasting, entry: SpellList): HTMLElement[] {
  const { prepares, max, prepFormula, className } = casting;
  const names = s.char.spells[entry.list] ?? [];
  const over = names.length - max;
  const from = prepFormula ? ` = ${prepFormula}` : " from the class table";
  const rule = prepares
    ? `Prepared count${from} = ${max}. ${prepChangeWords(className, s.char.edition ?? "classic")}`
    : "Spells known are semi-permanent — you may swap ONE for another each time you gain a level (the level-up flow offers it).";
  const top = countedCard(
    entry.list,
    entry.title,
    names.length,
    max,
    hint(rule),
    ...(casting.granted.length
      ? [hint("A filled square takes a place here. An empty one is always prepared, and takes none.")]
      : []),
    ...s.castingClasses.flatMap(({ secrets }) => secretsWords(secrets) || []).map(hint),
    ...freePlaces(s, casting, entry, names),
    ...(over > 0
      ? [el("p", "hint warn", `Over the limit by ${over}. ${prepares ? "Unprepare" : "Forget"} ${over} to be legal.`)]
      : []),
    button(prepares ? "+ Prepare spells" : "+ Learn spells", () =>
      fillList(s, { ...entry, note: heldNote(s, casting) }),
    ),
  );
  if (!names.length) return [top, card(null, hint(`Nothing ${prepares ? "prepared" : "known"} yet.`))];
  const levels = new Map<number, string[]>();
  for (const name of [...names].sort(byText)) {
    const level = levelOf(name) || 1;
    levels.set(level, [...(levels.get(level) ?? []), name]);
  }
  const each = [...levels].sort(([a], [b]) => a - b);
  return [
    top,
    ...each.map(([level, held]) =>
      spellsCard(
        `level ${level}`,
        `${levelWord(level)} level`,
        ...held.map((name) =>
          spellCard(name, s, { at: entry.list, mark: "listed", remove: () => removeFrom(s, entry, name) }),
        ),
      ),
    ),
  ];
}

function heldNote(s: Sheet, { prepares, book, pickMaxLevel, maxLevel }: SheetCasting): string {
  const upTo = levelWord(pickMaxLevel ?? maxLevel);
  if (!prepares || !book) return `Up to ${upTo} level — no spell above your highest slot.`;
  const entries = s.char.spells.book?.length ?? 0;
  return entries
    ? `Chosen from your spellbook (${entries} spells), up to ${upTo} level.`
    : "Your spellbook is empty — copy spells into it first; you prepare from the book.";
}

/** Names on the list that are always prepared anyway take a place for nothing. */
function freePlaces(s: Sheet, casting: SheetCasting, entry: SpellList, names: readonly string[]): HTMLElement[] {
  const granted = new Map(casting.granted.map((one) => [bareSpellName(one.name), one]));
  const twice = names.filter((name) => granted.has(bareSpellName(name)));
  if (!twice.length) return [];
  const from = grantSourceNames(
    twice.flatMap((name) => granted.get(bareSpellName(name)) ?? []),
    s.char.subclass,
  );
  const n = twice.length;
  const why = `${andList(twice)} ${places(n, "is", "are")} always prepared (${from.join(", ")}), so ${places(n, "it takes", "they take")} a place here for nothing.`;
  const free = () => {
    let open = 0;
    edit((c) => {
      const list = namesOf(c, entry.list, null);
      list.splice(0, list.length, ...list.filter((name) => !twice.includes(name)));
      open = Math.max(0, casting.max - list.length);
    }, s);
    const room = open ? `; ${open} ${places(open, "place is", "places are")} open for other spells.` : ".";
    toast(`${andList(twice)} ${places(n, "stays", "stay")} prepared for free${room}`);
  };
  return [el("p", "hint warn", why), button(places(n, "Free this place", `Free these ${n} places`), free, "small")];
}

// ---------------------------------------------------------------- several casting classes

/** What a class's list is called, and its button. */
const LIST_WORDS = {
  cantrips: ["cantrips", "Add cantrip"],
  book: ["spellbook", "Copy into the book"],
  prepared: ["prepared", "Prepare spells"],
  known: ["known", "Learn spells"],
} as const;

function classCards(s: Sheet, owner: CastingClass): HTMLElement[] {
  const { casting } = s;
  if (!casting) return [];
  const { cantrips, spells: levelled } = listsOf(s, casting);
  return [...cantrips, ...levelled].filter((entry) => entry.owner === owner).map((entry) => classCard(s, owner, entry));
}

function classCard(s: Sheet, owner: CastingClass, entry: SpellList): HTMLElement {
  const { name, level, listName, maxLevel, prepares, book } = owner;
  const [word, act] = LIST_WORDS[entry.list];
  const names = owner.spells[entry.list] ?? [];
  const over = names.length - entry.need;
  const upTo = maxLevel ? `${levelWord(maxLevel)} level` : "no level yet";
  const entries = owner.spells.book.length;
  const fromBook = entries
    ? ` Chosen from its spellbook (${entries} spells).`
    : " Its spellbook is empty — copy spells into it first; you prepare from the book.";
  const isFromBook = entry.list === "prepared" && prepares && book;
  const title = `${name} ${level} · ${word}`;
  const after = entry.list === "book" ? () => unprepare(s, owner) : undefined;
  const ready = new Set([...owner.spells.prepared, ...(s.casting?.grantedNames ?? [])].map(bareSpellName));
  const sheetFor = (one: string) =>
    entry.list !== "book" || ready.has(bareSpellName(one))
      ? ofClass(s, owner)
      : sheetOf(s, `book ${owner.key}`, () => ({ ...owner, ritualOnly: true }));
  return countedCard(
    `${owner.key} ${entry.list}`,
    title,
    names.length,
    entry.need,
    hint(
      `From the ${listName} list, up to ${upTo} — the highest slot the ${name} itself has, not the combined pool’s.${isFromBook ? fromBook : ""}`,
    ),
    ...(entry.list === owner.listKey && owner.secrets.more ? [hint(secretsWords(owner.secrets))] : []),
    ...(over > 0 && entry.list !== "book" ? [hint(`over the limit by ${over} — remove some`)] : []),
    ...names.map((one) =>
      spellCard(one, sheetFor(one), {
        at: `${owner.key} ${entry.list}`,
        remove: () => removeFrom(s, entry, one),
      }),
    ),
    button(`+ ${act}`, () =>
      fillList(
        s,
        {
          ...entry,
          title,
          note: `${name} ${level} is owed ${entry.need} here.`,
          more: entry.list === "book" ? COPIED : undefined,
        },
        after,
      ),
    ),
  );
}

// ---------------------------------------------------------------- what the subclass brings

function unchosenCard({ feature, labels }: GrantOption): HTMLElement {
  const lists = `${labels.length} different lists (${labels.join(", ")})`;
  return card(
    feature,
    el("p", "hint warn", `${lists} and none is chosen — nothing from this feature is granted yet.`),
    button("Choose on the builder’s Spells step →", () => {
      if (hooks.openBuild) hooks.openBuild("spells");
      else hooks.switchTab("character");
    }),
  );
}

function grantedCards(s: Sheet, { granted, expanded, prepares }: SheetCasting): HTMLElement[] {
  const made: HTMLElement[] = [];
  if (granted.length) {
    const limit = prepares ? "prepared limit" : "spells known";
    const byClass = new Map(s.castingClasses.map((one) => [one.name, one]));
    const cards = granted.map(({ name, cls }) => {
      const owner = byClass.get(cls ?? "");
      return spellCard(name, owner ? ofClass(s, owner) : s, { at: "granted", mark: "granted" });
    });
    made.push(
      spellsCard(
        "granted",
        `Always prepared — ${grantSourceNames(granted, s.char.subclass).join(", ")}`,
        hint(`Granted automatically and NOT counted against your ${limit}.`),
        ...cards,
      ),
    );
  }
  if (expanded.length) {
    const from = [...new Set(expanded.map((one) => (one.bg ? one.from : one.subclass || s.char.subclass)))];
    const names = expanded.map(({ name }) => name).join(", ");
    made.push(
      card(
        `Added to your spell list — ${from.join(" and ")}`,
        hint(`These are options you may learn, not spells you already have: ${names}`),
      ),
    );
  }
  return made;
}

// ---------------------------------------------------------------- spells of feats, species and books

function elsewhere(s: Sheet): HTMLElement[] {
  const { featCasting: feat, tomeGrant } = s;
  const made: HTMLElement[] = [];
  // By the 2024 rules a spell that is prepared can be cast as a ritual, whoever has it.
  const ritualCaster = s.casting?.ritualCaster ?? s.char.edition === "one";
  if (feat && (feat.cantrips.length || feat.spells.length)) {
    const sheet = sheetOf(s, "feat", () => ({ ...feat, ritualCaster }));
    const numbers = `spell DC ${feat.dc}, spell attack ${modText(feat.atk)}`;
    const slots = s.casting ? ", or use a slot." : ".";
    made.push(
      spellsCard(
        "feat",
        `${feat.feat} (${feat.list})`,
        hint(
          `Cast with ${feat.abil.toUpperCase()}: ${numbers}. The 1st-level spell has one free cast per long rest${slots}`,
        ),
        ...[...feat.cantrips, ...feat.spells].map((name) => spellCard(name, sheet, { at: "feat" })),
      ),
    );
  }
  made.push(...[...s.grantCasting, ...atWill(s)].map((grant) => grantCard(s, grant, ritualCaster)));
  const tome = tomeGrant?.missing ? tomeCard(s) : null;
  if (tome) made.push(card("Pact of the Tome", tome));
  return made;
}

function grantCard(s: Sheet, grant: GrantCasting, ritualCaster: boolean): HTMLElement {
  const { key, title, abil, abilUnset, dc, atk, cantrips, spells: named } = grant;
  const numbers = { ...grant, ritualCaster, feat: key, featLabel: title };
  const unset = abilUnset ? " (not chosen yet - choose it in Modify character)" : "";
  const cast = `Cast with ${abil.toUpperCase()}${unset}: spell DC ${dc}, spell attack ${modText(atk)}.`;
  return spellsCard(
    key,
    title,
    hint(cast),
    ...cantrips.map((name) =>
      spellCard(
        name,
        sheetOf(s, key, () => numbers),
        { at: key },
      ),
    ),
    ...named.map((one) => {
      const sheet = sheetOf(s, `${key} ${one.name}`, () => ({ ...numbers, grant: one }));
      return spellCard(one.name, sheet, { at: key, words: grantUseWords(one) });
    }),
  );
}
