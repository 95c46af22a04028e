// Feats and spells that the build still owes.
import type { SpellBucket } from "../../../character/types";
import { nameKey, skillName } from "../../grants";
import { own, subraceRequired } from "../../tables";
import type { CastingClass, FeatChoice, FeatSkillsChoice, Sheet } from "../../types";
import { FEAT_OWED, raceGrantFeat, unaccountedFeats } from "../racefeat";
import type { Add, Check } from "./check";

/** The feat that the species grants, and feats that nothing accounts for. */
export const speciesFeat: Check = (ch, s, add) => {
  if (!s.raceFeatDue) return;
  const species = s.subrace?.name ?? s.race?.name ?? "species";
  const feat = raceGrantFeat(ch);
  const isIt = (name = "") => nameKey(name) === nameKey(feat);
  const isHeldTwice = s.featList.some(({ name, from }) => from === "background" && isIt(name)); // for another list of spells
  if (!feat) add("feats", `Your ${species} ${FEAT_OWED}`, "Choose it on the Feats step.");
  else if (!isHeldTwice && s.bg?.feats?.some((given) => isIt(given.split(";", 1)[0])))
    add(
      "feats",
      `${feat} is already yours from ${s.bg.name}, so the feat that your ${species} grants is wasted.`,
      "Change it on the Feats step.",
    );
  for (const feat of s.level === 1 ? unaccountedFeats(ch) : [])
    add(
      "feats",
      `${feat} is a second feat at level 1, and your ${species} grants one.`,
      "Remove it on the Feats step (keep it only if your DM granted it).",
    );
};

/** What one feat still asks for, with how to settle it; null for nothing. */
function owedByFeat(choice: FeatChoice): readonly [msg: string, fix: string] | null {
  const { feat } = choice;
  if (choice.kind === "skills") {
    const left = choice.need - choice.have.length;
    const what = left === 1 ? "skill or tool" : "skills or tools";
    return left > 0 ? [`${feat}: ${left} more ${what} still to choose.`, "Tap them on the Feats step."] : null;
  }
  if (choice.kind === "grant") {
    const { missing, missingWords } = choice.grant;
    return missing > 0 ? [`${feat}: ${missingWords.join(", ")} still to choose.`, "Choose on the Feats step."] : null;
  }
  const { list, listWord, cantrips, spells } = choice;
  if (!list)
    return [
      `${feat}: no ${listWord ?? "spell list"} chosen.`,
      `Pick the ${listWord ?? "class list"} on the Feats step.`,
    ];
  const [c, p] = [Math.max(0, 2 - cantrips.length), Math.max(0, 1 - spells.length)];
  if (!c && !p) return null;
  return [
    `${feat} (${list}): ${c} cantrip(s) and ${p} 1st-level spell still to choose.`,
    "Choose them on the Feats step.",
  ];
}

/** Picks of the feat Skilled that another source gives outright by now. */
function wastedOnFeat(s: Sheet, { have }: FeatSkillsChoice): { name: string; from: string }[] {
  return have.flatMap((pick) => {
    const skill = own(s.skillGrantFrom, nameKey(pick));
    const from = skill ? skill.kind !== "feat" && skill.label : own(s.profFromLabel, `tool:${nameKey(pick)}`);
    return from ? [{ name: skill ? skillName(pick) : pick, from }] : [];
  });
}

/** Skills and spells that feats, the species and the Warlock's book leave to choose. */
export const featSpells: Check = (_, s, add) => {
  for (const choice of s.featChoices ?? []) {
    const owed = owedByFeat(choice);
    if (owed) add("feats", ...owed);
    for (const { name, from } of choice.kind === "skills" ? wastedOnFeat(s, choice) : [])
      add(
        "feats",
        `${choice.feat}: ${name} is already known from ${from}, so this pick is wasted.`,
        `Untap ${name} and choose another on the Feats step.`,
      );
  }
  const { raceGrant, tomeGrant } = s;
  const noSubrace = !s.subrace && subraceRequired(s.race); // asked for already
  if (raceGrant && raceGrant.missing > 0 && !noSubrace)
    add(
      "race",
      `${raceGrant.title}: ${raceGrant.missingWords.join(", ")} still to choose.`,
      "Choose on the Race step.",
    );
  for (const { title, missing, missingWords } of s.masteredGrants ?? [])
    if (missing > 0)
      add("spells", `${title}: ${missingWords.join(", ")} still to choose.`, "Choose on the Spells step.");
  if (tomeGrant && tomeGrant.missing > 0)
    add(
      "spells",
      `Pact of the Tome: your ${tomeGrant.title} still needs ${tomeGrant.missingWords.join(" and ")}.`,
      "Choose them on the Spells step.",
    );
};

