// What protects the character, on the Sheet tab and in the build: armour, shield, typed bonuses and resistances.

import { ARMORS } from "../../../catalogue/data";
import type { CharacterRecord, InventoryEntry } from "../../../character/types";
import { card, el, h, hint } from "../../../core/elements";
import { check, dropDown, textField } from "../../../core/fields";
import { capital } from "../../../core/words";
import { syncArmorToSheet } from "../../../gear/equip";
import { liveEntry } from "../../../gear/inventory";
import type { Sheet, ShieldEffect } from "../../../rules/types";
import { rulesChanged } from "../app/derived";
import { edit, noteOpen } from "../app/edit";
import { modText, sheetWarnings } from "../app/frame";
import { packArmor, payToggle } from "../pack/buy";

/** The card for armour, shield, typed bonuses and resistances. What is worn here and in the Pack is always the same. */
export function defenseCard(s: Sheet): HTMLElement {
  const { char: c } = s;
  const made = card("Defense");
  if (s.resistances.length) {
    const each = s.resistances.map(({ type, from }) => `${capital(type)} (${from})`);
    made.append(el("p", null, `Resistance: ${each.join(", ")}`));
  }
  made.append(
    field("Armor", armorPicker(s)),
    h("div", { class: "row spread" }, [
      shieldBox(s),
      numberRow("other AC", "other AC bonus", c.acBonus, (open, n) => {
        open.acBonus = n;
      }),
    ]),
  );
  sheetWarnings(made, s, "otherAC");
  made.append(payToggle(rulesChanged));
  // Who neither carries one nor could has nothing to read about shields.
  if (s.shieldFx?.on || s.shieldFx?.prof) made.append(shieldNote(s, s.shieldFx));
  if (s.acStyle) made.append(hint(styleWords(s, s.acStyle)));
  made.append(
    h("div", { class: "row spread" }, [
      numberRow("HP per level bonus", "hit points per level bonus", c.hp.bonusPerLevel, (open, n) => {
        open.hp.bonusPerLevel = n;
      }),
      el("span", "hint", `hit die ${s.cls?.hit_die ?? "·"}`),
    ]),
  );
  sheetWarnings(made, s, "hpPerLevel");
  made.append(...proficiencies(s));
  return made;
}

const field = (words: string, control: HTMLElement) =>
  h("label", { class: "field" }, [el("span", null, words), control]);

/** A whole number that the player types; it may be below 0, and text without digits is 0. */
function numberRow(
  words: string,
  name: string,
  n: number | undefined,
  store: (c: CharacterRecord, n: number) => void,
): HTMLElement {
  const keep = (text: string) => edit((c) => store(c, Number.parseInt(text, 10) || 0));
  const control = textField(name, `${n ?? 0}`, (text) => void keep(text), { type: "number", class: "num" });
  control.addEventListener("click", () => control.select());
  return h("label", { class: "check" }, [words, control]);
}

// ---------------------------------------------------------------- armour and shield

const isUnarmored = (id: string) => id.startsWith("ud-");

/** How long the arrow keys rest on the suit that is meant, ms. */
const SETTLED = 700;

function armorPicker(s: Sheet): HTMLElement {
  const suits = ARMORS.filter(({ id }) => !isUnarmored(id));
  const own = s.acUnarmored ? ` - Unarmored Defense (10+DEX+${s.acUnarmored.toUpperCase()})` : "";
  const choices = suits.map(({ id, name }) => [id, id === "none" ? `No armor${own}` : name] as const);
  const worn = s.char.armor || "none";
  // A closed list reports every suit that an arrow key passes. What somebody stops at is worn, and paid for.
  let isByKey = false;
  let settling: ReturnType<typeof setTimeout> | undefined;
  const isSame = noteOpen();
  const pick = (id: string) => {
    clearTimeout(settling);
    if (!isByKey) void wear(id);
    else settling = setTimeout(() => isSame() && void wear(id), SETTLED);
  };
  return dropDown("armor", choices, isUnarmored(worn) ? "none" : worn, pick, {
    onkeydown: () => {
      isByKey = true;
    },
    onpointerdown: () => {
      isByKey = false;
    },
  });
}

/** What a change took off the body, to be put back if it cannot be paid for. */
interface Before extends Pick<CharacterRecord, "armor" | "_armorBefore" | "shield"> {
  off: InventoryEntry[];
}

