// What a higher slot adds to a spell. The rules data tells it only in a sentence, in either printing's wording.

/** What the readers below look at in a spell row. */
export interface UpcastSpell {
  level?: number | null; // 0 or absent for a cantrip, which nothing raises
  description?: string | null; // rules text, one paragraph a line
  cast?: { dmg?: readonly { dice?: string | null; type?: string | null }[] | null } | null; // damage at its own level
}

/** What a slot may change of a spell besides. */
interface LastingSpell extends UpcastSpell {
  concentration?: boolean | null;
  area?: { ft?: number | null } | null;
}

/** Damage of one type. */
export interface DamageDice {
  dice: string; // such as "8d6" or "1d4+1"
  type: string | null; // lower-case damage type
}

/** A spell's damage, raised for the slot. */
export interface UpcastDamage {
  dmg: DamageDice[]; // every group of the spell, raised or not
  level: number; // the slot's level
  added: string[]; // dice added a step, such as "1d6"
}

/** More targets or missiles. */
export interface UpcastTargets {
  n: number; // how many more
  what: "target" | "dart" | "ray" | "beam"; // what there is more of
}

// The rules books say "for each slot level above 3rd", "for each spell slot above 1st" and "for every slot level above 2".
const PER_LEVEL = "for (?:each|every) (?:spell )?slot (?:level )?above (?:the )?(\\d)";
const STEPS = /for (each|every two|every) (?:spell )?slot (?:levels? )?above (?:the )?(\d)/i;
const CAP = /to a maximum of\s+(\d+)d(\d+)/i;
const RAISES_ALL = /\b(?:both|all)\b|each of its effects/i;
const DAMAGE_TYPES =
  /\b(?:acid|bludgeoning|cold|fire|force|lightning|necrotic|piercing|poison|psychic|radiant|slashing|thunder)\b/gi;
const INCREASE = new RegExp(
  [
    "increases?\\s+by\\s+(\\d+)d(\\d+)",
    "increase\\s+(?:the\\s+)?[a-z\\s]{0,40}?damage\\s+by\\s+(\\d+)d(\\d+)",
    "additional\\s+(\\d+)d(\\d+)",
    "(\\d+)d(\\d+)\\s+extra",
  ].join("|"),
  "gi",
);
const TARGETS = new RegExp(
  `(?:target|affect)\\s+(one|two|three|\\d+)\\s+additional\\s+(?:\\S+\\s+)?(?:creature|humanoid|target)s?\\s+${PER_LEVEL}`,
  "i",
);
const MISSILES = new RegExp(`creates?\\s+one\\s+(?:more|additional)\\s+(dart|ray|beam)s?\\s+${PER_LEVEL}`, "i");
const HEALING = new RegExp(`healing increases by (\\d+)d(\\d+) ${PER_LEVEL}`, "i");
const ROLLED = new RegExp(`roll (?:an additional )?(\\d+)d(\\d+)(?: more| additional)? ${PER_LEVEL}`, "i");
const WIDER = new RegExp(`radius grows by (\\d+) feet ${PER_LEVEL}`, "i");
const PARAGRAPH = /(?:At Higher Levels\.|Using a Higher-Level Spell Slot\.)\s*([^\r\n]*)/i;
const OPENING = /^When you cast this spell using a spell slot of \d(?:st|nd|rd|th) level or higher,\s*/i;
const SUMMARY_MAX = 60;

const wholeLevel = (level: unknown) => (Number.isFinite(level) ? Math.trunc(level as number) : 0);

// A level picker asks of one spell for every slot.
let lastText = "";
let lastSteps: readonly string[] = [];

/** The sentences that tell what each slot above a level adds. */
function stepsIn(text: string): readonly string[] {
  if (text === lastText) return lastSteps;
  const sentences = text.split(/[\r\n]+/).flatMap((paragraph) => paragraph.match(/[^.]+\.?/g) ?? []);
  lastText = text;
  lastSteps = sentences.filter((sentence) => STEPS.test(sentence));
  return lastSteps;
}

/** What a spell says of a slot. */
interface Raised {
  text: string; // the spell's whole text
  steps: readonly string[]; // its sentences on what each slot above a level adds
  cast: number; // the slot's level
}

/** Null when such a slot raises nothing. */
function raisedBy(spell: UpcastSpell | null | undefined, castLevel: number): Raised | null {
  const own = wholeLevel(spell?.level);
  const cast = wholeLevel(castLevel);
  if (own < 1 || cast <= own || cast > 9) return null;
  const text = typeof spell?.description === "string" ? spell.description : "";
  return { text, steps: stepsIn(text), cast };
}

