// A simulated fight: three players and a DM with two windows at one table, over a bad wire, while any page may be reloaded at
// any moment. When all is quiet again, what every phone believes has to stand on the board exactly once, and both windows of
// the DM have to show the same.
//
// `npx tsx tests/simulation/many.ts fight 100000` runs that many seeds on all cores.
import { join } from "node:path";
import { callRest } from "../../../src/apps/cockpit/ask";
import type { Desk } from "../../../src/apps/cockpit/desk";
import { walk } from "../../../src/apps/cockpit/judge";
import { undoable } from "../../../src/apps/cockpit/ledger";
import { rolledSeats } from "../../../src/apps/cockpit/prompts";
import { libraryOf, weapon } from "../../../src/apps/cockpit/table.fixture";
import { callInitiative, creatureSeats, endFight, nextTurn, startFight } from "../../../src/apps/cockpit/turns";
import type { Hero } from "../../../src/apps/cockpit/types";
import type { CharacterRecord } from "../../../src/character/types";
import { needsTarget } from "../../../src/combat/rules";
import type { Turn } from "../../../src/core/board/types";
import type { MessageOf } from "../../../src/core/bus/types";
import { scores } from "../../../src/rules/sheet.fixture";
import { assemble } from "../../../tools/data/files";
import { type Device, type Office, openOffice, type Page } from "./office";
import { openPhone, type Phone, type Result } from "./phone";

const { hero, beast } = libraryOf(assemble(join(import.meta.dirname, "../../../content")));

const HP = 900;
const HP_AT_START = 500;
const spells = (prepared: string[]) => ({ cantrips: [], prepared, known: [] }) as never;
const bow = weapon("Shortbow", "1d6", "piercing", { cat: "simple", ranged: true, range: "80/320" });
const mace = weapon("Mace", "1d6", "bludgeoning", { cat: "simple" });

/** With slots for a long evening. */
const rich = (one: Hero): Hero => ({
  ...one,
  options: JSON.parse(JSON.stringify(one.options).replaceAll("[4,3,2,0,", "[99,99,99,0,")),
});

const PARTY: readonly Hero[] = [
  hero("Mira", "Rogue", 5, { base: scores(10, 18, 14, 10, 10, 10), weapons: [bow, mace] }),
  hero("Tam", "Wizard", 5, {
    base: scores(8, 14, 14, 18, 10, 10),
    spells: spells(["Shield", "Fireball"]),
    weapons: [mace],
  }),
  hero("Bran", "Cleric", 5, {
    base: scores(14, 10, 14, 10, 18, 10),
    spells: spells(["Bless", "Healing Word"]),
    weapons: [mace],
  }),
].map(rich);
const GOBLIN = beast("Goblin Warrior");
const GOBLINS = ["g1", "g2", "g3"];

/** A character as the DM's window has it. What is stored changes only its numbers, never what it can do. */
function heroOf(ch: CharacterRecord): Hero {
  const { sheet, options } = PARTY.find((one) => one.ch.id === ch.id)!;
  return { ch, sheet: { ...sheet, hpCur: ch.hp.cur ?? 0, hpMax: HP }, options };
}

interface Player {
  hero: Hero;
  device: Device;
  page: Page;
  phone: Phone;
  saving: boolean;
  unsaved: CharacterRecord | null;
}

interface Window {
  device: Device;
  page: Page;
  desk: Desk;
}

interface Run {
  office: Office;
  players: Player[];
  windows: Window[];
  results: Map<string, Result & { charId: string }>;
  notes: Map<string, MessageOf<"hit:note">>; // every hit and heal that a desk has sent
  blows: number; // attacks on players that a desk has accepted
  turns: Map<string, { rev: number; turn: Turn }>; // by round and place in the order, as a desk last left them
  gone: Set<Page>;
}

// ---------------------------------------------------------------- pages

function openPlayer(run: Run, player: Player): void {
  const { office } = run;
  const { chance, now } = office;
  const charId = player.hero.ch.id;
  const page = office.open(player.device);
  player.page = page;
  const save = async () => {
    if (player.saving) return;
    player.saving = true;
    for (let ch = player.unsaved; ch; ch = player.unsaved) {
      player.unsaved = null;
      if (!(await office.saveSheet(charId, ch, player.device))) player.unsaved ??= ch;
      await new Promise<void>((done) => void office.later(200, done));
    }
    player.saving = false;
  };
  player.phone = openPhone({
    hero: { ...player.hero, ch: { ...player.hero.ch, hp: { ...player.hero.ch.hp, cur: HP_AT_START } } },
    bus: page.bus,
    texts: player.device.texts,
    chance,
    now,
    later: page.later,
    save: (ch) => {
      player.unsaved = structuredClone(ch);
      void save();
    },
    onResult: (result) => {
      office.note(`${charId}: ${result.id} is ${result.state} ${JSON.stringify(result.results)}`);
      run.results.set(result.id, { ...result, charId });
    },
  });
}

