// The Player's one view of a creature's statistics, with dice to tap. Rows of packs are not trusted: a malformed part costs
// only itself.

import { crText, findDice, fmtMod, loadFailed, loadMonsters } from "../../../catalogue/data";
import { packMark } from "../../../catalogue/packs";
import type { MonsterRow } from "../../../catalogue/rows";
import { flatValue } from "../../../combat/options";
import { button, el, hint, row as inRow } from "../../../core/elements";
import { asText } from "../../../core/read";
import { actionsOf, scoreTiles, spellLinesOf, traitsOf } from "../../../reading/creature";
import { rulesText } from "../../../reading/typeset";
import { kv, markChip, modText } from "../app/frame";
import { sheet, toast } from "../app/sheets";
import { diceChip, rollAndReport } from "../rolls/report";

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
  if (formula && flatValue(formula) === null)
    made.lastElementChild?.lastElementChild?.append(" ", hpChip(row.name, formula));
  kv(made, "Speed", row.speed || "—");
  kv(made, "CR", crText(row.cr));
  made.append(scoreTiles(row, "modifier"));
  kv(made, "Saves", row.saves);
  kv(made, "Skills", row.skills);
  kv(made, "Resist/Immune", row.wri);
  kv(made, "Senses", row.senses);
  kv(made, "Languages", row.languages);

  made.append(...section("Traits", traits(row)), ...section("Actions", actions(row)));
  const { spell_dc: dc, spell_atk: attack } = row;
  if (dc != null || attack != null) {
    kv(made, "Spellcasting", `DC ${dc ?? "—"} · attack ${attack == null ? "—" : modText(attack)}`);
  }
  made.append(...spellLinesOf(row).map((line) => el("p", null, line)));
  body.append(made);
  const buttons = opts.actions ?? [];
  if (buttons.length) body.append(inRow(...buttons.map(({ label, cls, onClick }) => button(label, onClick, cls))));
}

function hpChip(name: string, formula: string): HTMLElement {
  const dice = formula.replace(/\s+/g, "");
  const chip = diceChip(dice, "hp", `${name} HP`);
  chip.className = "rolls inline";
  chip.ariaLabel = `Roll ${dice}`;
  return chip;
}

// ---------------------------------------------------------------- traits and actions

function section(title: string, content: HTMLElement[]): HTMLElement[] {
  if (!content.length) return [];
  const made = el("section", "headed");
  made.append(el("h3", null, title), ...content);
  return [made];
}

/** A text's paragraphs, the first of them after its name. */
function told(text: string, name: string): HTMLElement[] {
  const paragraphs = text.split(/\n\s*/).map((paragraph) => el("p", null, paragraph.trim()));
  if (name) paragraphs[0]?.prepend(el("b", null, `${name}.`), " ");
  return paragraphs;
}

const chips = (made: readonly HTMLElement[]) => (made.length ? [inRow(...made)] : []);

function traits(row: MonsterRow): HTMLElement[] {
  const list = traitsOf(row);
  if (!list.length) return row.traits ? [rulesText(asText(row.traits))] : [];
  return list.flatMap(({ name, text }) => {
    const dice = findDice(text).map((expr) => diceChip(expr, "trait", `${row.name} ${name}`));
    return [...told(text, name), ...chips(dice)];
  });
}

function actions(row: MonsterRow): HTMLElement[] {
  if (!Array.isArray(row.attacks) || !row.attacks.length) return row.actions ? [rulesText(asText(row.actions))] : [];
  return actionsOf(row).flatMap(({ name, text, hit, dc, damage }) => {
    const label = `${row.name} ${name}`.trim();
    const made: HTMLElement[] = [];
    if (hit !== null) {
      const attackRoll = () => void rollAndReport(`1d20${fmtMod(hit)}`, "attack", label);
      made.push(button(`atk ${modText(hit)}`, attackRoll, "rolls num"));
    }
    if (dc) made.push(el("span", "badge", `DC ${dc}`));
    for (const { dice, type } of damage) {
      const isRolled = flatValue(dice) === null; // a rat's bite always deals 1
      made.push(
        isRolled
          ? diceChip(dice, "damage", `${label} ${type}`.trim())
          : el("span", "badge", `${dice} ${type || "damage"}`),
      );
    }
    return [...told(text, name), ...chips(made)];
  });
}
