// The simulated table: players, a DM and bad luck work on a few characters in any order. When all is quiet again, every
// screen and the table must hold the same, and each coin, slot and thing as often as it was given and spent. Every third
// seed plays without a table: the windows of one device, and the characters that it keeps.
//
// `npx tsx tests/simulation/many.ts 100000` runs that many seeds on all cores.

import { blankCharacter, migrate } from "../../src/character/record";
import type { CharacterRecord } from "../../src/character/types";
import { type Device, makeWorld, type Screen, type World } from "./world";

const MINUTE = 60_000;
const GOLD_AT_START = 100_000;

/** One edit or gift. Its tag goes with it into the record, so that the record tells what it must hold. */
interface Deed {
  tag: string;
  hero: string; // whose, by a word that no other character has
  copper?: number; // what the purse is worth more
  slot?: true; // one more spent
  charge?: true; // one more spent of the hero's wand
  things?: Record<string, number>; // how many more, by name
  by?: Screen;
  isFragile?: boolean; // nothing but the window's memory had it
  isExcused?: boolean; // it may be missing
}

interface Run {
  world: World;
  isAlone: boolean; // without a table
  deeds: Map<string, Deed>;
  heroes: string[];
  lost: Set<string>; // characters that no storage had
  twice: Set<string>; // characters whose beginnings a storage could not forget: they may come back from there
  things: Map<string, { hero: string; tag: string; kind: (typeof KINDS)[number]; isUsed: boolean }>;
  asked: Map<Screen, string | null>; // which character a window was last told to open
  held: Set<string>; // characters that were with more than one device
  wrong: string[]; // what no screen should ever show
}

const wordsOf = ({ by: _, ...deed }: Deed): string => JSON.stringify(deed);
const heroOf = (c: Partial<CharacterRecord> | null | undefined): string => c?.race ?? "";
const tagsOf = (c: Partial<CharacterRecord>): string[] => Object.keys(c.res ?? {});

// ---------------------------------------------------------------- what players do

const WAND = "wand of all heroes";
const COIN_KINDS = ["pp", "gp", "ep", "sp", "cp"] as const;
const WORTH = { pp: 1000, gp: 100, ep: 50, sp: 10, cp: 1 };

const worthOf = ({ coins }: CharacterRecord): number =>
  COIN_KINDS.reduce((sum, kind) => sum + coins[kind] * WORTH[kind], 0);

const quantitiesOf = ({ inventory }: CharacterRecord): Map<string, number> => {
  const held = new Map<string, number>();
  for (const { name, qty } of inventory) held.set(name, (held.get(name) ?? 0) + qty);
  return held;
};

/** How many more of each thing there are than before. */
function changesFrom(held: Map<string, number>, c: CharacterRecord): Record<string, number> {
  const now = quantitiesOf(c);
  const names = [...new Set([...held.keys(), ...now.keys()])];
  const changes = names.map((name) => [name, (now.get(name) ?? 0) - (held.get(name) ?? 0)] as const);
  return Object.fromEntries(changes.filter(([, change]) => change));
}

/** Things that are bought: some are worn, and some hold others. */
const KINDS = [
  {},
  { type: "Shield" },
  { type: "Light Armor", base_item: "Leather Armor" },
  { type: "Heavy Armor", base_item: "Plate Armor" },
  { type: "Melee Weapon", weapon_category: "simple", dmg1: "1d6" },
] as const;

/**
 * Does one thing to the open character. Everything is tagged beforehand, as it reports itself, and what it came to is read
 * off the sheet.
 */
function edit(run: Run, screen: Screen): void {
  const { chance } = run.world;
  const c = screen.app.char;
  if (!c || screen.save.isReadOnly(c.id)) return;
  const hero = heroOf(c);
  const deed: Deed = { tag: `${hero}-${run.deeds.size}`, hero, by: screen };
  const [worth, held] = [worthOf(c), quantitiesOf(c)];
  c.res[deed.tag] = 1;
  if (!act(run, screen, c, deed)) {
    delete c.res[deed.tag];
    return;
  }
  deed.copper = worthOf(c) - worth;
  deed.things = changesFrom(held, c);
  run.deeds.set(deed.tag, deed);
  run.world.note(`${screen.name} edits ${c.id}: ${wordsOf(deed)}`);
  if (chance.is(0.2)) screen.save.markDirtySilently();
  else screen.save.markDirty();
  deed.isFragile = ![...screen.device.storage.texts.values()].some((text) => text.includes(`"${deed.tag}"`));
  deed.isExcused = deed.isFragile && !c.name; // left before it has a name, it is forgotten
}

