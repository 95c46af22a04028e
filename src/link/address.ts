// How every app reads the address of a table that someone types or pastes.

/** Port of a table on this device's network when the address names none: 8137. */
export const DEFAULT_LAN_PORT = 8137;

/** A join code: 4 to 12 letters and digits. "localhost" fits too and is none. */
export const JOIN_CODE_RE = /^[a-z0-9]{4,12}$/i;

/** The whole path of a join link: "/j/", the code and perhaps a slash. */
export const JOIN_PATH_RE = /^\/j\/([a-z0-9]{4,12})\/?$/i;

/** How long an address on this device's network may take to answer, and any other. */
const LAN_TIMEOUT_MS = 4000;
const PUBLIC_TIMEOUT_MS = 8000;

const QUAD = /^(\d{1,3})\.(\d{1,3})\.\d{1,3}\.\d{1,3}$/;

/** Whether a host is on this device's own network, the only place where plain http may carry a key. */
export function privateHost(host: string): boolean {
  const name = String(host)
    .toLowerCase()
    .replace(/^\[|\]$/g, "");
  const quad = QUAD.exec(name.replace(/^::ffff:(?=[\d.]+$)/, ""));
  if (quad) {
    const [a, b] = [Number(quad[1]), Number(quad[2])];
    const isHome = a === 10 || a === 127 || (a === 192 && b === 168);
    return isHome || (a === 172 && b >= 16 && b <= 31) || (a === 169 && b === 254);
  }
  return (
    name === "localhost" || /\.(local|lan)$/.test(name) || name === "::1" || /^(f[cd][0-9a-f]{0,2}|fe80):/.test(name)
  );
}

/** Whether an address lies on this device's own network; false when it cannot be read. */
export function lanOrigin(url: string): boolean {
  try {
    return privateHost(new URL(url).hostname);
  } catch {
    return false;
  }
}

/** How long to wait for an answer from an address, in ms: shorter on this device's network. */
export function probeTimeout(url: string): number {
  return lanOrigin(url) ? LAN_TIMEOUT_MS : PUBLIC_TIMEOUT_MS;
}

/** Whether a host is well formed; three groups of digits are not. */
export function validHost(host: string): boolean {
  if (host.startsWith("[")) return /^\[[0-9a-f:.]+\]$/i.test(host);
  if (/^[\d.]+$/.test(host)) return QUAD.test(host) && host.split(".").every((group) => Number(group) <= 255);
  return /^[a-z0-9-]+(\.[a-z0-9-]+)*$/i.test(host);
}

/** A host and the port typed after it, "" for none; null when the text is neither or the port is out of range. */
export function splitHostPort(text: string): { host: string; port: string } | null {
  const [, host = "", port = ""] = /^(\[[^\]]*\]|[^:]+)(?::(\d{1,5}))?$/.exec(text) ?? [];
  if (!host || (port && (Number(port) < 1 || Number(port) > 65535))) return null;
  return { host, port };
}

/** The origin of an address typed without a scheme: http on this network, else https. Null when it is no address. */
export function typedOrigin(text: string): string | null {
  const parts = splitHostPort(text.replace(/\/+$/, ""));
  if (!parts || !validHost(parts.host)) return null;
  const host = parts.host.toLowerCase();
  const port = parts.port && Number(parts.port);
  if (port === 443) return `https://${host}`;
  if (privateHost(host)) return `http://${host}:${port || DEFAULT_LAN_PORT}`;
  return `https://${host}${port && `:${port}`}`;
}
