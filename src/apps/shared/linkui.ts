// Sending records to the other apps and taking theirs in.

import { APPS } from "../../core/apps";
import { button, el, h } from "../../core/elements";
import type { SpaceId } from "../../core/settings";
import * as family from "../../link/family";
import type { LinkEnvelope, LinkKind, LinkResult } from "../../link/link";
import * as link from "../../link/link";
import {
  type FileContent,
  type IncomingItem,
  isNative,
  onIncoming,
  pickFile,
  saveFile,
  sendTo,
  share,
} from "../../link/native";
import { suiteOn } from "../../link/suite";
import { beginAt, openSheet, type SheetHandle, toast } from "./shell";

/** What an app answers when handed something: taken, with a message for the user or without, or why not. */
export type Handled = { ok: true; message?: string } | { ok: false; error?: string } | void;

/** A picked file or pasted text, before it is read as a link. */
export type RawFile = FileContent & {
  ok: true; // it was read
  name: string; // "pasted" for pasted text
  mime: string; // media type
  bytes?: number; // of a file
};

/** What an app says to a raw file. Nothing, or `pass`, lets it be read as a link. */
export type RawHandled = Handled | { pass: true; ok?: undefined };

/** What an app takes. It checks the payload itself; what it throws is told to the user. */
export interface LinkTaker {
  appId: SpaceId; // which app asks
  accepts: readonly LinkKind[]; // kinds it takes; others are refused by name
  handle: (env: LinkEnvelope) => Handled | Promise<Handled>; // takes one
  handleRaw?: (file: RawFile) => RawHandled | Promise<RawHandled>; // the app's own formats, asked first
}

/** What an app takes when it is opened with something, or sent it: links and perhaps pictures. */
export interface ListenOptions extends LinkTaker {
  images?: boolean; // it takes pictures
  handleImage?: (item: IncomingItem & { dataUrl: string }) => Handled | Promise<Handled>; // takes one
}

/** What the import sheet says and takes. */
export interface ImportOptions extends LinkTaker {
  title?: string; // "Import"
  hint?: string; // a paragraph on top
  fileAccept?: string; // the file chooser's filter
}

/** Where a record may go. */
export interface SendOptions {
  appId: SpaceId; // which app sends
  to: readonly SpaceId[]; // apps to offer, in order; never the one that sends
  codeOk?: boolean; // false offers no code
}

// ---------------------------------------------------------------- asking the app

type Answer = { ok: true; message?: string } | { ok: false; error?: string };

/** Runs one of the app's functions; what it throws becomes a failure. */
async function run<Result>(take: () => Result | Promise<Result>): Promise<Result | { ok: false; error: string }> {
  try {
    return await take();
  } catch (failure) {
    const reason = failure instanceof Error ? failure.message : String(failure);
    return { ok: false, error: `That could not be opened (${reason}).` };
  }
}

/** Offers a file to the app's own formats first, then reads it as a link. */
async function takeText(file: RawFile, opts: LinkTaker): Promise<Answer> {
  const said = await run(() => opts.handleRaw?.(file));
  return !said || "pass" in said ? takeLink(await link.readText(file.text), opts) : said;
}

/** Gives a read link to the app that asks, or says why it is not for it. */
async function takeLink(read: LinkResult, { accepts, handle }: LinkTaker): Promise<Answer> {
  if (!read.ok) return read;
  const { env } = read;
  if (!accepts.includes(env.kind)) return { ok: false, error: link.belongsElsewhere(env, family.names()) };
  return (await run(() => handle(env))) ?? { ok: true };
}

const warn = (text: string) => toast(text, { kind: "warn" });
const cheer = (text: string | undefined) => text && toast(text, { kind: "ok" });

/** A press while the last one is still at work does nothing, so that nothing is taken or sent twice. */
function oneAtATime<Args extends unknown[]>(work: (...args: Args) => Promise<void>): (...args: Args) => Promise<void> {
  let isBusy = false;
  return async (...args) => {
    if (isBusy) return;
    isBusy = true;
    await work(...args).finally(() => {
      isBusy = false;
    });
  };
}

