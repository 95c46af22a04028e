// Serves the built pages, the rules data and the table's pictures. Every file has an entity tag, so that an unchanged one
// costs a short answer, and texts are compressed once and kept.
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { basename, extname, join, resolve, sep } from "node:path";
import { Readable } from "node:stream";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import { bodyOf } from "./bytes";
import { policyFor } from "./policy";

/** Extension to content type, and whether compressing such a file is worth it. */
const TYPES = new Map<string, readonly [type: string, packs: boolean]>([
  [".html", ["text/html; charset=utf-8", true]],
  [".js", ["text/javascript; charset=utf-8", true]],
  [".css", ["text/css; charset=utf-8", true]],
  [".json", ["application/json; charset=utf-8", true]],
  [".webmanifest", ["application/manifest+json; charset=utf-8", true]],
  [".map", ["application/json; charset=utf-8", true]],
  [".md", ["text/markdown; charset=utf-8", true]],
  [".txt", ["text/plain; charset=utf-8", true]],
  ["", ["text/plain; charset=utf-8", true]], // NOTICE
  [".svg", ["image/svg+xml", true]],
  [".wasm", ["application/wasm", true]],
  [".png", ["image/png", false]],
  [".jpg", ["image/jpeg", false]],
  [".jpeg", ["image/jpeg", false]],
  [".webp", ["image/webp", false]],
  [".gif", ["image/gif", false]],
  [".ico", ["image/x-icon", false]],
  [".woff2", ["font/woff2", false]],
  [".webm", ["video/webm", false]],
  [".mp4", ["video/mp4", false]],
]);

const packGzip = promisify(gzip);
const packBrotli = promisify(brotliCompress);

type Packer = readonly [encoding: string, pack: (from: Buffer) => Promise<Buffer>];

/** The encodings that are offered, the better one first. Browsers ask for brotli only over https and on this computer. */
const PACKERS: readonly Packer[] = [
  ["br", (from) => packBrotli(from, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } })],
  ["gzip", (from) => packGzip(from, { level: 9 })],
];

/** What is remembered of a file for as long as it does not change. */
interface Known {
  stamp: string; // its size and time of change
  tag: Promise<string>; // entity tag, without quotes
  policy: Promise<string> | null; // of a page
  packed: Map<string, Promise<Buffer>>; // by encoding
}

/** Code lies in a folder for each version, and no later build changes it. A version is served for a week after the next. */
const VERSIONED = /^\/?code\/[\da-f]{10}\//;
const FOR_GOOD = "max-age=604800, immutable";

/** A folder, and the path from the site's root under which it is served: "" or one like "data". */
export interface Served {
  at: string;
  folder: string;
  only?: RegExp; // names of the files that are served; all without it
}

/** Answers a GET of a path; null when no folder has such a file. */
export type FileServer = (path: string, headers: Headers) => Promise<Response | null>;

/** A path from outside as parts that stay inside a folder; null for one that would not, or that is hidden. */
function safeParts(path: string): string[] | null {
  let plain: string;
  try {
    plain = decodeURIComponent(path);
  } catch {
    return null;
  }
  const parts = plain.split("/").filter(Boolean);
  const isSafe = parts.every((part) => !part.startsWith(".") && !/[\\:\p{Cc}]/u.test(part));
  return isSafe ? parts : null;
}

async function findFile(folder: string, parts: readonly string[]) {
  const root = resolve(folder);
  const path = join(root, ...parts);
  if (!path.startsWith(root + sep)) return null;
  try {
    const found = await stat(path);
    return found.isFile() ? { path, size: found.size, stamp: `${found.size}-${found.mtimeMs}` } : null;
  } catch {
    return null; // not there, or not for us: either way there is nothing to serve
  }
}

/** The bytes that a request asks for, first and last; null for the whole file. */
function partOf(asked: Headers, tag: string, size: number): { start: number; end: number } | null {
  const [, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(asked.get("Range") ?? "") ?? [];
  const isOlder = (asked.get("If-Range") ?? tag) !== tag; // the other parts came from a file that is gone
  if ((!first && !last) || isOlder) return null;
  if (!first) return { start: Math.max(0, size - Number(last)), end: size - 1 };
  return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 };
}

