// An entry on its way to someone else.

import { APPS } from "../../core/apps";
import { button, el, h } from "../../core/elements";
import { packageOf } from "../../core/settings";
import * as family from "../../link/family";
import type { LinkEnvelope } from "../../link/link";
import * as link from "../../link/link";
import { isNative, sendTo, share } from "../../link/native";
import type { KindId } from "../../reading/links";
import { saveText } from "../shared/linkui";
import { openSheet, type SheetHandle, toast } from "../shared/shell";
import type { CorpusRecord, EntryView } from "./corpus";
import { textCard } from "./textcard";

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
      if (await saveText(file.name, file.text, file.mime)) close();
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
