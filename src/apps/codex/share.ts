// An entry on its way to someone else, and one that somebody sent.

import { APPS } from "../../core/apps";
import { isRecord } from "../../core/board/read";
import { button, el, h } from "../../core/elements";
import type { Outcome } from "../../core/outcome";
import { packageOf } from "../../core/settings";
import * as family from "../../link/family";
import type { LinkEnvelope } from "../../link/link";
import * as link from "../../link/link";
import { isNative, saveFile, sendTo, share } from "../../link/native";
import type { KindId } from "../../reading/links";
import { openSheet, type SheetHandle, toast } from "../shared/shell";
import type { CorpusRecord, EntryRef, EntryView } from "./corpus";
import { refOf } from "./store";
import { textCard } from "./textcard";
import { KINDS, SOURCES } from "./vocabulary";

/** What a link of kind "entry" carries. The DM app reads it too. */
export interface EntryPayload {
  kind: KindId;
  name: string;
  source: string; // printing code, or empty
  record: CorpusRecord; // the whole record as shown
}

/** The entry as a link. */
export function entryLink(view: EntryView): LinkEnvelope & { payload: EntryPayload } {
  const { kind, name, record } = view;
  const source = typeof record.source === "string" ? record.source : "";
  const payload: EntryPayload = { kind, name, source, record };
  return { ...link.makeLink("entry", payload, { from: packageOf("codex"), title: name }), payload };
}

// ---------------------------------------------------------------- sending

const warn = (text: string) => toast(text, { kind: "warn" });

/** Opens the sheet that sends, shares, copies or saves an entry. */
export function openShareSheet(view: EntryView): SheetHandle {
  const env = entryLink(view);
  const { title } = env;
  const file = { name: link.fileName(env), text: link.toFileText(env), mime: "application/json" };
  const dm = family.app("dm");
  const isMonster = view.kind === "monster";
  const coding = link.toCode(env); // ahead of its button: Safari lets a page copy only at the very press

  return openSheet(`Share ${view.name}`, (body, close) => {
    /** Closes the sheet with good news. */
    const done = (text?: string) => {
      close();
      if (text) toast(text, { kind: "ok" });
    };

    const toDM = async () => {
      const sent = await sendTo(dm.package, { title, file });
      if (!sent.ok) {
        if (!sent.cancelled) warn(sent.error || "That did not send.");
      } else if (sent.via === "store") toast(`${dm.name} is not installed - here it is on Google Play.`);
      else done(sent.via === "app" ? `Sent to ${dm.name}.` : `Ready to send to ${dm.name}.`);
    };

    const toCodex = async () => {
      const shared = await share({ title, file });
      if (shared.ok) done(shared.via === "download" ? `Saved ${file.name} - send it to them.` : "Sent.");
      else if (!shared.cancelled) warn(shared.error || "That did not share.");
    };

    const asText = async () => {
      const card = textCard(view);
      const shared = await share({ title: view.name, text: card });
      if (shared.ok) done(shared.via === "clipboard" ? "Copied as text. Paste it anywhere." : "Shared as text.");
      else if (!shared.cancelled) showText(body, card, "The text card - select it and copy");
    };

    const asCode = async () => {
      const { ok, code, error } = await coding;
      if (!ok) return warn(error);
      if (isNative()) {
        const shared = await share({ title, text: code });
        if (shared.ok) done();
        return;
      }
      try {
        await navigator.clipboard.writeText(code);
        done("Code copied. Paste it into a message.");
      } catch {
        // Refused, or none on a page over plain http: the user copies it by hand.
        showText(body, code, "The code - select it and copy");
      }
    };

    const toDevice = async () => {
      const kept = await saveFile(file.name, file.text, file.mime);
      if (kept.ok) done(`Saved ${file.name}.`);
      else if (!kept.cancelled) warn(kept.error || "That was not saved.");
    };

    const hasDm = APPS.includes(dm.id);
    const ways: [label: string, go: () => Promise<void>][] = [
      [`${isMonster ? "Add to an encounter" : "Save to notes"} in ${dm.name}`, toDM],
      ["Send to another Kestrelon Codex", toCodex],
      ["Share as text", asText],
      ["Copy a code to paste in a message", asCode],
      ["Save to this device", toDevice],
    ];
    let isBusy = false; // a second press while the first is at work would send it twice
    const once = async (go: () => Promise<void>) => {
      if (isBusy) return;
      isBusy = true;
      await go().finally(() => {
        isBusy = false;
      });
    };
    const keeps = isMonster ? "adds the stat block to an encounter" : "keeps it in your session notes";
    const note = "Text and codes carry the SRD attribution with them.";
    body.classList.add("jw-stack");
    body.append(
      ...ways
        .filter(([, go]) => hasDm || go !== toDM)
        .map(([label, go], i) => button(label, () => void once(go), i ? null : "primary")),
      el("p", "jw-small", hasDm ? `${dm.name} ${keeps}. ${note}` : note),
    );
  });
}

