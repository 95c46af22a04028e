// Everything that a character is, a line for each thing chosen or worked out.
import { ABILS, editionLabel, editionOf, fmtMod, SKILLS } from "../../../../catalogue/data";
import type { CatalogueRow } from "../../../../catalogue/rows";
import { multiclassLabel } from "../../../../character/charmodel";
import { el } from "../../../../core/elements";
import { speedNote } from "../../../../rules/load";
import { raceTitle } from "../../../../rules/tables";
import type { Sheet, SheetCasting } from "../../../../rules/types";
import { kv, modText, sheetWarnings } from "../../app/frame";
import { CHAROPT_TITLE } from "../../play/gifts";
import { laterWords } from "../words";

/** The whole character, a line for each thing chosen or worked out. */
export function detailsBlock(s: Sheet): HTMLElement {
  const box = el("div", "stack details");
  const { char: c } = s;
  kv(box, "Name", c.name || "·");
  kv(box, "Level", s.level);
  kv(
    box,
    "Race",
    (c.race ? raceTitle({ name: c.race }, c.subrace ? { name: c.subrace } : null) : "·") + bookWords(s.race),
  );
  sheetWarnings(box, s, "race", true);
  kv(box, "Class", classWords(s));
  sheetWarnings(box, s, "class", true);
  const feature = s.backgroundFeature?.name;
  kv(box, "Background", `${c.background || "·"}${feature ? ` · feature: ${feature}` : ""}`);
  sheetWarnings(box, s, "background", true);

  const namesOf = (held: Record<string, boolean>) =>
    Object.keys(held)
      .filter((name) => held[name])
      .sort();
  const skills = SKILLS.filter(({ id }) => s.skillProf[id]);
  const experts = skills.filter(({ id }) => s.skillExpert[id]);
  kv(box, "Abilities", ABILS.map((abil) => abilityWords(s, abil)).join("  "));
  if (c.rolledSets)
    kv(box, "Scores rolled", `4d6, the lowest dropped - ${c.rolledSets === 1 ? "one set" : `${c.rolledSets} sets`}`);
  kv(box, "Saves", orNone(ABILS.filter((abil) => s.saveProf[abil]).map((abil) => abil.toUpperCase())));
  kv(box, "Skills", orNone(skills.map(({ name }) => name)));
  kv(box, "Tools", orNone(namesOf(s.toolProf)));
  kv(box, "Languages", orNone(namesOf(s.langProf)));
  const styles = s.fightingStyles.length
    ? s.fightingStyles.map(({ name }) => name)
    : [s.featureChoice?.fightingStyle ?? ""].filter(Boolean);
  kv(box, styles.length > 1 ? "Fighting styles" : "Fighting style", styles);
  kv(
    box,
    "Expertise",
    experts.map(({ name }) => name),
  );
  kv(box, "HP / AC", `${s.hpMax} HP · AC ${s.ac}`);
  kv(
    box,
    "Resistances",
    s.resistances.map(({ type, from }) => `${type} (${from})`),
  );
  const slowed = speedNote(s);
  const sight = s.darkvision ? ` · darkvision ${s.darkvision} ft` : "";
  kv(box, "Speed", `${s.speed} ft${slowed ? ` - ${slowed}` : ""}${sight}`);
  castingLines(box, s);
  kv(box, "Feat & species spells", grantedWords(s));
  kv(
    box,
    "Feats",
    orNone(s.featList.map(({ name, from }) => `${name}${from === "background" ? " (background)" : ""}`)),
  );
  kv(
    box,
    CHAROPT_TITLE,
    (Array.isArray(c.charOptions) ? c.charOptions : []).map(({ name }) => name),
  );
  return box;
}

const orNone = (names: readonly string[]): string => names.join(", ") || "none";

/** Which printing and book a pick was found in. */
const bookWords = (row: CatalogueRow | null): string =>
  row ? ` (${[editionLabel(editionOf(row)), row.source].filter(Boolean).join(" ")})` : "";

function classWords({ char: c, cls, classEntries }: Sheet): string {
  const withSubclass = (subclass: string) => (subclass ? ` · ${subclass}` : "");
  return (
    multiclassLabel(classEntries, ({ subclass, def }) => `${withSubclass(subclass)}${bookWords(def)}`) ||
    `${c.cls || "·"}${withSubclass(c.subclass)}${bookWords(cls)}`
  );
}

/** A score with its modifier, never broken over two lines. */
function abilityWords({ scores, mods, scoreFrom }: Sheet, abil: (typeof ABILS)[number]): string {
  const item = scoreFrom[abil]?.from;
  return `${abil.toUpperCase()}\u00a0${scores[abil]}\u00a0${modText(mods[abil])}${item ? ` (${item})` : ""}`;
}

// ---------------------------------------------------------------- spells

const castsNow = ({ slots, cantripsMax, pact, knownMax, preparedMax }: SheetCasting): boolean =>
  slots.some((count) => count > 0) || cantripsMax > 0 || pact || !!knownMax || !!preparedMax;

function castingLines(box: HTMLElement, { casting, castingLater, char: { spells } }: Sheet): void {
  if (!casting) {
    if (castingLater) kv(box, "Spellcasting", `not yet - ${laterWords(castingLater)}`);
    return;
  }
  if (!castsNow(casting)) return void kv(box, "Spellcasting", "not yet - no spell slots at this level");
  const { abil, dc, atk, prepares, listKey, book, grantedNames } = casting;
  kv(box, "Spellcasting", `${abil.toUpperCase()} · DC ${dc} · atk ${fmtMod(atk)}`);
  kv(box, "Cantrips", orNone(spells.cantrips));
  kv(box, prepares ? "Prepared" : "Known", orNone(spells[listKey]));
  if (book) kv(box, "Spellbook", orNone(spells.book));
  kv(box, "Granted", grantedNames);
}

/** Spells that feats and the species bring. */
function grantedWords({ featCasting, grantCasting }: Sheet): string {
  const byFeat = featCasting ? [...featCasting.cantrips, ...featCasting.spells] : [];
  const others = grantCasting.flatMap(({ title, cantrips, spells, abil, dc }) => {
    const names = [...cantrips, ...spells.map(({ name }) => name)];
    return names.length ? [`${title}: ${names.join(", ")} (${abil.toUpperCase()} · DC ${dc})`] : [];
  });
  return [...(byFeat.length ? [`${featCasting?.feat}: ${byFeat.join(", ")}`] : []), ...others].join("; ");
}
