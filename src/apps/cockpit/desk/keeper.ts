// What a desk decides with: it keeps the ledger, changes the board by messages, and goes on with whatever is in hand.
import { turnKey } from "../../../combat/sneak";
import { tagMessage } from "../../../core/board/publicnames";
import type { BoardState, Fx } from "../../../core/board/types";
import { subjectOf } from "../../../core/bus/messages";
import type { BoardMessage, BusMessage, MessageOf } from "../../../core/bus/types";
import type { DeskOptions } from "../desk";
import { joined, nextRevision } from "../draft";
import { advance, dismiss, fill, needs, thrown } from "../judge";
import { isBlow, struckAnew } from "../judge/anew";
import { COUNTERS, needOf } from "../judge/needs";
import { cutOff, mergeLedgers, note, takeBack, undoable } from "../ledger";
import { after, subjectAt, trial } from "../ledger/changes";
import { regained } from "../ledger/regained";
import { due, end, type Heard, stale, untell } from "../prompts";
import { roll } from "../roll";
import { endConcentration, mirror } from "../turns";
import type { Act, Deed, Ledger, Prompt, Scene, Stance, Step } from "../types";

/** How far back the table may not have what was sent, in ms. */
const CUT_OFF_MS = 60_000;

/** What comes within this time is saved together: with a long evening behind it the ledger takes a while. */
const LOG_MS = 100;

/** What the DM hears while another window decides. */
export const ELSEWHERE = "another window of yours has the table in hand, try again in a moment";

/** What moves a thing that is in the DM's hand. */
export type DragMessage = MessageOf<"mini:move" | "fx:move" | "fx:rot" | "light:move">;

/** A desk's hand. Only the window that leads moves it. */
export interface Keeper {
  ledger: () => Ledger;
  scene: () => Scene;
  keep: (next: Ledger) => void; // saves it
  log: (next: Ledger) => void; // saves it soon: nothing is decided by what players say and roll unasked
  saveLog: () => void; // now, as the page closes
  merge: (theirs: unknown, isSaved?: boolean) => void; // unites it with another copy
  copy: (msg: BusMessage) => void; // sends a copy, which gets an id of its own
  drag: (msg: DragMessage) => string; // moves something on its way; why not, or ""
  commit: (deed: Deed) => string; // writes it down, saves that, and only then sends it; why not, or ""
  play: (act: Act) => void; // rolls what this window's dice can tell, and goes on as far as is known
  goOn: () => void; // with all that waits for nobody
  take: (p: Prompt, heard: Heard) => void; // what a prompt came to
  tidy: () => void; // ends what nobody wants any more
  follow: (charId: string) => void; // a token shows its character's sheet
  repair: (lostAt: number | null) => void; // sends again what got lost on the way; `lostAt` is when the link broke
  changeable: () => { act: Act; step: Step } | null; // the last blow, while the DM can still change how it was struck
  anew: (at: number, how: Stance) => string; // judges it again so, with the same dice; why not, or ""
  forget: (msg: BoardMessage) => void; // the table refused it, so that it lacks nothing
  witness: (msg: BoardMessage) => void; // a player changed something of the player's own
  repeat: (p: Prompt, hello: boolean) => void; // sends what is due of a prompt
  takenBack: (step: Step) => Deed;
  dropped: (act: Act, reason: string) => Deed; // turns an act down, with what its players were asked
}