/** What an edit does; false when there is nothing to do. */
function act(run: Run, screen: Screen, c: CharacterRecord, deed: Deed): boolean {
  const { chance } = run.world;
  const kind = chance.below(13);
  if (kind === 0) return screen.payGp(c, (1 + chance.below(5000)) / 100);
  if (kind === 1) c.coins[chance.of(COIN_KINDS)] += 1 + chance.below(50);
  else if (kind === 2) {
    if ((c.slots[0] ?? 0) >= 40) return false;
    deed.slot = true;
    c.slots[0] = (c.slots[0] ?? 0) + 1;
  } else if (kind === 3 || kind === 4) {
    // Something new: whoever has it may use it up, once.
    const name = `thing ${run.things.size}${chance.is(0.3) ? " bag" : ""}`;
    const kind = chance.of(KINDS);
    run.things.set(name, { hero: deed.hero, tag: deed.tag, kind, isUsed: false });
    screen.acquire({ name, value_gp: chance.below(2000) / 100, ...kind });
    const entry = c.inventory.at(-1);
    if (entry?.name === name) entry.qty = 1 + chance.below(3);
  } else if (kind === 5 || kind === 6) {
    const entry = ownThing(run, c);
    return !!entry && (chance.is(0.6) ? screen.undo.removeWithUndo(entry) : screen.undo.takeOne(entry));
  } else if (kind === 7) {
    const before = JSON.stringify(c.inventory);
    screen.undo.undoRemoval();
    return JSON.stringify(c.inventory) !== before;
  } else if (kind === 8) {
    const entry = chance.of(c.inventory);
    entry.equipped = !entry.equipped;
    screen.equip.applyArmorEquip(c, entry);
    screen.equip.applyWeaponEquip(c, entry);
  } else if (kind === 9) {
    const bag = chance.of(c.inventory.filter(({ name }) => name.endsWith("bag")));
    if (!bag) return false;
    const thing = chance.of(c.inventory);
    if (thing.name === WAND) return false; // it stays with its hero
    thing.inside = bag.name;
  } else if (kind === 10) {
    const wand = c.inventory.find(({ name }) => name === WAND);
    if (!wand || (wand.chargesUsed ?? 0) >= 90) return false;
    deed.charge = true;
    wand.chargesUsed = (wand.chargesUsed ?? 0) + 1;
  } else if (kind === 11) c.notes = deed.tag;
  else c.hp.cur = chance.below(30);
  return true;
}

/**
 * A thing of the open character that may be used up, given away or taken back now. Two screens that do so at once leave less
 * than nothing; that is theirs to settle.
 */
function ownThing(run: Run, c: CharacterRecord): CharacterRecord["inventory"][number] | null {
  const entry = run.world.chance.of(c.inventory);
  const thing = entry && run.things.get(entry.name);
  if (!thing || thing.isUsed || !isStored(run, thing)) return null;
  thing.isUsed = true;
  return entry;
}

/** Gives something away at the table. The player may tap again when no answer came. */
async function giveAway(run: Run, screen: Screen): Promise<void> {
  const { world } = run;
  const c = screen.app.char;
  const to = world.chance.of([...world.sheets.keys()]);
  if (!c?.name || !to || to === c.id || screen.save.isReadOnly(c.id)) return;
  const id = `t${run.deeds.size}-${world.now()}-${screen.name.replace(/\W/g, "-")}`;
  const from = c.id;
  const entry = world.chance.is(0.6) ? ownThing(run, c) : null;
  const contents = entry ? screen.contentsDeep(c.inventory, entry).map(({ name }) => ({ name })) : [];
  const inside = contents.flatMap(({ name }) => run.things.get(name) ?? []);
  if (inside.some(({ isUsed }) => isUsed)) return; // another screen is using it up
  for (const thing of inside) thing.isUsed = true;
  const body = entry
    ? { id, from, to, qty: entry.qty, item: { name: entry.name, custom: false }, contents }
    : { id, from, to, coins: { [world.chance.of(COIN_KINDS)]: 1 + world.chance.below(30) }, change: true };
  world.note(`${screen.name} gives ${JSON.stringify(body)}`);
  for (let taps = world.chance.is(0.5) ? 2 : 1; taps > 0; taps--) {
    void screen.postTransfer(body);
    await world.pass(world.chance.of([0, 300, 20_000]));
  }
}