function openWindow(run: Run, window: Pick<Window, "device">): Window {
  const { office } = run;
  const { createDesk, createMirror, createSession, createSheets, mergeLedgers } = office.modules;
  const page = office.open(window.device);
  const { texts } = window.device;
  const storage = {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => void texts.set(key, text),
    removeItem: (key: string) => void texts.delete(key),
  };
  const session = createSession({
    isServed: true,
    fetch: page.ask,
    after: page.later,
    onHide: page.onLeave,
    mirror: createMirror(() => storage as unknown as Storage),
    paintBar: () => {},
  });
  const section = session.section("cockpit", "cockpit", { merge: mergeLedgers });
  session.setCid(page.cid);
  session.expectWrites();
  const sheets = createSheets({
    read: async (id) => {
      const answer = await page.ask(`/api/characters?id=${id}`).catch(() => null);
      return answer?.ok ? { ok: true, ch: await answer.json() } : { ok: false, error: "not read" };
    },
    after: page.later,
    hero: async (ch) => heroOf(ch),
    spells: async () => [],
    monsters: async () => [GOBLIN.row],
  });
  const desk = createDesk({
    win: window.device.name,
    bus: page.bus,
    section,
    sheets,
    die: (sides) => 1 + office.chance.below(sides),
    now: office.now,
    after: page.later,
    onChange: () => {},
  });
  page.bus.on((msg, { local }) => {
    if (msg.t === "session:updated") void session.noteRev(msg.rev, msg.sections);
    if (!local) return;
    if (msg.t === "hit:note") run.notes.set(msg.id, msg);
    if (msg.t !== "combat:set" || !msg.combat?.turn) return;
    const { round, turnIdx, turn, rev = 0 } = msg.combat;
    const key = `${round}:${turnIdx}`;
    if (rev >= (run.turns.get(key)?.rev ?? 0)) run.turns.set(key, { rev, turn });
  });
  page.onLeave(desk.stop);
  desk.start();
  return Object.assign(window, { page, desk });
}

/** A reload: some pages can still say goodbye. */
function reload(run: Run, page: Page, open: () => void): void {
  const { chance } = run.office;
  if (run.gone.has(page)) return;
  run.gone.add(page);
  if (chance.is(0.5)) page.leave();
  page.close();
  run.office.later(chance.below(6000), open);
}

// ---------------------------------------------------------------- what people do

function play(run: Run, { hero: { ch, options }, phone }: Player): void {
  const { chance } = run.office;
  const roll = chance.below(100);
  const own = phone.board.minis.find(({ id }) => id === `pc:${ch.id}`);
  if (!own || roll < 15) phone.deal();
  else if (phone.isWaiting()) {
    if (roll < 25) phone.withdraw();
    else phone.retry();
  } else if (roll < 30) phone.move({ x: own.gx + chance.below(5) - 2, y: own.gy + chance.below(5) - 2 });
  else if (roll < 35) phone.undoMove();
  else if (roll < 38) phone.endTurn();
  else {
    const wanted = chance.is(0.8) ? /^(?:w:[01]|s:)/ : /^std:(?:dodge|dash|disengage)/;
    const opt = chance.of(options.filter(({ id, slot }) => slot !== "reaction" && wanted.test(id)));
    const target = opt.kind === "attack" || opt.kind === "save" ? chance.of(GOBLINS) : `pc:${chance.of(PARTY).ch.id}`;
    const there = phone.board.minis.find(({ id }) => id === target);
    const area = opt.area && there ? { gx: there.gx, gy: there.gy, rot: 0 } : null;
    const level = opt.cost && "slot" in opt.cost ? (opt.cost.level ?? 1) : 0;
    const isSent = phone.act(opt, area || !needsTarget(opt) ? [] : [target], area, level);
    if (!isSent && chance.is(0.3)) phone.endTurn();
  }
}

const dieOf =
  ({ chance }: Office) =>
  (sides: number) =>
    1 + chance.below(sides);