/** Shows a text that has to be copied by hand, in place of an earlier one. */
function showText(body: HTMLElement, text: string, label: string): void {
  body.querySelector("textarea")?.remove();
  const box = h("textarea", { class: "jw-input", rows: 6, readonly: true, "aria-label": label });
  box.value = text;
  body.append(box);
  box.focus();
  box.select();
}

// ---------------------------------------------------------------- receiving

const NAME_MAX = 200;
const DEPTH_MAX = 8;
const TEXT_MAX = 20_000;
const LIST_MAX = 400;
const KEYS_MAX = 400;
const KEY_MAX = 60;

/** Keys by which a record could reach what all objects inherit. */
const UNSAFE = new Set(["__proto__", "constructor", "prototype"]);

/** A copy that holds nothing but texts, numbers, lists and records, each within bounds. */
function plain(value: unknown, depth = 0): unknown {
  if (depth > DEPTH_MAX) return null;
  if (typeof value === "string") return value.slice(0, TEXT_MAX);
  if (typeof value === "number") return Number.isFinite(value) ? value : null;
  if (typeof value === "boolean") return value;
  if (Array.isArray(value)) return value.slice(0, LIST_MAX).map((one) => plain(one, depth + 1));
  return isRecord(value) ? plainRecord(value, depth) : null;
}

const plainRecord = (value: Record<string, unknown>, depth: number): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(value)
      .slice(0, KEYS_MAX)
      .filter(([key]) => !UNSAFE.has(key))
      .map(([key, inner]) => [key.slice(0, KEY_MAX), plain(inner, depth + 1)]),
  );

/** Reads the payload of a received entry: which entry it means, and a bounded plain copy of the record where it carries one. */
export function readEntry(payload: unknown): Outcome<{ ref: EntryRef; record: CorpusRecord | null }> {
  if (!isRecord(payload)) return { ok: false, error: "That link carries no rules entry." };
  const kind = KINDS.find(({ id }) => id === payload.kind)?.id;
  if (!kind) return { ok: false, error: "That link holds a kind of entry this Codex does not know." };
  const name = typeof payload.name === "string" ? payload.name.trim().slice(0, NAME_MAX) : "";
  if (!name) return { ok: false, error: "That link is damaged: the entry has no name." };
  const code = payload.source;
  const source = typeof code === "string" && Object.hasOwn(SOURCES, code) ? code : "";
  if (!isRecord(payload.record)) return { ok: true, ref: { kind, name, source }, record: null };
  const { source: _, ...fields } = plainRecord(payload.record, 0);
  const record: CorpusRecord = { ...fields, name, ...(source && { source }) };
  const ref = refOf({ id: -1, kind, name, meta: "", record, printings: [], extra: null });
  return { ok: true, ref, record };
}
