import type { Page } from "@playwright/test";
import { expect, test } from "./page";
import type { Library } from "./pages/library";

declare const library: Library;

const PAGE = "/library.html";
/** As long as the builder's pictures usually are. */
const PORTRAIT = `data:image/jpeg;base64,${"A".repeat(27_000)}`;

test("a character from before the class list is kept on the device as it is", async ({ open }) => {
  const page = await open(PAGE);
  const seen = await page.evaluate(async () => {
    const { LocalStore, migrate } = library;
    const before = LocalStore.capabilities().available;
    const rook = migrate(JSON.parse('{"id": "rook", "name": "Rook", "cls": "Wizard", "level": 5}'));
    const saved = await LocalStore.save(rook);
    rook.name = "Later";
    await LocalStore.save(migrate({ id: 7 as never }));
    const list = await LocalStore.list();
    const back = await LocalStore.get("rook");
    const remove = (rev?: number) => LocalStore.remove("rook", rev);
    const removed = [await remove(1), await remove(back.ok ? back.data._rev : 0), await remove()]; // another window may have saved it
    const { available, error } = LocalStore.capabilities();
    return { before, saved, list, back, removed, gone: await LocalStore.get("rook"), after: [available, error] };
  });
  expect([seen.before, seen.after]).toEqual([null, [true, null]]);
  expect(seen.saved).toMatchObject({ ok: true, status: 200, data: { ok: true, id: "rook" } });
  expect(seen.list.map((row) => row.id)).toEqual(["7", "rook"]);
  expect(seen.list[1]).toMatchObject({
    name: "Rook",
    cls: "Wizard",
    level: 5,
    bound: true,
    mine: true,
    source: "local",
  });
  expect(seen.back.data).toMatchObject({
    name: "Rook",
    cls: "Wizard",
    level: 5,
    classes: [{ cls: "Wizard", level: 5 }],
  });
  expect(seen.removed.map((result) => result.ok)).toEqual([false, true, true]);
  expect(seen.gone).toMatchObject({
    status: 404,
    code: "missing",
    error: 'no character called "rook" is stored on this device',
  });
});

test("a character is saved although the phone, asleep, ended the connection", async ({ open }) => {
  const page = await open(PAGE);
  const seen = await page.evaluate(async () => {
    const { LocalStore, blankCharacter } = library;
    const transaction = IDBDatabase.prototype.transaction;
    const rook = { ...blankCharacter("Rook"), id: "rook" };
    await LocalStore.save(rook);
    const saved: boolean[] = [];
    for (const isUnderWay of [false, true]) {
      IDBDatabase.prototype.transaction = function (...args) {
        IDBDatabase.prototype.transaction = transaction;
        if (!isUnderWay) this.close();
        const begun = transaction.apply(this, args);
        // Only the system can end it with this error.
        Object.defineProperty(begun, "error", { value: new DOMException("Connection lost", "UnknownError") });
        queueMicrotask(() => begun.abort());
        return begun;
      };
      rook.player += "x";
      saved.push((await LocalStore.save(rook)).ok);
    }
    return { saved, kept: (await LocalStore.get("rook")).data };
  });
  expect(seen).toMatchObject({ saved: [true, true], kept: { player: "xx" } });
});

test("a new character never takes the place of another, in two windows at once", async ({ open }) => {
  const first = await open(PAGE);
  const second = await open(PAGE, { context: first.context() });
  const create = (page: Page, player: string) =>
    page.evaluate(async (player) => {
      const vex = { ...library.blankCharacter("Vex"), player };
      const created = await library.LocalStore.create(vex);
      return [created.ok, created.code, created.error];
    }, player);
  const answers = await Promise.all([create(first, "Ana"), create(second, "Ben")]);
  expect(answers.filter(([ok]) => ok)).toHaveLength(1);
  expect(answers.find(([ok]) => !ok)).toEqual([
    false,
    "collision",
    'a character called "Vex" is already on this device. Nothing has been written.',
  ]);
  const winner = answers[0]?.[0] ? "Ana" : "Ben";
  expect(await second.evaluate(async () => (await library.LocalStore.get("Vex")).data)).toMatchObject({
    player: winner,
  });
});