/** The first of those sentences that tells this, read. */
function stepOf({ steps }: Raised, sentence: RegExp): RegExpExecArray | null {
  for (const step of steps) {
    const found = sentence.exec(step);
    if (found) return found;
  }
  return null;
}

/** Dice that a slot adds. */
interface AddedDice {
  n: number;
  sides: number;
}

interface LeadingDice {
  n: number; // dice of the first term
  sides: number; // their faces
  rest: string; // what follows, carried along unchanged
}

function leadingDice(dice: unknown): LeadingDice | null {
  const found = typeof dice === "string" ? /^(\d*)d(\d+)(.*)$/i.exec(dice.replace(/\s+/g, "")) : null;
  return found && { n: Number(found[1]) || 1, sides: Number(found[2]), rest: found[3] ?? "" };
}

/** What the text says of more damage, group by group. */
function raisedGroups(spell: UpcastSpell | null | undefined, castLevel: number) {
  const raised = raisedBy(spell, castLevel);
  if (!raised) return null;
  const listed = spell?.cast?.dmg;
  const groups = (Array.isArray(listed) ? listed : [])
    .filter((group) => typeof group === "object" && group !== null)
    .map((group) => ({
      printed: String(group.dice ?? ""),
      type: group.type || null,
      lead: leadingDice(group.dice),
      to: 0,
    }));

  const added: string[] = [];
  const others: AddedDice[] = []; // for damage that no group has: what follows on a later turn
  for (const sentence of raised.steps) {
    const counted = STEPS.exec(sentence);
    if (!counted || !/damage/i.test(sentence)) continue;
    const above = raised.cast - Number(counted[2]);
    const steps = /two/i.test(counted[1] ?? "") ? Math.floor(above / 2) : above;
    if (steps < 1) continue;
    const cap = CAP.exec(sentence);

    let from = 0;
    for (const phrase of sentence.matchAll(INCREASE)) {
      const [count = "", sides = ""] = phrase.slice(1).filter(Boolean);
      const upTo = phrase.index + phrase[0].length;
      const words = sentence.slice(from, upTo);
      const types = (words.match(DAMAGE_TYPES) ?? []).map((type) => type.toLowerCase());
      from = upTo;
      const ofDie = groups.filter((group) => group.lead?.sides === Number(sides) && !group.to);
      const named = ofDie.filter((group) => types.includes(String(group.type).toLowerCase()));
      const candidates = named.length ? named : ofDie;
      if (candidates.length < (/\bboth\b/i.test(sentence) ? 2 : 1)) {
        others.push({ n: Number(count) * steps, sides: Number(sides) });
      }
      if (!candidates.length) continue;
      // "The fire damage and the radiant damage increase" raises both; "the fire damage or the radiant damage" one.
      const raisesAll =
        RAISES_ALL.test(sentence) || (new Set(named.map((group) => group.type)).size > 1 && !/\bor\b/i.test(words));
      for (const group of raisesAll ? candidates : candidates.slice(0, 1)) {
        const printed = group.lead?.n ?? 0;
        const most = cap && cap[2] === sides && Number(cap[1]) > printed ? Number(cap[1]) : Number.POSITIVE_INFINITY;
        group.to = Math.min(most, printed + Number(count) * steps);
      }
      added.push(`${Number(count)}d${Number(sides)}`);
    }
  }
  return { groups, added, others, level: raised.cast };
}

/** The damage of a spell cast with a higher slot; null when the slot raises none that the text tells. */
export function upcastDamage(spell: UpcastSpell | null | undefined, castLevel: number): UpcastDamage | null {
  const raised = raisedGroups(spell, castLevel);
  if (!raised?.added.length) return null;
  const { groups, level, added } = raised;
  return {
    dmg: groups.map(({ printed, type, lead, to }) => ({
      dice: lead && to ? `${to}d${lead.sides}${lead.rest}` : printed,
      type,
    })),
    level,
    added,
  };
}

/** What `upcastDamage` gives as dice alone, joined by "+". */
export function upcastDice(spell: UpcastSpell | null | undefined, castLevel: number): string | null {
  return (
    upcastDamage(spell, castLevel)
      ?.dmg.map((group) => group.dice)
      .join("+") ?? null
  );
}

/** How many more targets, darts, rays or beams the slot gives, or null. */
export function upcastTargets(spell: UpcastSpell | null | undefined, castLevel: number): UpcastTargets | null {
  const raised = raisedBy(spell, castLevel);
  if (!raised) return null;
  const targets = stepOf(raised, TARGETS);
  const found = targets ?? stepOf(raised, MISSILES);
  const steps = raised.cast - Number(found?.[2]);
  if (!found?.[1] || steps < 1) return null;
  const word = found[1].toLowerCase();
  if (!targets) return { n: steps, what: word as UpcastTargets["what"] };
  const each = ["one", "two", "three"].indexOf(word) + 1 || Number(word) || 1;
  return { n: each * steps, what: "target" };
}

