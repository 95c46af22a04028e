// The Player's one view of a creature's statistics, with dice to tap. Rows of packs are not trusted: a malformed part costs
// only itself.

import { ABILS, crText, findDice, fmtMod, loadFailed, loadMonsters, mod } from "../../catalogue/data";
import { packMark } from "../../catalogue/packs";
import type { MonsterRow } from "../../catalogue/rows";
import { isRecord } from "../../character/values";
import { button, el, hint, row as inRow } from "../../core/elements";
import { asText } from "../../core/geo";
import { sheet, toast } from "../app/sheets";
import { diceChip, rollAndReport } from "../rolls/report";
import { kv, markChip, modText, prose } from "./frame";

// ---------------------------------------------------------------- finding one

let index: { from: readonly MonsterRow[]; rows: Map<string, MonsterRow> } | null = null;

/** The creature of a name, in any case; a shipped one before a pack's. Null for none, or when the bestiary did not load. */
export async function findMonster(name: string | null | undefined): Promise<MonsterRow | null> {
  const list = await loadMonsters();
  if (index?.from !== list) {
    // Rows of packs stand first: the last of a name is the shipped one.
    const rows = new Map(list.map((one) => [one.name.toLowerCase(), one]));
    index = list.length ? { from: list, rows } : null;
  }
  return index?.rows.get((name ?? "").toLowerCase()) ?? null;
}

/**
 * Opens a creature's stat block over any open sheet; says itself why it could not and never rejects. Pass the row where you
 * have it: several creatures may share a name.
 */
export async function openStatblock(creature: MonsterRow | string, opts: StatblockOptions = {}): Promise<void> {
  const found = typeof creature === "string" ? await findMonster(creature) : creature;
  if (found) sheet(found.name, (body) => statblockBody(found, body, opts));
  else if (loadFailed("monsters.json")) toast("the bestiary did not load on this device - try again in a moment");
  else toast(`no statblock for "${creature}"`);
}

// ---------------------------------------------------------------- the stat block

/** What may be added to a stat block. */
export interface StatblockOptions {
  actions?: { label: string; cls?: string; onClick: () => void }[]; // buttons at its end
}

/** Draws a stat block into an element. */
export function statblockBody(row: MonsterRow, body: HTMLElement, opts: StatblockOptions = {}): void {
  const made = el("article", "record");
  const mark = packMark(row);
  if (mark) made.append(inRow(markChip(mark), hint(mark.note)));
  const kind = [row.size, row.type, row.alignment].filter(Boolean).join(" · ");
  if (kind) made.append(el("p", "sub", kind));

  kv(made, "AC", row.ac_text || (row.ac ?? "—"));
  const formula = row.hp_formula ?? "";
  kv(made, "HP", row.hp_text?.replace(`(${formula})`, "").trim() || (row.hp ?? "—")); // the chip says it again
  if (formula) made.lastElementChild?.lastElementChild?.append(" ", hpChip(row.name, formula));
  kv(made, "Speed", row.speed || "—");
  kv(made, "CR", crText(row.cr));
  made.append(scoreTiles(row));
  kv(made, "Saves", row.saves);
  kv(made, "Skills", row.skills);
  kv(made, "Resist/Immune", row.wri);
  kv(made, "Senses", row.senses);
  kv(made, "Languages", row.languages);

  made.append(...section("Traits", traitsOf(row)), ...section("Actions", actionsOf(row)));
  const { spell_dc: dc, spell_atk: attack } = row;
  if (dc != null || attack != null) {
    kv(made, "Spellcasting", `DC ${dc ?? "—"} · attack ${attack == null ? "—" : modText(attack)}`);
  }
  body.append(made);
  const { actions = [] } = opts;
  if (actions.length) body.append(inRow(...actions.map(({ label, cls, onClick }) => button(label, onClick, cls))));
}

function hpChip(name: string, formula: string): HTMLElement {
  const dice = formula.replace(/\s+/g, "");
  const chip = diceChip(dice, "hp", `${name} HP`);
  chip.className = "rolls inline";
  chip.ariaLabel = `Roll ${dice}`;
  return chip;
}

function scoreTiles(row: MonsterRow): HTMLElement {
  const scores = el("div", "scores");
  for (const ability of ABILS) {
    const score = row[ability];
    const isKnown = typeof score === "number";
    const tile = el("div", "tile");
    tile.append(
      el("span", "lab", ability.toUpperCase()),
      el("b", "fig", isKnown ? modText(mod(score)) : "—"),
      el("small", "num", isKnown ? score : ""),
    );
    scores.append(tile);
  }
  return scores;
}

// ---------------------------------------------------------------- traits and actions

function section(title: string, content: HTMLElement[]): HTMLElement[] {
  if (!content.length) return [];
  const made = el("section", "headed");
  made.append(el("h3", null, title), ...content);
  return [made];
}

/** A text's paragraphs, the first of them after its name. */
function told(text: unknown, name: string): HTMLElement[] {
  const paragraphs = asText(text)
    .split(/\n\s*/)
    .map((paragraph) => el("p", null, paragraph.trim()));
  if (name) paragraphs[0]?.prepend(el("b", null, `${name}.`), " ");
  return paragraphs;
}

const chips = (made: readonly HTMLElement[]) => (made.length ? [inRow(...made)] : []);

function traitsOf({ name, traits_list, traits }: MonsterRow): HTMLElement[] {
  const list = (Array.isArray(traits_list) ? traits_list : []).filter(isRecord);
  if (!list.length) return traits ? [prose(asText(traits))] : [];
  return list.flatMap((trait) => {
    const called = asText(trait.name);
    const dice = findDice(trait.text).map((expr) => diceChip(expr, "trait", `${name} ${called}`));
    return [...told(trait.text, called), ...chips(dice)];
  });
}

function actionsOf({ name, attacks, actions }: MonsterRow): HTMLElement[] {
  if (!Array.isArray(attacks) || !attacks.length) return actions ? [prose(asText(actions))] : [];
  return attacks.filter(isRecord).flatMap((attack) => {
    const called = asText(attack.name);
    const label = `${name} ${called}`.trim();
    const made: HTMLElement[] = [];
    const { hit } = attack;
    if (typeof hit === "number") {
      const attackRoll = () => void rollAndReport(`1d20${fmtMod(hit)}`, "attack", label);
      made.push(button(`atk ${modText(hit)}`, attackRoll, "rolls num"));
    }
    const dc = dcText(attack.dc);
    if (dc) made.push(el("span", "badge", `DC ${dc}`));
    for (const damage of Array.isArray(attack.dmg) ? attack.dmg : []) {
      const dice = isRecord(damage) ? asText(damage.dice).replace(/\s+/g, "") : "";
      if (dice) made.push(diceChip(dice, "damage", `${label} ${asText(damage.type)}`.trim()));
    }
    return [...told(attack.text, called), ...chips(made)];
  });
}

/** "14 CON" from a record, or a bare value; "" for none. */
function dcText(dc: unknown): string {
  if (!isRecord(dc)) return asText(dc);
  const value = asText(dc.val);
  return value && `${value} ${asText(dc.abil).toUpperCase()}`.trim();
}