test("a ready-made hero taken twice becomes two characters", async ({ open }) => {
  const page = await open(PAGE);
  const seen = await page.evaluate(async () => {
    const { LocalStore, PREGENS, characterFile, freeCharacterId, parseCharacterFile } = library;
    const take = async () => {
      const hero = parseCharacterFile(characterFile(PREGENS[0]!.sheet).text);
      if (!hero.ok) throw new Error(hero.error ?? "");
      const taken = new Set((await LocalStore.listStrict())?.map((row) => row.id));
      const created = await LocalStore.create({ ...hero.data, id: freeCharacterId(hero.data.id, taken) });
      return created.data?.id ?? "";
    };
    const [first, second] = [await take(), await take()];
    const changed = await LocalStore.get(second);
    if (changed.ok) await LocalStore.save({ ...changed.data, notes: "mine" });
    const rows = await Promise.all([first, second].map((id) => LocalStore.get(id)));
    return rows.map((row) => (row.ok ? [row.data.id, row.data.notes] : []));
  });
  expect(seen).toEqual([
    ["Torva_Redmane", ""],
    ["Torva_Redmane_2", "mine"],
  ]);
});

test("a full device says so, and keeps what it holds", async ({ open }) => {
  const page = await open(PAGE);
  const devtools = await page.context().newCDPSession(page);
  // Before the first write: from then on the browser goes by the room that it found.
  await devtools.send("Storage.overrideQuotaForOrigin", { origin: new URL(page.url()).origin, quotaSize: 200_000 });
  const seen = await page.evaluate(async (portrait) => {
    const { LocalStore, blankCharacter } = library;
    const first = await LocalStore.save({ ...blankCharacter("Vex"), player: "before" });
    const refused = await LocalStore.save({ ...blankCharacter("Vex"), player: "after", portrait: portrait.repeat(8) });
    return { first, refused, kept: await LocalStore.get("Vex"), capabilities: LocalStore.capabilities() };
  }, PORTRAIT);
  expect([seen.first.code, seen.refused.code]).toEqual([null, "quota"]);
  expect(seen.refused.error).toMatch(
    /^this device has no room left to save a character \(\d+\.\d MB of \d+\.\d MB used\)\. Export a character to a file, then remove one you no longer need\.$/,
  );
  expect(seen.kept.data).toMatchObject({ player: "before" });
  expect(seen.capabilities).toMatchObject({ available: true, error: null });
});

test("a device that lets nothing be stored is not an empty one", async ({ open }) => {
  const page = await open(PAGE, {
    before: (page) => page.addInitScript(() => Object.defineProperty(globalThis, "indexedDB", { value: undefined })),
  });
  const seen = await page.evaluate(async () => {
    const { LocalStore, blankCharacter } = library;
    const [list, strict] = [await LocalStore.list(), await LocalStore.listStrict()];
    const saved = await LocalStore.save(blankCharacter("Vex"));
    const { available, error } = LocalStore.capabilities();
    return { list, strict, saved, available, error };
  });
  expect([seen.list, seen.strict, seen.available, seen.error]).toEqual([
    [],
    null,
    false,
    "this browser has no IndexedDB",
  ]);
  expect(seen.saved.error).toBe(
    "this browser will not let Kestrelon store characters on this device (this browser has no IndexedDB). A private window usually blocks it. Export your character to a file to keep it.",
  );
});

test("an older window holds the database up for as long as it is open, and no longer", async ({ open }) => {
  const old = await open("/frame.html");
  await old.evaluate(
    () =>
      new Promise<void>((done) => {
        const request = indexedDB.open("kestrelon-player", 1);
        request.onupgradeneeded = () => {
          const shelf = request.result.createObjectStore("characters", { keyPath: "id" });
          shelf.put({ id: "rook", mtime: 1, data: { id: "rook", name: "Rook" } });
        };
        request.onsuccess = () => done();
        Object.assign(globalThis, { held: request });
      }),
  );
  const page = await open(PAGE, { context: old.context() });
  const list = () => page.evaluate(async () => (await library.LocalStore.listStrict())?.map((row) => row.name) ?? null);
  expect([await list(), await list()]).toEqual([null, null]);
  expect(await page.evaluate(() => library.LocalStore.capabilities().error)).toBe(
    "another tab is holding an older version of the store open",
  );
  await old.close();
  await expect.poll(list).toEqual(["Rook"]);
  expect(await page.evaluate(() => library.LocalPacks.all())).toEqual([]);
});

