// The SRD's own figures and wording, which lie beside the project in ../shared/srd and are no part of it.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Year } from "../cards";

/** A row of the reference. Its fields differ between the printings and from file to file. */
// biome-ignore lint/suspicious/noExplicitAny: foreign data, read field by field
export type Row = any;

/** A heading of the 2024 text with everything below it. */
export interface Passage {
  name: string;
  depth: number; // number of "#"
  under: string; // the heading above it
  own: string; // its text up to the next heading
  text: string; // with the headings below it
}

/** The reference, or null where it is missing. */
export interface Reference {
  rows: (year: Year, list: string) => Row[];
  passages: (file: string) => Passage[]; // of 2024/text
  texts: () => Iterable<string>; // every sentence there is
}

export function openReference(folder: string): Reference | null {
  if (!existsSync(folder)) return null;
  return {
    rows: (year, list) => JSON.parse(readFileSync(join(folder, `${year}/${list}.json`), "utf8")),
    passages: (file) => passagesOf(readFileSync(join(folder, `2024/text/${file}.md`), "utf8")),
    texts: () => textsIn(folder),
  };
}

function* textsIn(folder: string): Iterable<string> {
  for (const part of ["2014", "2024", "2024/text"]) {
    for (const file of readdirSync(join(folder, part))) {
      const path = join(folder, part, file);
      if (file.endsWith(".json")) yield* stringsIn(JSON.parse(readFileSync(path, "utf8")));
      else if (file.endsWith(".md"))
        yield* readFileSync(path, "utf8")
          .split(/\n\s*\n/)
          .map(plain);
    }
  }
}

function* stringsIn(value: unknown): Iterable<string> {
  if (typeof value === "string") yield value;
  else if (value && typeof value === "object") for (const part of Object.values(value)) yield* stringsIn(part);
}

const plain = (line: string) => line.replace(/\\(.)/g, "$1").replace(/[*_]{1,3}/g, "");

function passagesOf(markdown: string): Passage[] {
  const open: Passage[] = []; // the headings that the current line stands under
  const all: Passage[] = [];
  for (const line of markdown.split(/\r?\n/)) {
    const [, marks, name] = /^(#+) +(.+?)\s*$/.exec(line) ?? [];
    if (marks && name) {
      while (open.length && open.at(-1)!.depth >= marks.length) open.pop();
      const passage = {
        name: plain(name).trim(),
        depth: marks.length,
        under: open.at(-1)?.name ?? "",
        own: "",
        text: "",
      };
      for (const above of open) above.text += `${passage.name}\n`;
      open.push(passage);
      all.push(passage);
    } else {
      const latest = open.at(-1);
      if (latest) latest.own += `${plain(line)}\n`;
      for (const passage of open) passage.text += `${plain(line)}\n`;
    }
  }
  return all;
}

/** Every row of the tables in a text, by the names of its columns. */
export function tableRows(text: string): Map<string, string>[] {
  const rows: Map<string, string>[] = [];
  let columns: string[] = [];
  for (const line of text.split("\n")) {
    if (!line.startsWith("|")) columns = [];
    else if (!/^[|\s:-]+$/.test(line)) {
      const cells = line
        .split("|")
        .slice(1, -1)
        .map((cell) => cell.trim());
      if (columns.length) rows.push(new Map(cells.map((cell, i) => [columns[i] ?? "", cell])));
      else columns = cells;
    }
  }
  return rows;
}

/** A name without what differs in print: case, apostrophes, brackets, the order of "Crossbow, light", a plural. */
export function nameKey(name: string): string {
  return name
    .toLowerCase()
    .replace(/[’']/g, "")
    .replace(/\([^)]*\)|\[[^\]]*\]/g, " ")
    .split(/[^a-z0-9+]+/)
    .filter((word) => word && !["of", "the", "and", "or", "a"].includes(word))
    .map((word) => word.replace(/(?<=[^s])s$/, ""))
    .sort()
    .join(" ");
}

/** A printed list as words that can be compared, whatever its order, plurals, numbers in words and broken lines. */
export function thingsIn(list: string | undefined): string {
  const numbers = ["", "one", "two", "three", "four"];
  return (list ?? "")
    .toLowerCase()
    .replace(/[’']/g, "")
    .replace(/\(see [^)]*\)|^choose [abc, or]+:/g, " ")
    .replace(/\b(?:one|two|three|four)\b/g, (word) => String(numbers.indexOf(word)))
    .split(/[,;:]|\b(?:and|or|from|skills?|armor|weapons|choose|any)\b|\([abc]\)/)
    .map((thing) => {
      const count = /\d+/.exec(thing)?.[0] ?? "";
      const name = thing.replace(/\([^()]*\)/g, " ").replace(/[^a-z]/g, "");
      return count + name.replace(/(?:(?<=ch)e)?s$/, "");
    })
    .filter(Boolean)
    .sort()
    .join(" ");
}