// ---------------------------------------------------------------- what the app is opened with

async function takeItem(item: IncomingItem, opts: ListenOptions): Promise<Answer> {
  const { dataUrl, error } = item;
  if (error) {
    return {
      ok: false,
      error: error === "too-large" ? "That file is too large to open." : "That file could not be read.",
    };
  }
  if (dataUrl) {
    const { images, handleImage } = opts;
    if (!images || !handleImage) return { ok: false, error: "This app does not open pictures." };
    return (await run(() => handleImage({ ...item, dataUrl }))) ?? { ok: true };
  }
  const { text, name, mime } = item;
  return takeText({ ok: true, text: text ?? "", name, mime }, opts);
}

/** Takes what the app is opened with or sent, from now on; outcomes are toasts. */
export function listenForLinks(opts: ListenOptions): void {
  onIncoming((items) => {
    for (const item of items) {
      void takeItem(item, opts).then((answer) => {
        if (answer.ok) cheer(answer.message);
        else warn(answer.error || "That could not be opened.");
      });
    }
  });
}

// ---------------------------------------------------------------- import

const TEXT_FILES = ".json,.txt,.md,application/json,text/plain";

/** A character of the Player's as a link that has been read like any other: a copy, and checked. */
function linkOf(character: { name?: unknown }): LinkResult {
  const name = typeof character.name === "string" ? character.name.trim() : "";
  const env = link.makeLink("character", character, {
    from: family.app("player").package,
    title: name || "A character",
  });
  return link.readObject(JSON.parse(link.toFileText(env)));
}

/** A box that offers the characters on this device; hidden while there are none. They come before `other`, the way by file. */
function playerCharacters(pick: (read: LinkResult) => void, other: HTMLElement): HTMLElement {
  const box = h("div", { class: "jw-stack jw-from-player", hidden: true });
  const fill = async () => {
    const { LocalStore } = await import("../../character/store");
    const listed = await LocalStore.list();
    if (!listed.length) return;
    const choose = async (id: string) => {
      const got = await LocalStore.get(id);
      if (got.ok && got.data) pick(linkOf(got.data));
      else warn("That character could not be read on this device.");
    };
    const offers = listed.map(({ id, name }) =>
      button(name.trim() || id, () => void choose(id), listed.length > 1 ? "" : "primary"),
    );
    box.append(
      el("h3", "jw-h3", "Your characters in Kestrelon Player"),
      ...offers,
      el("p", "jw-meta", "Or bring one from another device:"),
    );
    box.hidden = false;
    other.classList.remove("primary");
    beginAt(offers[0]);
  };
  fill().catch((cause) => console.error("[suite] player characters unavailable", cause));
  return box;
}

/** Lets the user bring a record in: a file, a pasted code or, in the whole-suite build, one of the Player's characters. */
export function openImportSheet(opts: ImportOptions): SheetHandle {
  return openSheet(opts.title || "Import", (body, close) => {
    const alert = h("p", { class: "jw-alert", role: "alert", hidden: true });
    const say = (error: string) => {
      alert.textContent = error;
      alert.hidden = false;
    };
    const finish = (answer: Answer) => {
      if (!answer.ok) return say(answer.error || "That could not be imported.");
      close();
      cheer(answer.message);
    };
    const take = async (read: LinkResult) => {
      alert.hidden = true;
      finish(await takeLink(read, opts));
    };

    const takeFile = oneAtATime(async (file: RawFile) => {
      alert.hidden = true;
      finish(await takeText(file, opts));
    });

    const chooseFile = async () => {
      const file = await pickFile({ accept: opts.fileAccept || TEXT_FILES });
      if (file.ok) await takeFile(file);
      else if (file.error) say(file.error);
    };
    const paste = h("textarea", {
      id: "jwImportPaste",
      class: "jw-input jw-paste",
      rows: 4,
      autocapitalize: "off",
      spellcheck: "false",
    });
    const takePasted = async () => {
      const text = paste.value;
      if (!text.trim()) return say("Paste a code or the text of a file first.");
      await takeFile({ ok: true, name: "pasted", mime: "text/plain", text });
    };

    body.classList.add("jw-stack");
    if (opts.hint) body.append(el("p", "jw-prose", opts.hint));
    const byFile = button("Choose a file", () => void chooseFile(), "primary");
    if (suiteOn() && opts.accepts.includes("character")) {
      body.append(playerCharacters(oneAtATime(take), byFile));
    }
    body.append(
      byFile,
      h("label", { class: "jw-label", for: paste.id, text: "Or paste a Kestrelon code or file text" }),
      paste,
      h("div", { class: "jw-row jw-row-end" }, [button("Import", () => void takePasted(), "primary")]),
      alert,
    );
  });
}

