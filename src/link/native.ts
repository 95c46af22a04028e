// Files, sharing and the screen: through the native shell where the page runs in one, else by what the browser offers.
// Nothing here rejects. The error texts begin in lower case and have no final point, so that they fit into a sentence;
// only those of `pickFile` are whole sentences.
import type { DialogOutcome } from "../core/outcome";
import { STORE_ORIGIN } from "../core/settings";
import { bridge, isNative, type NativeBridge } from "./native/bridge";
import { handOff, spaceOfPackage, suiteOn, takeInbox } from "./suite";

export { bridge, isNative, type NativeBridge };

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

/** How something was shared. */
export type ShareRoad = "native" | "web-share" | "download" | "clipboard";

/** How the screen should behave. An absent field leaves that as it is. */
export interface ScreenMode {
  keepOn?: boolean; // does not go dark
  brightness?: number; // 0 to 1, or -1 for the system's
  immersive?: boolean; // without the system's bars
  orientation?: "landscape" | "portrait" | "auto"; // "auto" as the device is held
}

/** Which file to ask for. */
export interface PickOptions {
  accept?: string; // the chooser's filter
  image?: boolean; // read it as a data address
  maxBytes?: number; // 25 MiB
}

/** The file that the user picked. */
export type PickedFile = DialogOutcome<
  FileContent & {
    name: string; // the file's
    mime: string; // "" when the platform names none
    bytes: number; // its size
  }
>;

// ---- the shell's messages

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
export type NativeResult<Op extends NativeOp = NativeOp> = DialogOutcome<NativeGains[Op]> & { code: string | null };

// ---------------------------------------------------------------- asking the shell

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
  const reply = await new Promise<NativeReply | null>((answer) => {
    pending.set(id, answer);
    try {
      shell.postMessage(JSON.stringify({ op, id, ...fields }));
    } catch {
      pending.delete(id);
      answer(null);
    }
  });
  if (!reply) return { ok: false, code: "failed", error: sentenceFor("failed") };
  const code = reply.error ? String(reply.error) : null;
  const error = reply.ok || reply.cancelled ? null : sentenceFor(code);
  return { ...reply, code, error } as unknown as NativeResult<Op>;
}

/** Exactly one of the two forms of a content. */
function contentOf(from: { text?: unknown; dataUrl?: string }): FileContent {
  return from.dataUrl ? { dataUrl: from.dataUrl } : { text: String(from.text ?? "") };
}

const fileFields = (file: OutgoingFile): OutgoingFile => ({
  name: file.name,
  mime: file.mime || "application/json",
  ...contentOf(file),
});

/** The fields that "share" and "sendTo" have in common, without those that say nothing. */
function shareFields({ title, text, file }: ShareOptions): ShareOptions {
  return { ...(title && { title }), ...(text !== undefined && { text }), ...(file && { file: fileFields(file) }) };
}

// ---------------------------------------------------------------- files and sharing

/** A file's bytes, from its text or its data address. */
function blobOf(content: FileContent, mime = "application/json"): Blob {
  if (content.dataUrl === undefined) return new Blob([content.text], { type: mime });
  const [, type, data] = content.dataUrl.match(/^data:([^;,]*)[^,]*;base64,(.*)$/s) ?? [];
  if (data === undefined) throw new Error("no data address");
  return new Blob([Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0))], {
    type: type || "application/octet-stream",
  });
}

/** Has a browser save a file. Throws where it will not. */
export function download(name: string, blob: Blob): void {
  const address = URL.createObjectURL(blob);
  const link = document.createElement("a");
  link.href = address;
  link.download = name;
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(address), 10_000);
}

/** Lets the user save a file; a browser downloads it. */
export async function saveFile(
  name: string,
  content: string | { dataUrl: string },
  mime = "application/json",
): Promise<DialogOutcome<{ bytes?: number; via?: "download" }>> {
  const given = typeof content === "string" ? { text: content } : contentOf(content);
  if (isNative()) return call("save", { name, mime, ...given });
  try {
    const blob = blobOf(given, mime);
    download(name, blob);
    return { ok: true, bytes: blob.size, via: "download" };
  } catch {
    return { ok: false, error: "this browser would not save the file" };
  }
}