/** Changes what the sheet wears, and lets the Pack follow. */
function change(what: (c: CharacterRecord) => void): Before | null {
  let before: Before | null = null;
  edit((c) => {
    const { armor, _armorBefore, shield } = c;
    what(c);
    before = { armor, _armorBefore, shield, off: syncArmorToSheet(c) };
  });
  return before;
}

async function wear(id: string): Promise<void> {
  const isSame = noteOpen();
  const before = change((c) => {
    c.armor = id;
    delete c._armorBefore; // chosen by hand, it is what the character wears from now on
  });
  if (!before || (await packArmor(id)) || !isSame()) return;
  edit((c) => {
    if (c.armor !== id) return false; // the player has chosen again
    c.armor = before.armor;
    if (before._armorBefore) c._armorBefore = before._armorBefore;
    putBack(c, before);
  });
}

async function carryShield(isOn: boolean): Promise<void> {
  const isSame = noteOpen();
  const before = change((c) => {
    c.shield = isOn;
  });
  if (!before || !isOn || (await packArmor("shield")) || !isSame()) return;
  edit((c) => {
    if (!c.shield) return false;
    c.shield = before.shield;
    putBack(c, before);
  });
}

function putBack(c: CharacterRecord, { off }: Before): void {
  for (const entry of off) {
    const live = liveEntry(c, entry);
    if (live) live.equipped = true;
  }
}

function shieldBox({ char: c, shieldFx }: Sheet): HTMLElement {
  const isUseless = shieldFx && !shieldFx.prof && shieldFx.edition === "one";
  return check(isUseless ? "shield (no training: +0)" : "shield (+2)", !!c.shield, (isOn) => void carryShield(isOn));
}

/** What the shield is worth to this very character. */
function shieldNote(s: Sheet, fx: ShieldEffect): HTMLElement {
  const { on, prof, base, magic, lost, edition, from } = fx;
  const gain = base + magic;
  const without = on ? s.ac + lost - gain : s.ac;
  const withIt = on ? s.ac : s.ac + (prof || edition !== "one" ? base : 0);
  if (prof) {
    const enchanted = magic ? ` (+2, and +${magic} from its enchantment)` : "";
    const unarmored =
      base < 2 ? ` It switches off your Unarmored Defense, so it is worth ${modText(gain)} to you.` : "";
    return h("p", { class: "hint" }, [
      el("b", null, `Shield: +${2 + magic} AC`),
      `${enchanted} - AC ${withIt} with it, ${without} without.${unarmored} Trained through ${from.join(", ")}. It takes one hand: no two-handed weapons while it is on.`,
    ]);
  }
  const [title, rest] =
    edition === "one"
      ? [
          "No Shield training.",
          ` Carrying a shield you are not trained with gives no AC${on ? ` (your AC stays ${s.ac})` : ""}, you have Disadvantage on every D20 Test that uses Strength or Dexterity, and you cannot cast spells. Training comes from a class, or a feat such as Lightly or Moderately Armored.`,
        ]
      : [
          "Not proficient with shields.",
          ` It still adds +2 AC (AC ${withIt} with it, ${without} without), but while you carry it you have disadvantage on any ability check, saving throw or attack roll that uses Strength or Dexterity, and you cannot cast spells. Proficiency comes from a class, or the Moderately Armored feat.`,
        ];
  return h("p", { class: "hint warn" }, [el("b", null, title), rest]);
}

function styleWords({ ac }: Sheet, { name, label, applied, armor }: NonNullable<Sheet["acStyle"]>): string {
  return applied
    ? `AC ${ac} includes +1 from ${name} (${label}), for wearing ${armor.toLowerCase()}.`
    : `${name} (${label}) adds +1 AC only while you wear armor, so it is not in your AC now.`;
}

// ---------------------------------------------------------------- training

function proficiencies(s: Sheet): HTMLElement[] {
  if (!s.cls) return [];
  const list = (names: readonly string[]) => names.join(", ") || "none";
  const later = s.classEntries.filter(({ first }) => !first).map(({ name }) => name);
  return [
    hint(`Class armor proficiency: ${list(s.armorProf)} · weapons: ${list(s.weaponProf)}`),
    ...(later.length
      ? [
          hint(
            `Includes the multiclass proficiencies for ${later.join(", ")} (entering a class after your first grants only part of its list).`,
          ),
        ]
      : []),
    ...(s.mcUnknown.length
      ? [
          hint(
            `${s.mcUnknown.join(", ")} is not in the multiclass table, so its own armor and weapon proficiencies are shown — check them against its own rules.`,
          ),
        ]
      : []),
  ];
}
