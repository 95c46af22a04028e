// Actions that are another one of the same creature, at a price of their own: "The dragon makes one Tail attack", "uses
// Fling", "casts command".
import { asText } from "../../core/read";
import { effectsFor } from "../effects";
import { type Option, plainName } from "../options";

/** A spell as the creature casts it; null for anything else. */
export type Cast = (name: string) => Option | null;

const ATTACKS = /\b(?:makes? (?:one|an?)|or(?: one| an?)?) ([a-z][^.,;]*?) attacks?\b/gi;
const USES = /\buses (?:its )?([A-Z][\w'’-]*(?: (?:of )?[A-Z][\w'’-]*)*)/g;
const CASTS = /\bcasts ([^.;(]+?)(?=,? with(?:out)?\b| as\b| on\b| \(|[.;]|$)/gi;

const sameName = (opt: Option, name: string) => plainName(opt.name).toLowerCase() === name.trim().toLowerCase();

/** What an option's text lets its creature choose from, in the order of the text. */
function choicesOf(opt: Option, list: readonly Option[], cast: Cast): Option[] {
  const own = (name: string, test: (o: Option) => boolean) =>
    list.find((o) => o !== opt && o.slot === "action" && sameName(o, name) && test(o)) ?? [];
  const parts = (found: RegExpExecArray) => found[1]!.split(/,? or |, /i);
  return [
    ...[...opt.text.matchAll(ATTACKS)].flatMap(parts).flatMap((name) => own(name, (o) => o.kind === "attack")),
    ...[...opt.text.matchAll(USES)].flatMap((found) => own(found[1]!, (o) => o.scripted !== "multiattack")),
    ...[...opt.text.matchAll(CASTS)].flatMap(parts).flatMap((name) => cast(name) ?? []),
  ];
}

/** What an option keeps when it takes the rest of another one. */
const KEPT = new Set(["id", "name", "slot", "text", "cost", "inMulti", "multiN", "leads"]);

function borrowed(opt: Option, from: Option, several: boolean): Option {
  const parts = Object.entries(from).filter(([field]) => !KEPT.has(field));
  const dc = Number(/\bspell save DC (\d+)/i.exec(opt.text)?.[1]);
  const name = several ? `${plainName(opt.name)} (${from.name})` : opt.name;
  const taken: Option = { ...opt, ...structuredClone(Object.fromEntries(parts)), name, attackOf: from.name };
  if (dc) taken.dc = dc;
  // What a Swallow does on a hit stands in its own text.
  return opt.slot === "action" && from.id.startsWith("m:")
    ? { ...taken, ...effectsFor({ ...opt, kind: "attack" }) }
    : taken;
}

/** Whether an option may be another one in disguise. Of plain actions that is "makes one Bite attack against …" or a spell. */
function mayBorrow({ slot, kind, scripted, text }: Option): boolean {
  if (kind !== "effect" || scripted) return false;
  return (
    slot === "legendary" ||
    slot === "bonus" ||
    (slot === "action" && /^[^.]*\b(?:makes one \S+ attack against|casts)\b/.test(text))
  );
}

/** Completes, in place, what is another of the creature's actions: one option for each thing to choose. */
export function legendaryParts(list: Option[], cast: Cast = () => null): void {
  for (const opt of list.filter(mayBorrow)) {
    const choices = choicesOf(opt, list, cast);
    if (choices.length) {
      list.splice(list.indexOf(opt), 1, ...choices.map((from) => borrowed(opt, from, choices.length > 1)));
    } else if (opt.slot === "legendary") shieldTarget(opt);
  }
}

function shieldTarget(opt: Option): void {
  const dice = /\bgains? (?:\d+ \()?(\d+d\d+(?: ?[-+] ?\d+)?)\)? temporary hit points\b/i.exec(opt.text)?.[1];
  const armours = /\bAC increases by \d\b/i.test(opt.text);
  if (!dice && !armours) return;
  if (dice) opt.tempHp = dice.replace(/\s+/g, "");
  if (armours) opt.mark = plainName(opt.name);
  opt.targets = 1;
  opt.range ??= { self: true };
}

const REGAINS = /\bregains (?:\d+ \()?(\d+d\d+(?: ?\+ ?\d+)?)\)? hit points\b/i;

/** Turns an action that heals into a heal, in place. Without a touch or a distance it heals the creature itself. */
export function healingParts(opt: Option): void {
  const dice = opt.kind === "effect" ? REGAINS.exec(asText(opt.text))?.[1] : undefined;
  if (!dice || /\bsaving throw\b/i.test(opt.text)) return;
  opt.kind = "heal";
  opt.dmg = [{ dice: dice.replace(/\s+/g, ""), type: "healing" }];
  opt.targets = 1;
  opt.range ??= /\btouch(?:es)?\b/i.test(opt.text) ? { reach: 5 } : { self: true };
}
