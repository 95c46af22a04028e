// Whether the rows of a pack are content that the readers can use. A missing, null or unknown field always passes; the
// first fault ends the run, in a sentence that names the row, the field, what belongs there and what it holds.
import { typeOf } from "../../character/file";
import { fail, type StoreRefusal } from "../../character/store/result";
import { isRecord } from "../../character/values";
import { FIELDS } from "./fields";
import type { PackType } from "./types";

type Row = Record<string, unknown>;

/** The sentence of the first fault, without the row's name in front of it; null when there is none. */
type Fault = string | null;

/** Parts of a row whose named values the readers walk through. */
const WALKED = new Map<string, readonly string[]>([
  ["proficiencies", ["armor", "weapons", "tools", "skills"]],
  ["cast", ["dmg"]],
]);

/** Lists of which the readers take a name from every item. */
const OF_NAMED: readonly string[] = ["features", "subclasses", "subraces"];

const ABILITIES: readonly unknown[] = ["str", "dex", "con", "int", "wis", "cha"];

/**
 * Checks that rows are content that the readers can use; null when all are, else a refusal that names the first faulty row
 * and field. Missing, null and unknown fields pass. Changes nothing.
 */
export function validateEntries(meta: PackType, rows: readonly unknown[]): StoreRefusal | null {
  for (const [at, row] of rows.entries()) {
    const sentence = isRecord(row)
      ? (nameFault(meta, row, at + 1) ?? rowFault(meta, row))
      : `entry ${at + 1} in \`${meta.key}\` holds ${typeOf(row)}, not ${meta.one}.`;
    if (sentence) return fail(0, "invalid", sentence);
  }
  return null;
}

function nameFault({ key }: PackType, row: Row, position: number): Fault {
  const { name } = row;
  const entry = `entry ${position} in \`${key}\``;
  if (name == null) {
    const keys = Object.keys(row).slice(0, 6).join(", ") || "nothing";
    return `${entry} has no \`name\`, so nothing could list it. It has: ${keys}.`;
  }
  if (typeof name !== "string") return `${entry}: \`name\` should be a name, but it holds ${typeOf(name)}.`;
  return name.trim() ? null : `${entry} has an empty \`name\`, so nothing could list it.`;
}

function rowFault(meta: PackType, row: Row): Fault {
  const fault = firstOf(FIELDS[meta.key], ([field, accepted, words]) => {
    const value = Object.hasOwn(row, field) ? row[field] : null;
    if (value == null) return null;
    const found = typeOf(value);
    if (!accepted.includes(found)) return `: \`${field}\` should be ${words}, but it holds ${found}.`;
    return Array.isArray(value) ? listFault(field, value) : walkedFault(field, value);
  });
  const whole = fault ?? (meta.key === "classes" ? (tableFault(row) ?? multiclassFault(row)) : null);
  return whole && `the ${meta.one.replace(/^an? /, "")} "${row.name}"${whole}`;
}

function firstOf<Item>(items: readonly Item[], faultOf: (item: Item, position: number) => Fault): Fault {
  for (const [at, item] of items.entries()) {
    const fault = faultOf(item, at + 1);
    if (fault) return fault;
  }
  return null;
}

function listFault(field: string, list: readonly unknown[]): Fault {
  return firstOf(list, (item, n) => {
    if (OF_NAMED.includes(field) && !isRecord(item))
      return `: item ${n} of \`${field}\` is ${typeOf(item)}, not an object with a name.`;
    if (item === null) return `: item ${n} of \`${field}\` is null.`;
    return field === "attacks" && isRecord(item) ? damageFault(item.dmg, `attack ${n}`) : null;
  });
}

const damageFault = (damage: unknown, of: string): Fault =>
  firstOf(Array.isArray(damage) ? damage : [], (entry, d) =>
    isRecord(entry) ? null : `: damage ${d} of ${of} is ${typeOf(entry)}, not an object with dice.`,
  );

function walkedFault(field: string, value: unknown): Fault {
  const fault = firstOf(WALKED.get(field) ?? [], (sub) =>
    listNeeded((value as Row)[sub], `'s \`${field}\`: \`${sub}\``),
  );
  return fault ?? (field === "cast" ? damageFault((value as Row).dmg, "its casting detail") : null);
}

const listNeeded = (value: unknown, where: string, list = "a list"): Fault =>
  value == null || Array.isArray(value) ? null : `${where} should be ${list}, but it holds ${typeOf(value)}.`;

const items = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const isIn = (types: readonly string[]) => (value: unknown) => types.includes(typeOf(value));