/** Whatever the table does to a sheet is read off it, under the name that it left there. */
function watchGifts(run: Run): void {
  run.world.onGift = (before, after) => {
    const tag = after._grants?.at(-1) ?? "";
    const deed: Deed = {
      tag,
      hero: heroOf(after),
      copper: worthOf(after) - worthOf(before),
      things: changesFrom(quantitiesOf(before), after),
    };
    run.deeds.set(tag, deed);
    run.world.note(`  the table changes ${after.id}: ${wordsOf(deed)}`);
  };
}

/** Whether the table has the edit that brought a thing. */
function isStored({ world }: Run, { hero, tag }: { hero: string; tag: string }): boolean {
  return [...world.sheets.values()].some((c) => heroOf(c) === hero && tagsOf(c).includes(tag));
}

/** Makes a new record another hero, who pays for what it takes. */
function outfit(run: Run, c: CharacterRecord): void {
  c.race = `hero${run.heroes.length}`;
  c.coins.gp = GOLD_AT_START;
  c.startGear = { summary: "", key: "", cls: "", background: "", items: [], gp: 1, boughtWithGold: true };
  c.inventory.push({ name: WAND, qty: 1, equipped: false, attuned: false, note: "", item: { charges: 99 } });
  run.heroes.push(c.race);
}

function begin(run: Run, screen: Screen): void {
  screen.save.openNew();
  const c = screen.app.char;
  if (!c || heroOf(c)) return; // the player stayed with the other one
  run.asked.set(screen, null);
  outfit(run, c);
  screen.save.markDirty();
  const texts = [...screen.device.storage.texts.values()];
  if (!run.isAlone && !texts.some((text) => text.includes(`"${c.race}"`))) run.lost.add(c.race); // left before it has a name, it is forgotten
}

/** A character that a device has had at the table since an earlier evening. */
async function seat(run: Run, device: Device, name: string): Promise<void> {
  const { characters, sheets } = run.world;
  const c: CharacterRecord = structuredClone(migrate({ ...blankCharacter(name) }));
  outfit(run, c);
  const saved = await characters.save(c.id, c, device.id, true);
  if (saved.ok) sheets.set(c.id, { ...c, _rev: saved.rev });
  device.storage.texts.set("jwp_last_char", c.id);
}

// ---------------------------------------------------------------- what the DM does

async function give(run: Run): Promise<void> {
  const { world } = run;
  const { chance, sheets } = world;
  const to = chance.of([...sheets.keys()]);
  if (!to) return;
  const stored = sheets.get(to)!;
  const gid = `gift${run.deeds.size}`;
  const kind = chance.of(COIN_KINDS);
  const unused = [...run.things].filter(([name, { isUsed }]) => !isUsed && quantitiesOf(stored).has(name));
  const [taken] = chance.of(unused) ?? [];
  const roll = chance.below(10);
  let gift: object = { coins: { [kind]: 1 + chance.below(20) } };
  if (roll < 2) gift = { coins: { [kind]: -1 - chance.below(20) } };
  else if (roll < 4 && taken) {
    run.things.get(taken)!.isUsed = true;
    gift = { item: { name: taken }, qty: -1 };
  } else if (roll < 8) {
    const [name, thing] = (chance.is(0.8) && chance.of([...run.things])) || [gid];
    gift = { item: { name, ...thing?.kind }, qty: 1 + chance.below(3) };
  }
  await world.gifts.give({ to, gid, ...gift });
  if (chance.is(0.5)) world.tell({ t: "char:saved", id: to, rev: sheets.get(to)?._rev ?? 0 });
}

