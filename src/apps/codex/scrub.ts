// Keeps what is not part of the SRD out of the corpus. Its two lists are fitted to the data that ships: try every change to
// them on all of it. Beholders, umber hulks and Tiamat, for one, are named in the SRD itself and stay.
//
// Texts may be long and strange: every pattern begins with fixed words and looks no further than a bounded stretch.

const BOOK = "(?:Player['’]s Handbook|Dungeon Master['’]s Guide|Monster Manual)";

/** What another book says in words of its own, and how the SRD puts it. */
const REWRITES: readonly (readonly [pattern: RegExp, put: string | ((...found: string[]) => string)])[] = [
  // Spells that bear a person's name elsewhere.
  spellTitle("Melf", "Acid Arrow"),
  spellTitle("Evard", "Black Tentacles"),
  spellTitle("Otto", "Irresistible Dance"),
  spellTitle("Tasha", "Hideous Laughter"),
  [/\bCarrion Crawler Mucus\b/g, "Crawler Mucus"],
  [/\s?\((?:such as|like) Strahd[^()]{0,60}\)/g, ""],
  // Books that a reader of the SRD need not have.
  [new RegExp(`\\blook in the ${BOOK} or elsewhere for\\b`, "g"), "look for"],
  [/\s?\((?:see )?chapter \d{1,2}, ["“][^"”()]{1,60}["”]\)/g, ""],
  [new RegExp(`\\s?\\(see the ${BOOK}[^()]{0,80}\\)`, "g"), ""],
  [new RegExp(`\\bSee the ${BOOK} for ([^.!?\\n]{1,200}\\.)`, "g"), "See $1"],
  [new RegExp(`\\s?\\b(?:appear |is detailed |are detailed )?in the ${BOOK}`, "g"), ""],
  // Whom no wish can move.
  [/, as the Lady of Pain does in Sigil,?[^.]{0,120}(?= and the wish fails\.)/g, ""],
];

/** "Otto's Irresistible Dance", in the letter case found. */
function spellTitle(person: string, title: string): readonly [RegExp, (...found: string[]) => string] {
  const words = title.replace(" ", "\\s");
  const put = (_: string, found = "") => (/^[a-z]/.test(found) ? title.toLowerCase() : title);
  return [new RegExp(`\\b${person}['’]s (${words})\\b`, "gi"), put];
}

/** Names that only other books hold. A sentence with one of them goes, and so does a table's row. */
const NAMES = [
  "Player['’]s Handbook",
  "Dungeon Master['’]s Guide",
  "Monster Manual",
  "Xanathar['’]s Guide",
  "Dungeons & Dragons",
  ...["Bigby", "Drawmij", "Leomund", "Mordenkainen", "Nystul", "Otiluke", "Tenser"],
  ...["Dragonlance", "Eberron", "Faerûn", "Forgotten Realms", "Greyhawk", "Ravenloft"],
  ...["Lolth", "Vecna"],
  "Strahd",
  ...["Sigil", "Lady of Pain"],
  ...["Displacer Beast", "Githyanki", "Githzerai", "Kuo-toa"],
];
const NOT_SRD = new RegExp(`\\b(?:${NAMES.join("|")})\\b`);

const PERSONS = ["Evard", "Melf", "Otto", "Tasha"].flatMap((name) => [name, name.toLowerCase(), name.toUpperCase()]);

/** What every text to clean holds: one look spares nearly all others the rest. */
const SUSPECT = new RegExp(`\\b(?:${[...NAMES, ...PERSONS, "Carrion Crawler", "chapter \\d"].join("|")})`);

/** A text with the outside names rewritten, or else without the sentences that hold them. */
export function scrubText<Value>(value: Value): Value {
  if (typeof value !== "string" || !SUSPECT.test(value)) return value;
  let text: string = value;
  for (const [pattern, put] of REWRITES) text = text.replace(pattern, put as string);
  if (NOT_SRD.test(text)) text = text.split("\n").flatMap(cleanLine).join("\n");
  return text as Value & string;
}

/** A line without the sentences that name something outside; no line at all for a table's row that does. */
function cleanLine(line: string): string[] {
  if (!NOT_SRD.test(line)) return [line];
  if (line.includes("|")) return [];
  return [line.replace(/[^.!?]+(?:[.!?]+["”]?|$)\s*/g, (sentence) => (NOT_SRD.test(sentence) ? "" : sentence)).trim()];
}

const DEEPEST = 12;

/** A row with every text cleaned: a copy, or the row itself where there is nothing to clean. */
export function scrubRecord<Row>(row: Row): Row {
  return isClean(row, 0) ? row : (clean(row, 0) as Row);
}

function isClean(value: unknown, depth: number): boolean {
  if (typeof value === "string") return !SUSPECT.test(value);
  if (typeof value !== "object" || value === null || depth > DEEPEST) return true;
  if (Array.isArray(value)) return value.every((member) => isClean(member, depth + 1));
  for (const key in value)
    if (SUSPECT.test(key) || !isClean((value as Record<string, unknown>)[key], depth + 1)) return false;
  return true;
}

function clean(value: unknown, depth: number): unknown {
  if (typeof value === "string") return scrubText(value);
  if (typeof value !== "object" || value === null || depth > DEEPEST) return value;
  if (Array.isArray(value)) return value.map((member) => clean(member, depth + 1));
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [scrubText(key), clean(member, depth + 1)]));
}
