// A fight's record: a new one, one made safe, and the steps that Undo takes back.
import { cleanList, dictionary, flag, isNumber, isRecord, record, text, whole } from "../../../core/read";
import type {
  Combatant,
  FightCondition,
  FightLogLine,
  FightRecord,
  FightSnapshot,
  LegendCount,
  RechargeState,
  UndoStep,
} from "../types";

const LOG_MAX = 300;
const UNDO_MAX = 25;

/** No figure of a fight is larger: the number pad gives four digits. */
const MOST = 99_999;

const isAlive = ({ dead }: Combatant) => !dead;

/** A fight that is being set up. */
export function newFight(): FightRecord {
  return {
    round: 0,
    turn: 0,
    running: false,
    combatants: [],
    log: [],
    undo: [],
    started: new Date().toISOString(),
  };
}

/** A creature, or null. */
export function byId(f: FightRecord, id: string): Combatant | null {
  return f.combatants.find((one) => one.id === id) ?? null;
}

/** Whose turn it is; null while the fight does not run. */
export function current(f: FightRecord): Combatant | null {
  return (f.running && f.combatants[f.turn]) || null;
}

/** Whether nobody living has had a turn before this one. */
export function isBeginning(f: FightRecord): boolean {
  return f.round <= 1 && !f.combatants.slice(0, f.turn).some(isAlive);
}

// ---------------------------------------------------------------- steps

const copyOf = (c: Combatant): Combatant => ({
  ...c,
  hp: { ...c.hp },
  conds: c.conds.map((cond) => ({ ...cond })),
  saves: { ...c.saves },
  legend: c.legend && { ...c.legend },
  recharge: dictionary(Object.entries(c.recharge).map(([name, state]) => [name, { ...state }])),
});

/** Remembers the fight as it is, for Undo. To be called before each change. */
export function remember(f: FightRecord, label: string): void {
  const { round, turn, running, combatants, log } = f;
  f.undo.push({ label, snap: { round, turn, running, combatants: combatants.map(copyOf), logLen: log.length } });
  if (f.undo.length > UNDO_MAX) f.undo.splice(0, f.undo.length - UNDO_MAX);
}

/** Writes sentences into the log and gives them back. */
export function tell(f: FightRecord, sentences: string[]): string[] {
  for (const sentence of sentences) f.log.push({ r: f.round, text: sentence });
  if (f.log.length > LOG_MAX) f.log.splice(0, f.log.length - LOG_MAX);
  return sentences;
}

/** Takes the last change back; answers its label, or null when there is none. */
export function undo(f: FightRecord): string | null {
  const step = f.undo.pop();
  if (!step) return null;
  const { logLen, ...before } = step.snap;
  Object.assign(f, before);
  f.log.splice(logLen);
  return step.label;
}

// ---------------------------------------------------------------- made safe

/** A fight from anything with every field made safe, those of its snapshots too; null for what is no fight. */
export function repair(from: unknown): FightRecord | null {
  if (!isRecord(from) || !Array.isArray(from.combatants)) return null;
  const lines = Array.isArray(from.log) ? from.log.slice(-LOG_MAX) : [];
  const steps = Array.isArray(from.undo) ? from.undo.slice(-UNDO_MAX) : [];
  return {
    ...cleanState(from),
    log: cleanList(lines, LOG_MAX, cleanLine),
    undo: cleanList(steps, UNDO_MAX, cleanStep),
    started: text(from.started, 40) || new Date().toISOString(),
  };
}

type Fields = Readonly<Record<string, unknown>>;

function cleanState(r: Fields): Pick<FightRecord, "round" | "turn" | "running" | "combatants"> {
  const ids = new Set<string>();
  const combatants = cleanList(r.combatants, Number.POSITIVE_INFINITY, cleanCombatant).filter(({ id }) => {
    const isFirst = !ids.has(id);
    ids.add(id);
    return isFirst;
  });
  const turn = whole(r.turn, 0, MOST, 0);
  return {
    round: whole(r.round, 0, MOST, 0),
    turn: turn < combatants.length ? turn : 0,
    running: r.running === true,
    combatants,
  };
}

function cleanStep(from: unknown): UndoStep | null {
  const { label, snap } = record(from);
  if (!isRecord(snap) || !Array.isArray(snap.combatants)) return null;
  const clean: FightSnapshot = { ...cleanState(snap), logLen: whole(snap.logLen, 0, LOG_MAX, LOG_MAX) };
  return { label: text(label, 4000) || "the last change", snap: clean };
}

function cleanLine(from: unknown): FightLogLine | null {
  const r = record(from);
  const sentence = text(r.text, 4000);
  return sentence ? { r: whole(r.r, 0, MOST, 0), text: sentence } : null;
}

function cleanCombatant(from: unknown): Combatant | null {
  const r = record(from);
  const id = text(r.id, 40);
  if (!id) return null;
  const hp = record(r.hp);
  const saves = record(r.saves);
  const max = whole(hp.max, 1, MOST, 1);
  const c: Combatant = {
    id,
    kind: r.kind === "hero" ? "hero" : "monster",
    ref: text(r.ref, 200),
    name: text(r.name, 200) || "?",
    init: whole(r.init, -MOST, MOST, null),
    dex: whole(r.dex, -MOST, MOST, 0),
    tie: whole(r.tie, 0, 20, 0),
    ac: whole(r.ac, 0, MOST, 10),
    hp: { max, cur: whole(hp.cur, 0, max, 0) },
    temp: whole(r.temp, 0, MOST, 0),
    conds: cleanConditions(r.conds),
    exh: whole(r.exh, 0, 6, 0),
    conc: flag(r.conc) ?? false,
    dead: flag(r.dead) ?? false,
    stable: flag(r.stable) ?? false,
    saves: { s: whole(saves.s, 0, 3, 0), f: whole(saves.f, 0, 3, 0) },
    legend: isRecord(r.legend) ? cleanLegend(r.legend) : null,
    recharge: dictionary(cleanList(Object.entries(record(r.recharge)), 100, cleanRecharge)),
    notes: text(r.notes, 500),
    cr: isNumber(r.cr) ? r.cr : null,
    xp: whole(r.xp, 0, 10 * MOST, 0),
  };
  if (isNumber(r.initBonus)) c.initBonus = whole(r.initBonus, -MOST, MOST, 0);
  if (isNumber(r.num) && r.num >= 1) c.num = whole(r.num, 1, MOST, 1);
  return c;
}

/** At most one condition of a name: the last one holds. */
function cleanConditions(from: unknown): FightCondition[] {
  const named = new Map<string, FightCondition>();
  for (const entry of Array.isArray(from) ? from : []) {
    const r = record(entry);
    const name = text(r.name, 80);
    if (!name) continue;
    named.delete(name);
    named.set(name, { name, rounds: whole(r.rounds, 0, MOST, 0), ends: r.ends === "end" ? "end" : "start" });
  }
  return [...named.values()];
}

function cleanLegend(r: Fields): LegendCount {
  const actions = whole(r.actions, 0, 99, 0);
  const resist = whole(r.resist, 0, 99, 0);
  return { actions, used: whole(r.used, 0, actions, 0), resist, usedR: whole(r.usedR, 0, resist, 0) };
}

function cleanRecharge(entry: unknown): [string, RechargeState] | null {
  const [name, state] = entry as [string, unknown];
  if (!isRecord(state)) return null;
  return [name.slice(0, 200), { min: whole(state.min, 1, 6, 6), ready: state.ready !== false }];
}
