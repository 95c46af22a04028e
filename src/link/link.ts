// A record on its way from one app of the suite to another, as a file or as a code to paste.
// The payload comes from outside: the app that owns its kind reads it field by field.
import { asText, scrub } from "../core/read";
import { packageOf, type SpaceId } from "../core/settings";

/** What can travel. */
export type LinkKind = "character" | "party" | "encounter" | "prep" | "adventure" | "map" | "entry" | "note";

/** A record with what any app needs to know about it. Written in this order. */
export interface LinkEnvelope {
  kestrelon: "link"; // marks it as ours
  v: number; // version of the envelope, 1
  kind: LinkKind; // what the payload is
  from: string; // package identifier of the app that made it, or ""
  created: string; // ISO 8601 in UTC; "" for a plain character file
  title: string; // what a person calls it, at most 120 characters
  payload: object; // the record itself, or a list
}

/** Why something is no link: for logic, never for the user. */
export type LinkRefusal = "not-link" | "damaged" | "newer" | "kind" | "empty" | "too-large";

/** What was read, or a whole sentence that says why not. */
export type LinkResult =
  | { ok: true; env: LinkEnvelope; code?: undefined; error: null }
  | { ok: false; env: null; code: LinkRefusal; error: string };

/** A code to paste, or the sentence that offers a file instead. */
export type CodeResult = { ok: true; code: string; error: null } | { ok: false; code: null; error: string };

/** The envelope's version that this build writes, and the newest that it reads: 1. */
export const VERSION = 1;
/** Longest text that is parsed, inflated text included: 24 × 1,048,576 characters. */
export const MAX_TEXT = 24 * 1_048_576;
/** Longest code that is written, 60,000 characters; one twice as long is still read. */
export const MAX_CODE = 60_000;

const MAX_TITLE = 120;

/** Which app owns a kind, and what a person calls it. */
export const KINDS: Readonly<Record<LinkKind, { owner: SpaceId; noun: string }>> = {
  character: { owner: "player", noun: "a character" },
  party: { owner: "dm", noun: "a party" },
  encounter: { owner: "dm", noun: "an encounter" },
  prep: { owner: "dm", noun: "session prep" },
  adventure: { owner: "solo", noun: "an adventure" },
  map: { owner: "map", noun: "a map" },
  entry: { owner: "codex", noun: "a rules entry" },
  note: { owner: "dm", noun: "a note" },
};

const isKind = (kind: unknown): kind is LinkKind => typeof kind === "string" && Object.hasOwn(KINDS, kind);
const isObject = (value: unknown): value is Record<string, unknown> => typeof value === "object" && value !== null;

const refuse = (code: LinkRefusal, error: string): LinkResult => ({ ok: false, env: null, code, error });
const accept = (env: LinkEnvelope): LinkResult => ({ ok: true, env, error: null });

const notOurs = () => refuse("not-link", "That is not something a Kestrelon app made.");
const tooLong = () => refuse("too-large", "That code is too long.");

// ---------------------------------------------------------------- the envelope

/** Wraps a record, which is not copied. Throws for a kind outside KINDS, which only a programmer can pass. */
export function makeLink(kind: LinkKind, payload: object, opts: { from?: string; title?: string } = {}): LinkEnvelope {
  if (!isKind(kind)) throw new Error(`unknown Link kind ${kind}`);
  const title = opts.title || (payload as { name?: unknown }).name || KINDS[kind].noun;
  return {
    kestrelon: "link",
    v: VERSION,
    kind,
    from: String(opts.from ?? ""),
    created: new Date().toISOString(),
    title: asText(title).slice(0, MAX_TITLE),
    payload,
  };
}

/** Whether a record is a character as the Player app saves it to a file. */
function looksLikeCharacter(record: Record<string, unknown>): record is { name: string } {
  const { name, cls, classes, base } = record;
  return typeof name === "string" && (typeof cls === "string" || Array.isArray(classes)) && isObject(base);
}

/** Reads a parsed value, a plain character record included. Cleans the value in place and gives it back as the envelope. */
export function readObject(value: unknown): LinkResult {
  if (!isObject(value) || Array.isArray(value)) return notOurs();
  scrub(value);
  if (value.kestrelon !== "link") {
    if (!looksLikeCharacter(value)) return notOurs();
    return accept({
      kestrelon: "link",
      v: VERSION,
      kind: "character",
      from: packageOf("player"),
      created: "",
      title: value.name.slice(0, MAX_TITLE),
      payload: value,
    });
  }
  const { v, kind, payload, title, from } = value;
  if (typeof v !== "number" || !(v >= 1)) {
    return refuse("damaged", "That Kestrelon link is damaged: it has no version.");
  }
  if (v > VERSION) {
    return refuse("newer", "That link was made by a newer Kestrelon app. Update this app, then open it again.");
  }
  if (!isKind(kind)) return refuse("kind", "That link holds something this version of Kestrelon does not know.");
  if (!isObject(payload)) return refuse("damaged", "That Kestrelon link is damaged: it carries nothing.");
  value.title = typeof title === "string" ? title.slice(0, MAX_TITLE) : KINDS[kind].noun;
  value.from = typeof from === "string" ? from : "";
  return accept(value as unknown as LinkEnvelope);
}

/** A text as the value it is the JSON of; undefined for any other text. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * Reads what a person hands an app: a link file, a character file, or a code anywhere in a message. Text that is a file is
 * read as that file, whatever stands in it. Never rejects.
 */