async function handOver(run: Run, id: string, device: string | null, isHeard = true): Promise<void> {
  const { world } = run;
  // Not before the phone that made it knows that it is there.
  const hero = heroOf(world.sheets.get(id));
  const texts = world.devices.flatMap(({ storage }) => [...storage.texts]);
  if (texts.some(([key, text]) => key.includes(":unnamed") && text.includes(`"${hero}"`))) return;
  const isUnaware = ({ app, lifecycles }: Screen) =>
    lifecycles().some(({ record, base }) => !base && heroOf(record) === hero && (record.name || record === app.char));
  if (world.devices.some(({ screens }) => screens.some(isUnaware))) return;
  // Nor does another of its windows hear of it any more, that has the same new character.
  const holder = world.devices.find((one) => one.id === world.characters.holder(id));
  if (holder && holder.screens.length > 1 && holder.id !== device) run.twice.add(hero);
  if (device && device !== holder?.id) run.held.add(id);
  const given = await world.characters.assign(id, device);
  if (!given.ok || given.before === device) return;
  if (isHeard) world.tell({ t: "char:moved", char: id }, (one) => one.id === given.before);
  world.tell({ t: "char:assigned", char: id }, (one) => one.id === device);
}

// ---------------------------------------------------------------- windows

/** What goes to the table, the device has too; and nothing goes there that is known to be refused. */
function watchSaves({ world, wrong }: Run): void {
  world.onSave = ({ device, name, heard }, { id, _rev = 0, _writes = [] }, isLast) => {
    if (!_rev) return; // a new one is only sent once the table has said which there are; much may happen until then
    const mark = _writes.at(-1) ?? "";
    const isKept = [...device.storage.texts.values()].some((text) => text.includes(`"${mark}"`));
    if (device.mood === "well" && !isKept) wrong.push(`${name} sends edits of ${id} that its device does not have`);
    if (isLast && _rev < (heard.get(id) ?? 0)) wrong.push(`${name} leaves with a save of ${id} that is too old`);
  };
}

function openScreen(run: Run, device: Device): Screen {
  if (device.mood === "refusing") device.mood = "full"; // a page that cannot read its mode plays alone
  const screen = run.world.open(device, (why, record) => {
    run.world.note(`  rescue ${device.id} ${record.id} ${why}`);
    const isUnchanged = run.world.sheets.get(record.id)?._rev === record._rev;
    if (why.includes("merged with the newer sheet. Write your copy") && isUnchanged)
      run.wrong.push(`${record.id} has not changed, but: ${why}`);
    if (why.includes("another player") && !run.held.has(record.id))
      run.wrong.push(`nobody else has ${record.id}, but: ${why}`);
    // Written to a file, it is the player's to bring back.
    for (const tag of tagsOf(record)) excuse(run, tag);
    run.lost.add(heroOf(record));
  });
  screen.app.onBus((msg) => {
    if (msg.t === "char:saved") screen.heard.set(msg.id, Math.max(msg.rev, screen.heard.get(msg.id) ?? 0));
    if (msg.t === "item:grant") screen.applyGrant(msg);
    if (msg.t === "char:moved" && msg.char === screen.app.char?.id) letGo(run, screen);
    if (msg.t === "char:assigned") ask(run, screen, msg.char);
  });
  let shown: object | null = null;
  screen.app.onChar((c, why) => {
    const asked = run.asked.get(screen);
    if (c && c !== shown && why === "load" && c.id !== asked) run.wrong.push(`${c.id} opened in place of ${asked}`);
    shown = c;
  });
  const wanted = device.storage.texts.get("jwp_last_char");
  const isUnfinished = wanted?.startsWith("unnamed");
  // One unfinished character in two windows becomes two: that is as it is meant.
  const isElsewhere = device.screens.some((one) => one !== screen && one.app.char?.id === wanted);
  if (wanted && !(isUnfinished && isElsewhere && !run.isAlone)) ask(run, screen, wanted);
  return screen;
}

function ask(run: Run, screen: Screen, id: string): void {
  run.asked.set(screen, id);
  void screen.save.loadCharacter(id);
}

function excuse(run: Run, tag: string): void {
  const deed = run.deeds.get(tag);
  if (deed) deed.isExcused = true;
}

/** As the chooser does when the DM has moved the open character. What no storage has is offered as a file. */
function letGo(run: Run, screen: Screen): void {
  const { app, save } = screen;
  const left = app.char;
  if (!left) return;
  for (const tag of tagsOf(left)) if (run.deeds.get(tag)?.isFragile) excuse(run, tag);
  save.markReadOnly(left.id);
  save.setCharacter(null, "moved");
  run.asked.set(screen, null);
}

