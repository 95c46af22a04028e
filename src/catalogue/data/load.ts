// The shipped data files, fetched when first asked for, with the rows of content packs in front.
import { isRecord } from "../../character/values";
import { packEntries } from "../packs/layer";
import type {
  BackgroundRow,
  CatalogueRow,
  CharOptionRow,
  ClassRow,
  DataFileName,
  FeatRow,
  ItemRow,
  MonsterRow,
  OptionalFeatureRow,
  PackRows,
  PackTypeKey,
  RaceRow,
  SpellRow,
} from "../rows";
import { resolveBackgroundCopies } from "./copies";
import { allNamed, preferNewest, showUA } from "./printings";

// ---------------------------------------------------------------- files

/** A file's text as a record; null when the download did not arrive. */
type Document = Record<string, unknown>;

const files = new Map<string, Promise<Document | null>>();

/** A copy that the browser has stored serves once the server has agreed to it, or when that cannot be asked. */
const fetched = (path: string) => fetch(path, { cache: "no-cache" }).catch(() => fetch(path, { cache: "force-cache" }));

async function download(file: string): Promise<Document> {
  const answer = await fetched(`data/${file}`);
  if (!answer.ok) throw new Error(`${file} answered ${answer.status}`);
  const document: unknown = await answer.json();
  if (!isRecord(document)) throw new Error(`${file} holds no data`);
  return document;
}

/**
 * A file below "data/"; null when it did not arrive. Every caller of a file shares one download; one that failed is forgotten, so
 * that the next call tries again.
 */
export function documentOf(file: string): Promise<Document | null> {
  const known = files.get(file);
  if (known) return known;
  const pending = download(file).catch((error: unknown) => {
    console.warn("[player] data load failed:", file, error);
    files.delete(file);
    return null;
  });
  files.set(file, pending);
  return pending;
}

/** True when a file's download did not arrive. Ask only after its loader has settled. */
export function loadFailed(file: DataFileName): boolean {
  return !files.has(file);
}

const NOTHING: readonly never[] = Object.freeze([]);

async function shippedRows<Row>(file: DataFileName, key: string): Promise<Row[]> {
  const rows = (await documentOf(file))?.[key];
  return Array.isArray(rows) ? rows : (NOTHING as unknown as Row[]);
}

// ---------------------------------------------------------------- packs in front

/** The last list built for each type, with the two that it was built from. */
const layered = new Map<PackTypeKey, { packed: readonly unknown[]; shipped: readonly unknown[]; list: unknown[] }>();

/**
 * Rows of packs stand first: an index by name that keeps the last row it meets then ends at the shipped one. Without packs
 * this is the shipped list itself.
 */
async function withPacks<Key extends PackTypeKey>(key: Key): Promise<PackRows[Key][]> {
  const [shipped, packed] = await Promise.all([shippedRows<PackRows[Key]>(`${key}.json`, key), packEntries(key)]);
  if (!packed.length) return shipped;
  const last = layered.get(key);
  if (last?.packed === packed && last.shipped === shipped) return last.list as PackRows[Key][];
  const list = [...packed, ...shipped];
  layered.set(key, { packed, shipped, list });
  return list;
}

/** Classes with their subclasses. */
export const loadClasses = (): Promise<ClassRow[]> => withPacks("classes");

/** Species with their subraces. */
export const loadRaces = (): Promise<RaceRow[]> => withPacks("races");

/** Feats of both printings. */
export const loadFeats = (): Promise<FeatRow[]> => withPacks("feats");

/** Spells, a row for each printing. `spellsByName` settles on one a name. */
export const loadSpells = (): Promise<SpellRow[]> => withPacks("spells");

/** The bestiary. A large file: ask only when a screen shows creatures. */
export const loadMonsters = (): Promise<MonsterRow[]> => withPacks("monsters");

/** Gear of every sort. The largest file. */
export const loadItems = (): Promise<ItemRow[]> => withPacks("items");

/** Backgrounds that only copy another are filled in from it; those that grant nothing come last. */
export async function loadBackgrounds(): Promise<BackgroundRow[]> {
  return resolveBackgroundCopies(await withPacks("backgrounds"));
}

