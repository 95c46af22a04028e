// What other apps and devices send. One table says who takes which kind; the takers are loaded when something comes.
// A taker checks what it got and answers. What it asks the DM comes on the next turn, when the sheet that brought it has closed.
import { loadLate } from "../../core/late";
import type { LinkEnvelope, LinkKind } from "../../link/link";
import { type Handled, openImportSheet, type RawFile, type RawHandled } from "../shared/linkui";

type Taker = (env: LinkEnvelope) => Handled | Promise<Handled>;

const heroes = () => loadLate(() => import("./newheroes"), "receiveParty");
const prep = () => loadLate(() => import("./prepio"), "receivePrep");

const TAKERS = new Map<LinkKind, () => Promise<Taker>>([
  ["character", async () => (await heroes()).receiveCharacter],
  ["party", async () => (await heroes()).receiveParty],
  ["encounter", async () => (await loadLate(() => import("./build"), "receiveEncounter")).receiveEncounter],
  ["prep", async () => (await prep()).receivePrep],
  ["note", async () => (await prep()).receiveNote],
  ["entry", async () => (await loadLate(() => import("./entries"), "receiveEntry")).receiveEntry],
]);

/** The kinds that the DM app takes. */
export const ACCEPTS: readonly LinkKind[] = [...TAKERS.keys()];

/** Hands a link to the taker of its kind. */
export async function receive(env: LinkEnvelope): Promise<Handled> {
  const taker = TAKERS.get(env.kind);
  return taker ? (await taker())(env) : { ok: false, error: "This app does not open that." };
}

/** Says where a backup goes, which replaces everything and so has a way of its own; anything else is read as a link. */
export const receiveFile = ({ text }: RawFile): RawHandled =>
  /^\s*\{\s*"kestrelon":\s*"dm-backup"/.test(text ?? "")
    ? { ok: false, error: 'That is a backup of every campaign. Open it under Menu, "Backup and restore".' }
    : { pass: true };

/** Opens the import sheet for all of them. */
export function openImport(): void {
  openImportSheet({
    appId: "dm",
    accepts: ACCEPTS,
    handle: receive,
    handleRaw: receiveFile,
    title: "Import",
    hint: "A hero from Kestrelon Player (its exported file or a code), a party, an encounter, session prep or a note from another DM device, or a rules entry from Kestrelon Codex.",
  });
}
