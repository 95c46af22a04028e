// The table's own pictures and videos, with the list that the DM's pickers read. The list lies beside their folder: what is
// in the folder, every player may open who knows its name.
import { randomBytes } from "node:crypto";
import { createWriteStream, existsSync } from "node:fs";
import { mkdir, open, readdir, rename, rm } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join, relative, sep } from "node:path";
import { Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { AssetRecord } from "../src/core/bus/upload";
import { HEAD_BYTES, type PictureSize, pictureSize } from "../src/core/picturesize";
import { record } from "../src/core/read";
import { clearUnfinished, inTurn, readOrSetAside, readWhole, writeWhole } from "./disk";

const FILE_MAX = 250 * 1024 * 1024;
const NAME = /^(.+)\.(png|jpe?g|webp|gif|webm|mp4)$/i;
const KINDS = new Set(["map-image", "map-video", "prop-image", "token-image", "effect-webm"]);
const DEFAULT_PACK = "uploads";

/** Names that a disk may not take as a folder. */
const RESERVED = /^(con|prn|aux|nul|com\d|lpt\d)$/i;

/** A picture with a side this long is taken for a map when the DM did not say what it is. */
const MAP_PIXELS = 1000;

/** A file as the manifest lists it. */
interface Asset extends AssetRecord {
  id: string;
  pack: string; // its folder
  name: string; // for a picker
  kind: string;
}

/** What an upload says about itself. */
export interface UploadRequest {
  name: string;
  pack: string;
  kind: string;
}

export type UploadAnswer = { ok: true; asset: Asset } | { ok: false; status: 400 | 413; error: string };

export interface Uploads {
  folder: string;
  list: () => readonly Asset[];
  /** Why this upload would be refused; null when it may come. */
  objection: (about: Omit<UploadRequest, "kind">) => string | null;
  take: (about: UploadRequest, body: IncomingMessage) => Promise<UploadAnswer>;
  /** False when it is no uploaded file. */
  remove: (path: unknown) => Promise<boolean>;
}

/** Letters, digits and a few marks that every disk and address takes. */
const tidy = (words: string) =>
  words
    .normalize("NFC")
    .replace(/[^\p{L}\p{N} _()-]+/gu, "-")
    .trim()
    .slice(0, 60);

/** Reads what the list says of a file, once all of it is on the disk. */
async function measure(path: string): Promise<{ bytes: number; size: PictureSize | null }> {
  const file = await open(path, "r+");
  try {
    await file.sync();
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    return { bytes: (await file.stat()).size, size: pictureSize(buffer.subarray(0, bytesRead)) };
  } finally {
    await file.close();
  }
}

function kindOf(asked: string, extension: string, size: PictureSize | null): string {
  if (KINDS.has(asked)) return asked;
  if (extension === "webm" || extension === "mp4") return "effect-webm";
  return size && Math.max(size.w, size.h) >= MAP_PIXELS ? "map-image" : "prop-image";
}

function assetOf(
  about: UploadRequest,
  path: string,
  extension: string,
  bytes: number,
  size: PictureSize | null,
): Asset {
  const { name, pack, kind } = about;
  return {
    id: randomBytes(8).toString("hex"),
    path,
    pack,
    name,
    kind: kindOf(kind, extension, size),
    size: bytes,
    w: size?.w ?? null,
    h: size?.h ?? null,
  };
}

const TOO_LARGE = "TOO_LARGE";

/** Lets bytes through up to the limit. */
function upTo(limit: number): Transform {
  let count = 0;
  return new Transform({
    transform(part: Buffer, _encoding, done) {
      count += part.length;
      done(count > limit ? Object.assign(new Error("too large"), { code: TOO_LARGE }) : null, part);
    },
  });
}

/** The files of a folder that lost its list. */
async function findAssets(folder: string): Promise<Asset[]> {
  const found: Asset[] = [];
  for (const entry of await readdir(folder, { withFileTypes: true, recursive: true })) {
    const [, name = "", ending = ""] = NAME.exec(entry.name) ?? [];
    const pack = relative(folder, entry.parentPath);
    if (!name || !entry.isFile() || !pack || pack.includes(sep)) continue;
    const { bytes, size } = await measure(join(entry.parentPath, entry.name));
    found.push(assetOf({ name, pack, kind: "" }, `assets/${pack}/${entry.name}`, ending.toLowerCase(), bytes, size));
  }
  return found;
}

/** `pages` is the folder of the site's own files, which every address shows first. */
export async function openUploads(tableFolder: string, pages: string): Promise<Uploads> {
  const folder = join(tableFolder, "assets");
  const manifest = join(tableFolder, "assets.json");
  await mkdir(folder, { recursive: true });
  await clearUnfinished(folder); // files that were still arriving when the server was cut off
  await rename(join(folder, "manifest.json"), manifest).catch((failure) => {
    if (failure.code !== "ENOENT") throw failure; // only older tables have it there
  });
  const read = (value: unknown) => {
    const list = record(value).assets;
    return Array.isArray(list) && list.every((one) => typeof record(one).path === "string") ? (list as Asset[]) : null;
  };
  const isNew = (await readWhole(manifest)) === null;
  const kept = await readOrSetAside(manifest, read, "its files are listed anew, under the kinds that they look like");
  let assets = kept ?? (isNew ? [] : await findAssets(folder));
  const inLine = inTurn();

  const list = async (next: Asset[]) => {
    await writeWhole(manifest, JSON.stringify({ assets: next }));
    assets = next;
  };

  const objection = ({ name, pack }: Omit<UploadRequest, "kind">): string | null => {
    if (!NAME.test(name)) return "this file type is not supported";
    if (!tidy(NAME.exec(name)?.[1] ?? "")) return "this file needs a name";
    return pack && (tidy(pack) !== pack || RESERVED.test(pack)) ? "this folder name is reserved" : null;
  };

  /** A path that no listed file has, and none of the site's. */
  const freePath = (pack: string, stem: string, extension: string) => {
    const taken = new Set(assets.map((asset) => asset.path.toLowerCase()));
    for (let n = 1; ; n++) {
      const path = `assets/${pack}/${stem}${n > 1 ? `-${n}` : ""}.${extension}`;
      if (!taken.has(path.toLowerCase()) && !existsSync(join(pages, path))) return path;
    }
  };

  return {
    folder,
    list: () => assets,
    objection,

    take: async (about, body) => {
      const error = objection(about);
      if (error) return { ok: false, status: 400, error };
      const arriving = join(folder, `.${randomBytes(8).toString("hex")}.new`);
      try {
        await pipeline(body, upTo(FILE_MAX), createWriteStream(arriving, { flags: "wx" }));
        const { bytes, size } = await measure(arriving);
        if (bytes === 0) return { ok: false, status: 400, error: "empty upload" };
        return await inLine(async () => {
          const [, stem = "", ending = ""] = NAME.exec(about.name) ?? [];
          const extension = ending.toLowerCase();
          const pack = about.pack || DEFAULT_PACK;
          const path = freePath(pack, tidy(stem), extension);
          await mkdir(join(folder, pack), { recursive: true });
          await rename(arriving, join(tableFolder, path));
          const asset = assetOf({ name: tidy(stem), pack, kind: about.kind }, path, extension, bytes, size);
          await list([...assets, asset]);
          return { ok: true, asset };
        });
      } catch (failure) {
        if ((failure as NodeJS.ErrnoException).code === TOO_LARGE)
          return { ok: false, status: 413, error: "the limit is 250 MB" };
        throw failure;
      } finally {
        await rm(arriving, { force: true });
      }
    },

    remove: (path) =>
      inLine(async () => {
        const asset = assets.find((one) => one.path === path);
        if (!asset) return false;
        await list(assets.filter((one) => one !== asset));
        await rm(join(tableFolder, asset.path), { force: true });
        return true;
      }),
  };
}
