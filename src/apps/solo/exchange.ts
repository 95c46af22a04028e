// Adventures and heroes on their way in and out.
import { button, el } from "../../core/elements";
import type { Outcome } from "../../core/outcome";
import { record } from "../../core/read";
import { fileStem, findCode, type LinkEnvelope } from "../../link/link";
import { share } from "../../link/native";
import { openImportSheet, openSendSheet, type RawFile, type RawHandled, saveText } from "../shared/linkui";
import { confirmSheet, openSheet, toast } from "../shared/shell";
import { toJson } from "./adventurejson";
import { findAdventure, freeAdventureId, saveUserAdventure } from "./app";
import { type Adventure, FORMAT } from "./format";
import { takeCharacter } from "./heroes";
import { exportLosses } from "./losses";
import { toMarkdown } from "./markdown";
import {
  type AdventureReadResult,
  adventureLink,
  problemText,
  readAdventureObject,
  readAdventureText,
  whenMonsters,
} from "./reading";

// ---------------------------------------------------------------- out

/** Opens the sheet that sends an adventure or saves it as a file. */
export function shareAdventure(adventure: Adventure): void {
  const { title, id } = adventure;
  const stem = fileStem(title) || id;
  openSheet(`Share ${title}`, (body, close) => {
    /** Whether the file may go out, though somebody who reads it would miss something. */
    const mayGo = async (form: "markdown" | "json") => {
      const losses = exportLosses(adventure, form);
      if (!losses.length) return true;
      const more = losses.length > 3 ? ` And ${losses.length - 3} more.` : "";
      const question = `${losses.slice(0, 3).join(" ")}${more}`;
      return confirmSheet("Not all of it fits into that file", question, { yes: "Go on" });
    };
    const link = () => {
      close();
      openSendSheet(adventureLink(adventure), { appId: "solo", to: ["solo"] });
    };
    const saveMarkdown = async () => {
      if ((await mayGo("markdown")) && (await saveText(`${stem}.md`, toMarkdown(adventure), "text/markdown"))) close();
    };
    const saveJson = async () => {
      const text = `${JSON.stringify(toJson(adventure), null, 2)}\n`;
      if ((await mayGo("json")) && (await saveText(`${stem}.json`, text, "application/json"))) close();
    };
    const shareMarkdown = async () => {
      if (!(await mayGo("markdown"))) return;
      const file = { name: `${stem}.md`, text: toMarkdown(adventure), mime: "text/markdown" };
      const shared = await share({ title, file });
      if (shared.ok) {
        close();
        if (shared.via === "download") toast(`Saved ${file.name}.`, { kind: "ok" });
      } else if (!shared.cancelled) toast(shared.error || "That did not share.", { kind: "warn" });
    };
    const how =
      "Send it to a friend who has Kestrelon Solo, or keep a copy. A Link file or code opens straight in Solo; Markdown opens in any text editor.";
    body.classList.add("jw-stack");
    body.append(
      el("p", "jw-prose", how),
      button("Send as a Kestrelon Link", link, "primary"),
      button("Save as Solo Markdown (.md)", () => void saveMarkdown()),
      button("Share the Markdown", () => void shareMarkdown()),
      button("Save as adventure JSON", () => void saveJson()),
    );
  });
}

// ---------------------------------------------------------------- in

/** Opens the sheet that takes an adventure or a hero. */
export function openImport(): void {
  openImportSheet({
    appId: "solo",
    accepts: ["adventure", "character"],
    handle: handleEnvelope,
    handleRaw,
    title: "Import",
    hint: "An adventure: a Kestrelon Link file or code, a .json adventure file, or Solo Markdown (.md or pasted text). A hero: a character from Kestrelon Player.",
    fileAccept: ".json,.md,.txt,.markdown,application/json,text/plain,text/markdown",
  });
}

/** Takes what came in a link. The message tells what it was. */
export async function handleEnvelope({ kind, payload }: LinkEnvelope): Promise<Outcome<{ message: string }>> {
  if (kind === "character") return takeCharacter(payload, "player");
  if (kind !== "adventure") return { ok: false, error: "Solo opens adventures and heroes." };
  await whenMonsters();
  return takeAdventure(readAdventureObject(payload));
}

/** Takes the text of an adventure, however it came; anything else passes on, to be read as a link. */
export async function handleRaw({ text = "" }: RawFile): Promise<RawHandled> {
  const given = text.replace(/^\uFEFF/, "").trim();
  if (findCode(given)) return { pass: true };
  if (given.startsWith("{")) {
    let value: unknown;
    try {
      value = JSON.parse(given);
    } catch {
      return { ok: false, error: "That file is not valid JSON." };
    }
    const { format } = record(value);
    if (format === "kestrelon-solo-backup") {
      return { ok: false, error: 'That is a backup of everything. Open it under Menu, "Restore from a backup".' };
    }
    if (format !== FORMAT) return { pass: true };
  }
  await whenMonsters();
  return takeAdventure(readAdventureText(text));
}

/** Problems that a refusal lists. */
const MOST_PROBLEMS = 12;

/**
 * Stores an adventure that was read. Asks before it replaces one of the user's own, and never replaces a shipped one. The
 * error of one that is not taken lists its first problems, a line each.
 */
export async function takeAdventure(result: AdventureReadResult): Promise<Outcome<{ message: string }>> {
  if (result.kind === "error") {
    const errors = result.problems.filter(({ level }) => level === "error");
    const left = errors.length - MOST_PROBLEMS;
    const lines = errors.slice(0, MOST_PROBLEMS).map(problemText);
    if (left > 0) lines.push(`...and ${left} more.`);
    return { ok: false, error: [result.error, ...lines].join("\n") };
  }
  const { adventure, problems } = result;
  const known = findAdventure(adventure.id);
  if (known && !(known.source !== "bundled" && (await mayReplace(known.adventure)))) {
    adventure.id = freeAdventureId(adventure.id);
  }
  const saved = await saveUserAdventure(adventure, "imported");
  if (!saved.ok) return saved;
  showInLibrary(adventure.id);
  const n = problems.length;
  const notes = n ? ` The Studio lists ${n} thing${n === 1 ? "" : "s"} worth a look.` : "";
  return { ok: true, message: `Imported ${adventure.title}.${notes}` };
}

/** Brings an adventure's row into sight, once it is drawn. */
const showInLibrary = (id: string) =>
  requestAnimationFrame(() =>
    requestAnimationFrame(() =>
      document.querySelector(`[data-adventure="${CSS.escape(id)}"]`)?.scrollIntoView({ block: "center" }),
    ),
  );

const mayReplace = ({ title }: Adventure) =>
  confirmSheet(
    `Replace ${title}?`,
    "You already have an adventure with this id. Replace it with the one you are importing, or keep both?",
    { yes: "Replace", no: "Keep both" },
  );