test("a thousand characters with portraits are listed at once", async ({ open }) => {
  const page = await open(PAGE);
  const took = await page.evaluate(async (portrait) => {
    const { LocalStore, blankCharacter } = library;
    await Promise.all(
      Array.from({ length: 1000 }, (_, i) =>
        LocalStore.save({ ...blankCharacter(`Hero ${i}`), portrait: portrait + i }),
      ),
    );
    const began = performance.now();
    const listed = await LocalStore.list();
    return { count: listed.length, ms: performance.now() - began };
  }, PORTRAIT);
  console.log(`1,000 characters listed in ${Math.round(took.ms)} ms`);
  expect(took.count).toBe(1000);
  expect(took.ms).toBeLessThan(3000); // a third of a second when nothing else runs
});

test("a table keeps characters, and never one over another", async ({ open, table }) => {
  const page = await open(`/?key=${table.playerKey}`, { plain: true, expects: [/404 for .*id=nobody/] });
  await page.goto(new URL(PAGE, page.url()).href);
  const seen = await page.evaluate(async () => {
    const { HostedStore, blankCharacter } = library;
    const id = `Vex ${Math.random()}`;
    const vex = { ...blankCharacter("Vex"), id };
    const created = await HostedStore.create(vex);
    const again = await HostedStore.create({ ...vex, player: "second" });
    const saved = await HostedStore.save({ ...vex, _rev: created.data?.rev, player: "first" });
    const listed = await HostedStore.listStrict();
    const row = listed?.find((one) => one.id === id);
    const { status, code, error } = await HostedStore.get("nobody");
    return {
      created,
      again,
      saved,
      row,
      elsewhere: listed?.elsewhere,
      back: await HostedStore.get(id),
      none: { status, code, error },
      claimed: await HostedStore.claim(id),
      removed: await HostedStore.remove(id),
    };
  });
  expect(seen.created).toMatchObject({ ok: true, data: { rev: 1 } });
  expect(seen.again).toMatchObject({ ok: false, code: "collision", status: 409 });
  expect(seen.saved).toMatchObject({ ok: true, data: { rev: 2 } });
  expect([seen.row, seen.elsewhere]).toEqual([expect.objectContaining({ mine: true, bound: true }), 0]);
  expect(seen.back.data).toMatchObject({ player: "first", level: 1 });
  expect(seen.none).toEqual({ status: 404, code: "missing", error: "no such character on this table" });
  expect([seen.claimed.ok, seen.removed.code]).toEqual([true, "unsupported"]);
});

test("a table that answers oddly is told from an empty one", async ({ open, table }) => {
  const page = await open(`/?key=${table.playerKey}`, { expects: [/50[23] for/, /409 for/, /ERR_|for GET|for POST/] });
  await page.goto(new URL(PAGE, page.url()).href);
  const ask = () =>
    page.evaluate(async () => {
      const { HostedStore, blankCharacter } = library;
      const vex = blankCharacter("Vex");
      const saved = await HostedStore.save(vex).catch(() => "rejected");
      return {
        list: await HostedStore.list(),
        strict: await HostedStore.listStrict(),
        get: await HostedStore.get("a b"),
        saved,
        created: await HostedStore.create(vex),
      };
    });
  table.intercept(() => ({ refuse: { status: 502, body: "<h1>Bad gateway</h1>" } }));
  expect(await ask()).toMatchObject({
    list: [],
    strict: null,
    get: { code: "error", error: "the server answered 502" },
    saved: { ok: false, status: 502, code: null, data: {}, error: null },
    created: { code: "unavailable", status: 503 },
  });
  table.intercept(({ query }) => ({ refuse: { status: 409, body: { code: query.get("id") } } }));
  expect(await ask()).toMatchObject({ get: { code: "a b", status: 409 } });
  table.intercept(() => ({ lose: "request" }));
  expect(await ask()).toMatchObject({ get: { code: "offline", status: 0 }, saved: "rejected" });
});