/** What waits for the DM's word. */
function judge(run: Run, desk: Desk): void {
  const { chance } = run.office;
  for (const { act, needs } of desk.pending()) {
    const need = needs.find(({ from }) => from === "dm");
    if (need) desk.fill(act.id, need.at, { [need.what]: need.what === "hit" ? chance.is(0.5) : null });
    if (act.state !== "offered") continue;
    if (chance.is(0.5)) desk.refuse(act.id, "no");
    else if (!desk.takeUp(act.id)) run.blows++;
  }
}

function direct(run: Run): void {
  const { office, windows } = run;
  const { chance } = office;
  const { desk, page } = chance.of(windows);
  if (run.gone.has(page)) return; // nobody can press anything there
  if (chance.is(0.2)) desk.touch();
  if (!desk.leads()) return;
  const { combat, minis } = desk.board;
  judge(run, desk);
  // What a goblin did, the DM may take back. A hit that was taken by then is made good.
  const last = undoable(desk.ledger);
  const isTaken = last?.told?.some((note) => desk.ledger.prompts.some(({ id, took }) => id === note.id && took));
  const isGoblins = last && (!last.acts || last.told) && /^g\d(?:[,:]| moves)/.test(last.text);
  if (isGoblins && chance.is(isTaken ? 0.7 : 0.1)) desk.undo(last.id);
  const mini = minis.find(({ id }) => id === combat?.order[combat.turnIdx]?.miniId);
  if (!combat || !mini) return;
  const roll = chance.below(100);
  const isHero = mini.id.startsWith("pc:");
  if (isHero ? roll < 15 : roll < 40) {
    desk.commit(nextTurn(desk.scene(), dieOf(office), office.now()));
  } else if (!isHero && roll < 80) {
    const opt = chance.of(GOBLIN.options.filter(({ id, kind }) => kind === "attack" && id.startsWith("m:")));
    const struck = chance.of(run.players);
    if (!desk.use({ by: mini.id, opt, targets: [`pc:${struck.hero.ch.id}`], area: null })) run.blows++;
    if (chance.is(0.5)) office.later(500, () => run.gone.has(struck.page) || struck.phone.deal());
  } else if (!isHero) {
    const to = { x: mini.gx + chance.below(7) - 3, y: mini.gy + chance.below(7) - 3 };
    const walked = walk({ id: "", charId: null, by: mini.id, ...to, difficult: false }, desk.scene(), office.now());
    if (typeof walked !== "string") desk.commit(walked);
  }
}

/** The DM finds that somebody had cover. A creature's blow may be on its way to a sheet already. */
function reconsider({ office: { chance }, windows, gone }: Run): void {
  for (const { desk, page } of windows)
    if (!gone.has(page) && desk.changeable()?.act.charId) desk.anew(0, { cover: chance.of([0, 2, 5]) });
}

async function step(run: Run): Promise<void> {
  const { office, players, windows } = run;
  const { chance } = office;
  if (chance.is(0.2)) reconsider(run);
  const roll = chance.below(100);
  if (roll < 85) {
    // Mostly whoever's turn it is.
    const { combat } = office.board;
    const charId = combat?.order[combat.turnIdx]?.charId;
    const player = players.find(({ hero: { ch } }) => ch.id === charId);
    if (chance.is(0.3)) chance.of(players).phone.deal();
    if (!player || !chance.is(0.8)) direct(run);
    else if (!run.gone.has(player.page)) play(run, player);
  } else if (roll < 88) {
    const player = chance.of(players);
    office.note(`${player.device.name} is reloaded`);
    reload(run, player.page, () => openPlayer(run, player));
  } else if (roll < 92) {
    const window = chance.of(windows);
    office.note(`${window.device.name} is reloaded`);
    reload(run, window.page, () => openWindow(run, window));
  } else if (roll < 96) {
    const { page } = chance.of([...players, ...windows]);
    if (page.bus.linkState() === "up") page.breakOff(chance.below(12_000));
  } else
    office.wire = chance.of([
      { lost: 0, slowMs: 30 },
      { lost: 0.1, slowMs: 100 },
      { lost: 0.2, slowMs: 1500 },
    ]);
  await office.pass(chance.of([0, 20, 200, 1000, 4000]));
}

// ---------------------------------------------------------------- beginning and end