/** A file as the browser's share sheet takes it, or null when that takes none. */
function shareable(file: OutgoingFile): File | null {
  try {
    const made = new File([blobOf(file, file.mime)], file.name, { type: file.mime || "application/json" });
    return navigator.canShare?.({ files: [made] }) ? made : null;
  } catch {
    return null; // this platform builds no files: there are other roads
  }
}

/** Copies a text. Pages without a secure context have no clipboard, but may still copy what is selected. */
async function copy(text: string): Promise<boolean> {
  if (navigator.clipboard) {
    return navigator.clipboard.writeText(text).then(
      () => true,
      () => false,
    );
  }
  const had = document.activeElement;
  const box = document.createElement("textarea");
  box.value = text;
  box.readOnly = true;
  box.style.cssText = "position: fixed; top: 0; opacity: 0";
  (had?.closest("[role=dialog]") ?? document.body).append(box);
  box.select();
  const isCopied = document.execCommand("copy");
  box.remove();
  if (had instanceof HTMLElement) had.focus({ preventScroll: true });
  return isCopied;
}

/** Opens the share sheet, or else downloads the file or copies the text. */
export async function share(opts: ShareOptions): Promise<DialogOutcome<{ via: ShareRoad }>> {
  if (isNative()) return Object.assign(await call("share", shareFields(opts)), { via: "native" as const });
  const { title, text, file } = opts;
  const sent = file && shareable(file);
  if (typeof navigator.share === "function" && (sent || text)) {
    try {
      await navigator.share({ ...(title && { title }), ...(text && { text }), ...(sent && { files: [sent] }) });
      return { ok: true, via: "web-share" };
    } catch (failure) {
      if ((failure as Error)?.name === "AbortError") return { ok: false, cancelled: true };
      return { ok: false, error: "this browser would not share it" };
    }
  }
  if (file) {
    const saved = await saveFile(file.name, file.dataUrl ? { dataUrl: file.dataUrl } : (file.text ?? ""), file.mime);
    return Object.assign(saved, { via: "download" as const });
  }
  if (text) {
    return (await copy(text)) ? { ok: true, via: "clipboard" } : { ok: false, error: "this browser would not copy it" };
  }
  return { ok: false, error: "this browser cannot share" };
}

/** Hands something straight to another app, or else shares it. In the whole-suite build this leaves the page. */
export async function sendTo(
  packageId: string,
  opts: ShareOptions,
): Promise<DialogOutcome<{ via: ShareRoad | "app" | "store" }>> {
  const to = suiteOn() ? spaceOfPackage(packageId) : null;
  if (to && opts.file) {
    const handed = await handOff(to, opts.file);
    return handed.ok ? handed : share(opts);
  }
  if (!isNative()) return share(opts);
  return call("sendTo", { package: packageId, ...shareFields(opts) });
}

// ---------------------------------------------------------------- other apps

/** Which of these apps are on the phone; none in a browser or when the shell cannot say. */
export async function installed(packages: readonly string[]): Promise<string[]> {
  if (!isNative()) return [];
  const reply = await call("installed", { packages: [...packages] });
  return reply.ok && Array.isArray(reply.packages) ? reply.packages : [];
}

/** Address of an app's page in the platform's store. */
export function storeUrl(packageId: string): string {
  return `${STORE_ORIGIN}/store/apps/details?id=${encodeURIComponent(packageId)}`;
}

/** Opens an app's page in the platform's store. The key-value store has an operation of the same name. */
export async function openStore(packageId: string): Promise<DialogOutcome<{ via?: "browser" }>> {
  if (isNative()) return call("store", { package: packageId });
  window.open(storeUrl(packageId), "_blank", "noopener");
  return { ok: true, via: "browser" };
}

