// Looks through the texts that players may read.
import { foldSearch } from "../src/catalogue/data/search";
import type { SearchAnswer, SearchResult, SharedView } from "../src/core/bus/answers";
import { record, text, whole } from "../src/core/read";

const RESULTS_MAX = 50;
const WORDS_MAX = 12;

/** Letters around the first match. */
const BEFORE = 40;
const SNIPPET = 160;

/** Something that can be found. */
interface Entry {
  title: string;
  text: string;
  open: NonNullable<SearchResult["open"]>;
}

/** A text with each accent behind its letter. */
const apart = (text: string) => text.normalize("NFD");
const ACCENTS = "[\u0300-\u036f]";

/** A word as it may stand in a text taken apart: with any apostrophe, and with or without accents. */
const patternOf = (word: string) =>
  [...apart(word).replace(new RegExp(ACCENTS, "g"), "")]
    .map((letter) => `${letter === "'" ? "['‘’ʼ`]" : letter.replace(/[.*+?^${}()|[\]\\]/, "\\$&")}${ACCENTS}*`)
    .join("");

const joined = (...texts: (string | undefined)[]) => texts.filter(Boolean).join("\n");

function entriesOf(view: SharedView): Entry[] {
  const { recaps = [], quests = [], wiki = [], timeline = [], journal = [] } = view;
  return [
    ...wiki.map(({ id, name = "", text = "" }) => ({ title: name, text, open: { id } })),
    ...quests.map(({ id, title = "", text, steps }) => ({
      title,
      text: joined(text, ...(steps ?? []).map((step) => step.text)),
      open: { id },
    })),
    ...[...timeline, ...journal].map(({ id, title = "", text = "" }) => ({ title, text, open: { id } })),
    ...recaps.map(({ id, title = "", session, sections = [] }) => ({
      title: title || "Session notes",
      text: joined(...sections.flatMap((part) => [part.title, part.text])),
      open: { kind: "note", id, ...(session && { session }) },
    })),
  ];
}

/** The words around the first match, in pieces. */
function snippetOf(from: string, matches: RegExp): SearchResult["snippet"] {
  const at = Math.max(0, from.search(matches));
  const start = at > BEFORE ? from.indexOf(" ", at - BEFORE) + 1 : 0;
  const words = from.slice(start, start + SNIPPET).replace(/\s+/g, " ");
  const pieces = `${start > 0 ? "…" : ""}${words}${start + SNIPPET < from.length ? "…" : ""}`.split(matches);
  return pieces.flatMap((t, i) => (t ? [{ t: t.normalize(), ...(i % 2 === 1 && { m: true }) }] : []));
}

/** What holds every word of the query, titles first. */
export function searchShared(view: SharedView, body: unknown): SearchAnswer {
  const { q, limit } = record(body);
  const words = foldSearch(text(q, 200)).split(" ").filter(Boolean).slice(0, WORDS_MAX);
  if (words.length === 0) return { results: [] };
  const tests = words.map((word) => new RegExp(patternOf(word), "i"));
  const matches = new RegExp(`(${words.map(patternOf).join("|")})`, "i");
  const every = new RegExp(matches, "gi");
  const scoreOf = (title: string, words: string) => {
    if (!tests.every((test) => test.test(title) || test.test(words))) return 0;
    const inTitle = tests.filter((test) => test.test(title)).length;
    return 1000 * inTitle + Math.min(999, 1 + (words.match(every)?.length ?? 0));
  };
  const found = entriesOf(view)
    .map((entry) => ({ ...entry, text: apart(entry.text) }))
    .map((entry) => ({ entry, score: scoreOf(apart(entry.title), entry.text) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, whole(limit, 1, RESULTS_MAX, RESULTS_MAX));
  return {
    results: found.map(({ entry }) => ({
      title: entry.title,
      snippet: snippetOf(entry.text, every),
      open: entry.open,
    })),
  };
}