/** Edits that were in no storage go with the window's memory. A device without a table has them with the last save. */
function close(run: Run, screen: Screen, isSaved = false): void {
  screen.close();
  const isKept = (deed: Deed) => run.isAlone && ((isSaved && screen.device.mood === "well") || isStored(run, deed));
  for (const deed of run.deeds.values())
    if (deed.by === screen && deed.isFragile && !isKept(deed)) deed.isExcused = true;
  const { devices } = run.world;
  const kept = devices.flatMap(({ storage }) => [...storage.texts.values()]).join();
  const open = devices.flatMap(({ screens }) => screens.map(({ app }) => heroOf(app.char)));
  const stored = [...run.world.sheets.values()].map(heroOf);
  for (const hero of run.heroes)
    if (!kept.includes(`"${hero}"`) && ![...open, ...stored].includes(hero)) run.lost.add(hero);
}

async function step(run: Run): Promise<void> {
  const { world } = run;
  const { chance, devices } = world;
  const device = chance.of(devices);
  const screen = device.screens.length ? chance.of(device.screens) : openScreen(run, device);
  const { isAlone } = run;
  const roll = chance.below(100);
  if (roll >= 55)
    world.note(`${screen.name} (${screen.app.char?.id}${screen.isFrozen ? ", frozen" : ""}) step ${roll}`);
  if (roll < 6 && !isAlone) {
    if (!screen.isFrozen) await giveAway(run, screen);
  } else if (roll < 55) {
    if (!screen.isFrozen) edit(run, screen);
  } else if (roll < 60) void screen.save.saveNow();
  else if (roll < 66) await (isAlone ? world.pass(10) : give(run));
  else if (roll < 70) {
    close(run, screen);
    if (chance.is(0.8)) openScreen(run, device);
  } else if (roll < 74) {
    const isHeard = !screen.isFrozen;
    if (isHeard) {
      screen.happen("pagehide");
      void screen.save.saveNow();
    }
    close(run, screen, isHeard);
    openScreen(run, device);
  } else if (roll < 78) screen.happen("visibilitychange", "document");
  else if (roll < 80) {
    // A page that is left for another may come back as it was.
    if (!screen.isFrozen && chance.is(0.5)) {
      screen.leave();
    } else {
      screen.freeze(!screen.isFrozen);
    }
  } else if (roll < 84) {
    const rows = world.characters.list(device.id).characters.filter((row) => row.mine);
    const ids = isAlone ? [...world.sheets.keys()] : rows.map(({ id }) => id);
    if (ids.length && !screen.isFrozen) ask(run, screen, chance.of(ids));
  } else if (roll < 86) {
    if (run.heroes.length < 5 && !screen.isFrozen) begin(run, screen);
    // Some think better of it, and go back to one that they had left.
    const left = [...world.sheets.keys()].filter((id) => id.startsWith("unnamed"));
    if (left.length && !screen.isFrozen && chance.is(0.3)) ask(run, screen, chance.of(left));
  } else if (roll < 89) {
    // Two names for one new character, given in two windows at once, make two characters.
    const c = screen.isFrozen ? null : screen.app.char;
    if (c && !(c.name && c.id.startsWith("unnamed")))
      void screen.nameCharacter(chance.of(["Ana", "Bea", "Ömer", "名"]));
  } else if (roll < 91) {
    const id = chance.of([...world.sheets.keys()]);
    // A phone may miss that its character has gone, and save on.
    if (id && !isAlone) await handOver(run, id, chance.is(0.4) ? null : chance.of(devices).id, chance.is(0.5));
  } else if (roll < 93) {
    if (device.screens.length < 2) openScreen(run, device);
  } else if (roll < 95) {
    device.mood = device.mood === "well" ? chance.of(["short", "full", "refusing"]) : "well";
    for (const [key, text] of device.storage.texts)
      for (const hero of run.heroes) if (key.includes(":unnamed") && text.includes(`"${hero}"`)) run.twice.add(hero);
  } else if (roll < 97) world.link(device, !device.isLinked);
  else world.wire = chance.of(["good", "poor", "no saves"]);
  await world.pass(chance.of([0, 0, 50, 300, 1000, 5000]));
}

// ---------------------------------------------------------------- when all is quiet