/** The dice that the slot adds, by the sentence that tells of them, or null. */
function addedDice(spell: UpcastSpell | null | undefined, castLevel: number, sentence: RegExp) {
  const raised = raisedBy(spell, castLevel);
  const found = raised && stepOf(raised, sentence);
  const steps = found ? raised.cast - Number(found[3]) : 0;
  return found && steps >= 1 ? { n: Number(found[1]) * steps, sides: Number(found[2]) } : null;
}

function raisedDice(more: AddedDice | null | undefined, dice: string): string | null {
  const lead = leadingDice(dice);
  return more && lead?.sides === more.sides ? `${lead.n + more.n}d${lead.sides}${lead.rest}` : null;
}

/** The healing dice `dice`, raised for the slot; null when the text raises none of that die. */
export function upcastHealing(spell: UpcastSpell | null | undefined, castLevel: number, dice: string): string | null {
  return raisedDice(addedDice(spell, castLevel, HEALING), dice);
}

/**
 * Dice that are no part of the spell's own damage or healing, raised for the slot; null when they are not: the hit points
 * that fall asleep, or the acid of the next turn.
 */
export function upcastOther(spell: UpcastSpell | null | undefined, castLevel: number, dice: string): string | null {
  const rolled = raisedDice(addedDice(spell, castLevel, ROLLED), dice);
  if (rolled) return rolled;
  const sides = leadingDice(dice)?.sides;
  return raisedDice(
    raisedGroups(spell, castLevel)?.others.find((more) => more.sides === sides),
    dice,
  );
}

/** The lowest slot with which a spell needs no concentration, by its text; 0 for none. */
function restfulFrom(text: string): number {
  let level = 0;
  for (const sentence of (PARAGRAPH.exec(text)?.[1] ?? "").split(/\.\s+/)) {
    const named = Number(/\bslot of (?:level )?(\d)/i.exec(sentence)?.[1] ?? 0);
    level = named || (/\bhigher slot\b/i.test(sentence) ? level + 1 : 0);
    if (level && /\bneeds no concentration\b/i.test(sentence)) return level;
  }
  return 0;
}

/** The spell as the slot makes it, apart from dice and targets: how wide it is, and whether it needs concentration. */
export function atSlot<Spell extends LastingSpell>(spell: Spell, castLevel: number): Spell {
  const raised = raisedBy(spell, castLevel);
  if (!raised) return spell;
  const restful = spell.concentration ? restfulFrom(raised.text) : 0;
  const [, feet, above] = (spell.area?.ft && stepOf(raised, WIDER)) || [];
  const wider = feet ? Number(feet) * (raised.cast - Number(above)) : 0;
  const isRestful = restful > 0 && raised.cast >= restful;
  if (!isRestful && wider <= 0) return spell;
  return {
    ...spell,
    ...(isRestful && { concentration: false }),
    ...(wider > 0 && { area: { ...spell.area, ft: (spell.area?.ft ?? 0) + wider } }),
  };
}

/** What a level picker says that the slot adds, at most 60 characters; "" when there is nothing to say. */
export function upcastSummary(spell: UpcastSpell | null | undefined, castLevel: number): string {
  const raised = raisedBy(spell, castLevel);
  if (!raised) return "";
  const damage = upcastDamage(spell, castLevel);
  if (damage) return damage.dmg.map(({ dice, type }) => (type ? `${dice} ${type}` : dice)).join(" + ");
  const targets = upcastTargets(spell, castLevel);
  if (targets) return `+${targets.n} ${targets.what}${targets.n === 1 ? "" : "s"}`;
  const healing = addedDice(spell, castLevel, HEALING);
  if (healing) return `+${healing.n}d${healing.sides} healing`;

  const paragraph = PARAGRAPH.exec(raised.text)?.[1] ?? "";
  const clause = paragraph
    .replace(OPENING, "")
    .replace(/\.(?:\s.*)?$/s, "")
    .trim();
  return shorten(clause.charAt(0).toUpperCase() + clause.slice(1));
}

/** Cut at a word, with an ellipsis, so that it fits a level picker. */
function shorten(line: string): string {
  return line.length > SUMMARY_MAX ? `${line.slice(0, SUMMARY_MAX - 1).replace(/\s\S*$/, "")}…` : line;
}
