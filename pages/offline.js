// Keeps the apps on this device, so that they open and play when nothing serves them. While a server answers, a page gets
// what the server sends; the copy is for when it does not. The table's own data always passes untouched.
//
// The build puts BUILD in front of this text (see tools/offline.ts): the version of the files, the paths of the Player to
// fetch at once (`shell`), the large ones to keep when they are first read (`onUse`), and for each other app's page (`apps`)
// what to fetch once somebody has opened it.

const PREFIX = "kestrelon-shell-";
const NAME = PREFIX + BUILD.version;
const PATHS = new Set([...BUILD.shell, ...BUILD.onUse, ...Object.values(BUILD.apps).flat()]);

/** Scripts and style sheets, in a folder for each version. Pages that stand open go on asking for their own. */
const CODE = "/code/";
/** How long those of older versions are kept, in ms. */
const OLD_CODE = 7 * 24 * 3600_000;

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

/** A first copy may have holes, which fill as the apps read the files. A whole one never gives way to one with holes. */
async function install() {
  const cache = await caches.open(NAME);
  const older = (await caches.keys()).filter((name) => name.startsWith(PREFIX) && name !== NAME);
  const wanted = new Set(BUILD.shell);
  for (const page of await openedApps(older)) for (const path of BUILD.apps[page]) wanted.add(path);
  const taken = await Promise.all([...wanted].map((path) => take(cache, path)));
  if (older.length && taken.includes(false)) {
    await caches.delete(NAME);
    throw new Error("kestrelon: shell update incomplete - keeping the installed version");
  }
  for (const name of older) {
    for (const path of BUILD.onUse) await carryOver(cache, name, path);
    for (const path of await oldCode(name)) await carryOver(cache, name, path);
  }
}

/** The pages of the other apps that an older copy holds, or that show now. */
async function openedApps(older) {
  const pages = Object.keys(BUILD.apps);
  const showing = await clients.matchAll({ includeUncontrolled: true, type: "window" });
  const opened = new Set(showing.map(({ url }) => new URL(url).pathname));
  for (const name of older) {
    for (const page of pages) if (await caches.match(page, { cacheName: name, ignoreVary: true })) opened.add(page);
  }
  return pages.filter((page) => opened.has(page));
}

/** The code in an older copy that pages may still ask for. */
async function oldCode(name) {
  const kept = [];
  const cache = await caches.open(name);
  for (const request of await cache.keys()) {
    const { pathname } = new URL(request.url);
    if (!pathname.startsWith(CODE)) continue;
    const came = Date.parse((await cache.match(request, { ignoreVary: true }))?.headers.get("Date") ?? "");
    if (Date.now() - came < OLD_CODE) kept.push(pathname);
  }
  return kept;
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

/** In an installed app there is no way back from a browser's own error page, and Safari's says nothing that helps. */
const notYetHere = () =>
  new Response(
    `<!doctype html><html lang="en"><meta name="viewport" content="width=device-width"><title>Kestrelon</title>
<body style="margin: 20vh auto; max-width: 20em; padding: 0 1em; background: #131617; color: #e7e9e4; font: 1.1em/1.5 sans-serif">
<p>This app was never opened on this device. It needs a connection the first time.
<p><a href="/" style="color: inherit">Back to Kestrelon Player</a>`,
    { status: 503, headers: { "Content-Type": "text/html; charset=utf-8" } },
  );

async function serve(event, path) {
  let answer;
  try {
    answer = await fetch(event.request);
  } catch (failure) {
    const copy = await kept(path);
    if (copy) return copy;
    if (event.request.mode === "navigate") return notYetHere();
    throw failure;
  }
  if (answer.ok) event.waitUntil(keep(path, answer.clone()));
  return (answer.status >= 500 && (await kept(path))) || answer;
}

/** A file of an older version never changes, so its copy is as good as the server's, which may be gone. */
const serveOld = async (request, path) => (await kept(path)) ?? fetch(request);

/** How long a page that has just opened has the network to itself, in ms. */
const OPENING = 3000;

/** Keeps what an app has not read by itself. The next visit goes on where this one was cut off. */
async function keepApp(page) {
  await new Promise((go) => setTimeout(go, OPENING));
  if (!(await caches.has(NAME))) return;
  const cache = await caches.open(NAME);
  for (const path of BUILD.apps[page]) if (!(await cache.match(path, { ignoreVary: true }))) await take(cache, path);
}

/** The Player as one of the suite's spaces. It is not in the copy, but the page at the root has the same characters. */
const SPACE = "/player.html";

addEventListener("fetch", (event) => {
  const { method, mode, url } = event.request;
  const { origin, pathname } = new URL(url);
  if (method !== "GET" || origin !== location.origin) return;
  if (PATHS.has(pathname)) {
    event.respondWith(serve(event, pathname));
    if (mode === "navigate" && Object.hasOwn(BUILD.apps, pathname)) event.waitUntil(keepApp(pathname));
  } else if (pathname.startsWith(CODE)) event.respondWith(serveOld(event.request, pathname));
  else if (pathname === SPACE && mode === "navigate")
    event.respondWith(fetch(event.request).catch(() => Response.redirect("/")));
});
