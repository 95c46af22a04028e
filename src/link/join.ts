// Where a join code leads. The Connect page and the DM's launcher both ask here.
import { lanOrigin, probeTimeout } from "./address";

/** The table's address, or why there is none. "opaque": only the browser can tell, by following the redirect itself. */
export type JoinLookup = { ok: true; origin: string } | { ok: false; reason: "unregistered" | "service" | "opaque" };

/** The native shell's own requests. Unlike a page's, they can read a redirect instead of following it. */
export interface NativeHttp {
  get: (asked: {
    url: string;
    followRedirects: false;
    connectTimeout: number; // ms
    readTimeout: number; // ms
  }) => Promise<{ status: number; headers: Record<string, string> }>;
}

declare global {
  /** Only in the native shell. */
  var KestrelonHttp: NativeHttp | undefined;
}

const NO_SERVICE: JoinLookup = { ok: false, reason: "service" };
const UNREGISTERED: JoinLookup = { ok: false, reason: "unregistered" };

/** The origin that a redirect names; null for one that could send a key over an open road. */
function targetOf(location: string, from: string): string | null {
  try {
    const { protocol, origin } = new URL(location, from);
    return protocol === "https:" || (protocol === "http:" && lanOrigin(origin)) ? origin : null;
  } catch {
    return null;
  }
}

async function askNatively(http: NativeHttp, url: string): Promise<JoinLookup> {
  const wait = probeTimeout(url);
  const { status, headers } = await http.get({ url, followRedirects: false, connectTimeout: wait, readTimeout: wait });
  if (status === 404) return UNREGISTERED;
  const location = Object.entries(headers).find(([name]) => name.toLowerCase() === "location")?.[1];
  const origin = status >= 300 && status <= 399 && location ? targetOf(location, url) : null;
  return origin ? { ok: true, origin } : NO_SERVICE;
}

async function askPlainly(url: string): Promise<JoinLookup> {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(), probeTimeout(url));
  try {
    const answer = await fetch(url, { redirect: "manual", cache: "no-store", signal: late.signal });
    if (answer.type === "opaqueredirect") return { ok: false, reason: "opaque" };
    return answer.status === 404 ? UNREGISTERED : NO_SERVICE;
  } finally {
    clearTimeout(timer);
  }
}

/** Asks the redirector where a join link leads, without going there and without the key. Never rejects. */
export async function resolveJoinLink(url: string): Promise<JoinLookup> {
  const http = globalThis.KestrelonHttp;
  try {
    return await (http ? askNatively(http, url) : askPlainly(url));
  } catch {
    return NO_SERVICE;
  }
}
