// The Connect page: from a code, a link or an address to the DM's table. A small entry of its own: beside the core it
// loads only link/address, link/join and link/seal.
import { giveUpAfter } from "../../core/patience";
import { JOIN_BASE, SERVED_PLAYER_PAGE } from "../../core/settings";
import { JOIN_CODE_RE, JOIN_PATH_RE, lanOrigin, privateHost, probeTimeout, typedOrigin } from "../../link/address";
import { type JoinLookup, resolveJoinLink } from "../../link/join";
import { seal, unseal } from "../../link/seal";

/** What one line of input means. */
export type JoinTarget =
  | {
      kind: "join"; // a code or join link, to look up first
      url: string; // the join link at the redirector
      code: string; // in capitals
      key: string | null; // the key that the link carried
      display: string; // the hint under the box
    }
  | {
      kind: "origin"; // a table's own address
      origin: string; // scheme, host and port
      key: string | null; // the key that the link carried
      display: string; // the hint under the box
    }
  | { kind: "invalid"; reason: string }; // a sentence

/** Whether a table takes the key. "gone": nothing runs behind that address any more. */
export type Probe = { ok: true } | { ok: false; reason: "unreachable" | "refused" | "locked" | "gone" };

/** Why joining failed. */
export type JoinFailure = Extract<JoinLookup, { ok: false }>["reason"] | Extract<Probe, { ok: false }>["reason"];

/** The last table joined. */
export interface SavedTable {
  host: string; // its origin, or ""
  key: string; // "" when there is none or it cannot be read
}

declare global {
  /** For a look from the console; nothing reads it. */
  var __jwConnect: { resolveTarget: typeof resolveTarget; resolveJoinLink: typeof resolveJoinLink } | undefined;
}

const PREF_HOST = "jw_host";
const PREF_KEY = "jw_player_key";

/** Set in this tab when the player leaves for a table: whoever then comes back did so on purpose. */
const LEFT_FOR_TABLE = "jw_left_for_table";

const TRUST_WAIT_MS = 1500;
const TUNNEL_GONE = 530;

// ---- reading the box

const invalid = (reason: string): JoinTarget => ({ kind: "invalid", reason });

function codeTarget(code: string, key: string | null): JoinTarget {
  const upper = code.toUpperCase();
  return {
    kind: "join",
    url: `${JOIN_BASE}/j/${upper}`,
    code: upper,
    key,
    display: `Join code ${upper} — the table's address is looked up first`,
  };
}

const originTarget = (origin: string, key: string | null): JoinTarget => ({
  kind: "origin",
  origin,
  key,
  display: `Will connect to ${origin}`,
});

function linkTarget(text: string): JoinTarget {
  let url: URL;
  try {
    url = new URL(text);
  } catch {
    return invalid("That address could not be read. Check it and try again.");
  }
  const query = url.searchParams;
  const code = JOIN_PATH_RE.exec(url.pathname)?.[1];
  if (code) return codeTarget(code, query.get("k") || null);
  if (url.protocol === "http:" && !privateHost(url.hostname))
    return invalid(
      "That address is not on this network, so it has to start with https:// - plain http would send the table's key where anyone could read it.",
    );
  return originTarget(url.origin, query.get("key") || query.get("k") || null);
}

