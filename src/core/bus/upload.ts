// Pictures and videos for the table server's asset bank. Needs the DM's key.
// The two requests reject instead of answering a failure: the error's message is the sentence for the user.
import type { Refusal } from "./types";

/** Accepted extensions, in lower case. */
export const UPLOAD_EXTS: readonly string[] = ["png", "jpg", "jpeg", "webp", "gif", "webm", "mp4"];

/** Largest file, in bytes: 250 MiB. */
export const UPLOAD_MAX: number = 250 * 1024 * 1024;

/** What a DM may call a file. */
export type UploadKind = "map" | "prop-image" | "token-image" | "effect-webm" | "auto";

/** What a DM may call a file, in the order of a picker. */
export const UPLOAD_KINDS: readonly { id: UploadKind; label: string }[] = [
  { id: "map", label: "map (base layer)" },
  { id: "prop-image", label: "prop" },
  { id: "token-image", label: "token" },
  { id: "effect-webm", label: "effect overlay" },
  { id: "auto", label: "auto-detect" },
];

/** The table server's record of a stored file. It has more fields of the server's own. */
export interface AssetRecord {
  path: string; // where it lies, under "assets/"
  size: number; // bytes
  w?: number | null; // pixels, when the server could measure it
  h?: number | null; // likewise
  [field: string]: unknown;
}

/** How to send a file. */
export interface UploadOptions {
  pack?: string; // folder of the asset bank
  kind?: UploadKind | "map-image" | "map-video"; // "map" becomes one of the last two by the file
  onProgress?: (fraction: number, loaded: number, total: number) => void; // bytes
}

type Said = Refusal & { asset?: AssetRecord };

/** A file name's extension in lower case; "" without one. */
export function fileExt(name: string): string {
  return /\.([a-z0-9]+)$/i.exec(name)?.[1]?.toLowerCase() ?? "";
}

/** Whether the asset bank takes a file of this name. */
export function fileAccepted(name: string): boolean {
  return UPLOAD_EXTS.includes(fileExt(name));
}

/** A number of bytes for people, such as "250.0 MB". */
export function humanSize(bytes: unknown): string {
  const n = Number(bytes) || 0;
  if (n < 1024) return `${n} B`;
  if (n < 1024 ** 2) return `${Math.round(n / 1024)} KB`;
  if (n < 1024 ** 3) return `${(n / 1024 ** 2).toFixed(1)} MB`;
  return `${(n / 1024 ** 3).toFixed(2)} GB`;
}

const parse = (text: string): Said => {
  try {
    return (JSON.parse(text) as Said | null) ?? {};
  } catch {
    return {};
  }
};

/** The sentence for an answer that is no success. */
function refusal(status: number, { error }: Refusal): string {
  if (status === 403) return `uploads need the DM key${error ? ` (${error})` : ""}`;
  return error || `HTTP ${status}`;
}

/** The query that goes with a file. */
function describe(file: File, { pack, kind }: UploadOptions): string {
  const isVideo = ["webm", "mp4"].includes(fileExt(file.name));
  const sent = kind === "map" ? (isVideo ? "map-video" : "map-image") : kind === "auto" ? "" : kind;
  const query = { name: file.name, ...(pack && { pack }), ...(sent && { kind: sent }) };
  return Object.entries(query)
    .map(([key, value]) => `${key}=${encodeURIComponent(value)}`)
    .join("&");
}

/**
 * Asks whether the file may come, without sending it: a server that refuses a large file while it is on its way can only
 * cut the connection.
 */
async function ask(query: string): Promise<void> {
  let answer: Response;
  try {
    answer = await fetch(`/api/upload?${query}&probe=1`, { method: "POST" });
  } catch {
    throw new Error("network error — is the table server still running?");
  }
  if (answer.ok) return;
  const said = parse(await answer.text().catch(() => ""));
  // A server that does not know the question says this when the rest of it is fine.
  if (answer.status === 403 || said.error !== "empty upload") throw new Error(refusal(answer.status, said));
}

/** Sends the bytes. Only this older kind of request tells how far it has got. */
function send(file: File, query: string, onProgress: UploadOptions["onProgress"]): Promise<AssetRecord> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open("POST", `/api/upload?${query}`);
    request.setRequestHeader("Content-Type", "application/octet-stream");
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable) onProgress?.(loaded / Math.max(1, total), loaded, total);
    };
    request.onload = () => {
      const said = parse(request.responseText);
      if (request.status === 200 && said.asset) return resolve(said.asset);
      if (request.status === 404)
        return reject(new Error("this server has no /api/upload — restart the table server, then try again"));
      reject(new Error(refusal(request.status, said)));
    };
    request.onerror = () =>
      reject(
        new Error(
          "the upload was cut off before it finished — the connection dropped, or the server refused the file. Check the Kestrelon window, then try again",
        ),
      );
    request.onabort = () => reject(new Error("cancelled"));
    request.send(file);
  });
}

/** Sends a file and answers its record. Asks the server first, without the file, so that a refusal arrives in words. */
export async function uploadFile(file: File, opts: UploadOptions = {}): Promise<AssetRecord> {
  if (!file) throw new Error("no file");
  if (!fileAccepted(file.name)) throw new Error(`unsupported file type — allowed: ${UPLOAD_EXTS.join(", ")}`);
  if (file.size > UPLOAD_MAX)
    throw new Error(`too large (${humanSize(file.size)}) — the limit is ${humanSize(UPLOAD_MAX)}`);
  if (file.size === 0) throw new Error("empty file");
  const query = describe(file, opts);
  await ask(query);
  return send(file, query, opts.onProgress);
}

/** Deletes an uploaded file and answers what the server said. */
export async function deleteAsset(path: string): Promise<Record<string, unknown>> {
  const answer = await fetch("/api/delete-asset", {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ path }),
  });
  const said = parse(await answer.text());
  if (!answer.ok) throw new Error(said.error || `HTTP ${answer.status}`);
  return { ...said };
}
