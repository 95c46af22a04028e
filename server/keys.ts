// Who may sit at this table. Two keys, one for the DM and one for the players, travel in the address that the DM passes
// on; from then on a browser shows a pass, a cookie that holds the device's id and proves which key it came with.
import { createHash, createHmac, randomBytes, randomInt, timingSafeEqual } from "node:crypto";
import { join } from "node:path";
import type { TableRole } from "../src/core/bus/types";
import { record } from "../src/core/read";
import { readOrSetAside, writeWhole } from "./disk";

/** What the keys file holds. */
interface KeyFile {
  player: string;
  dm: string;
  secret: string; // signs the passes
}

/** A device that was let in. */
export interface Guest {
  device: string; // a name for it that gives nothing away: its id is a secret of the browser's
  role: TableRole;
}

/** The doorkeeper. */
export interface Keys {
  player: string;
  dm: string;
  /**
   * What a key opens, asked from this address; "locked" for a wrong one after too many others. A right one always opens: a
   * whole household, or everybody behind a tunnel, comes from one address, and no key can be guessed in a lifetime.
   */
  open: (key: string, address: string) => TableRole | "wrong" | "locked";
  /** A pass for a device; `old` is the one that it showed, whose id it keeps. */
  admit: (role: TableRole, old: string | undefined) => string;
  /** Who shows this pass; null for none, a forged one, or one from an older key. */
  guest: (pass: string | undefined) => Guest | null;
}

/** No letters or digits that are mistaken for each other: players type the key by hand. */
const LETTERS = "abcdefghjkmnpqrstuvwxyz23456789";
const PLAYER_KEY_LENGTH = 10;
const DM_KEY_LENGTH = 16;

/** Different wrong keys from one address, and how long it then waits. The same wrong key again is one mistake. */
const WRONG_KEYS_ALLOWED = 10;
const LOCK_MS = 5 * 60_000;
const ADDRESSES_REMEMBERED = 1000;
const GUESTS_REMEMBERED = 1000;

const DEVICE_ID = /^[\w-]{22}$/;
const DEVICE_NAME_LENGTH = 16;

const makeKey = (length: number) => Array.from({ length }, () => LETTERS[randomInt(LETTERS.length)]).join("");
const digest = (text: string) => createHash("sha256").update(text).digest();
const same = (a: string, b: string) => timingSafeEqual(digest(a), digest(b));

async function readKeys(folder: string): Promise<KeyFile> {
  const path = join(folder, "keys.json");
  const read = (value: unknown) => {
    const { player, dm, secret } = record(value);
    return [player, dm, secret].every((one) => typeof one === "string" && one) ? (value as KeyFile) : null;
  };
  // A phone that comes with the new key is still the device that it was.
  const kept = await readOrSetAside(path, read, "there are new keys, so everybody needs the new links");
  if (kept) return kept;
  const made: KeyFile = {
    player: makeKey(PLAYER_KEY_LENGTH),
    dm: makeKey(DM_KEY_LENGTH),
    secret: randomBytes(32).toString("base64url"),
  };
  await writeWhole(path, JSON.stringify(made));
  return made;
}

/** Reads the table's keys, or makes them on its first start. */
export async function openKeys(folder: string, now: () => number = Date.now): Promise<Keys> {
  const { player, dm, secret } = await readKeys(folder);
  const mistakes = new Map<string, { keys: Set<string>; until: number }>();

  const guests = new Map<string, Guest>(); // by their passes, which come with every request

  const sign = (device: string, role: TableRole) =>
    createHmac("sha256", secret)
      .update(`${role}:${role === "dm" ? dm : player}:${device}`)
      .digest("base64url");

  const locked = (address: string) => {
    const made = mistakes.get(address);
    if (made && made.until <= now()) mistakes.delete(address);
    return (mistakes.get(address)?.keys.size ?? 0) >= WRONG_KEYS_ALLOWED;
  };

  const noteMistake = (key: string, address: string) => {
    const made = mistakes.get(address) ?? { keys: new Set<string>(), until: 0 };
    if (made.keys.size < WRONG_KEYS_ALLOWED) made.keys.add(digest(key).toString("base64"));
    made.until = now() + LOCK_MS;
    mistakes.delete(address);
    mistakes.set(address, made);
    const oldest = mistakes.keys().next();
    if (mistakes.size > ADDRESSES_REMEMBERED && !oldest.done) mistakes.delete(oldest.value);
  };

  return {
    player,
    dm,
    open: (key, address) => {
      const isDm = same(key, dm);
      const isPlayer = same(key, player);
      if (isDm) return "dm";
      if (isPlayer) return "player";
      noteMistake(key, address);
      return locked(address) ? "locked" : "wrong";
    },
    admit: (role, old) => {
      const shown = old?.split(".")[0] ?? "";
      const device = DEVICE_ID.test(shown) ? shown : randomBytes(16).toString("base64url");
      return `${device}.${sign(device, role)}`;
    },
    guest: (pass = "") => {
      const known = guests.get(pass);
      if (known) return known;
      const [device = "", proof = ""] = pass.split(".");
      if (!DEVICE_ID.test(device)) return null;
      const role = (["dm", "player"] as const).find((one) => same(proof, sign(device, one)));
      if (!role) return null;
      const guest: Guest = { device: digest(device).toString("base64url").slice(0, DEVICE_NAME_LENGTH), role };
      if (guests.size >= GUESTS_REMEMBERED) guests.clear();
      guests.set(pass, guest);
      return guest;
    },
  };
}