/** Reads one line of input. */
export function resolveTarget(raw: unknown): JoinTarget {
  const text = typeof raw === "string" ? raw.trim() : "";
  if (!text) return invalid("Enter the table's address, the link the DM sent, or the join code.");
  if (/^https?:\/\//i.test(text)) return linkTarget(text);
  if (JOIN_CODE_RE.test(text) && text.toLowerCase() !== "localhost") return codeTarget(text, null);
  const origin = typedOrigin(text);
  if (origin) return originTarget(origin, null);
  return invalid(
    "That is not an address, a link or a join code. Try 192.168.1.42:8137, the DM's https:// address, or the code.",
  );
}

/** The sentence for a failure. */
export function failureMessage(display: string, reason: JoinFailure): string {
  if (reason === "locked")
    return "Too many wrong keys from this device - the table has paused joining for a few minutes. Wait, then try the DM's current code once.";
  if (reason === "refused")
    return "The table did not accept that. Ask your DM for their link, QR code or current join code.";
  if (reason === "unregistered")
    return "That code is not registered, or the table is offline. Ask the DM for the address instead.";
  if (reason === "service")
    return "The join-code service could not be reached. You can still enter the table's address.";
  if (reason === "gone" || (reason === "unreachable" && !lanOrigin(display)))
    return `The table at ${display} isn't answering. Tunnel links change every time the DM restarts Kestrelon - ask the DM for the current link or join code and paste it above.`;
  return `Can't reach the table at ${display}. Check the address and that you're on the same network.`;
}

// ---- the table and the shell

/** Address of a table's Player page, with the key when there is one. */
export function playerUrl(origin: string, key: string): string {
  return `${origin}${SERVED_PLAYER_PAGE}${key && `?key=${encodeURIComponent(key)}`}`;
}

/** Asks a table whether it takes the key. Never rejects. */
export async function probeWhoami(origin: string, key: string): Promise<Probe> {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(), probeTimeout(origin));
  try {
    const url = `${origin}/api/whoami${key && `?key=${encodeURIComponent(key)}`}`;
    const answer = await fetch(url, { cache: "no-store", signal: late.signal });
    if (answer.status === 403) return { ok: false, reason: "refused" };
    if (answer.status === TUNNEL_GONE) return { ok: false, reason: "gone" };
    if (!answer.ok) return { ok: false, reason: "unreachable" };
    const said = await answer.json().catch(() => null);
    if (said?.role) return { ok: true };
    return { ok: false, reason: said?.locked ? "locked" : "refused" };
  } catch {
    return { ok: false, reason: "unreachable" };
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Whether a table on this network is there although the browser keeps its answer from this page, as it does for any page that
 * the table did not serve itself. Its own page then says whether it takes the key.
 */
async function isThere(origin: string): Promise<boolean> {
  if (globalThis.KestrelonHttp || origin === location.origin || !lanOrigin(origin)) return false;
  try {
    await fetch(`${origin}/api/whoami`, {
      mode: "no-cors",
      cache: "no-store",
      signal: giveUpAfter(probeTimeout(origin)),
    });
    return true;
  } catch {
    return false;
  }
}

let trustRequests = 0;

/** Lets a table's page use the native shell; false when the shell refuses or does not answer in time. Never rejects. */
export async function trustTable(url: string): Promise<boolean> {
  const shell = globalThis.KestrelonNative;
  if (typeof shell?.postMessage !== "function" || !/^https?:/i.test(url)) return false;
  let origin: string;
  try {
    ({ origin } = new URL(url));
  } catch {
    return false;
  }
  const id = `trust${++trustRequests}-${Date.now()}`;
  return new Promise((resolve) => {
    const end = (isTrusted: boolean) => {
      clearTimeout(timer);
      shell.removeEventListener?.("message", hear);
      resolve(isTrusted);
    };
    const hear = ({ data }: MessageEvent) => {
      try {
        const reply = JSON.parse(String(data));
        if (reply?.id === id) end(reply.ok === true);
      } catch {
        // not a reply: the shell says other things too
      }
    };
    const timer = setTimeout(() => end(false), TRUST_WAIT_MS);
    if (shell.addEventListener) shell.addEventListener("message", hear);
    else shell.onmessage = hear;
    try {
      shell.postMessage(JSON.stringify({ op: "trust", id, origin }));
    } catch {
      end(false);
    }
  });
}

/** Goes to an address that has not proved to be a table. */
function leaveFor(url: string): void {
  try {
    sessionStorage.setItem(LEFT_FOR_TABLE, "1");
  } catch {
    // coming back then connects again instead of asking
  }
  location.href = url;
}

/** Leaves for a table that took the key. It goes there whether or not the shell trusts the address. */
export async function goToTable(url: string): Promise<void> {
  await trustTable(url);
  leaveFor(url);
}

// ---- what is remembered

/** The last table, as far as storage gives it. Never rejects. */
export async function loadSaved(): Promise<SavedTable> {
  try {
    const host = localStorage.getItem(PREF_HOST) ?? "";
    return { host, key: (await unseal(localStorage.getItem(PREF_KEY))) ?? "" };
  } catch {
    return { host: "", key: "" };
  }
}

/** Remembers a table. The key is stored sealed or not at all. Never rejects. */
export async function saveState(host: string, key: string): Promise<void> {
  const sealed = key ? await seal(key) : null;
  try {
    localStorage.removeItem(PREF_KEY);
    localStorage.setItem(PREF_HOST, host);
    if (sealed) localStorage.setItem(PREF_KEY, sealed);
  } catch {
    // the next start then asks for the table again
  }
}

// ---- the page

/** The last table that failed or was offered: the box shows its address, and its key belongs to it. */
let remembered: { origin: string; key: string } | null = null;

const part = <Part extends HTMLElement>(id: string) => document.getElementById(id) as Part;
const box = () => part<HTMLInputElement>("hostInput");
const joinAnyway = () => part<HTMLButtonElement>("joinAnywayBtn");

function setStatus(text: string, isBad = false): void {
  const line = part("statusMsg");
  line.textContent = text;
  line.classList.toggle("bad", isBad);
  line.hidden = !text;
}

function setBusy(isBusy: boolean): void {
  const join = part<HTMLButtonElement>("joinBtn");
  box().disabled = isBusy;
  join.disabled = isBusy;
  join.textContent = isBusy ? "Connecting…" : "Join";
}

function paintHint(): void {
  const text = box().value;
  const target = resolveTarget(text);
  const hint = target.kind === "invalid" ? target.reason : target.display;
  part("resolvedHint").textContent = text.trim() && hint;
}

function refuse(reason: string): void {
  setStatus(reason, true);
  box().focus();
}

/** Only the hosted web build cannot ask a table before it goes there. */
const cannotProbe = () => globalThis.JW_WEB_PLAYER === true && !globalThis.KestrelonHttp;

/** Where a code leads; null when that ended the attempt. */
async function lookUp(target: Extract<JoinTarget, { kind: "join" }>, key: string): Promise<string | null> {
  setBusy(true);
  joinAnyway().hidden = true;
  setStatus(`Looking up join code ${target.code}…`);
  const found = await resolveJoinLink(target.url);
  if (found.ok) return found.origin;
  if (found.reason === "opaque") {
    leaveFor(`${target.url}${key && `?k=${encodeURIComponent(key)}`}`);
    return null;
  }
  setBusy(false);
  setStatus(failureMessage(target.display, found.reason), true);
  return null;
}

function showFailure(origin: string, key: string, reason: JoinFailure): void {
  setBusy(false);
  box().value = origin;
  paintHint();
  remembered = { origin, key };
  setStatus(failureMessage(origin, reason), true);
  if (reason === "unreachable") {
    joinAnyway().hidden = false;
    joinAnyway().onclick = () => leaveFor(playerUrl(origin, key));
  }
  if (lanOrigin(origin)) return;
  box().focus(); // not every browser does so with the selection
  box().select(); // a pasted new link replaces it
}

/** Joins: looks a code up, asks the table, remembers it and goes there, or says why not. Never rejects. */
export async function attemptJoin(target: JoinTarget, key: string, isReopen: boolean): Promise<void> {
  if (target.kind === "invalid") return refuse(target.reason);
  // A table that is published under a code takes the code for a key.
  const ownKey = target.key ?? (key || (target.kind === "join" ? target.code : ""));
  const origin = target.kind === "join" ? await lookUp(target, ownKey) : target.origin;
  if (origin === null) return;
  setBusy(true);
  joinAnyway().hidden = true;
  setStatus(`${isReopen ? "Reconnecting" : "Connecting"} to ${origin}…`);
  if (cannotProbe()) {
    await saveState(origin, ownKey);
    return leaveFor(playerUrl(origin, ownKey));
  }
  const answer = await probeWhoami(origin, ownKey);
  const isUnread = !answer.ok && answer.reason === "unreachable" && (await isThere(origin));
  if (!answer.ok && !isUnread) return showFailure(origin, ownKey, answer.reason);
  await saveState(origin, ownKey);
  await goToTable(playerUrl(origin, ownKey));
}

function join(): void {
  const target = resolveTarget(box().value);
  const isKnown = target.kind === "origin" && !target.key && target.origin === remembered?.origin;
  void attemptJoin(target, isKnown ? (remembered?.key ?? "") : "", isKnown);
}

function cameBack(): boolean {
  try {
    return sessionStorage.getItem(LEFT_FOR_TABLE) === "1";
  } catch {
    return false;
  }
}

/** Why the table that serves this page sent a player here instead of letting them in; null when it did not. */
function refusalHere(): JoinFailure | null {
  const why = location.hash.slice(1);
  if (why !== "refused" && why !== "locked") return null;
  history.replaceState(null, "", location.pathname); // a reload is a new start
  return why;
}

/** Starts the page: goes back to the last table, or offers it to a player who just came from there. */
export async function init(): Promise<void> {
  setBusy(false);
  setStatus("");
  const refusal = refusalHere();
  if (refusal) return setStatus(failureMessage(location.origin, refusal), true);
  const { host, key } = await loadSaved();
  if (!host) return;
  box().value = host;
  paintHint();
  const target = resolveTarget(host);
  if (target.kind !== "origin") return;
  if (!cameBack() && !cannotProbe()) return attemptJoin(target, key, true);
  remembered = { origin: target.origin, key };
  setStatus(`Last table: ${target.origin}. Press Join to go back, or enter another code or link.`);
}

if (typeof document !== "undefined") {
  globalThis.__jwConnect = { resolveTarget, resolveJoinLink };
  part("joinBtn").addEventListener("click", join);
  box().addEventListener("keydown", ({ key, isComposing }) => {
    if (key === "Enter" && !isComposing) join();
  });
  box().addEventListener("input", () => {
    setStatus("");
    joinAnyway().hidden = true;
    paintHint();
  });
  // A browser may bring the page back as it was left, in the middle of connecting.
  addEventListener("pageshow", ({ persisted }) => {
    if (persisted) void init();
  });
  void init();
}