async function begin(run: Run): Promise<void> {
  const { office, players, windows } = run;
  const [first, second] = windows;
  openWindow(run, first!);
  for (const { hero: one, device } of players) {
    const ch = structuredClone(one.ch);
    ch.hp.cur = HP_AT_START;
    await office.saveSheet(ch.id, ch, device);
  }
  await office.pass(5000);
  openWindow(run, second!);
  for (const player of players) openPlayer(run, player);
  const { desk } = first!;
  const place = (id: string, name: string, i: number, more: object) => {
    const mini = {
      id,
      name,
      cells: 1 as const,
      color: "#888888",
      gx: 0.5 + 4 * (i % 3),
      gy: id.startsWith("pc:") ? 3.5 : 0.5,
      ...more,
    };
    return { t: "mini:add" as const, mini };
  };
  const hp = { hp: 999, maxHp: 999, monster: GOBLIN.row.name };
  const said = desk.commit({
    board: [
      ...PARTY.map(({ ch }, i) => place(`pc:${ch.id}`, ch.id, i, {})),
      ...GOBLINS.map((id, i) => place(id, id, i, hp)),
    ],
  });
  if (said) throw new Error(said);
  await office.pass(3000);
  desk.commit(callInitiative(desk.scene(), office.now()));
  for (let i = 0; i < 20 && rolledSeats(desk.ledger.prompts).length < PARTY.length; i++) {
    for (const { phone } of players) phone.deal();
    await office.pass(2000);
  }
  const seats = [...creatureSeats(GOBLINS, desk.scene(), dieOf(office)), ...rolledSeats(desk.ledger.prompts)];
  desk.commit(startFight(seats, desk.scene(), office.now()));
  await office.pass(1000);
}

/** Everybody answers what is open, and the wire is good. */
async function calm(run: Run, times: number): Promise<void> {
  const { office, players, windows } = run;
  for (let i = 0; i < times; i++) {
    for (const { phone } of players) {
      phone.retry();
      while (phone.deal()) await office.pass(0);
    }
    for (const { desk } of windows) judge(run, desk);
    await office.pass(3000);
  }
}

async function settle(run: Run): Promise<void> {
  const { office, players, windows } = run;
  office.wire = { lost: 0, slowMs: 30 };
  await office.pass(20_000);
  await calm(run, 10);
  for (const { page } of players) page.breakOff(100); // their return brings what they missed
  await office.pass(5000);
  await calm(run, 3);
  const { desk } = windows.find((one) => one.desk.leads()) ?? windows[0]!;
  desk.commit(endFight(desk.scene()));
  desk.commit({
    prompts: [
      callRest(
        "long",
        PARTY.map(({ ch }) => ch.id),
        office.now(),
      ),
    ],
  });
  await office.pass(1000);
  await calm(run, 5);
}

