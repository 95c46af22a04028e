// The sheet that writes a character to a file and reads one back.

import { isCalledById } from "../../../../character/called";
import { MAX_CHARACTER_FILE } from "../../../../character/file";
import { fail, mb, type OnCollision } from "../../../../character/store";
import type { CharacterRecord } from "../../../../character/types";
import { button, card, hint, row, telling } from "../../../../core/elements";
import { chooseFile } from "../../../../link/native";
import { char, storeCapabilities } from "../app";
import { hooks } from "../hooks";
import { dropEdits, holdSaves, saveNow } from "../save";
import { closeSheet, sheet, toast } from "../sheets";
import { type ImportedCharacter, type ImportResult, importCharacterText } from "./bring";
import { exportOf, writeOut } from "./write";

/** A character that another app handed over. It is imported once, however often the sheet is drawn. */
export interface IncomingCharacter {
  text: string; // the character as JSON
  name: string; // what to call it
  started?: true;
  last?: ImportResult;
}

export interface CharacterFileOptions {
  why?: string; // a sentence shown first
  character?: CharacterRecord; // to export in place of the open one
  incoming?: IncomingCharacter;
  onClose?: () => void;
}

/** Opens the sheet that exports a character and imports a file. */
export function openCharacterFileSheet(opts: CharacterFileOptions = {}): void {
  sheet(
    "Character file",
    (body) => {
      const shown = opts.character ?? char;
      if (opts.why) body.append(hint(opts.why));
      // Somebody who comes from another app is asked about that character first.
      if (opts.incoming) body.append(importCard(opts.incoming));
      body.append(
        hint(
          "A character file is the sheet itself, written out as JSON — the same shape a DM's server keeps. Put one wherever you keep files and it will open again on any device, in any copy of Kestrelon.",
        ),
        exportCard(shown, shown !== char),
        ...(shown ? sendCard(shown) : []),
        ...(opts.incoming ? [] : [importCard(undefined)]),
      );
    },
    opts.onClose,
  );
}

const rescued = new Set<string>();

/** Opens the file sheet for a character that no store takes, once for each in a page's life. Installed as `hooks.fileRescue`. */
export function offerFileRescue(why: string, c: CharacterRecord): void {
  if (rescued.has(c.id)) return;
  rescued.add(c.id);
  openCharacterFileSheet({ why, character: c });
}

// ---------------------------------------------------------------- out

function exportCard(c: CharacterRecord | null, isOther: boolean): HTMLElement {
  if (!c) return card("Export", hint("No character is open, so there is nothing to write out. Open one first."));
  const { name } = exportOf(c);
  const words = isOther
    ? `Writes ${c.name.trim() || "that character"} to ${name}.`
    : `Writes the open sheet to ${name}. It stays on ${storeCapabilities().label} as well — an export is a copy, never a move.`;
  const news = telling();
  const press = button("Export this character", async () => {
    press.disabled = true;
    const error = await writeOut(exportOf(c), news.say);
    press.disabled = false;
    if (error) toast(error, "bad");
  });
  return card("Export", hint(words), row(press), ...news.nodes);
}

function sendCard(c: CharacterRecord): HTMLElement[] {
  try {
    return hooks.sendCard ? [hooks.sendCard(c)] : [];
  } catch (failure) {
    console.error("[player] send card failed", failure);
    return [];
  }
}

// ---------------------------------------------------------------- in

function importCard(incoming: IncomingCharacter | undefined): HTMLElement {
  const { importFile, label } = storeCapabilities();
  if (!importFile) {
    return card(
      "Import",
      hint(
        `Bringing a sheet onto ${label} is a claim the table's own rules govern, not a file copy, so it does not happen from here. Switch to this device to import a file; the characters on ${label} are untouched either way.`,
      ),
    );
  }

  const news = telling();
  const isShown = () => news.nodes.some((node) => node.isConnected);

  /** Says what came of an import, with the ways on. `from` is set when the text came from another app. */
  const land = (result: ImportResult, text: string, from?: IncomingCharacter) => {
    if (from) from.last = result;
    if (result.ok) {
      const { id, character } = result.data;
      const open = button(`Open ${character.name}`, () => void hooks.loadCharacter?.(id).then(closeSheet));
      const isOffered = from && id !== char?.id && hooks.loadCharacter;
      news.say(landed(result.data), ...(isOffered ? [open] : []));
    } else if (result.code === "collision") {
      const again = (onCollision: OnCollision) => async () => {
        news.say("");
        const id = result.data?.id ?? "";
        land(
          await (onCollision === "replace" ? replace(id, text) : importCharacterText(text, { onCollision })),
          text,
          from,
        );
      };
      news.say(
        [result.error, from && "To update it with the one that you sent, replace it."].filter(Boolean).join(" "),
        button("Replace it", again("replace"), "danger"),
        button("Keep both", again("copy")),
      );
    } else {
      news.say(result.error ?? "that file could not be imported");
      toast("import refused — nothing was changed", "bad");
    }
    news.nodes.findLast((node) => !node.hidden)?.scrollIntoView({ block: "nearest" }); // a small screen ends above it
  };

  const pick = async () => {
    const file = await chooseFile("application/json,.json");
    if (!file) return;
    // No text of so many bytes is short enough: a picture or a film is not read at all.
    if (file.size > 3 * MAX_CHARACTER_FILE) {
      const why = `${file.name} is ${mb(file.size)} - larger than a character file may be (${mb(MAX_CHARACTER_FILE)}).`;
      return land({ ...fail(0, "invalid", why), data: null }, "");
    }
    news.say(`reading ${file.name}…`);
    const text = await file.text().catch(() => null);
    if (text === null) news.say(`this browser could not read ${file.name}.`);
    else land(await importCharacterText(text), text);
  };

  const take = async (from: IncomingCharacter) => {
    from.started = true;
    news.say(`Reading ${from.name || "the character"}, sent to this app…`);
    from.last = await importCharacterText(from.text);
    if (!isShown()) return;
    land(from.last, from.text, from);
    news.nodes[0]?.focus({ preventScroll: true }); // the sheet opened for this, and not to choose a file
  };
  if (incoming && !incoming.started) void take(incoming);
  else if (incoming?.last?.ok) {
    news.say(landed(incoming.last.data));
  } else if (incoming?.last) land(incoming.last, incoming.text, incoming);

  return card(
    "Import",
    hint(
      "Reads a character file and keeps it on this device. The file is read, never run, and nothing already here is replaced unless you say so.",
    ),
    row(button("Choose a file", () => void pick())),
    ...news.nodes,
  );
}

/** Says what a character was stored as, unless that is a name which it no longer has. */
const landed = ({ id, character }: ImportedCharacter): string =>
  `Imported ${character.name}${isCalledById(character) ? ` as "${id}"` : ""}.`;

/** Writes a file's character over the one with its id. When that one is open, no save of it may land afterwards. */
async function replace(id: string, text: string): Promise<ImportResult> {
  const isOpen = () => char?.id === id;
  if (!isOpen()) return importCharacterText(text, { onCollision: "replace" });
  holdSaves(id);
  const result = await importCharacterText(text, { onCollision: "replace" });
  if (result.ok && isOpen()) dropEdits(id);
  holdSaves(null);
  if (result.ok && isOpen()) await hooks.loadCharacter?.(id);
  else void saveNow();
  return result;
}
