// Rules entries that arrive from the Codex app.
import { asText, isRecord, record, text } from "../../core/read";
import { capital } from "../../core/words";
import type { LinkEnvelope } from "../../link/link";
import { untag } from "../../reading/prose";
import type { Handled } from "../shared/linkui";
import { shell, toast } from "../shared/shell";
import { addToDraft } from "./build";
import { monster, monsters } from "./data";
import { addToFight } from "./fightdesk";
import { addNote } from "./notebook";
import { openPrep } from "./prep";
import type { NoteType } from "./types";
import { menu } from "./ui";

type Fields = Readonly<Record<string, unknown>>;

/** Offers a monster to the fight, the encounter being built or the notebook; any other entry goes into the notebook. */
export async function receiveEntry({ payload }: LinkEnvelope): Promise<Handled> {
  const entry = record(payload);
  const name = text(entry.name, 120);
  if (!name.trim()) return { ok: false, error: "That rules entry has no name." };
  const kind = asText(entry.kind).toLowerCase();
  if (kind !== "monster") {
    setTimeout(keep, 0, entry, kind === "item" ? "item" : "rule"); // once the sheet that brought it has closed
    return { ok: true };
  }

  await monsters();
  const found = monster(name);
  if (!found) {
    return {
      ok: false,
      error: `${name} is not in the SRD bestiary this app carries, so it cannot join a fight here.`,
    };
  }
  const toFight = () => {
    addToFight(found, 1);
    shell()?.go("fight");
  };
  const toDraft = () => {
    addToDraft(found, 1);
    shell()?.go("build");
    toast(`${found.name} added to the encounter.`, { kind: "ok" });
  };
  const ask = () =>
    menu(`${found.name} from Kestrelon Codex`, [
      { label: "Add to the fight", run: toFight, rank: "primary" },
      { label: "Add to the encounter being built", run: toDraft },
      { label: "Save to the notebook", run: () => keep(entry, "npc") },
    ]);
  setTimeout(ask);
  return { ok: true };
}

/** Files an entry in the notebook and shows it there. */
function keep(entry: Fields, type: NoteType): void {
  const note = addNote({
    type,
    name: text(entry.name, 120),
    body: bodyOf(entry),
    tags: `${asText(entry.kind).slice(0, 30)} from Codex`.trim(),
  });
  if (!note) return;
  openPrep("notebook");
  toast(`"${note.name}" is in the notebook.`, { kind: "ok" });
}

// ---------------------------------------------------------------- the text

const FACTS = ["level", "school", "time", "range", "components", "duration", "rarity", "type"];

/** An entry's facts, one a line, then its text and where it is from. */
export function bodyOf(entry: Fields): string {
  const r = record(entry.record);
  const facts = FACTS.flatMap((name) => {
    // The Codex calls a spell's time by a longer name.
    const value = name === "time" ? (r.time ?? r.casting_time) : r[name];
    const words = typeof value === "object" ? "" : asText(value).trim().slice(0, 200);
    return words ? [`${capital(name)}: ${words}`] : [];
  });
  const words = untag(wordsOf(r.text) || wordsOf(r.entries) || wordsOf(r.description)).slice(0, 12_000);
  const source = asText(entry.source).slice(0, 40);
  return [facts.join("\n"), words, source && `Source: ${source}`].filter(Boolean).join("\n\n");
}

/** The words of a rules text, which may be a list of paragraphs, of headed parts or of lists. */
function wordsOf(value: unknown): string {
  if (Array.isArray(value)) return value.map(wordsOf).filter(Boolean).join("\n\n");
  if (!isRecord(value)) return asText(value);
  const { name, text, entries, items, description } = value;
  const inner = wordsOf(text ?? entries ?? items ?? description);
  return name ? `${asText(name)}. ${inner}` : inner;
}