// ---------------------------------------------------------------- send

/** Saves a text as a file and says how it went, unless the user closed the dialog. True when it was saved. */
export async function saveText(name: string, text: string, mime: string): Promise<boolean> {
  const done = await saveFile(name, text, mime);
  if (done.ok) cheer(`Saved ${name}.`);
  else if (!done.cancelled) warn(done.error || "That was not saved.");
  return done.ok;
}

/** Lets the user send a record: to another app, as a file or as a code. */
export function openSendSheet(env: LinkEnvelope, opts: SendOptions): SheetHandle {
  const { title, kind } = env;
  const noun = Object.hasOwn(link.KINDS, kind) ? link.KINDS[kind].noun : "this";
  const file = { name: link.fileName(env), text: link.toFileText(env), mime: "application/json" };
  const saved = () => cheer(`Saved ${file.name}.`);
  const hasCode = opts.codeOk !== false; // a map's would take seconds and tens of megabytes
  // Ahead of its button: Safari lets a page copy only at the very press.
  const coding = hasCode ? link.toCode(env) : null;

  return openSheet(`Send ${title || noun}`, (body, close) => {
    const send = (to: family.FamilyApp) => async () => {
      const sent = await sendTo(to.package, { title, file });
      if (!sent.ok) {
        if (!sent.cancelled) warn(sent.error || "That did not send.");
      } else if (sent.via === "store") {
        toast(`${to.name} is not installed - here it is on Google Play.`);
      } else {
        close();
        if (sent.via === "app") cheer(`Sent to ${to.name}.`);
      }
    };

    const shareFile = async () => {
      const shared = await share({ title, file });
      if (shared.ok) {
        close();
        if (shared.via === "download") saved();
      } else if (!shared.cancelled) warn(shared.error || "That did not share.");
    };

    const copyCode = async () => {
      if (!coding) return;
      const { ok, code, error } = await coding;
      if (!ok) return warn(error);
      if (isNative()) {
        const shared = await share({ title, text: code });
        if (shared.ok) close();
        else if (!shared.cancelled) warn(shared.error || "That did not share.");
        return;
      }
      try {
        await navigator.clipboard.writeText(code);
        cheer("Code copied. Paste it into a message.");
        close();
      } catch {
        // Refused, or none on a page over plain http: the user copies it by hand.
        showCode(code);
      }
    };

    const showCode = (code: string) => {
      const box =
        body.querySelector("textarea") ??
        h("textarea", {
          class: "jw-input jw-paste",
          rows: 4,
          readonly: true,
          "aria-label": "The code - select it and copy",
        });
      box.value = code;
      body.append(box);
      box.focus();
      box.select();
    };

    const save = async () => {
      if (await saveText(file.name, file.text, file.mime)) close();
    };

    const offer = (label: string, work: () => Promise<void>, cls?: string) => {
      const once = oneAtATime(work);
      body.append(button(label, () => void once(), cls));
    };

    body.classList.add("jw-stack");
    for (const id of opts.to) {
      // To itself an app would only hand what it has: for another device of its kind there are the ways below.
      const to = APPS.includes(id) && id !== opts.appId ? family.app(id) : null;
      if (to) offer(`Send to ${to.name}`, send(to), "primary");
    }
    offer("Share as a file", shareFile);
    if (hasCode) offer("Copy a code to paste in a message", copyCode);
    offer("Save to this device", save);
  });
}
