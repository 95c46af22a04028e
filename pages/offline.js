// Keeps the Player app on this device, so that it opens and plays when nothing serves it. While a server answers, the page
// gets what the server sends; the copy is for when it does not. The table's own data always passes untouched.
//
// The build puts BUILD in front of this text (see tools/offline.ts): the version of the app's files, the paths to fetch at
// once (`shell`) and the large ones to keep when they are first read (`onUse`).

const PREFIX = "kestrelon-shell-";
const NAME = PREFIX + BUILD.version;
const PATHS = new Set([...BUILD.shell, ...BUILD.onUse]);

/** An answer that came over a redirect may not stand for a page. */
const plain = (answer) => (answer.redirected ? new Response(answer.body, answer) : answer);

// ---------------------------------------------------------------- a new version

/** Statuses with which a server, or a tunnel in front of it, keeps a file back that is there. */
const HELD_BACK = [401, 403, 429];

/** Fetches a file into the copy. False when it may well be there and did not come; a file that is not there is no fault. */
async function take(cache, path) {
  try {
    const answer = await fetch(path, { cache: "no-cache" });
    if (!answer.ok) return answer.status < 500 && !HELD_BACK.includes(answer.status);
    await cache.put(path, plain(answer));
    return true;
  } catch {
    return false; // no network, or no room for it
  }
}

/** A first copy may have holes, which fill as the app reads the files. A whole one never gives way to one with holes. */
async function install() {
  const cache = await caches.open(NAME);
  const taken = await Promise.all(BUILD.shell.map((path) => take(cache, path)));
  const older = (await caches.keys()).filter((name) => name.startsWith(PREFIX) && name !== NAME);
  if (older.length && taken.includes(false)) {
    await caches.delete(NAME);
    throw new Error("kestrelon: shell update incomplete - keeping the installed version");
  }
  for (const name of older) for (const path of BUILD.onUse) await carryOver(cache, name, path);
}

async function carryOver(cache, older, path) {
  try {
    const kept = !(await cache.match(path)) && (await caches.match(path, { cacheName: older, ignoreVary: true }));
    if (kept) await cache.put(path, kept);
  } catch {
    // It is fetched again when it is next read.
  }
}

addEventListener("install", (event) => {
  skipWaiting();
  event.waitUntil(install());
});

addEventListener("activate", (event) => {
  const clean = async () => {
    for (const name of await caches.keys()) if (name !== NAME) await caches.delete(name);
    await clients.claim();
  };
  event.waitUntil(clean());
});

// ---------------------------------------------------------------- requests

const kept = (path) => caches.match(path, { cacheName: NAME, ignoreVary: true });

async function keep(path, answer) {
  try {
    // A newer version may have taken this one's copy away while a large file was on its way.
    if (await caches.has(NAME)) await (await caches.open(NAME)).put(path, plain(answer));
  } catch {
    // No room, or a private window: the page has its file all the same.
  }
}

async function serve(event, path) {
  let answer;
  try {
    answer = await fetch(event.request);
  } catch (failure) {
    const copy = await kept(path);
    if (copy) return copy;
    throw failure;
  }
  if (answer.ok) event.waitUntil(keep(path, answer.clone()));
  return (answer.status >= 500 && (await kept(path))) || answer;
}

/** The Player as one of the suite's spaces. It is not in the copy, but the page at the root has the same characters. */
const SPACE = "/player.html";

addEventListener("fetch", (event) => {
  const { method, mode, url } = event.request;
  const { origin, pathname } = new URL(url);
  if (method !== "GET" || origin !== location.origin) return;
  if (PATHS.has(pathname)) event.respondWith(serve(event, pathname));
  else if (pathname === SPACE && mode === "navigate")
    event.respondWith(fetch(event.request).catch(() => Response.redirect("/")));
});
