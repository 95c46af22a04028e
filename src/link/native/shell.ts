// The native shell's messages: what a page may ask it, and what the shell answers and sends by itself.
import type { DialogOutcome } from "../../core/outcome";
import { takeInbox } from "../inbox";
import { suiteOn } from "../suite";
import { bridge, isNative, type NativeBridge } from "./bridge";

/** A file's content: text, or a data address of its bytes. */
export type FileContent = { text: string; dataUrl?: undefined } | { dataUrl: string; text?: undefined };

/** A file to hand on. */
export type OutgoingFile = FileContent & {
  name: string; // the file's
  mime?: string; // "application/json"
};

/** Something that the app was opened with or sent. */
export interface IncomingItem {
  name: string; // the file's
  mime: string; // media type
  text?: string; // its content, or
  dataUrl?: string; // its bytes as a data address
  error?: string; // a word: it could not be taken; "too-large" when it was that
}

/** What to share. */
export interface ShareOptions {
  title?: string; // of the whole
  text?: string; // to share by itself or beside the file
  file?: OutgoingFile; // to share
}

/** How the screen should behave. An absent field leaves that as it is. */
export interface ScreenMode {
  keepOn?: boolean; // does not go dark
  brightness?: number; // 0 to 1, or -1 for the system's
  immersive?: boolean; // without the system's bars
  orientation?: "landscape" | "portrait" | "auto"; // "auto" as the device is held
}

/** The fields of each request. */
export interface NativeFields {
  save: OutgoingFile; // lets the user save a file
  share: ShareOptions; // opens the share sheet
  sendTo: ShareOptions & { package: string }; // hands something to another app
  installed: { packages: string[] }; // asks which apps are on the phone
  store: { package: string }; // opens an app's store page
  trust: { origin: string }; // of a table that this app joined
  inbox: object; // takes what the app was sent
  screen: ScreenMode; // sets how the screen behaves
}

/** What the shell adds to a reply that went well. */
export interface NativeGains {
  save: { bytes?: number }; // written
  share: object; // nothing more
  sendTo: { via: "app" | "store" }; // it went into the app, or the app's store page opened
  installed: { packages: string[] }; // those that are on the phone
  store: object; // nothing more
  trust: object; // nothing more
  inbox: { items: IncomingItem[] }; // everything that waited
  screen: object; // nothing more
}

/** What the shell can be asked. */
export type NativeOp = keyof NativeFields;

/** A request as it is posted. */
export type NativeRequest<Op extends NativeOp = NativeOp> = { [K in Op]: { op: K; id: string } & NativeFields[K] }[Op];

/** The shell's answer to the request with this id. */
export interface NativeReply {
  id: string; // the request's
  ok: boolean; // it was done
  cancelled?: boolean; // the user closed the dialog
  error?: string; // a word, such as "busy"
  [field: string]: unknown;
}

/** The shell's word that new things wait in its inbox. */
export interface NativePush {
  op: "incoming"; // no reply: it has no id
}

/** A reply as the page gives it on: `code` is the shell's word, `error` the text for the user. */
export type NativeResult<Op extends NativeOp = NativeOp> = DialogOutcome<NativeGains[Op]> & {
  code: string | null;
  unsent?: string; // why the shell could not even be asked
};

/** The shell's words for a refusal, and what the user reads. */
const ERRORS: ReadonlyMap<string, string> = new Map([
  ["origin", "this page is not allowed to use the app's file and share features"],
  ["busy", "another save is still waiting for you to choose where it goes"],
  ["no-picker", "this device has no file picker to save with"],
  ["too-large", "that is too large to send"],
  ["not-family", "that is not a Kestrelon app"],
  ["bad-request", "the app did not understand the request"],
  ["failed", "the app could not finish that"],
]);

const sentenceFor = (code: string | null) => ERRORS.get(code ?? "") ?? `it did not work (${code ?? "no reason"})`;

let requests = 0;
let isListening = false;
const pending = new Map<string, (reply: NativeReply) => void>();
const handlers: ((items: IncomingItem[]) => void)[] = [];

function hear(event: MessageEvent): void {
  let message: (Partial<NativeReply> & Partial<NativePush>) | null;
  try {
    message = JSON.parse(event.data);
  } catch {
    return; // not one of the shell's messages
  }
  if (message?.op === "incoming") {
    void drainInbox();
    return;
  }
  const id = String(message?.id);
  const answer = pending.get(id);
  pending.delete(id);
  answer?.(message as NativeReply);
}

function listen(shell: NativeBridge): void {
  if (isListening) return;
  isListening = true;
  if (typeof shell.addEventListener === "function") shell.addEventListener("message", hear);
  else shell.onmessage = hear;
}

/** Asks the shell for something; in a browser the code is "no-bridge". */
export async function call<Op extends NativeOp>(op: Op, fields: NativeFields[Op]): Promise<NativeResult<Op>> {
  const shell = bridge();
  if (!shell) return { ok: false, code: "no-bridge", error: "not available here" };
  listen(shell);
  requests += 1;
  const id = `${op}${requests}-${Date.now()}`;
  let unsent = "";
  const reply = await new Promise<NativeReply | null>((answer) => {
    pending.set(id, answer);
    try {
      shell.postMessage(JSON.stringify({ op, id, ...fields }));
    } catch (failure) {
      pending.delete(id);
      unsent = failure instanceof Error ? failure.message : String(failure);
      answer(null);
    }
  });
  if (!reply) return { ok: false, code: "failed", error: sentenceFor("failed"), unsent };
  const code = reply.error ? String(reply.error) : null;
  const error = reply.ok || reply.cancelled ? null : sentenceFor(code);
  return { ...reply, code, error } as unknown as NativeResult<Op>;
}

// ---------------------------------------------------------------- what the app is opened with

function deliver(to: readonly ((items: IncomingItem[]) => void)[], items: IncomingItem[]): void {
  for (const handler of to) {
    try {
      handler(items);
    } catch (failure) {
      // The items are for every handler: one that fails must not keep them from the others.
      console.error("[native] an incoming item was not taken", failure);
    }
  }
}

async function drainInbox(): Promise<void> {
  const reply = await call("inbox", {});
  const items = reply.ok && Array.isArray(reply.items) ? reply.items : [];
  if (items.length) deliver(handlers, items);
}

/** Takes what the app was opened with or sent, now and later. Stays for the page's life. */
export function onIncoming(handler: (items: IncomingItem[]) => void): void {
  if (typeof handler !== "function") return;
  handlers.push(handler);
  if (suiteOn() && globalThis.JW_SPACE) {
    void takeInbox(globalThis.JW_SPACE).then((items) => {
      const waiting = items.map(({ name, mime, text, dataUrl, error }) => ({
        ...{ name, mime, ...(error && { error }) },
        ...(dataUrl ? { dataUrl } : { text }),
      }));
      if (waiting.length) setTimeout(() => deliver([handler], waiting));
    });
  }
  if (isNative()) void drainInbox();
}