/** By path. Several tables in one program, as in the tests, compress their pages once. */
const known = new Map<string, Known>();

/** Serves what lies in these folders; the first that has a file gives it. */
export function serveFiles(served: readonly Served[]): FileServer {
  const remember = (path: string, stamp: string, packs: boolean): Known => {
    const before = known.get(path);
    if (before?.stamp === stamp) return before;
    // A text's tag comes from its content, so that building again leaves it the same. A video is too large for that.
    const tag = packs
      ? readFile(path).then((text) => createHash("sha1").update(text).digest("base64url"))
      : Promise.resolve(stamp);
    const isPage = extname(path).toLowerCase() === ".html";
    const policy = isPage ? readFile(path, "utf8").then((html) => policyFor(basename(path), html)) : null;
    const now: Known = { stamp, tag, policy, packed: new Map() };
    known.set(path, now);
    for (const made of [tag, policy]) made?.catch(() => known.delete(path));
    return now;
  };

  const packedBody = (path: string, { packed }: Known, [encoding, pack]: Packer): Promise<Buffer> => {
    const body = packed.get(encoding) ?? readFile(path).then(pack);
    packed.set(encoding, body);
    body.catch(() => packed.delete(encoding));
    return body;
  };

  const serve = async (
    file: { path: string; size: number; stamp: string },
    asked: Headers,
    isVersioned: boolean,
  ): Promise<Response> => {
    const [type, packs] = TYPES.get(extname(file.path).toLowerCase()) ?? ["application/octet-stream", false];
    const about = remember(file.path, file.stamp, packs);
    const tag = `"${await about.tag}"`;
    const headers = new Headers({
      "Cache-Control": isVersioned ? FOR_GOOD : "no-cache",
      "Content-Type": type,
      ETag: packs ? `W/${tag}` : tag,
      "Referrer-Policy": "same-origin", // the table learns from it which page asks, and nobody else does
      "X-Content-Type-Options": "nosniff",
    });
    const policy = await about.policy;
    if (policy) headers.set("Content-Security-Policy", policy);
    if (packs) headers.set("Vary", "Accept-Encoding");
    if (asked.get("If-None-Match")?.includes(tag)) return new Response(null, { status: 304, headers });
    const accepted = (asked.get("Accept-Encoding") ?? "").split(",").map((one) => one.trim().split(";")[0]);
    const packer = packs ? PACKERS.find(([encoding]) => accepted.includes(encoding)) : undefined;
    if (packer) {
      const body = await packedBody(file.path, about, packer);
      headers.set("Content-Encoding", packer[0]);
      headers.set("Content-Length", String(body.length));
      return new Response(bodyOf([body]), { headers });
    }
    // Some browsers play no video, and others repeat none, that they cannot ask for in parts.
    if (!packs) headers.set("Accept-Ranges", "bytes");
    const part = packs ? null : partOf(asked, tag, file.size);
    if (part && part.start > part.end) {
      headers.set("Content-Range", `bytes */${file.size}`);
      return new Response(null, { status: 416, headers });
    }
    if (part) headers.set("Content-Range", `bytes ${part.start}-${part.end}/${file.size}`);
    headers.set("Content-Length", String(part ? part.end - part.start + 1 : file.size));
    const body = Readable.toWeb(createReadStream(file.path, part ?? {})) as ReadableStream;
    return new Response(body, { status: part ? 206 : 200, headers });
  };

  return async (path, asked) => {
    const parts = safeParts(path);
    if (!parts) return null;
    if (path.endsWith("/")) parts.push("index.html");
    for (const { at, folder, only } of served) {
      const inside = at ? (parts[0] === at ? parts.slice(1) : []) : parts;
      const name = inside.at(-1);
      const file = name !== undefined && (only?.test(name) ?? true) && (await findFile(folder, inside));
      if (file) return serve(file, asked, VERSIONED.test(path));
    }
    return null;
  };
}