/** Invocations, metamagic and the like. Packs carry none. */
export const loadOptionalFeatures = (): Promise<OptionalFeatureRow[]> =>
  shippedRows("optionalfeatures.json", "features");

// ---------------------------------------------------------------- weapons

const OPTIONAL_BOOKS = ["DMG", "XDMG"];

/** Plain weapons first, then the DM's optional ones, then magic ones. */
function weaponGroup(item: ItemRow): number {
  if (item.magic === true) return 2;
  return OPTIONAL_BOOKS.includes(`${item.source ?? ""}`.toUpperCase()) ? 1 : 0;
}

/** Every weapon that deals damage, plain ones first and magic ones last, by name. */
export async function loadWeapons(): Promise<ItemRow[]> {
  const playtest = showUA();
  const { compare } = new Intl.Collator();
  return (await loadItems())
    .filter((item) => item?.weapon_category && (item.dmg1 || item.dmg2) && (playtest || item.ua !== true))
    .sort((a, b) => weaponGroup(a) - weaponGroup(b) || compare(a.name, b.name));
}

// ---------------------------------------------------------------- gifts

export interface CharOptionCatalogue {
  options: CharOptionRow[];
  srd: boolean; // the package holds SRD content only, so that an empty list is right
  failed: boolean; // the download did not arrive
}

let gifts: { from: Document | null; catalogue: CharOptionCatalogue } | null = null;

/** The gifts that a DM may grant. */
export async function loadCharOptions(): Promise<CharOptionCatalogue> {
  const document = await documentOf("charoptions.json");
  if (gifts && gifts.from === document) return gifts.catalogue;
  const rows = Array.isArray(document?.options) ? document.options : [];
  const catalogue: CharOptionCatalogue = {
    options: rows.filter((row) => isRecord(row) && typeof row.name === "string" && row.name),
    srd: document?.srd_only === true,
    failed: !document,
  };
  gifts = { from: document, catalogue };
  return catalogue;
}

/** What `loadCharOptions` last gave; null before its first answer. */
export function charOptionsNow(): CharOptionCatalogue | null {
  return gifts?.catalogue ?? null;
}

/** The row that a gift on a character's sheet means, or null. */
export function findCharOption(
  list: readonly CharOptionRow[] | null | undefined,
  stored: { name: string; source?: string } | null | undefined,
): CharOptionRow | null {
  if (typeof stored?.name !== "string") return null;
  const named = allNamed(list, stored.name);
  return named.find((row) => row.source === stored.source) ?? preferNewest(named);
}

// ---------------------------------------------------------------- which package

/** Which rules package is loaded, as its own files say. */
export interface PackageInfo {
  edition: "srd" | "personal";
  license: string;
  count: number;
}

let lastInfo: PackageInfo | null = null;

/** Which rules package is loaded; null when that cannot be read. */
export async function loadPackageInfo(): Promise<PackageInfo | null> {
  const envelope = await documentOf("backgrounds.json");
  if (!envelope) return null;
  const { srd_only, license, count } = envelope;
  lastInfo = {
    edition: srd_only === true ? "srd" : "personal",
    license: typeof license === "string" ? license : "",
    count: typeof count === "number" ? count : 0,
  };
  return lastInfo;
}

/** What `loadPackageInfo` last gave; null before its first answer. */
export function packageNow(): PackageInfo | null {
  return lastInfo;
}

/** The `edition` of the package, or null when it cannot be read. */
export async function loadEdition(): Promise<PackageInfo["edition"] | null> {
  return (await loadPackageInfo())?.edition ?? null;
}

/** The package in words; empty for none. */
export function packageLabel(info: PackageInfo | null | undefined): string {
  if (!info) return "";
  return info.edition === "srd" ? "SRD package · CC-BY-4.0" : "full personal package";
}

/** The line above a picker's list: the licence's attribution where it is due, then the caller's own words. May be empty. */
export function pickerNote(_list?: readonly CatalogueRow[] | null, _ed?: unknown, tail?: string): string {
  const attribution = lastInfo?.edition === "srd" ? `${packageLabel(lastInfo)}.` : "";
  return [attribution, tail].filter(Boolean).join(" ");
}
