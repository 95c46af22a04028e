// What a ruling at the table hangs on in a text, and runs of words that were copied instead of written.

const RULINGS =
  /\b(?:blinded|charmed|deafened|frightened|grappled|incapacitated|invisible|paralyzed|petrified|poisoned|prone|restrained|stunned|unconscious|(?:acid|bludgeoning|cold|fire|force|lightning|necrotic|piercing|poison|psychic|radiant|slashing|thunder) damage|(?:strength|dexterity|constitution|intelligence|wisdom|charisma) sav(?:es?|ing throws?))\b/g;
const UNITS = /\b(\d[\d,]*)[- ](foot|feet|ft|mile|minute|hour|day|round|pound|gp)/g;

/** The dice, DCs, distances, times, weights, conditions, damage types and saves that a text names. */
export function figures(text: string): Set<string> {
  const t = text.toLowerCase().replace(/[−–]/g, "-");
  const found = new Set([...t.matchAll(/\bdc \d+\b/g)].map(([word]) => word));
  for (const [, n, die] of t.matchAll(/\b(\d*)(d\d+)\b/g)) if (die !== "d20") found.add(`${n || 1}${die}`);
  for (const [, n, unit] of t.matchAll(UNITS)) found.add(`${n!.replace(/,/g, "")} ${/^f/.test(unit!) ? "feet" : unit}`);
  for (const [word] of t.matchAll(RULINGS)) found.add(word.replace(/sav(?:es?|ing throws?)$/, "save"));
  return found;
}

/** Words in a row that count as copied. */
const RUN = 14;

/** Phrases that the apps read, and lines of figures, keep the rules' own wording: they end a run instead of making one. */
const FIXED = [
  /^[^\n]*\|[^\n]*$/gm, // rows of a table are facts
  /(?:at higher levels|using a higher-level spell slot)\./gi,
  /when you cast this spell using a spell slot of \w+ level or higher/gi,
  /for (?:each|every two) (?:spell )?slot levels? above \w+/gi,
  /when you reach (?:\w+ level|levels? \d)[^.]*/gi,
  /you (?:have|gain) (?:proficiency|a \+\d bonus) [^.]*/gi,
  /expended (?:charges|uses) [^.]*/gi,
  /choose (?:one|two|three|four|\w+) [^.]*? (?:skills|tools|languages)[^.]*/gi,
  /(?:melee|ranged|melee or ranged) (?:weapon |spell )?attack(?: roll)?: .*?hit:/gi,
  /\d+ \(\d+d\d+[^)]*\) (?:\w+ )?damage/gi,
  /(?:dc \d+ )?\w+ saving throw(?:: dc \d+)?/gi,
  /repeats? the [^.]*? of its turns?/gi,
  /ending the (?:effect|spell) on (?:itself|it) on a success/gi,
  /(?:on a failed save, )?or half as much(?: damage)? on a successful (?:one|save)/gi,
  /for the first time on a turn or (?:starts|ends) its turn there/gi,
  /on saving throws against (?:spells and other magical effects|being charmed)/gi,
  /on wisdom \(perception\) checks that rely on [\w ]+/gi,
  /\(escape dc \d+\)\.? until this grapple ends, the target is restrained/gi,
  /use this trait (?:again|a number of times equal to)/gi,
  /is an? \d+\w\w-level spellcaster|spellcasting ability (?:is|modifier)/gi,
  /(?:within|moves? up to) \d+ feet(?: of (?:it|you|them))?/gi,
  /without provoking opportunity attacks/gi,
  /(?:at|until) the (?:start|end) of (?:each of )?[\w' ]+ (?:next )?turns?/gi,
  /has disadvantage on [\w ,()]+/gi,
  /can't use it again until you finish [\w ]+|half of its hit points or fewer/gi,
  /\d+ ft\.|\d+-foot (?:cone|line)|\d\+? feet|\(\d charges?\)/gi,
  /makes one [\w ]+ attack/gi,
  /aberrations, beasts, celestials[\w, ]+/gi,
  /plus the spell's level/gi,
];
const STOP = "§";

const wordsOf = (text: string) =>
  FIXED.reduce((t, phrase) => t.replace(phrase, ` ${STOP} `), text.replace(/’/g, "'"))
    .toLowerCase()
    .replace(/'/g, "")
    .match(/[a-z0-9+]+|§/g) ?? [];

/** Every run of that many words in some texts. */
export function runsIn(texts: Iterable<string>): Set<string> {
  const runs = new Set<string>();
  for (const text of texts) {
    const words = wordsOf(text);
    for (let i = 0; i + RUN <= words.length; i++) runs.add(words.slice(i, i + RUN).join(" "));
  }
  return runs;
}

/** The longest parts of a text that stand in the runs of others. */
export function copiedFrom(runs: ReadonlySet<string>, text: string): string[] {
  const words = wordsOf(text);
  const copied = (from: number) => {
    const run = words.slice(from, from + RUN).join(" ");
    return !run.includes(STOP) && runs.has(run);
  };
  const found: string[] = [];
  for (let i = 0; i + RUN <= words.length; i++) {
    if (!copied(i)) continue;
    const start = i;
    while (copied(i + 1)) i++;
    found.push(words.slice(start, i + RUN).join(" "));
    i += RUN - 1;
  }
  return found;
}