export async function readText(text: unknown): Promise<LinkResult> {
  const given = asText(text).trim();
  if (!given) return refuse("empty", "That is empty.");
  const value = given.length <= MAX_TEXT ? parse(given) : undefined;
  const file = readObject(value);
  // A link that this app cannot take says so itself; any other text may still have a code in it.
  if (file.ok || (isObject(value) && value.kestrelon === "link")) return file;
  const code = findCode(given);
  if (code) return fromCode(code);
  return given.length > MAX_TEXT ? refuse("too-large", "That file is too large to be a Kestrelon link.") : file;
}

// ---------------------------------------------------------------- codes

/** The first code in a text, or null. */
export function findCode(text: unknown): string | null {
  return asText(text).match(/\bKRV[01]\.[\w-]{8,}/)?.[0] ?? null;
}

/** Whether this platform can write compressed codes. */
export function canCompress(): boolean {
  try {
    return Boolean(new CompressionStream("deflate-raw"));
  } catch {
    return false;
  }
}

/** Bytes as a stream of small pieces, so that whoever reads it can stop before much has been inflated. */
function streamOf(bytes: Uint8Array<ArrayBuffer>): ReadableStream<Uint8Array<ArrayBuffer>> {
  let at = 0;
  return new ReadableStream({
    pull(controller) {
      if (at >= bytes.length) return controller.close();
      controller.enqueue(bytes.slice(at, at + 1024));
      at += 1024;
    },
  });
}

/** Bytes as letters that pass through any message unharmed. */
function toBase64Url(bytes: Uint8Array): string {
  let letters = "";
  // In slices: all bytes as arguments of one call would overflow the stack.
  for (let at = 0; at < bytes.length; at += 8192) letters += String.fromCharCode(...bytes.subarray(at, at + 8192));
  return btoa(letters).replaceAll("+", "-").replaceAll("/", "_").replace(/=+$/, "");
}

function fromBase64Url(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text.replaceAll("-", "+").replaceAll("_", "/"));
  return Uint8Array.from(letters, (letter) => letter.charCodeAt(0));
}

/** Writes the code. Never rejects. */
export async function toCode(env: LinkEnvelope): Promise<CodeResult> {
  const tooBig: CodeResult = {
    ok: false,
    code: null,
    error: "This is too big for a code - send it as a file instead.",
  };
  let bytes = new TextEncoder().encode(JSON.stringify(env));
  const isPacked = canCompress();
  if (isPacked) {
    const packed = new Blob([bytes]).stream().pipeThrough(new CompressionStream("deflate-raw"));
    bytes = new Uint8Array(await new Response(packed).arrayBuffer());
  }
  if (bytes.length > MAX_CODE) return tooBig;
  const code = `KRV${isPacked ? 1 : 0}.${toBase64Url(bytes)}`;
  return code.length > MAX_CODE ? tooBig : { ok: true, code, error: null };
}

/** The text of a code's bytes; null when it grows past MAX_TEXT, where reading stops. Rejects for damaged bytes. */
async function textOf(bytes: Uint8Array<ArrayBuffer>, isPacked: boolean): Promise<string | null> {
  const plain = isPacked ? streamOf(bytes).pipeThrough(new DecompressionStream("deflate-raw")) : streamOf(bytes);
  const reader = plain.getReader();
  const decoder = new TextDecoder("utf-8", { fatal: true });
  let text = "";
  for (;;) {
    const { done, value } = await reader.read();
    text += decoder.decode(value, { stream: !done });
    if (text.length > MAX_TEXT) {
      await reader.cancel();
      return null;
    }
    if (done) return text;
  }
}

/** Reads a code that stands alone. Never rejects, and never inflates past MAX_TEXT. */
export async function fromCode(code: string): Promise<LinkResult> {
  const [, version, letters] =
    asText(code)
      .trim()
      .match(/^KRV([01])\.([\w-]+)$/) ?? [];
  if (!letters) return refuse("not-link", "That is not a Kestrelon code.");
  if ("KRV1.".length + letters.length > MAX_CODE * 2) return tooLong();
  try {
    const text = await textOf(fromBase64Url(letters), version === "1");
    return text === null ? tooLong() : readObject(JSON.parse(text));
  } catch {
    return refuse("damaged", "That code is damaged - copy all of it and try again.");
  }
}

// ---------------------------------------------------------------- files

/** A title as a file's name without its ending; may come out empty. */
export function fileStem(title: string, max = 60): string {
  return title
    .replace(/[^\w -]/g, "")
    .trim()
    .replace(/ +/g, "-")
    .slice(0, max);
}

/** The link file's name. */
export function fileName(env: Pick<LinkEnvelope, "title" | "kind">): string {
  return `${fileStem(env.title || env.kind) || "kestrelon"}.kestrelon.json`;
}

/** The link file's text; its media type is "application/json". */
export function toFileText(env: LinkEnvelope): string {
  return `${JSON.stringify(env, null, 2)}\n`;
}

/** The sentence for a link that another app takes: "This is an adventure - open it in Kestrelon Solo." */
export function belongsElsewhere(
  env: Pick<LinkEnvelope, "kind">,
  names: Readonly<Partial<Record<SpaceId, string>>>,
): string {
  if (!isKind(env.kind)) return "This is something else.";
  const { owner, noun } = KINDS[env.kind];
  const name = names[owner];
  return name ? `This is ${noun} - open it in ${name}.` : `This is ${noun}.`;
}
