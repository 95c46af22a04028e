// Entries that somebody sent.
import type { LinkEnvelope } from "../../link/link";
import type { KindId } from "../../reading/links";
import { type Handled, listenForLinks, openImportSheet } from "../shared/linkui";
import { closeAllSheets } from "../shared/shell";
import { showReceived } from "./reader";
import { readEntry } from "./received";
import { app } from "./state";

/**
 * Opens the entry that a link means, or else the copy it carries. Waits until the entry's kind has loaded before it calls
 * one missing.
 */
async function handleEntry(env: LinkEnvelope): Promise<Handled> {
  const read = readEntry(env.payload);
  if (!read.ok) return read;
  const { ref, record } = read;
  const { name, source, group } = ref;
  const kind = ref.kind as KindId;
  await app.corpus.settled(kind);
  const id = await app.corpus.find(kind, name, group);
  if (id !== null && id >= 0) {
    closeAllSheets(); // it would open behind them
    app.open(id, { from: true, printing: source || null });
    return { ok: true, message: `Opened ${name} from a link.` };
  }
  if (!record) {
    return { ok: false, error: `${name} is not in this Codex, and the link did not carry the entry itself.` };
  }
  closeAllSheets();
  showReceived({ id: -1, kind, name, meta: "", record, printings: [], extra: null });
  return { ok: true, message: `Showing ${name} from a link.` };
}

/** Opens the sheet that takes a link. */
export function openImport(): void {
  openImportSheet({
    appId: "codex",
    accepts: ["entry"],
    handle: handleEntry,
    title: "Open a Kestrelon link",
    hint: "Choose a .kestrelon.json file, or paste a code (it starts with KRV1.) that someone sent you.",
  });
}

let isListening = false;

/** Takes what the app is opened with or sent, from the first call on. */
export function takeLinks(): void {
  if (!isListening) listenForLinks({ appId: "codex", accepts: ["entry"], handle: handleEntry });
  isListening = true;
}
