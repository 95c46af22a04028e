import type { Page } from "@playwright/test";
import { expect, test } from "./page";
import type { Library } from "./pages/library";

declare const library: Library;

const PAGE = "/library.html";
const SHIPPED = [
  { name: "Fireball", source: "SRD51", edition: "classic", preferred: true },
  { name: "Fireball", source: "SRD52", edition: "one" },
];
const LORE = JSON.stringify({
  name: "Dragon Lore!",
  spells: [{ name: "Fireball", source: "SRD52", edition: "one", level: 9, __pack: { id: "other", name: "Other" } }],
});

/** The catalogue's spells are two, whatever the build has. */
const shipFireballs = (page: Page) =>
  page.route("**/data/spells.json", (route) => route.fulfill({ json: { spells: SHIPPED } }));

test("a pack's rows stand before the shipped ones, and picks still mean the shipped ones", async ({ open }) => {
  const page = await open(PAGE, { before: shipFireballs });
  const seen = await page.evaluate(async (text) => {
    const l = library;
    const shipped = await l.loadSpells();
    const isSame = shipped === (await l.loadSpells());
    const revision = l.packsRevision();
    const imported = await l.importPackText(text);
    const spells = await l.loadSpells();
    const stamp = { ed: "one", source: "SRD52" } as const;
    const again = await l.importPackText(text);
    const copy = await l.importPackText(text, { onCollision: "copy" });
    const third = await l.importPackText(text, { onCollision: "copy" });
    const [first] = await l.loadSpells();
    const exported = await l.exportPack("Dragon_Lore");
    const listed = await l.listPacks();
    const ids = [...((await l.whenPacksKnown()) ?? [])];
    const removed = [await l.removePack("Dragon_Lore"), await l.removePack("never there")].map((result) => result.ok);
    return {
      isSame,
      imported,
      rose: l.packsRevision() - revision,
      names: spells.map((row) => `${row.name} ${l.originOf(row).label}`),
      found: l.findEntry(spells, "Fireball", stamp),
      mark: l.packMark(first),
      spread: { ...spells[0] },
      again,
      copy: copy.data,
      third: third.data?.id,
      exported,
      listed: listed.map((row) => row.id),
      ids,
      removed,
      unknown: l.packStillInstalled("Dragon_Lore"),
      gone: (await l.whenPacksKnown()) && l.packStillInstalled("Dragon_Lore"),
      left: (await l.loadSpells()).length,
    };
  }, LORE);
  expect(seen.isSame).toBe(true);
  expect(seen.imported).toMatchObject({
    ok: true,
    data: { id: "Dragon_Lore", name: "Dragon Lore", counts: { spells: 1 } },
  });
  expect(seen.names).toEqual(["Fireball Dragon Lore", "Fireball bundled · SRD51", "Fireball bundled · SRD52"]);
  expect(seen.found).toEqual(SHIPPED[1]);
  expect(seen.spread).not.toHaveProperty("__pack");
  expect(seen.mark).toEqual({
    text: "HOMEBREW",
    id: "Dragon_Lore",
    pack: "Dragon Lore",
    note: "Your own content, from the pack “Dragon Lore”. It is not a rules-legal entry.",
  });
  expect(seen.again).toMatchObject({
    status: 409,
    code: "collision",
    error: 'a content pack called "Dragon Lore" is already on this device. Nothing has been written.',
    data: { id: "Dragon_Lore", name: "Dragon Lore", counts: { spells: 1 } },
  });
  expect([seen.copy, seen.third]).toEqual([
    expect.objectContaining({ id: "Dragon_Lore_2", name: "Dragon Lore (copy)" }),
    "Dragon_Lore_3",
  ]);
  expect(seen.exported.data).toEqual({ name: "Dragon_Lore.json", text: expect.not.stringContaining("__pack") });
  expect(seen.listed).toEqual(["Dragon_Lore", "Dragon_Lore_2", "Dragon_Lore_3"]);
  expect(seen.ids).toHaveLength(3);
  expect([seen.removed, seen.rose, seen.unknown, seen.gone, seen.left]).toEqual([[true, true], 5, null, false, 4]);
});

test("packs that could not be read are not removed ones, and turn up with the next try", async ({ open }) => {
  const page = await open(PAGE, { before: shipFireballs });
  const seen = await page.evaluate(async (text) => {
    const l = library;
    await l.importPackText(text);
    const begin = IDBDatabase.prototype.transaction;
    IDBDatabase.prototype.transaction = () => {
      throw new Error("the disk is asleep");
    };
    const without = await l.loadSpells();
    const during = {
      count: without.length,
      isSame: without === (await l.loadSpells()),
      here: l.packStillInstalled("Dragon_Lore"),
    };
    const revision = l.packsRevision();
    IDBDatabase.prototype.transaction = begin;
    const withPack = (await l.loadSpells()).length;
    return { during, withPack, here: l.packStillInstalled("Dragon_Lore"), rose: l.packsRevision() > revision };
  }, LORE);
  expect(seen).toEqual({ during: { count: 2, isSame: true, here: null }, withPack: 3, here: true, rose: true });
});

test("a table's packs count while the app is joined, once they check out", async ({ open }) => {
  const packs = new Map<string | null, unknown>([
    [null, { packs: [{ id: "b" }, { id: "a" }, { id: "bad" }, { id: "hidden", unreadable: true }, null] }],
    ["a", { id: "a", name: "", entries: { spells: [{ name: "Ash" }] } }],
    ["b", { id: "b", name: "Bee", entries: { spells: [{ name: "Buzz" }] } }],
    ["bad", { id: "bad", name: "Bad", entries: { spells: [{ name: "X", level: "3" }] } }],
  ]);
  const asked: (string | null)[] = [];
  const page = await open(PAGE, {
    expects: [
      /\[packs\] the table content "Bad" was refused: the spell "X": `level` should be a spell level, but it holds string\./,
    ],
    before: async (page) => {
      await shipFireballs(page);
      await page.route("**/api/packs*", (route) => {
        const id = new URL(route.request().url()).searchParams.get("id");
        asked.push(id);
        return route.fulfill({ json: packs.get(id) });
      });
    },
  });
  const names = () =>
    page.evaluate(async () =>
      (await library.loadSpells()).map((row) => `${row.name} ${library.packMark(row)?.text ?? ""}`),
    );
  expect(await names()).toHaveLength(2);
  expect(asked).toEqual([]);
  await page.evaluate(() => library.setTableContent(true));
  expect(await names()).toEqual(["Ash TABLE", "Buzz TABLE", "Fireball ", "Fireball "]);
  expect(asked.sort()).toEqual(["a", "b", "bad", null]);
  const note = await page.evaluate(async () => library.packMark((await library.loadSpells())[0])?.note);
  expect(note).toBe(
    "From this table, shared by the DM out of “a”. It is not on this device and it goes when you leave the table.",
  );
});

test("a pack too deep to be stored is refused, and the store goes on", async ({ open }) => {
  const page = await open(PAGE);
  const seen = await page.evaluate(async () => {
    const deep = `${"[".repeat(200_000)}${"]".repeat(200_000)}`;
    const refused = await library.importPackText(`{"feats": [{"name": "A", "x": ${deep}}]}`);
    const sound = await library.importPackText('{"feats": [{"name": "A"}]}');
    return { refused, sound: sound.ok };
  });
  expect(seen.refused.code).toBe("invalid");
  expect(seen.refused.error).toMatch(/^that pack cannot be stored: /);
  expect(seen.sound).toBe(true);
});