/** `leads`: this window decides. `isAble`: all is there, too, that a decision stands on. */
export function createKeeper(
  o: DeskOptions,
  board: BoardState,
  { leads, isAble }: { leads: () => boolean; isAble: () => boolean },
): Keeper {
  const { bus, section, sheets, die, now } = o;
  let ledger = mergeLedgers(section.local(), null);
  let turn: string | null = null; // whose offers are open
  const sentAt = new Map<string, number>(); // prompt to when it last went out
  const lifted = new Map<string, Partial<Fx>>(); // where things stood before they were dragged

  const scene = (): Scene => ({ board, heroes: sheets.heroes, beasts: sheets.beasts, spell: sheets.spell });
  const copy = (msg: BusMessage) => bus.send(structuredClone(msg));

  let callOffSave: (() => void) | null = null;

  function keep(next: Ledger): void {
    callOffSave?.();
    callOffSave = null;
    ledger = next;
    section.save(ledger);
    o.onChange();
  }

  function log(next: Ledger): void {
    ledger = next;
    callOffSave ??= o.after(LOG_MS, () => keep(ledger));
    o.onChange();
  }

  const thingOf = (msg: BoardMessage) =>
    [...board.minis, ...board.fx, ...board.lights].find(({ id }) => id === subjectOf(msg));

  function drag(msg: DragMessage): string {
    if (!leads()) return ELSEWHERE;
    const { gx, gy, rot } = (thingOf(msg) ?? {}) as Partial<Fx>;
    if (!lifted.has(msg.id)) lifted.set(msg.id, { gx, gy, ...(rot !== undefined && { rot }) });
    copy(msg);
    return "";
  }

  /** The board as it was before these changes, with what they lay down where it was taken up. */
  function before(messages: readonly BoardMessage[]): BoardState {
    const ids = messages.map(subjectOf).filter((id) => lifted.has(id));
    if (!ids.length) return board;
    const base = trial(board);
    for (const thing of [...base.minis, ...base.fx, ...base.lights]) {
      if (ids.includes(thing.id)) Object.assign(thing, lifted.get(thing.id));
    }
    for (const id of ids) lifted.delete(id);
    return base;
  }

  function commit(deed: Deed): string {
    if (!leads()) return ELSEWHERE;
    if (!Object.keys(deed).length) return "";
    const messages: BoardMessage[] = [];
    let seen = board;
    for (const msg of deed.board ?? []) {
      const tagged = tagMessage(msg, seen.minis, (mini) => mini.id.startsWith("pc:") || Boolean(mini.owner));
      messages.push(tagged as BoardMessage);
      if (msg.t === "mini:add") seen = after(seen, [tagged as BoardMessage]);
    }
    const done = { ...deed, ...(messages.length && { board: messages }) };
    keep(note(ledger, done, before(messages), now()));
    for (const msg of messages) copy(msg);
    for (const msg of deed.answers ?? []) copy(msg);
    for (const prompt of new Map(deed.prompts?.map((one) => [one.id, one])).values()) repeat(prompt, false);
    return "";
  }

  const nameOf = (id: string) => board.minis.find((mini) => mini.id === id)?.name ?? "";

  /** Rolls what this window's dice can tell, and goes on as far as is known. */
  function play(start: Act): void {
    const act = thrown(start, scene(), (expr, mode) => roll(expr, mode, die));
    const deed = held(act, advance(act, scene(), now()));
    commit(joined({ ...deed, text: deed.text ?? `${nameOf(act.by)}: ${act.opt.name}.` }, ...countered(deed)));
  }

  /** Whether the DM can still change an act, or somebody else counter it. */
  const isOpen = (act: Act) => {
    const { opt, targets } = act;
    const isSpell = opt.id.startsWith("s:") && opt.id !== COUNTERS && opt.slot !== "reaction";
    return isBlow(act) || (isSpell && !(targets.length && targets.every(({ out }) => out)));
  };

  /**
   * A blow or a spell in a fight is not final at once: until the next act its phone hears no more than that it counts.
   */
  function held(was: Act, deed: Deed): Deed {
    const isThis = ({ id }: { id: string }) => id === was.id;
    const done = deed.acts?.find(isThis);
    if (done?.state !== "final" || !isOpen(done) || !board.combat?.active) return deed;
    const told = deed.answers?.find(isThis);
    const notes = (deed.prompts ?? []).flatMap(({ id, msg }) => (msg.t === "hit:note" ? id : []));
    const line = deed.board?.length ? {} : { line: deed.text ?? "" };
    const struck: Act = { ...done, state: "struck", was, notes, ...line, ...(told && { told }) };
    return {
      ...deed,
      acts: deed.acts!.map((one) => (one === done ? struck : one)),
      ...(told && {
        answers: deed.answers!.map((one) => (one === told ? { ...one, state: "resolved" as const } : one)),
      }),
    };
  }

  /** The last act, while it is open. */
  function lastOpen(): { act: Act; step: Step } | null {
    const act = ledger.acts.findLast(({ state }) => state === "struck");
    const own = act && ledger.steps.findLast(({ acts, undone }) => !undone && acts?.includes(act.id));
    const step = own && undoable(ledger, own.id);
    // What a player has taken already can only be undone.
    const isTaken = ledger.prompts.some(({ id, took }) => took && act?.notes?.includes(id));
    return act && step && !isTaken ? { act, step } : null;
  }

  function changeable(): { act: Act; step: Step } | null {
    const last = lastOpen();
    return last && isBlow(last.act) ? last : null;
  }

  function anew(at: number, how: Stance): string {
    const { act, step } = changeable() ?? {};
    if (!act?.was || !step) return "that blow is final";
    const back = act.line === undefined ? takenBack(step, act) : joined(...toldOf(act).map(recalled));
    if (act.line) {
      const text = step.text.replace(act.line, `${nameOf(act.by)}: ${act.opt.name}.`);
      keep({ ...ledger, steps: ledger.steps.map((one) => (one === step ? { ...one, text } : one)) });
    }
    const before = { ...scene(), board: after(board, back.board ?? []) };
    const next = struckAnew(act.was, at, how, before, (expr) => roll(expr, "", die));
    return commit(joined(back, { acts: [{ ...next, again: (act.again ?? 0) + 1 }] }));
  }

  /** Makes final what nobody can change any more. */
  function settle(): void {
    const last = lastOpen()?.act.id;
    const over = ledger.acts.filter(({ id, state }) => state === "struck" && id !== last);
    if (!over.length) return;
    const acts = over.map(({ was: _, ...act }): Act => ({ ...act, state: "final" }));
    commit({ acts, answers: over.flatMap(({ told }) => told ?? []) });
  }

  /**
   * A spell in hand that was countered is over: nobody saves against it any more, nobody concentrates on it, and what it did to
   * others by now is taken back. Its caster has paid for it all the same.
   */
  function countered({ acts = [] }: Deed): Deed[] {
    const lost = acts
      .filter(({ opt, state }) => opt.id === COUNTERS && state === "final")
      .flatMap(({ targets }) => targets.flatMap(({ id, hit }) => (hit ? id : [])));
    return lost.flatMap((by) => {
      const spell = ledger.acts.findLast((act) => act.by === by && act.opt.id.startsWith("s:"));
      if (!spell) return [];
      const { name, concentration } = spell.opt;
      const back = doneToOthers(spell);
      const ends = concentration ? [endConcentration(by, { ...scene(), board: after(board, back) })] : [];
      const notes = ledger.prompts.filter(
        ({ msg, at, over }) => msg.t === "hit:note" && msg.src === name && at >= spell.at && !over,
      );
      const taken = notes.flatMap(({ took, msg }) =>
        took ? `${nameOf(`pc:${(msg as MessageOf<"hit:note">).charId}`)} has taken ${took} of it already.` : [],
      );
      return [
        { text: [`${name} is countered.`, ...taken].join(" "), ...(back.length && { board: back }) },
        counteredFor(spell),
        ...notes.filter(({ took }) => !took).map(recalled),
        ...ends,
      ];
    });
  }

  /** Turns a countered spell down. By the 2024 rules its player keeps the slot. */
  function counteredFor(spell: Act): Deed {
    const keepsSlot = spell.cost.slot && scene().heroes.get(spell.charId ?? "")?.ch.edition === "one";
    return told(dropped(spell, "it was countered"), "countered", Boolean(keepsSlot));
  }

  /** Tells the phone of an act that was turned down what became of it, and whether it has back what it paid. */
  function told({ answers, ...deed }: Deed, note: string, back: boolean): Deed {
    const more = { note: back ? `${note}: what it cost is back` : note, ...(back && { back: true as const }) };
    const isPaid = ({ applied }: MessageOf<"act:res">) => applied === false;
    return answers ? { ...deed, answers: answers.map((msg) => (isPaid(msg) ? { ...msg, ...more } : msg)) } : deed;
  }

  /** What takes back all that an act changed but its user and the turn; what somebody else has changed since then stays. */
  function doneToOthers({ id, by }: Act): BoardMessage[] {
    const isOwn = ({ acts, undone }: Step) => !undone && acts?.includes(id);
    return ledger.steps.toReversed().flatMap((step, i, steps) => {
      const later = steps.slice(0, i).filter((one) => !isOwn(one) && !one.undone);
      const isOver = (msg: BoardMessage) =>
        later.some(({ did }) => did.some((one) => subjectAt(one) === subjectAt(msg)));
      return isOwn(step)
        ? step.back.filter((msg) => msg.t !== "combat:set" && subjectOf(msg) !== by && !isOver(msg))
        : [];
    });
  }

  /** Whether an act can go on without anybody. */
  function canGoOn(act: Act): boolean {
    if (act.state === "offered" || act.state === "struck") return false;
    const open = needs(act, scene());
    if (open.some(({ from }) => from === "dice")) return true;
    if (act.state === "begun") return open.every(({ from }) => from === "player");
    if (act.targets.every(({ done, out }) => done || out)) return true; // the last one was left out
    const isHeld = open.some(({ at }) => at === -1);
    return act.targets.some((target, at) => {
      if (target.done || target.out) return false;
      const need = needOf(act, at, scene());
      return need ? need.from === "player" && !target.asked : !isHeld;
    });
  }

  /** Goes on with all that is in hand, what came last first: a reaction counts before the hit that it answers. */
  function goOn(): void {
    for (let left = 500; left > 0 && isAble(); left--) {
      const act = ledger.acts.findLast(canGoOn);
      if (!act) {
        settle();
        return;
      }
      play(act);
    }
  }

  /** Takes what a prompt came to, with the act that waited for it, in one step. */
  function take(p: Prompt, { deed, known }: Heard): void {
    const act = known && ledger.acts.find(({ id }) => id === p.act?.id);
    commit(act && p.act ? joined(deed, { acts: [fill(act, p.act.at, known)] }) : deed);
    goOn();
  }

  function tidy(): void {
    // An opportunity passes with the turn.
    const current = turnKey(board.combat);
    const offers = turn === null || turn === current ? [] : ledger.acts.filter(({ state }) => state === "offered");
    const hasEnded = Boolean(turn) && !current;
    turn = current;
    if (offers.length) commit({ acts: offers.map((act) => ({ ...act, state: "final" })) });
    for (const p of stale(ledger.prompts, scene(), now(), hasEnded)) take(p, end(p, null, scene(), now()));
  }

  /** A token follows its character's sheet. That is nothing to take back. */
  function follow(charId: string): void {
    for (const { step, board: back } of regained(ledger, charId, scene())) commit({ board: back, undoes: step.id });
    const { text: _, ...deed } = mirror(charId, scene());
    commit(deed);
  }

  /** Sends again what the table does not show, since it got lost on the way. */
  function repair(lostAt: number | null): void {
    const since = Math.min(now() - CUT_OFF_MS, lostAt ?? now());
    for (const msg of cutOff(ledger, board, since)) copy(msg);
  }

  function forget({ _mid, ...refused }: BoardMessage): void {
    const text = JSON.stringify(refused);
    const steps = ledger.steps.map((step) => ({
      ...step,
      did: step.did.filter((msg) => JSON.stringify(msg) !== text),
    }));
    keep({ ...ledger, steps });
  }

  /** Whatever was changed here lately is no longer what the table should show of it. */
  function witness(msg: BoardMessage): void {
    const isRecent = ({ at, did }: Step) =>
      now() - at < CUT_OFF_MS && did.some((one) => subjectAt(one) === subjectAt(msg));
    if (ledger.steps.some(isRecent)) keep(note(ledger, { board: [msg] }, board, now()));
  }

  /** Sends what is due of a prompt. */
  function repeat(p: Prompt, hello: boolean): void {
    const msg = due(p, p.over && !hello ? 0 : (sentAt.get(p.id) ?? 0), now(), hello);
    if (!msg) return;
    sentAt.set(p.id, now());
    bus.send(msg);
  }

  /** Takes a step back, with what it left in hand but for one act. */
  function takenBack(step: Step, but?: Act): Deed {
    const { id, acts = [] } = step;
    const undone = takeBack(step, board, nextRevision(scene()));
    const inHand = ledger.acts.filter((act) => acts.includes(act.id) && act !== but);
    return joined(
      ...inHand.map((act) => told(dropped(act, "the DM took it back"), "the DM took it back", true)),
      ...(step.told ?? []).flatMap(untold),
      {
        board: undone,
        undoes: id,
      },
    );
  }

  /** Takes back what a player was told, and asks no longer for the concentration that it endangered. */
  function untold(msg: MessageOf<"hit:note">): Deed[] {
    const { prompts } = ledger;
    if (prompts.some((one) => one.msg.t === "hit:note" && one.msg.undoes === msg.id)) return []; // with a later step
    const p = prompts.find(({ id }) => id === msg.id);
    const asks = prompts.filter(({ after: hit, over }) => hit === msg.id && !over);
    return [
      untell(msg, p, nameOf(`pc:${msg.charId}`), now()),
      ...asks.map((one) => end(one, "cancel", scene(), now()).deed),
    ];
  }

  /** The hits that players have still to take of a blow. */
  const toldOf = (act?: Act) => ledger.prompts.filter((p) => !p.over && act?.notes?.includes(p.id));

  /** Takes a hit back that its player has not taken yet. */
  const recalled = (p: Prompt): Deed => end(p, null, scene(), now()).deed;

  /** Turns an act down, with what its players were asked. */
  function dropped(act: Act, reason: string): Deed {
    const asked = ledger.prompts.filter((p) => (p.act?.id === act.id || act.notes?.includes(p.id)) && !p.over);
    return joined(dismiss(act, reason), ...asked.map((p) => end(p, "cancel", scene(), now()).deed));
  }

  return {
    ledger: () => ledger,
    scene,
    keep,
    log,
    saveLog: () => callOffSave && keep(ledger),
    merge: (theirs, isSaved = false) => {
      const united = mergeLedgers(ledger, theirs);
      if (isSaved) ledger = united;
      else keep(united);
    },
    copy,
    drag,
    commit,
    play,
    goOn,
    take,
    tidy,
    follow,
    repair,
    changeable,
    anew,
    forget,
    witness,
    repeat,
    takenBack,
    dropped,
  };
}
