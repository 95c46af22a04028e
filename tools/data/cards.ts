// Reads the files of content/: a heading for each thing, its figures as "name: value" lines, then its text.
// content/README.md describes the format for whoever edits it.

/** The printing of the rules that a row belongs to. */
export type Year = 2014 | 2024;
const YEARS: readonly Year[] = [2014, 2024];

interface Field {
  name: string; // "range", or "range 2014" for one printing alone
  value: string;
  line: number;
}

/** A heading with what stands below it. */
export interface Card {
  file: string; // path from the project's folder
  line: number;
  name: string;
  fields: Field[];
  body: { text: string; year: Year | null }[]; // lines of the text; null: of both printings
  parts: Card[]; // the "##" headings below a "#"
  read: Set<string>; // names of the fields that a reader asked for
}

/** Something in a file that stops the build. */
export interface Fault {
  file: string;
  line: number;
  name: string;
  reason: string;
}

/** What one run found. A text still to be written is no fault unless the run is strict. */
interface Findings {
  faults: Fault[];
  missing: Fault[];
}

export const findings: Findings = { faults: [], missing: [] };

export function fault(card: Card, reason: string): void {
  findings.faults.push({ file: card.file, line: card.line, name: card.name, reason });
}

/** Notes that a text is still to be written; one entry a card, whatever the printings. */
export function textMissing(card: Card, reason = "no text yet"): void {
  if (!findings.missing.some((m) => m.file === card.file && m.line === card.line && m.reason === reason))
    findings.missing.push({ file: card.file, line: card.line, name: card.name, reason });
}

const FIELD = /^([a-z][a-z -]*(?: 20[12]4)?):(?:\s+(.*))?$/;