/** Lets the pages of a joined table use the shell. Only for a table that accepted this device. */
export function trustOrigin(origin: string): Promise<DialogOutcome> {
  return call("trust", { origin });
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
    const waiting = takeInbox(globalThis.JW_SPACE).map(({ name, mime, text, dataUrl }) => ({
      name,
      mime,
      ...(dataUrl ? { dataUrl } : { text }),
    }));
    if (waiting.length) setTimeout(() => deliver([handler], waiting));
  }
  if (isNative()) void drainInbox();
}

// ---------------------------------------------------------------- the screen

/** The lock that keeps the screen on, from the moment it is asked for. */
let wakeLock: Promise<WakeLockSentinel | undefined> | null = null;

async function keepAwake(isOn: boolean): Promise<void> {
  const held = wakeLock;
  if (!isOn) {
    wakeLock = null;
    await (await held)?.release();
  } else if (!held) {
    const asked = Promise.resolve(navigator.wakeLock?.request("screen")).catch(() => undefined);
    const forget = () => {
      if (wakeLock === asked) wakeLock = null;
    };
    wakeLock = asked;
    const lock = await asked;
    if (lock) lock.addEventListener("release", forget);
    else forget();
  }
}

/** Not every browser can lock the orientation, and the types say that none can. */
type LockableOrientation = ScreenOrientation & { lock?: (to: "landscape" | "portrait") => Promise<void> };

/** Sets how the screen behaves, as far as the platform lets it; a browser's refusal counts as done. */
export async function screenMode(mode: ScreenMode): Promise<DialogOutcome<{ via?: "web" }>> {
  if (isNative()) return call("screen", mode);
  const { keepOn, immersive, orientation } = mode;
  const wishes: (() => unknown)[] = [];
  if (keepOn !== undefined) wishes.push(() => keepAwake(keepOn));
  if (immersive === true && !document.fullscreenElement)
    wishes.push(() => document.documentElement.requestFullscreen());
  if (immersive === false && document.fullscreenElement) wishes.push(() => document.exitFullscreen());
  await Promise.allSettled(wishes.map(async (wish) => wish()));
  if (orientation === "landscape" || orientation === "portrait") {
    // Only a page that already fills the screen may turn it.
    const turn = async () => (screen.orientation as LockableOrientation).lock?.(orientation);
    await turn().catch(() => {});
  }
  return { ok: true, via: "web" };
}

// ---------------------------------------------------------------- picking a file

const MAX_PICKED = 25 * 1_048_576;

const readAsDataUrl = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** Opens the platform's own chooser; null when the user closes it. */
export function chooseFile(accept: string): Promise<File | null> {
  return new Promise((resolve) => {
    const input = document.createElement("input");
    input.type = "file";
    input.accept = accept;
    input.tabIndex = -1;
    input.ariaHidden = "true";
    input.style.cssText = "position: fixed; left: -999px";
    const done = () => {
      input.remove();
      resolve(input.files?.[0] ?? null);
    };
    input.addEventListener("change", done);
    input.addEventListener("cancel", done);
    document.body.append(input);
    input.click();
  });
}

/** Lets the user pick a file and reads it. Refuses one that is too large before reading it. */
export async function pickFile(opts: PickOptions = {}): Promise<PickedFile> {
  const { accept = "", image = false, maxBytes = MAX_PICKED } = opts;
  const file = await chooseFile(accept);
  if (!file) return { ok: false, cancelled: true };
  if (file.size > maxBytes) return { ok: false, error: "That file is too large." };
  try {
    const content =
      image || file.type.startsWith("image/") ? { dataUrl: await readAsDataUrl(file) } : { text: await file.text() };
    return { ok: true, name: file.name, mime: file.type, bytes: file.size, ...content };
  } catch {
    return { ok: false, error: "That file could not be read." };
  }
}