/** Without a table: a save that the device refused goes with the next edit, and every character gets its name. */
async function settleAlone(run: Run, device: Device): Promise<void> {
  const { world } = run;
  if (!device.screens.length) openScreen(run, device);
  await world.pass(MINUTE);
  for (const { save } of device.screens) {
    if (save.hasUnsavedEdits()) save.markDirty();
    await world.pass(MINUTE);
  }
  const [screen] = device.screens;
  for (const id of [...world.sheets.keys()].filter((one) => one.startsWith("unnamed"))) {
    ask(run, screen!, id);
    await world.pass(MINUTE);
    void screen!.nameCharacter("Zoe");
    await world.pass(MINUTE);
  }
  // What a window left as it went is stored by whoever reads next.
  void screen!.app.store.list();
  await world.pass(MINUTE);
}

/** With the table back for minutes, what can be saved has been, without another edit. */
async function checkNothingWaits({ world, wrong }: Run, device: Device): Promise<void> {
  const { id, storage, screens } = device;
  for (const { app, save } of screens) {
    const c = app.char;
    const isOurs = c?.name && !save.isReadOnly(c.id) && world.characters.holder(c.id) === id;
    if (isOurs && save.hasUnsavedEdits()) wrong.push(`${id} still has unsaved edits of ${c.id}`);
  }
  // What a window left that has gone is taken up with the next link; but not while another has it without its name.
  const unnamed = screens.flatMap(({ lifecycles }) => lifecycles().filter(({ record }) => !record.name));
  world.link(device, false);
  world.link(device, true);
  await world.pass(MINUTE);
  for (const [key, text] of storage.texts) {
    const { data } = JSON.parse(key.includes(":unnamed") ? text : '{"data":{}}');
    if (data.name && !unnamed.some(({ record }) => heroOf(record) === heroOf(data)))
      wrong.push(`a character with a name waits on ${id}`);
  }
}

async function settle(run: Run): Promise<void> {
  const { world } = run;
  const { devices, characters } = world;
  world.wire = "good";
  world.leaving = 1;
  for (const device of devices) {
    device.mood = "well";
    world.link(device, true);
    for (const screen of device.screens) screen.freeze(false);
  }
  await world.pass(2 * MINUTE);
  if (run.isAlone) return settleAlone(run, devices[0]!);
  for (const device of devices) {
    const screen = device.screens[0] ?? openScreen(run, device);
    await world.pass(MINUTE);
    await checkNothingWaits(run, device);
    // Unfinished characters get their names, the open one and those that wait on the device.
    const waiting = () => [...device.storage.texts.keys()].find((key) => key.startsWith("jwp_device_copy:unnamed"));
    for (let id: string | undefined = "", rounds = 0; id !== undefined && rounds < 9; rounds++) {
      if (id) ask(run, screen, id);
      await world.pass(MINUTE);
      for (const { app, nameCharacter } of device.screens) {
        if (app.char && !app.char.name) void nameCharacter("Zoe");
        await world.pass(2 * MINUTE);
      }
      id = waiting()?.slice("jwp_device_copy:".length).split("\n")[0];
    }
  }
  // A device that still has edits of a character gets it back to send them, from whichever window has them.
  for (const device of devices) {
    for (const id of world.sheets.keys()) {
      await handOver(run, id, device.id);
      if (characters.holder(id) !== device.id) run.wrong.push(`${id} did not come to ${device.id}`);
      await world.pass(1000);
      for (const screen of device.screens) {
        ask(run, screen, id);
        await world.pass(MINUTE);
      }
      await world.pass(MINUTE);
    }
  }
}

const plain = (c: unknown): unknown => {
  if (Array.isArray(c)) return c.map(plain);
  if (typeof c !== "object" || c === null) return c;
  const fields = Object.entries(c).filter(([, value]) => value !== undefined);
  return Object.fromEntries(fields.sort(([a], [b]) => (a < b ? -1 : 1)).map(([key, value]) => [key, plain(value)]));
};
const textOf = (c: object): string => JSON.stringify(plain(c));

/** Whether what is marked as worn and held is what the sheet counts. */
function isDressed({ armor, shield, weapons = [], inventory }: CharacterRecord): boolean {
  const on = inventory.filter(({ equipped }) => equipped);
  const suits = on.flatMap(({ item }) => (item.base_item ? [item.base_item.split(" ")[0]!.toLowerCase()] : []));
  const shields = on.filter(({ item }) => item.type === "Shield");
  const held = on.filter(({ item }) => item.weapon_category).map(({ name }) => name);
  const rows = weapons.map(({ name }) => name);
  return (
    `${suits}` === `${armor === "none" ? [] : armor}` &&
    shields.length === (shield ? 1 : 0) &&
    `${held.sort()}` === `${rows.sort()}`
  );
}

