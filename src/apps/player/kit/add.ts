// The three sheets that put someone into the Kit's fight. They stay open, so that several can join in a row.
import { bestiaryRows, type SearchableMonster, searchMonsters } from "../../../catalogue/bestiary";
import { crText, loadMonsters, showUA } from "../../../catalogue/data";
import type { MonsterRow } from "../../../catalogue/rows";
import { LocalStore } from "../../../character/store";
import type { CharacterRecord } from "../../../character/types";
import { button, el, h, hint } from "../../../core/elements";
import { check, labelled, numberField, textField } from "../../../core/fields";
import { clamp } from "../../../core/geo";
import { feel } from "../../../feel/feel";
import { loadSheet } from "../../../rules/sheet";
import { char, localCharacters } from "../app/app";
import { closeSheet, sheet, toast } from "../app/sheets";
import { openStatblock } from "../play/statblock";
import { monsterEntries, pcEntry, QTY_MAX } from "./combatants";
import { int } from "./common";
import { enc, join, normEntry } from "./encounter";
import { dotted } from "./lookup";

// ---------------------------------------------------------------- characters

/** A character of this device, or the open one of a table with its record at hand. */
interface Candidate {
  id: string;
  name: string;
  level: number;
  record?: CharacterRecord;
}

async function candidates(): Promise<Candidate[]> {
  const listed: Candidate[] = (await localCharacters()).filter(({ id }) => id);
  const open = char;
  if (!open?.id || listed.some(({ id }) => id === open.id)) return listed;
  return [{ id: open.id, name: open.name, level: 0, record: open }, ...listed];
}

const isIn = (id: string) => enc.entries.some(({ charId }) => charId === `${id}`);

/** Adds a character unless it is in already, also by another tap while its sheet was read. */
async function addCharacter({ id, record }: Candidate): Promise<boolean> {
  const stored = record ? null : await LocalStore.get(id);
  const c = record ?? (stored?.ok ? stored.data : null);
  if (!c || isIn(id)) return false;
  const s = await loadSheet(c).catch((failure) => {
    console.warn("[kit] character joins without its sheet", failure);
    return null;
  });
  if (isIn(id)) return false;
  join([pcEntry(c, s)]);
  return true;
}

/** Opens the sheet that adds this device's characters. */
export function openAddCharacters(): void {
  sheet("Add my characters", (body) => {
    body.append(hint("Reading this device’s characters…"));
    void candidates().then(
      (found) => body.isConnected && drawCharacters(body, found),
      () => drawCharacters(body, []),
    );
  });
}

function drawCharacters(body: HTMLElement, found: readonly Candidate[]): void {
  if (!found.length) {
    body.replaceChildren(hint("No characters on this device yet. Make one on the Sheet tab, or add them as Other."));
    return;
  }
  const redraw = () => body.isConnected && drawCharacters(body, found);
  const all = button("Add all", () => void addAll(found, all), "primary block");
  all.disabled = found.every(({ id }) => isIn(id));
  const each = found.map((one) => {
    const words = [one.name || "Unnamed", one.level && `level ${one.level}`, isIn(one.id) && "added"];
    const made = button(words.filter(Boolean).join(" · "), add, "block");
    made.disabled = isIn(one.id);
    async function add() {
      made.disabled = true;
      if (await addCharacter(one)) toast(`${one.name || "character"} added`);
      else if (!isIn(one.id)) toast("that character could not be read", "bad");
      redraw();
    }
    return made;
  });
  body.replaceChildren(all, ...each);
}

async function addAll(found: readonly Candidate[], all: HTMLButtonElement): Promise<void> {
  all.disabled = true;
  let count = 0;
  for (const one of found) if (!isIn(one.id) && (await addCharacter(one))) count += 1;
  const some = count === 1 ? "added 1 character" : `added ${count} characters`;
  toast(count ? some : "everyone is already in");
  closeSheet();
}

// ---------------------------------------------------------------- monsters

const PAUSE = 120; // ms without a keystroke before a search
const UNREAD = "The bestiary did not load on this device - try again in a moment.";

let bestiary: { from: readonly MonsterRow[]; ua: boolean; rows: SearchableMonster[] } | null = null;

/** The bestiary to search, made once a list and playtest switch. One that did not load is asked for again. */
async function readBestiary(): Promise<SearchableMonster[]> {
  const from = await loadMonsters();
  const ua = showUA();
  if (bestiary?.from === from && bestiary.ua === ua) return bestiary.rows;
  const rows = bestiaryRows(from, ua);
  if (from.length) bestiary = { from, ua, rows };
  return rows;
}

