// What a hit leaves to a saving throw of its target: which save that is, and the damage that depends on it.

import type { AbilityKey } from "../../catalogue/rows";
import type { DamageRider } from "../effects";
import { oneLine } from "../text";

/** A save that a hit asks for. */
export interface HitSave {
  ability: AbilityKey; // that the target saves with
  dc: number; // of the save
}

const ABILITY = "(str|dex|con|int|wis|cha)[a-z]*";
/** "a DC 15 Constitution saving throw", "Constitution Saving Throw: DC 15"; a spell's text leaves the DC to its caster. */
const PRINTED = new RegExp(`\\bDC (\\d+) ${ABILITY} sav(?:e|ing throw)\\b|\\b${ABILITY} saving throw: DC (\\d+)`, "i");
const CAST = new RegExp(`\\b(?:makes?|succeeds? on) an? ${ABILITY} saving throw\\b`, "i");
const DAMAGE = /\((\d*d\d+(?: ?[-+−–] ?\d+)?)\) ([a-z]+) damage\b/gi;

/** The sentence in which the target has to save at once. What begins with "When" comes later, and often to the attacker. */
const sentenceOf = (hit: string, save: RegExp): string | undefined =>
  hit.split(/\.(?=\s|$)/).find((sentence) => save.test(sentence) && !/^\s*(?:when|while|at the)\b/i.test(sentence));

/** The save that a hit asks its target for, or null. `hit` is the text behind "Hit:", `dc` a spell's. */
export function hitSave(hit: string, dc?: number | null): HitSave | null {
  const found = PRINTED.exec(sentenceOf(hit, PRINTED) ?? "");
  if (found) {
    return { ability: (found[2] ?? found[3])!.toLowerCase() as AbilityKey, dc: Number(found[1] ?? found[4]) };
  }
  const ability = typeof dc === "number" ? CAST.exec(sentenceOf(hit, CAST) ?? "")?.[1] : undefined;
  return ability ? { ability: ability.toLowerCase() as AbilityKey, dc: dc! } : null;
}

/** The damage that the target takes only when it fails that save, or half of it when it does not. */
export function savedRiders(hit: string): DamageRider[] {
  const t = oneLine(hit);
  const sentence = sentenceOf(t, PRINTED);
  if (!sentence) return [];
  const save = PRINTED.exec(sentence)!;
  const inSentence = sentence.slice(save.index + save[0].length);
  // The 2024 wording goes on: "Failure: 10 (3d6) Poison damage. Success: Half damage."
  const behind = inSentence || (/Failure: (.*?)(?=Success:|$)/.exec(t)?.[1]?.split(". ", 1)[0] ?? "");
  const half = /\bhalf as much\b/i.test(inSentence) || (!inSentence && /Success: Half damage/i.test(t));
  const label = `on a failed ${(save[2] ?? save[3])!.toUpperCase()} save${half ? ", else half" : ""}`;
  return [...behind.matchAll(DAMAGE)].map(([, dice, type]) => ({
    dice: dice!.replace(/\s+/g, "").replace(/[−–]/g, "-"),
    type: type!.toLowerCase(),
    label,
    when: "save",
    ...(half && { half }),
  }));
}