/** Cuts a file into its cards. Lines that begin with "//" are notes for editors. */
export function parseCards(file: string, source: string): Card[] {
  const cards: Card[] = [];
  let card: Card | null = null;
  let inFields = false;
  let year: Year | null = null;
  source.split(/\r?\n/).forEach((raw, index) => {
    const line = raw.replace(/[“”]/g, '"').replace(/[‘’]/g, "'").trimEnd();
    if (line.startsWith("//")) return;
    const heading = /^(##?) +(.+)$/.exec(line);
    if (heading) {
      const next: Card = {
        file,
        line: index + 1,
        name: heading[2]!.trim(),
        fields: [],
        body: [],
        parts: [],
        read: new Set(),
      };
      const owner = cards.at(-1);
      if (heading[1] === "##" && owner) owner.parts.push(next);
      else cards.push(next);
      card = next;
      inFields = true;
      year = null;
      return;
    }
    if (!card) {
      if (line)
        findings.faults.push({
          file,
          line: index + 1,
          name: line.slice(0, 40),
          reason: "stands before the first heading",
        });
      return;
    }
    if (inFields) {
      const more = /^\s+(\S.*)$/.exec(line);
      const field = FIELD.exec(line);
      const last = card.fields.at(-1);
      if (more && last) last.value = `${last.value} ${more[1]}`.trim();
      else if (field) card.fields.push({ name: field[1]!, value: (field[2] ?? "").trim(), line: index + 1 });
      else inFields = false;
      if (inFields) return;
    }
    const mark = /^\[(2014|2024|both)\]$/.exec(line);
    if (mark) year = mark[1] === "both" ? null : (Number(mark[1]) as Year);
    else card.body.push({ text: line, year });
  });
  return cards;
}

/** What stands for "{name}" in a text; null when nothing does. */
export type Words = (name: string) => string | null;
const NO_WORDS: Words = () => null;

/** Replaces "{2014 words|2024 words}" by the words of one printing, and "{name}" by what `words` gives for it. */
function fillIn(card: Card, text: string, year: Year, words: Words): string {
  return text.replace(/\{([^{}]*)\}/g, (whole, inner: string) => {
    const bar = inner.indexOf("|");
    if (bar >= 0) return year === 2014 ? inner.slice(0, bar) : inner.slice(bar + 1);
    const found = words(inner);
    if (found === null) fault(card, `nothing is known to put in for ${whole}`);
    return found ?? whole;
  });
}

/** A field's value for a printing, or null when the card does not have it. An empty value is "". */
export function field(card: Card, name: string, year: Year, words: Words = NO_WORDS): string | null {
  card.read.add(name);
  const own = card.fields.find((f) => f.name === `${name} ${year}`) ?? card.fields.find((f) => f.name === name);
  return own ? fillIn(card, own.value, year, words) : null;
}

export function hasField(card: Card, name: string): boolean {
  return card.fields.some((f) => f.name === name || f.name.startsWith(`${name} 20`));
}

/** As `field`, for one that the card must have. */
export function need(card: Card, name: string, year: Year): string {
  const value = field(card, name, year);
  if (!value) fault(card, `has no "${name}"${value === null ? "" : ", only an empty one"}`);
  return value ?? "";
}

/** A field that lists things with commas between them. */
export function list(card: Card, name: string, year: Year): string[] {
  return splitList(field(card, name, year));
}

export function splitList(value: string | null, mark: RegExp = /,\s*/): string[] {
  return (value ?? "").split(mark).filter((part) => part !== "");
}

/** A field that is a whole or decimal number, or null. */
export function numberField(card: Card, name: string, year: Year): number | null {
  const value = field(card, name, year);
  if (value === null) return null;
  const n = Number(value.replace(/,/g, ""));
  if (value === "" || Number.isNaN(n)) fault(card, `"${name}: ${value}" is no number`);
  return n;
}

/** A field that says yes. */
export function flag(card: Card, name: string, year: Year): boolean {
  const value = field(card, name, year);
  if (value !== null && value !== "yes" && value !== "no") fault(card, `"${name}" is "${value}" instead of yes or no`);
  return value === "yes";
}

/** The text of a printing, "" when there is none. `words` gives what stands for "{name}", before the card's fields. */
export function textOf(card: Card, year: Year, words: Words = NO_WORDS): string {
  const lines = card.body.filter((l) => l.year === null || l.year === year).map((l) => l.text);
  const text = lines
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
  return fillIn(card, text, year, (name) => words(name) ?? field(card, name, year));
}

/** The printings that a card describes: those of its "srd" line, or both. */
export function yearsOf(card: Card): Year[] {
  const value = field(card, "srd", 2014);
  if (value === null) return [...YEARS];
  const years = value.split(/,\s*/).map(Number) as Year[];
  if (!years.every((y) => YEARS.includes(y))) fault(card, `"srd: ${value}" is not 2014 or 2024`);
  return years;
}

/** What every row says of where it comes from. */
export function origin(year: Year) {
  return {
    source: year === 2014 ? "SRD51" : "SRD52",
    srd: true,
    srd_editions: [year === 2014 ? "5.1" : "5.2.1"],
  };
}

export const edition = (year: Year): "classic" | "one" => (year === 2014 ? "classic" : "one");

/** What every row of the catalogue begins with. */
export const rowHead = (card: Card, year: Year) => ({
  name: card.name,
  ...origin(year),
  edition: edition(year),
  ua: false,
});

/** Reports fields that no reader asked for: a misspelt name would otherwise be lost in silence. */
export function checkFields(cards: readonly Card[]): void {
  for (const card of cards) {
    for (const f of card.fields) {
      if (!card.read.has(f.name.replace(/ 20[12]4$/, "")))
        findings.faults.push({
          file: card.file,
          line: f.line,
          name: card.name,
          reason: `"${f.name}" is not known here`,
        });
    }
    checkFields(card.parts);
  }
}

/** Checks a value against the words that a field may hold. */
export function oneOf<T extends string>(card: Card, what: string, value: string, known: readonly T[]): T {
  if (!known.includes(value as T)) fault(card, `${what} "${value}" is not one of ${known.join(", ")}`);
  return value as T;
}
