// Adding and editing an attack row. Both sheets change the open character as the player goes; Back keeps what was done.
import { counted } from "../../../core/words";
import { edit } from "../app/edit";
import "/styles/pack.css";
import { fmtMod, foldSearch, loadWeapons } from "../../../catalogue/data";
import { packMark } from "../../../catalogue/packs";
import type { ItemRow } from "../../../catalogue/rows";
import type { WeaponRow } from "../../../character/types";
import { unarmedWeapon } from "../../../combat/attack";
import { $, button, el, hint, row as rowOf } from "../../../core/elements";
import { type Choices, dropDown, labelled, textField } from "../../../core/fields";
import { drawing, ICONS, icon } from "../../../core/icons";
import { fillList } from "../../../core/longlist";
import { weaponFromItem } from "../../../gear/weaponrow";
import { computeAttack } from "../../../rules/attack";
import type { Sheet } from "../../../rules/types";
import { markChip } from "../app/frame";
import { sheet, sheetBack, toast } from "../app/sheets";
import { packWeapon, payToggle, priceWords } from "../pack/buy";
import { damageText } from "./weapons/words";

ICONS.pencil = drawing(
  '<path d="M4 20l1.2-4.6L16.4 4.2a1.6 1.6 0 0 1 2.3 0l1.1 1.1a1.6 1.6 0 0 1 0 2.3L8.6 18.8zM14 6.6l3.4 3.4"/>',
);
ICONS.fist = drawing(
  '<path d="M5 12V8.2a1.75 1.75 0 0 1 3.5 0V6.7a1.75 1.75 0 0 1 3.5 0 1.75 1.75 0 0 1 3.5 0v1.5a1.75 1.75 0 0 1 3.5 0V14c0 3.6-2.6 6.5-6.5 6.5h-1C7.6 20.5 5 17.6 5 14zM8.5 8.2v2.3M12 6.7v3.8M15.5 8.2v2.3M5 12.2h7.2a1.9 1.9 0 0 1 0 3.8H9.5"/>',
);

/** Puts a row at the end of the open character's attacks. */
function addRow(row: WeaponRow): void {
  edit((c) => {
    c.weapons = [...(c.weapons ?? []), row];
  });
}

// ---------------------------------------------------------------- the list

/** Blades that a class feature conjures: the rules list them as weapons, but nobody buys or carries them. */
const CLASS_FEATURE_WEAPON = /^psychic blades?$/i;

const DRAWN_MAX = 200;

const newWeapon = (): WeaponRow => ({
  ...weaponFromItem({ name: "Custom weapon", dmg1: "1d6", source: "custom" }),
  atkBonus: 0,
  dmgBonus: 0,
});

/** Opens the list of weapons to add. One taken from it goes into the Pack too, paid for when the player pays. */
export function weaponPicker(s: Sheet, onChange: () => void): void {
  sheet("Add a weapon", (body) => {
    let weapons: readonly ItemRow[] | null = null;
    const told = hint("loading the item list…");
    told.setAttribute("role", "status");
    const results = el("div");

    const custom = button("", () => {
      const row = newWeapon();
      addRow(row);
      sheetBack();
      weaponEditor(s, row, onChange, true);
    });
    custom.append(icon("pencil"), "Custom weapon…");
    const unarmed = button("", () => {
      addRow(unarmedWeapon());
      sheetBack();
      onChange();
      toast("unarmed strike added");
    });
    unarmed.append(icon("fist"), "Unarmed strike");
    const ways = rowOf(custom, unarmed);
    ways.classList.add("arms");

    const take = (item: ItemRow) => {
      if (!packWeapon(item)) return;
      addRow({ ...weaponFromItem(item), fromPack: true });
      sheetBack();
      onChange();
      toast(`${item.name} added`);
    };
    const paint = () => {
      if (!weapons) return;
      const query = foldSearch(search.value).trim();
      const found = weapons.filter(
        ({ name }) => !CLASS_FEATURE_WEAPON.test(name) && (!query || foldSearch(name).includes(query)),
      );
      const shown = found.slice(0, DRAWN_MAX);
      const count =
        shown.length < found.length ? `showing ${shown.length} of ${found.length}` : counted(found.length, "weapon");
      told.textContent = found.length
        ? `${count} · plain gear first, then magic items · search to narrow`
        : "nothing matches — use “Custom weapon…” above to type one in";
      fillList(results, shown, (item) => armRow(item, () => take(item)));
    };
    const search = textField("search weapons", "", null, {
      type: "search",
      class: "find",
      placeholder: "search weapons",
      oninput: paint,
    });
    const inPack = hint("A weapon added here goes into your Pack as well, equipped.");
    body.append(search, ways, payToggle(), inPack, told, results);

    loadWeapons()
      .then((list) => {
        weapons = list;
        paint();
      })
      .catch((failure) => {
        console.error("[player] no weapons to choose from", failure);
        told.textContent = `item list unavailable: ${failure?.message ?? failure}`;
      });
  });
}

function armRow(item: ItemRow, onTap: () => void): HTMLButtonElement {
  const made = button("", onTap, "way arm");
  const mark = packMark(item);
  const dice = `${item.dmg1 || "—"}${item.dmg2 ? `/${item.dmg2}` : ""}`;
  const facts = [`${dice} ${item.dmg_type ?? ""}`.trim(), item.weapon_category, item.source, priceWords(item)];
  made.append(
    el("b", null, item.name),
    ...(mark ? [markChip(mark)] : []),
    el("span", "hint", facts.filter(Boolean).join(" · ")),
  );
  return made;
}