/** What is wrong, in words; empty when board, sheets and both windows agree with what was done. */
async function faults(run: Run): Promise<string[]> {
  const { office, players, windows, results, notes, blows, turns } = run;
  const found: string[] = [];
  const check = (what: string, is: unknown, should: unknown) => {
    if (JSON.stringify(is) !== JSON.stringify(should))
      found.push(`${what}: ${JSON.stringify(is)} in place of ${JSON.stringify(should)}`);
  };
  const accepted = [...results.values()].filter(({ state }) => state === "accepted");

  // What was paid.
  for (const {
    hero: { ch },
  } of players) {
    const own = accepted.filter(({ charId }) => charId === ch.id);
    const spent = [...turns.values()].flatMap(({ turn }) => (turn.miniId === `pc:${ch.id}` ? [turn] : []));
    const sum = (list: readonly number[]) => list.reduce((a, b) => a + b, 0);
    check(
      `actions of ${ch.id}`,
      sum(spent.map(({ action }) => 1 - action)),
      own.filter(({ cost }) => cost.action).length,
    );
    const { gx: x, gy: y } = office.board.minis.find(({ id }) => id === `pc:${ch.id}`)!;
    check(`steps of ${ch.id}`, { x, y, feet: sum(spent.map(({ move }) => move.used)) }, walked(run, ch.id));
    const stored = await office.readSheet(ch.id);
    check(
      `slots of ${ch.id}`,
      stored.slots.reduce((a, b) => a + b, 0),
      own.filter(({ cost }) => cost.slot).length,
    );

    // What was suffered.
    // A hit that was taken just as the DM took it back is a miss by now, and was made good.
    const isMissed = (id: string | undefined) => notes.get(id ?? "")?.kind === "miss";
    const due = [...notes.values()].filter(
      ({ id, charId, undoes }) => charId === ch.id && !isMissed(id) && !isMissed(undoes),
    );
    const change = due.reduce((sum, { kind, n }) => sum + (kind === "heal" ? n : -n), 0);
    check(`hit points of ${ch.id}`, stored.hp.cur, HP_AT_START + change);
    check(
      `hit points on ${ch.id}'s token`,
      office.board.minis.find(({ id }) => id === `pc:${ch.id}`)?.hp,
      stored.hp.cur,
    );
  }
  const struck = [...notes.values()].filter(
    ({ src, kind }) => kind !== "heal" && GOBLIN.options.some(({ name }) => name === src),
  );
  check("blows", struck.length, blows);
  // A phone that was reloaded has let go of its blow, and misses what the DM still made of it.
  const { answers } = windows[0]!.desk.ledger;
  for (const id of GOBLINS) {
    const suffered = accepted.flatMap(({ id: request, msg, results: heard }) => {
      const all = answers.find((one) => one.id === request)?.msg.results ?? heard;
      const dmg = "roll" in msg ? (msg.roll?.dmg ?? []) : [];
      const isShared = "roll" in msg && msg.roll?.atk.length === 0;
      return all.flatMap(({ target, hit }, i) => {
        const n = (isShared ? dmg[0] : dmg[i])?.total ?? 0;
        return target !== id ? [] : hit ? [n] : isShared ? [Math.floor(n / 2)] : [];
      });
    });
    const hp = office.board.minis.find((mini) => mini.id === id)?.hp;
    check(`hit points of ${id}`, hp, 999 - suffered.reduce((a, b) => a + b, 0));
  }

  // What is still open, and what the DM sees.
  const [one, other] = windows.map(({ desk }) => desk);
  check(
    "acts in hand",
    one!.pending().map(({ act, needs }) => `${act.id} ${act.state} ${JSON.stringify([act.targets, needs])}`),
    [],
  );
  const open = one!.ledger.prompts.filter(({ waits }) => waits.length);
  check(
    "prompts that wait",
    open.map(({ id, waits }) => `${id} ${waits}`),
    [],
  );
  check("windows that lead", windows.filter(({ desk }) => desk.leads()).length, 1);
  check("the other window's board", plain(other!.board), plain(one!.board));
  check("the table's board", plain(office.board), plain(one!.board));
  check("the other window's ledger", plain(other!.ledger), plain(one!.ledger));
  return found.map((text) => text.slice(0, 600));
}

/** Without the order of keys. */
const plain = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(plain);
  if (typeof value !== "object" || value === null) return value;
  const fields = Object.entries(value).filter(([key, one]) => one !== undefined && key !== "_mid");
  return Object.fromEntries(fields.sort(([a], [b]) => (a < b ? -1 : 1)).map(([key, one]) => [key, plain(one)]));
};

/** Where a hero has to stand after its moves, in the order in which they were answered, and the feet that they took. */
function walked({ windows, results }: Run, charId: string): { x: number; y: number; feet: number } {
  const at = [{ x: 0.5 + 4 * PARTY.findIndex(({ ch }) => ch.id === charId), y: 3.5, feet: 0 }];
  for (const { id } of windows[0]!.desk.ledger.answers) {
    const { msg, state, charId: who } = results.get(id) ?? {};
    if (who !== charId || state !== "accepted" || msg?.t !== "act:req") continue;
    if (msg.optId === "undo-move") at.pop();
    const last = at.at(-1)!;
    if (!msg.move) continue;
    const [x, y] = [Math.floor(msg.move.to.x) + 0.5, Math.floor(msg.move.to.y) + 0.5];
    at.push({ x, y, feet: last.feet + 5 * Math.max(Math.abs(x - last.x), Math.abs(y - last.y)) });
  }
  return at.at(-1)!;
}

/** Runs one seed; answers what went wrong. */
export async function simulate(seed: number, steps = 80, log?: string[]): Promise<string[]> {
  const office = await openOffice(seed, log);
  const device = (name: string, role: Device["role"]): Device => ({ name, role, texts: new Map() });
  const run: Run = {
    office,
    players: PARTY.map((one) => ({
      hero: one,
      device: device(one.ch.id, "player"),
      page: null as never,
      phone: null as never,
      saving: false,
      unsaved: null,
    })),
    windows: ["laptop", "tablet"].map((name) => ({
      device: device(name, "dm"),
      page: null as never,
      desk: null as never,
    })),
    results: new Map(),
    notes: new Map(),
    blows: 0,
    turns: new Map(),
    gone: new Set(),
  };
  await begin(run);
  for (let i = 0; i < steps; i++) await step(run);
  await settle(run);
  office.close();
  return faults(run);
}