// ---------------------------------------------------------------- a class's own spells

/** How many names a caster holds and may hold, with the words that only one or several casting classes need. */
interface Allowance extends Pick<CastingClass, "cantripsMax" | "max" | "prepares" | "book" | "bookMax" | "level"> {
  held: Record<"cantrips" | "list" | "book", number>;
  notInBook: string[]; // prepared spells that its spellbook lacks
  name: string; // "" for the only casting class
  bookOwner: string; // as the spellbook's message calls them
}

function judge(one: Allowance, add: Add): void {
  const { held, name, prepares } = one;
  const say = (msg: string, fix: string) => {
    const words = name ? `${name}: ${msg.charAt(0).toLowerCase()}${msg.slice(1)}` : msg;
    add("spells", words, fix);
  };
  const addThem = name ? `Add them in the ${name} block on the Spells step.` : "Add them on the Spells step.";
  const remove = (n: number) => (name ? `Remove ${n} from the ${name} block.` : `Remove ${n}.`);

  const cantrips = one.cantripsMax - held.cantrips;
  if (cantrips > 0) say(`${cantrips} cantrip(s) still to choose.`, addThem);
  if (cantrips < 0) say(`Too many cantrips (${held.cantrips} of ${one.cantripsMax}).`, remove(-cantrips));

  const list = one.max > 0 ? one.max - held.list : 0;
  if (list > 0) say(`${list} ${prepares ? "prepared spell(s)" : "spell(s)"} still to choose.`, addThem);
  if (list < 0)
    say(`Too many ${prepares ? "prepared spells" : "spells known"} (${held.list} of ${one.max}).`, remove(-list));

  if (!one.book) return;
  const book = one.bookMax - held.book;
  if (book > 0) say(`Spellbook holds ${held.book} of ${one.bookMax} spells.`, `Add ${book} more to the spellbook.`);
  if (book < 0)
    say(
      `Spellbook holds ${held.book} spells, over the ${one.bookMax} a level ${one.level} ${one.bookOwner} starts with.`,
      `Remove ${-book} from the spellbook, unless you copied extra in play.`,
    );
  if (!prepares || !one.notInBook.length) return;
  const several = one.notInBook.length > 1;
  add(
    "spells",
    `${name && `${name}: `}${one.notInBook.join(", ")} ${several ? "are" : "is"} prepared but not in your spellbook.`,
    several ? "Copy them into the book, or unprepare them." : "Copy it into the book, or unprepare it.",
  );
}

function missingFrom(book: readonly string[], prepared: readonly string[]): string[] {
  const held = new Set(book);
  return prepared.filter((name) => !held.has(name));
}

/** The spells of every class that casts, each judged by its own limits. */
export const spells: Check = (ch, s, add) => {
  const { casting, castingClasses = [] } = s;
  if (!casting) return;
  for (const { feature, labels, chosen } of casting.grantOptions)
    if (!chosen)
      add(
        "spells",
        `${feature} offers ${labels.length} lists and none is chosen.`,
        "Pick one on the Spells step — until then none of its spells are granted.",
      );

  const flat: SpellBucket = { cantrips: [], known: [], prepared: [], book: [], ...(ch.spells as Partial<SpellBucket>) };
  if (!casting.multiclass) {
    const { cantripsMax, max, prepares, book, bookMax, listKey } = casting;
    const held = { cantrips: flat.cantrips.length, list: flat[listKey].length, book: flat.book.length };
    const notInBook = missingFrom(flat.book, flat.prepared);
    const level = castingClasses[0]?.level ?? s.level;
    judge({ cantripsMax, max, prepares, book, bookMax, level, held, notInBook, name: "", bookOwner: "wizard" }, add);
    return;
  }
  for (const one of castingClasses) {
    const { picked, listKey, name } = one;
    const bucket = own(ch.spells?.byClass, one.key);
    const held = { cantrips: picked.cantrips, list: picked[listKey], book: picked.book };
    const notInBook = missingFrom(bucket?.book ?? flat.book, bucket?.prepared ?? []);
    judge({ ...one, held, notInBook, name, bookOwner: name.toLowerCase() }, add);
  }
};
