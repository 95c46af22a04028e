// Files and texts on their way out of the page and into it, with the shell or with what the browser offers.
import type { DialogOutcome } from "../../core/outcome";
import { isNative } from "./bridge";
import { call, type FileContent, type OutgoingFile, type ShareOptions } from "./shell";

/** How something was shared. */
export type ShareRoad = "native" | "web-share" | "download" | "clipboard";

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
export function shareFields({ title, text, file }: ShareOptions): ShareOptions {
  return { ...(title && { title }), ...(text !== undefined && { text }), ...(file && { file: fileFields(file) }) };
}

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
  const given = contentOf(typeof content === "object" && content ? content : { text: content });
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

/** Copies a text; false where the browser refuses. A page over plain http has no clipboard, but may copy what is selected. */
export async function copyText(text: string): Promise<boolean> {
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
    return (await copyText(text))
      ? { ok: true, via: "clipboard" }
      : { ok: false, error: "this browser would not copy it" };
  }
  return { ok: false, error: "this browser cannot share" };
}

// ---------------------------------------------------------------- picking a file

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
