import { expect, test } from "vitest";
import { simulate } from "./run";
import { makeWorld, type Screen } from "./world";

// SEED=n runs that one alone.
const only = Number(process.env.SEED);
const seeds = only ? [only] : Array.from({ length: 300 }, (_, i) => i + 1);

test.each(seeds)("no edit is lost, none counts twice, no character is written over another: seed %i", async (seed) => {
  expect(await simulate(seed, 150)).toEqual([]);
});

/** A table with one phone, which has just made the character Ana, alone or at the table. */
async function withAna(seed: number, mode: "local" | "hosted") {
  const world = await makeWorld(seed, 1);
  const phone = world.devices[0]!;
  phone.storage.texts.set("jwp_mode", mode);
  const screen = world.open(phone, () => {});
  await world.pass(1000);
  screen.save.openNew();
  void screen.nameCharacter("Ana");
  await world.pass(5000);
  return { world, phone, screen };
}

const earn = ({ app, save }: Screen, gp: number) => {
  if (app.char) app.char.coins.gp += gp;
  save.markDirty();
};

test("two windows that start from one copy without its base both keep their edits", async () => {
  for (let seed = 1; seed <= 8; seed++) {
    const { world, phone, screen: first } = await withAna(seed, "hosted");
    phone.mood = "short";
    earn(first, 100);
    await world.pass(5000);

    world.link(phone, false);
    const second = world.open(phone, () => {});
    void second.save.loadCharacter("Ana");
    await world.pass(9000);
    earn(second, 1);
    earn(first, 10);
    await world.pass(1000);
    world.link(phone, true);
    await world.pass(120_000);
    expect(world.sheets.get("Ana")?.coins.gp, `seed ${seed}`).toBe(111);
  }
});

test.each(["well", "short"] as const)(
  "a page that closes loses neither its last edit nor what another window has saved: storage %s",
  async (mood) => {
    for (let seed = 1; seed <= 8; seed++) {
      const { world, phone, screen: first } = await withAna(seed, "local");
      const gold = () => world.sheets.get("Ana")?.coins.gp ?? 0;
      const second = world.open(phone, () => {});
      void second.save.loadCharacter("Ana");
      await world.pass(5000);
      phone.mood = mood;
      earn(first, 100);
      await world.pass(500);
      earn(second, 1);
      while (gold() < 100) await world.pass(1);
      await world.pass(seed % 8); // it may not have heard of that yet
      second.happen("pagehide");
      second.close();
      await world.pass(5000);
      // Without room where a page can write at once, its edit hangs on the database: some drop a last write, and all do while
      // they read something for the page. What the other has saved is there in any case.
      const mayBeLost = mood === "short" && (seed % 2 === 1 || seed === 2);
      expect(mayBeLost ? [100, 101] : [101], `seed ${seed}`).toContain(gold());
    }
  },
);

test("an edit that a page left beside the characters is there as its own opens again", async () => {
  const { world, phone, screen: first } = await withAna(2, "local");
  phone.mood = "short";
  first.app.char!.coins.gp += 10;
  first.save.markDirty();
  first.happen("pagehide");
  first.close();
  await world.pass(100);
  const second = world.open(phone, () => {});
  void second.save.loadCharacter("Ana");
  await world.pass(5000);
  expect(second.app.char?.coins.gp).toBe(10);
});

test.each(["well", "full"] as const)(
  "a new character is one, also when its page was left and came back before it was stored: storage %s",
  async (mood) => {
    for (let seed = 1; seed <= 60; seed++) {
      const { world, phone, screen } = await withAna(seed, "local");
      phone.mood = mood;
      screen.save.openNew();
      screen.app.char!.race = "Elf";
      screen.save.markDirty();
      await world.pass((mood === "full" ? 1000 : 0) + (seed % 4));
      screen.leave();
      if (mood === "full") await world.pass(300);
      screen.freeze(false);
      void screen.nameCharacter("Bea");
      await world.pass(5000);
      phone.mood = "well";
      screen.save.markDirty();
      await world.pass(5000);
      expect([...world.sheets.keys()], `seed ${seed}`).toEqual(["Ana", "Bea"]);
    }
  },
);

test("a page that closes while a save is under way loses neither that nor what came after", async () => {
  for (let seed = 1; seed <= 8; seed++) {
    const { world, phone, screen } = await withAna(seed, "local");
    earn(screen, 10);
    await world.pass(899 + (seed % 4)); // it is saved after 900
    earn(screen, 1);
    if (seed > 4) screen.save.openNew(); // which leaves her, and looks what other characters there are
    screen.happen("pagehide");
    screen.close();
    void world.open(phone, () => {}).save.loadCharacter("Ana"); // which makes up for what the browser dropped
    await world.pass(5000);
    expect(world.sheets.get("Ana")?.coins.gp, `seed ${seed}`).toBe(11);
  }
});

test("a table that refuses a save may have taken the same from the page's last word", async () => {
  for (let seed = 1; seed <= 8; seed++) {
    const { world, screen } = await withAna(seed, "hosted");

    const { save } = world.characters;
    world.characters.save = async () => {
      world.characters.save = save;
      return { ok: false, status: 409, code: "full", error: "no room" };
    };
    earn(screen, 100);
    await world.pass(901); // its save is out
    screen.leave();
    await world.pass(5000);
    screen.freeze(false); // it is back, and hears of the refusal
    await world.pass(1000);
    earn(screen, 1);
    await world.pass(60_000);
    expect(world.sheets.get("Ana")?.coins.gp, `seed ${seed}`).toBe(101);
  }
});

test("edits refused while the DM had released the character go out once it is opened again, even offline", async () => {
  const { world, phone, screen } = await withAna(1, "hosted");

  world.link(phone, false);
  screen.app.char!.coins.gp += 100;
  screen.save.markDirty();
  screen.save.openNew();
  await world.characters.assign("Ana", null);
  world.link(phone, true);
  await world.pass(9000);

  world.link(phone, false);
  void screen.save.loadCharacter("Ana");
  await world.pass(9000);
  expect(screen.app.char?.coins.gp).toBe(100);
  world.link(phone, true);
  await world.pass(60_000);
  expect(world.sheets.get("Ana")?.coins.gp).toBe(100);
});

test("what the table gave and the player used up stays used up, however often the page is reloaded without network", async () => {
  const { world, phone, screen: first } = await withAna(1, "hosted");
  phone.mood = "short"; // its copies tell only by their oldest state how new they are
  world.wire = "no saves";
  earn(first, 1);
  await world.pass(1000);
  let last = world.open(phone, () => {});
  last.app.bus.on((msg) => msg.t === "item:grant" && last.applyGrant(msg));
  void last.save.loadCharacter("Ana");
  await world.pass(5000);
  first.save.openNew(); // so that it hears of no gift for her
  await world.gifts.give({ to: "Ana", gid: "rope", item: { name: "Rope" }, qty: 3 });
  await world.pass(5000);
  expect(last.app.char?.inventory).toMatchObject([{ name: "Rope", qty: 3 }]);

  world.link(phone, false);
  last.app.char!.inventory = [];
  last.save.markDirty();
  await world.pass(1000);
  for (let reload = 0; reload < 2; reload++) {
    last.happen("pagehide");
    last.close();
    void first.save.loadCharacter("Ana");
    await world.pass(1000);
    earn(first, 1);
    last = world.open(phone, () => {});
    void last.save.loadCharacter("Ana");
    await world.pass(5000);
  }
  world.wire = "good";
  world.link(phone, true);
  await world.pass(120_000);
  expect(world.sheets.get("Ana")).toMatchObject({ inventory: [], coins: { gp: 3 } });
});