// ---------------------------------------------------------------- one row

const PROPERTIES = ["Finesse", "Light", "Heavy", "Two-Handed", "Versatile", "Thrown", "Reach", "Ammunition"];

const CATEGORIES: Choices<WeaponRow["cat"]> = [
  ["", "—"],
  ["simple", "Simple"],
  ["martial", "Martial"],
];
const ABILITIES: Choices<WeaponRow["abil"]> = [
  ["auto", "Automatic"],
  ["str", "Strength"],
  ["dex", "Dexterity"],
];
const PROFICIENCY: Choices<WeaponRow["prof"]> = [
  ["auto", "Automatic (class)"],
  ["yes", "Yes"],
  ["no", "No"],
];

/** What a row comes to, with the style bonuses that the numbers already hold. No figure breaks off from its word. */
function liveWords(s: Sheet, row: WeaponRow): (HTMLElement | string)[] {
  const n = computeAttack(s, row);
  const proficient = n.prof ? ` + prof ${s.prof}` : " · not proficient";
  const facts = [
    `attack ${fmtMod(n.atk)}`,
    `damage ${damageText(n.dmgExpr)}`,
    n.thrownExpr && `thrown ${n.thrownExpr}`,
    n.versatile && `versatile ${n.altDice}`,
    `${n.abil.toUpperCase()} ${fmtMod(n.abilMod)}${proficient}`,
    ...n.styles.map(({ text }) => text),
  ].filter((fact) => typeof fact === "string");
  const last = facts.length - 1;
  return facts.flatMap((fact, i) => [
    el("span", fact.length > 30 ? null : "whole", i < last ? `${fact}  ·` : fact),
    i < last ? "  " : "",
  ]);
}

/** Opens a row's editor; `isNew` only changes its title. */
export function weaponEditor(s: Sheet, row: WeaponRow, onChange: () => void, isNew = false): void {
  sheet(isNew ? "New weapon" : row.name, (body) => {
    body.parentElement?.classList.add("tall");
    const shown = el("p");
    shown.setAttribute("role", "status");
    const change = (how: (w: WeaponRow) => void) => {
      edit(() => {
        how(row);
      }, s);
      shown.replaceChildren(...liveWords(s, row));
      onChange();
    };

    const text = (name: string, key: "dmg1" | "dmgType" | "range") =>
      labelled(textField(name, row[key], (typed) => change((w) => (w[key] = typed.trim()))));
    const bonus = (name: string, key: "atkBonus" | "dmgBonus") =>
      labelled(
        textField(
          name,
          `${row[key] || 0}`,
          (typed, field) => {
            const n = Number.parseInt(typed, 10) || 0;
            field.value = `${n}`;
            change((w) => (w[key] = n));
          },
          { type: "number", step: 1 },
        ),
      );
    const choice = <Key extends "cat" | "abil" | "prof">(name: string, key: Key, choices: Choices<WeaponRow[Key]>) =>
      labelled(dropDown(name, choices, row[key], (picked) => change((w) => (w[key] = picked))));

    const nameField = textField(
      "Name",
      row.name,
      (typed, field) => {
        const name = (typed.trim() || "weapon").slice(0, 48);
        field.value = name;
        change((w) => (w.name = name));
      },
      { maxlength: 48 },
    );
    const versatile = textField("Versatile", row.dmg2, (typed) => change((w) => (w.dmg2 = typed.trim() || null)));
    const two = el("div", "two");
    two.append(
      text("Damage", "dmg1"),
      labelled(versatile),
      text("Damage type", "dmgType"),
      choice("Category", "cat", CATEGORIES),
      choice("Attack ability", "abil", ABILITIES),
      choice("Proficient", "prof", PROFICIENCY),
    );
    const three = el("div", "two three");
    three.append(bonus("To-hit bonus", "atkBonus"), bonus("Damage bonus", "dmgBonus"), text("Range (ft)", "range"));

    /** A switch that stays where it is, so that several can be tapped in a row. */
    const flip = (words: string, isOn: () => boolean, how: (w: WeaponRow) => void, cls?: string) => {
      const made = button(
        words,
        () => {
          change(how);
          made.ariaPressed = `${isOn()}`;
          const title = $("sheetTitle");
          if (title) title.textContent = row.name;
        },
        cls,
      );
      made.ariaPressed = `${isOn()}`;
      return made;
    };
    const traits = el("fieldset", "traits");
    traits.append(el("legend", null, "Properties"));
    for (const word of PROPERTIES) {
      const at = (w: WeaponRow) => w.props.findIndex((prop) => prop.toLowerCase() === word.toLowerCase());
      const turn = (w: WeaponRow) => {
        if (at(w) >= 0) w.props.splice(at(w), 1);
        else w.props.push(word);
      };
      traits.append(flip(word, () => at(row) >= 0, turn));
    }
    const ranged = flip(
      "Ranged weapon",
      () => row.ranged,
      (w) => (w.ranged = !w.ranged),
      "block",
    );

    const remove = () => {
      edit((c) => {
        c.weapons = c.weapons.filter((one) => one !== row);
      });
      sheetBack();
      onChange();
      toast("removed");
    };
    const done = () => {
      sheetBack();
      onChange();
    };
    const foot = el("div", "foot live");
    foot.append(shown, button("Remove weapon", remove, "danger"), button("Done", done, "primary"));
    body.append(labelled(nameField), two, three, traits, ranged, foot);
    shown.replaceChildren(...liveWords(s, row));
  });
}
