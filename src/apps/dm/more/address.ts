// What an address or a code leads to when a DM types it: the DM's window of a table. Pure.
import { JOIN_BASE } from "../../../core/settings";
import { JOIN_CODE_RE, JOIN_PATH_RE, privateHost, splitHostPort, typedOrigin } from "../../../link/address";

/** Where the page goes, or why it does not. */
export type DesktopTarget =
  | { ok: false; error: string }
  | {
      ok: true;
      url: string; // where the page goes
      origin: string; // the table, or whoever looks a code up
      display: string; // what it is called before it opens
      join?: true; // a code, to be looked up first
      key?: boolean; // the address carries the DM's key
    };

const refuse = (error: string): DesktopTarget => ({ ok: false, error });

/** The DM's window at a table. */
export const cockpitUrl = (origin: string, key: string): string =>
  `${origin}/index.html${key && `?key=${encodeURIComponent(key)}`}`;

/** A code is looked up by its own key at most: never by the DM's. */
function joinTarget(word: string, typed: string, key: string): DesktopTarget {
  const code = typed.toUpperCase();
  const url = `${JOIN_BASE}/j/${code}${key && `?k=${encodeURIComponent(key)}`}`;
  return { ok: true, url, origin: JOIN_BASE, display: `the join ${word} ${code}`, join: true };
}

const tableTarget = (origin: string, key: string): DesktopTarget => ({
  ok: true,
  url: cockpitUrl(origin, key),
  origin,
  display: origin,
  key: key !== "",
});

/** Reads what was typed as an address, with what was typed as the DM's key. */
export function resolveDesktop(raw: string, keyText: string): DesktopTarget {
  const text = raw.trim();
  const key = keyText.trim();
  if (!text) return refuse("Type the address Kestrelon shows on the desktop (Share), or paste the DM link.");
  if (/^https?:\/\//i.test(text)) return readLink(text, key);
  if (JOIN_CODE_RE.test(text) && text.toLowerCase() !== "localhost") return joinTarget("code", text, "");
  const origin = typedOrigin(text);
  if (origin) return tableTarget(origin, key);
  const host = splitHostPort(text.replace(/\/+$/, ""))?.host ?? "";
  if (/^[\d.]+$/.test(host) && !/^\d{1,3}(\.\d{1,3}){3}$/.test(host)) {
    return refuse("That address is incomplete: an address like 192.168.1.42 has four numbers.");
  }
  return refuse("That is not an address. Try 192.168.1.42:8137, or paste the DM link from Kestrelon.");
}

function readLink(text: string, key: string): DesktopTarget {
  let url: URL;
  try {
    url = new URL(text);
  } catch {
    return refuse("That address could not be read. Check it and try again.");
  }
  const { protocol, hostname, pathname, origin, searchParams } = url;
  const code = JOIN_PATH_RE.exec(pathname)?.[1];
  if (code) return joinTarget("link", code, searchParams.get("k") ?? "");
  if (protocol === "http:" && !privateHost(hostname)) {
    return refuse(
      "That address is not on this network, so it has to start with https:// - plain http would send the table's key where anyone could read it.",
    );
  }
  return tableTarget(origin, key || searchParams.get("key") || searchParams.get("k") || "");
}