/** What is wrong, in words; empty when every screen, every copy and the table agree with what was done. */
function faults(run: Run): string[] {
  const { world, deeds, heroes } = run;
  const found: string[] = [...new Set(run.wrong)];
  const stored = [...world.sheets.values()];
  for (const { app, device } of world.devices.flatMap(({ screens }) => screens)) {
    const c = app.char;
    const there = stored.find((one) => one.id === c?.id);
    const differ = (key: string) => textOf({ is: c?.[key as "id"] }) !== textOf({ is: there?.[key as "id"] });
    const fields = c && there ? Object.keys({ ...there, ...c }).filter(differ) : [];
    // On the device a page that came back may have written the same twice, and know only of the first.
    if (run.isAlone && `${fields}` === "_rev") continue;
    if (fields.length) found.push(`${device.id} shows other ${fields} of ${c?.id} than the table has`);
  }
  for (const hero of heroes) {
    const own = stored.filter((c) => heroOf(c) === hero);
    const [c] = own;
    if (!c && run.lost.has(hero)) continue;
    if (own.length > 1 && run.twice.has(hero)) continue;
    if (own.length !== 1 || !c) {
      found.push(`${hero} is there ${own.length} times: ${own.map(({ id }) => id)}`);
      continue;
    }
    const tags = new Set([...tagsOf(c), ...(c._grants ?? [])]);
    const strange = tagsOf(c).filter((tag) => deeds.get(tag)?.hero !== hero);
    if (strange.length) found.push(`${hero} has edits of another: ${strange}`);
    const due = [...deeds.values()].filter((deed) => deed.hero === hero);
    const missing = due.filter(({ tag, isExcused }) => !isExcused && !tags.has(tag));
    if (missing.length) found.push(`${hero} lacks ${missing.map(wordsOf)}`);
    const done = due.filter(({ tag }) => tags.has(tag));
    const sum = (of: (deed: Deed) => number) => done.reduce((total, deed) => total + of(deed), 0);
    const check = (what: string, is: number, should: number) => {
      if (is !== should) found.push(`${hero} has ${is} ${what} in place of ${should}`);
    };
    check("copper", worthOf(c), GOLD_AT_START * WORTH.gp + sum((deed) => deed.copper ?? 0));
    check(
      "slots spent",
      c.slots[0] ?? 0,
      sum((deed) => (deed.slot ? 1 : 0)),
    );
    check(
      "charges spent",
      c.inventory.find(({ name }) => name === WAND)?.chargesUsed ?? 0,
      sum((deed) => (deed.charge ? 1 : 0)),
    );
    if (!isDressed(c)) found.push(`${hero} wears something else than its sheet`);
    const held = quantitiesOf(c);
    for (const thing of new Set([...held.keys(), ...done.flatMap(({ things }) => Object.keys(things ?? {}))]))
      if (thing !== WAND)
        check(
          thing,
          held.get(thing) ?? 0,
          sum((deed) => deed.things?.[thing] ?? 0),
        );
  }
  return found;
}

/** Runs one seed; answers what went wrong. */
export async function simulate(
  seed: number,
  steps = 300,
  log?: string[],
  look?: (run: Run) => void,
): Promise<string[]> {
  const isAlone = seed % 3 === 0;
  const world = await makeWorld(seed, isAlone ? 1 : 2, log);
  for (const { storage } of world.devices) storage.texts.set("jwp_mode", isAlone ? "local" : "hosted");
  const run: Run = {
    world,
    isAlone,
    deeds: new Map(),
    heroes: [],
    lost: new Set(),
    twice: new Set(),
    things: new Map(),
    asked: new Map(),
    held: new Set(),
    wrong: [],
  };
  watchSaves(run);
  watchGifts(run);
  if (isAlone) begin(run, openScreen(run, world.devices[0]!));
  else for (const [i, device] of world.devices.entries()) await seat(run, device, ["Ida", "Jon"][i]!);
  for (let i = 0; i < steps; i++) await step(run);
  await settle(run);
  look?.(run);
  return faults(run);
}