// ---------------------------------------------------------------- classes

const LEVEL_LISTS = ["cantrips_known", "spells_known", "prepared_progression"] as const;

/** The level table, the spellcasting lists, and the levels of features. */
function tableFault(row: Row): Fault {
  const table: Row = isRecord(row.table) ? row.table : {};
  const casting: Row = isRecord(row.spellcasting) ? row.spellcasting : {};
  const isColumn = (column: unknown) =>
    isRecord(column) && typeof column.label === "string" && Array.isArray(column.values);
  return (
    listNeeded(table.columns, "'s `table`: `columns`") ??
    firstOf(items(table.columns), (column, n) =>
      isColumn(column)
        ? null
        : `: column ${n} of \`table.columns\` must be an object with a \`label\` and a list of \`values\`.`,
    ) ??
    listNeeded(table.spell_slots, "'s `table`: `spell_slots`") ??
    firstOf(items(table.spell_slots), (slots, n) =>
      Array.isArray(slots) && slots.every(isIn(["number", "null"]))
        ? null
        : `: row ${n} of \`table.spell_slots\` must be a list of numbers.`,
    ) ??
    firstOf(LEVEL_LISTS, (name) =>
      casting[name] == null || (Array.isArray(casting[name]) && casting[name].every(isIn(["number", "string", "null"])))
        ? null
        : `: \`spellcasting.${name}\` must be a list of numbers.`,
    ) ??
    featureFault(row.features, "features") ??
    firstOf(items(row.subclasses), (subclass, n) =>
      isRecord(subclass) ? featureFault(subclass.features, `subclasses[${n - 1}].features`) : null,
    )
  );
}

const featureFault = (features: unknown, place: string): Fault =>
  items(features).some((feature) => isRecord(feature) && feature.level != null && typeof feature.level !== "number")
    ? `: a feature in \`${place}\` has a \`level\` that is not a number.`
    : null;

const shown = (value: unknown): string => (typeof value === "string" ? `"${value.slice(0, 40)}"` : typeOf(value));

/** What a class asks for and gives when it is not the first. */
function multiclassFault(row: Row): Fault {
  const profs = isRecord(row.multiclass_profs) ? row.multiclass_profs : {};
  const names = (list: unknown, where: string, what: string): Fault =>
    firstOf(items(list), (item, n) =>
      typeof item === "string" ? null : `: item ${n} of \`${where}\` is ${typeOf(item)}, not ${what}.`,
    );
  return (
    firstOf(items(row.primary_ability), abilityGroupFault) ??
    firstOf(
      ["armor", "weapons", "tools"],
      (list) =>
        listNeeded(profs[list], `'s \`multiclass_profs\`: \`${list}\``, "a list of names") ??
        names(profs[list], `multiclass_profs.${list}`, "a name"),
    ) ??
    skillsFault(profs.skills) ??
    names(isRecord(profs.skills) ? profs.skills.from : null, "multiclass_profs.skills.from", "a skill") ??
    (profs.instruments == null || typeof profs.instruments === "number"
      ? null
      : `'s \`multiclass_profs\`: \`instruments\` should be a number of instruments, but it holds ${typeOf(profs.instruments)}.`)
  );
}

function abilityGroupFault(group: unknown, g: number): Fault {
  const where = `: group ${g} of \`primary_ability\``;
  if (!Array.isArray(group))
    return `${where} is ${shown(group)}, not a list of abilities such as ["dex", "wis"] (DEX and WIS; [["str"], ["dex"]] is STR or DEX).`;
  if (!group.length) return `${where} is empty; a group lists the abilities it needs, such as ["dex", "wis"].`;
  const stranger = group.find((ability) => !ABILITIES.includes(ability));
  return stranger === undefined
    ? null
    : `${where} holds ${shown(stranger)}, which is not one of str, dex, con, int, wis, cha.`;
}

function skillsFault(skills: unknown): Fault {
  if (skills == null) return null;
  if (!isRecord(skills))
    return `'s \`multiclass_profs\`: \`skills\` should be a skill choice such as {"count": 1, "from": ["stealth"]}, but it holds ${typeOf(skills)}.`;
  const where = "'s `multiclass_profs.skills`";
  const { count } = skills;
  if (count == null)
    return `${where}: \`count\` is ${count === null ? "null" : "missing"}; it should be a number of skills.`;
  if (typeof count !== "number")
    return `${where}: \`count\` should be a number of skills, but it holds ${typeOf(count)}.`;
  return listNeeded(skills.from, `${where}: \`from\``, "a list of skills");
}
