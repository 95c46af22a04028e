// Taking a feat, and the ability increase that comes with it: the same for the build, the Sheet tab and a new level.
import { ABIL_NAMES, featEligible, pickerNote, prerequisiteWords, provenance } from "../../../catalogue/data";
import type { AbilityKey, FeatRow, ProvenanceStamp } from "../../../catalogue/rows";
import { button, el, hint } from "../../../core/elements";
import { type Choices, dropDown } from "../../../core/fields";
import { nameKey } from "../../../rules/grants";
import { buildSheet } from "../../../rules/sheet";
import { isForEachList } from "../../../rules/sheet/scores";
import type { AbilityChoice, RulesRefs, Sheet } from "../../../rules/types";
import { edit } from "../app/edit";
import { closeSheet, sheet } from "../app/sheets";
import { featDetail } from "./details";
import { featAbilityChoices, isPicked, pickedAbilities, pickOf, resilientMark, resilientWarn } from "./increases";
import { heldStyleReason, styleFeatureReason } from "./origin";
import { browsePicker } from "./picker";
import { addFeat, placeIncrease } from "./picks";

/** A category that a grant limits the player to. */
export interface FeatFilter {
  category: string; // its code: "O"
  word: string; // as a title: "Origin"
}

/**
 * Opens the catalogue of feats; those out of reach can still be read. `onPick` gets the feat and its stamp and stores both.
 * Without it the open character takes the feat, and its increase is asked for at once.
 */
export function featPicker(
  refs: RulesRefs,
  s: Sheet,
  onPick?: ((name: string, stamp: ProvenanceStamp) => void) | null,
  filter?: FeatFilter | null,
): void {
  const ofCategory = filter ? refs.feats.filter(({ category }) => category === filter.category) : [];
  const word = ofCategory.length ? filter?.word : ""; // older rows carry no category: then all are offered
  const items = word ? ofCategory : refs.feats;
  const tail = "Ones you do not qualify for are marked but still readable.";
  const charEd = s.char.edition ?? "classic";
  browsePicker({
    title: word ? `${word} feats` : "Feats",
    note: word
      ? `The ${items.length} ${word} feats — what this grant allows. ${tail}`
      : pickerNote(refs.feats, charEd, tail),
    items,
    charEd,
    startEdition: word ? "all" : charEd,
    meta: (row) => {
      if (outOfReach(row, s)) return "";
      return row.prerequisite ? `requires ${prerequisiteWords(row.prerequisite)}` : "no prerequisite";
    },
    disabled: (row) => heldReason(row, s) || outOfReach(row, s),
    detail: (row, box) => featDetail(row, box, s),
    takeLabel: ({ name }) => `Take ${name}`,
    onPick: (row) => {
      const stamp = provenance(row);
      if (onPick) return onPick(row.name, stamp);
      const c = edit((c) => addFeat(c, row.name, stamp), s);
      if (c) queueMicrotask(() => askIncrease(row.name, buildSheet(c, refs))); // the picker has closed by then
    },
  });
}

/** Why a feat would be taken twice; "" when it would not. */
function heldReason(row: FeatRow, s: Sheet): string {
  const { name } = row;
  if (s.char.feats?.includes(name)) return "already taken";
  const held = s.featList.find((feat) => feat.from !== "chosen" && nameKey(feat.name) === nameKey(name));
  return held && !(held.list && isForEachList(row)) ? `already have it from your ${held.from}` : "";
}

/** What a feat asks for that the character lacks; "" when it can be taken. */
function outOfReach(row: FeatRow, s: Sheet): string {
  return heldStyleReason(row, s) || styleFeatureReason(row, s) || featEligible(row, s).why;
}

function askIncrease(feat: string, s: Sheet): void {
  const owed = featAbilityChoices(s).find(({ source }) => source === `feat:${feat}`);
  if (owed?.missing) featAbilitySheet(owed, s);
}

// ---------------------------------------------------------------- the increase of a feat

/** Opens a sheet that places a feat's increase. */
export function featAbilitySheet(c: AbilityChoice, s: Sheet): void {
  const specs = [...c.specs.entries()].flatMap(([at, spec]) => (isPicked(spec) ? [{ at, spec }] : []));
  const picked = new Map(
    specs.map(({ at, spec }) => {
      const before: (AbilityKey | null)[] = pickedAbilities(spec, c.picks[at]);
      return [at, Array.from({ length: Math.max(1, spec.count) }, (_, i) => before[i] ?? null)] as const;
    }),
  );
  const row = s.featCatalogue.find(({ name }) => name === c.name);
  const most = /\+\s*(\d+)\s*MAX/i.exec(row?.ability ?? "")?.[1] ?? 20; // an epic boon names its own
  sheet(`${c.name} · ability increase`, (body) => {
    const warning = el("p", "hint warn");
    const warn = () => {
      const chosen = [...picked.values()].flat().filter((abil) => abil !== null);
      warning.textContent = resilientWarn(s, c.name, chosen);
      warning.hidden = !warning.textContent;
    };
    for (const { at, spec } of specs) {
      const { amount, count, from } = spec;
      const to = count > 1 ? `${count} of` : "one of";
      body.append(hint(`+${amount} to ${to} ${from.join(", ").toUpperCase()}. A feat's increase stops at ${most}.`));
      const choices: Choices<AbilityKey | null> = [
        [null, `+${amount} to…`],
        ...from.map((abil) => [abil, `${ABIL_NAMES[abil]}${resilientMark(s, c.name, abil)}`] as const),
      ];
      const chosen = picked.get(at)!;
      const fields = chosen.map((abil, i) =>
        dropDown(`${c.name} ability increase`, choices, abil, (next) => {
          chosen[i] = next;
          warn();
        }),
      );
      body.append(...fields);
    }
    if (nameKey(c.name) === "resilient")
      body.append(hint("Resilient also makes you proficient in saving throws with the ability you raise."));
    const save = () => {
      const picks = new Map(specs.map(({ at, spec }) => [at, pickOf(spec, picked.get(at)!)]));
      edit((char) => placeIncrease(char, c, picks), s);
      closeSheet();
    };
    body.append(warning, button("Save", save, "primary block"));
    warn();
  });
}