/** Opens the sheet that adds monsters of the bestiary, which is loaded for it. */
export function openAddMonster(): void {
  // What was typed and chosen outlives a stat block that opens over the sheet.
  let query = "";
  let count = 1;
  let isRolled = false;
  let rows: SearchableMonster[] | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const add = (m: MonsterRow) => {
    feel("tap");
    join(monsterEntries(enc, m, count, isRolled));
    toast(`added ${count > 1 ? `${count} × ` : ""}${m.name}`);
  };

  sheet("Add monster", (body) => {
    body.closest(".sheet")?.classList.add("tall");
    const field = h("input", {
      class: "find",
      type: "search",
      "aria-label": "Search the bestiary",
      placeholder: "Goblin, or cr 1/2",
      autocomplete: "off",
    });
    field.value = query;
    const found = h("ul", { class: "kit-found", "aria-live": "polite" });

    const show = () => {
      const say = (text: string) => found.replaceChildren(el("li", "hint", text));
      if (!rows) say("Loading the bestiary…");
      else if (!rows.length) say(UNREAD);
      else if (!query.trim()) say("Type a name, a challenge rating (cr 2), or both.");
      else {
        const hits = searchMonsters(rows, query);
        if (hits.length) found.replaceChildren(...hits.map(({ m }) => monsterLine(m, add)));
        else say(`Nothing matches “${query.trim()}”.`);
      }
    };
    field.addEventListener("input", () => {
      query = field.value;
      clearTimeout(timer);
      timer = setTimeout(show, PAUSE);
    });

    const many = el("div", "kit-many");
    const shown = h("span", { class: "num", "aria-live": "polite" });
    const setCount = (n: number) => {
      count = clamp(n, 1, QTY_MAX);
      shown.textContent = `× ${count}`;
      fewer.disabled = count === 1;
      more.disabled = count === QTY_MAX;
    };
    const fewer = button("−", () => setCount(count - 1));
    fewer.ariaLabel = "Fewer";
    const more = button("+", () => setCount(count + 1));
    more.ariaLabel = "More";
    many.append(el("span", null, "How many"), fewer, shown, more);
    setCount(count);

    const rolled = check("Roll HP (otherwise the average)", isRolled, (isOn) => {
      isRolled = isOn;
    });
    body.append(field, many, rolled, found);
    show();
    if (!rows) {
      void readBestiary().then((read) => {
        rows = read;
        if (found.isConnected) show();
      });
    }
    setTimeout(() => field.focus()); // after the sheet has given the focus to its first control
  });
}

function monsterLine(m: MonsterRow, add: (m: MonsterRow) => void): HTMLElement {
  const made = el("li");
  const join = button("", () => add(m), "way");
  join.ariaLabel = `Add ${m.name}, challenge rating ${crText(m.cr)}`;
  const kind = [m.size, m.type].filter(Boolean).join(" ").toLowerCase();
  join.append(el("b", null, m.name), el("span", "hint", dotted(`CR ${crText(m.cr)}`, kind, m.source)));
  const stats = button("Stats", () => void openStatblock(m), "small");
  stats.ariaLabel = `${m.name} - statblock`;
  made.append(join, stats);
  return made;
}

// ---------------------------------------------------------------- anyone else

/** Opens the sheet that adds anyone else, typed in. */
export function openAddOther(): void {
  sheet("Add other", (body) => {
    const name = textField("Name", "", null, { maxlength: 60, placeholder: "Captain Mara" });
    const bonus = numberField("Init bonus", 0, null, { min: -10, max: 20 });
    const hp = numberField("HP (optional)", null, null, { max: 999, placeholder: "—" });
    const ac = numberField("AC (optional)", null, null, { max: 40, placeholder: "—" });
    const add = () => {
      const called = name.value.trim();
      if (!called) {
        toast("give them a name");
        name.focus();
        return;
      }
      const maxHp = Math.max(0, int(hp.value, 0));
      const initBonus = clamp(int(bonus.value, 0), -10, 20);
      join([normEntry({ name: called, initBonus, hp: maxHp, maxHp, ac: int(ac.value, null) })!]);
      toast(`${called} added`);
      for (const field of [name, hp, ac]) field.value = "";
      name.focus();
    };
    const three = el("div", "kit-three");
    three.append(labelled(bonus), labelled(hp), labelled(ac));
    body.append(labelled(name), three, button("Add", add, "primary block"));
    setTimeout(() => name.focus());
  });
}
