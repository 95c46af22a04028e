// The card on which a player takes damage, healing and conditions. Hit points change here, by the player's tap, and never
// from the DM's side.

import { isDead } from "../../../character/record";
import { conditionsOf } from "../../../combat/held";
import type { BusMessage } from "../../../core/bus/types";
import { button, el, h } from "../../../core/elements";
import { findById } from "../../../core/read";
import { buzz } from "../../../feel/feel";
import { loadSheet } from "../../../rules/sheet";
import type { Sheet, SheetResource } from "../../../rules/types";
import { board, bus, char, onBoard, onBus, onChar } from "../app/app";
import { onChange, want } from "../app/arbiter";
import { derived } from "../app/derived";
import { toast } from "../app/sheets";
import { applyStable, enduranceFor, hpBounds, takeDamage, takeHealing, takeTempHp } from "../play/hp";
import { answerAgain, keepAnswer, keepLater, laterNotes } from "./answers";
import { callCard, callChip } from "./callcard";
import {
  type CardText,
  chipText,
  cleanNote,
  type HitNote,
  healedText,
  healText,
  noteText,
  tempTakenText,
  tempText,
  tookText,
} from "./hitnote";
import { dropNews, keepNews } from "./news";
import { giveBack, knowsHurt, rememberHurt } from "./undone";

let queue: HitNote[] = []; // to be taken, for any character of this device, oldest first
let untapped: HitNote[] = []; // what needs no tap, of characters that are not open yet
const later = new Set<string>(); // ids of those that were put away, which are in the queue too
let owner = ""; // id of the character whose put-away notes were read
let isWorking = false; // one is being taken
let painted = ""; // what the card shows

const card = callCard();
const chip = callChip("", () => {
  later.clear();
  paint();
});

const isOpenChar = ({ charId }: HitNote) => charId === char?.id;

/** Answers a note with the amount taken, and keeps that for when it comes again. */
function answer({ id, charId }: HitNote, took: number): void {
  const msg = { t: "hit:ack" as const, id, charId, took };
  keepAnswer(charId, id, msg);
  bus.send(msg);
}

/** Keeps what was put away, so that a reload does not lose it: the chip brings it back, but only taking it ends it. */
function keepAside(charId: string): void {
  const ids = new Set([...later, ...laterNotes(charId).map(({ id }) => id)]);
  keepLater(
    charId,
    queue.filter((note) => note.charId === charId && ids.has(note.id)),
  );
}

/** Lets go of a note that was dealt with. */
function finish(note: HitNote, took: number): void {
  queue = queue.filter(({ id }) => id !== note.id);
  if (later.delete(note.id) || laterNotes(note.charId).some(({ id }) => id === note.id)) keepAside(note.charId);
  answer(note, took);
}

// ---------------------------------------------------------------- notes that come

function hear(msg: BusMessage): void {
  const note = msg.t === "hit:note" ? cleanNote(msg) : null;
  if (!note) return;
  if (needsNoTap(note)) {
    takeUntapped(note);
    return;
  }
  const isQueued = queue.some(({ id }) => id === note.id);
  if (note.undoes === note.id) {
    dropNews(note.id);
    if (isQueued || !answerAgain(note.charId, note.id)) recall(note);
    return;
  }
  if (answerAgain(note.charId, note.id)) return;
  if (isQueued) {
    if (note.kind === "miss") recall(note);
    return;
  }
  const words = noteText(note);
  if (!words?.card) {
    if (note.undoes) answer(note, 0);
    else keepAnswer(note.charId, note.id, null);
    if (isOpenChar(note) && words?.toast) {
      toast(words.toast);
      keepNews(note.id, words.toast);
    }
    return;
  }
  if (isOpenChar(note) && note.kind !== "heal" && isDead(char)) {
    answer(note, 0);
    toast(`dead - ${note.kind === "temp" ? "temporary hit points" : "damage"} not taken`);
    return;
  }
  queue.push(note);
  if (isOpenChar(note)) buzz(150);
  paint();
}

/** The DM takes back a hit that nobody has taken yet. What came in its place tells itself. */
function recall(note: HitNote): void {
  queue = queue.filter(({ id }) => id !== note.id);
  keepAnswer(note.charId, note.id, null);
  if (later.delete(note.id) || laterNotes(note.charId).some(({ id }) => id === note.id)) keepAside(note.charId);
  paint();
}

/** Nobody has to agree to being stable, or to a hit that never was. */
const needsNoTap = ({ kind, charId, undoes }: HitNote) =>
  kind === "stable" || (kind !== "miss" && undoes !== undefined && knowsHurt(charId, undoes));

function takeUntapped(note: HitNote): void {
  const waits = untapped.some(({ id }) => id === note.id);
  if (!isOpenChar(note)) {
    if (!waits) untapped.push(note);
    return;
  }
  untapped = untapped.filter(({ id }) => id !== note.id);
  if (answerAgain(note.charId, note.id)) return;
  if (note.undoes) {
    const words = giveBack(note.undoes);
    answer(note, note.n);
    toast(words);
    keepNews(note.id, words);
    return;
  }
  const isNews = applyStable();
  answer(note, 0);
  if (isNews) toast(noteText(note)?.toast ?? "");
}

/** The dead take no damage, and no card of theirs may stand before a later one. */
function dropDead(): void {
  if (!isDead(char)) return;
  const gone = queue.filter((note) => isOpenChar(note) && note.kind !== "heal");
  for (const note of gone) finish(note, 0);
  const isQuiet = !document.getElementById("toast")?.classList.contains("show"); // else it tells how the character died
  if (gone.length && isQuiet) {
    toast(`dead - ${gone.length > 1 ? `${gone.length} hit cards were` : "the hit card was"} put away`);
  }
}

// ---------------------------------------------------------------- the card

function wordsFor(note: HitNote): CardText | null {
  const down = typeof char?.hp?.cur === "number" && char.hp.cur <= 0;
  if (note.kind === "temp") return tempText(note);
  if (note.kind === "heal") return healText(note, { down, dead: isDead(char) && !note.undoes });
  const mini = findById(board.minis, `pc:${note.charId}`);
  return noteText(note, down, mini && conditionsOf(mini).map(({ id }) => id.toLowerCase()));
}

function paint(): void {
  if (isWorking) return; // the sheet changes before the note is answered: what kills was taken all the same
  dropDead();
  chip(chipWords());
  const note = queue.find((one) => isOpenChar(one) && !later.has(one.id));
  const words = note && wordsFor(note);
  if (!want("hit", !!words) || !note || !words) {
    painted = "";
    card.hide();
    return;
  }
  const endures = hurts(note) ? enduranceFor(note.n, derived()) : null;
  const now = JSON.stringify([note.id, words, endures?.key]);
  if (now === painted) return;
  painted = now;
  const { title, lines, take } = words;
  const buttons = buttonsFor(note, words, endures);
  const acts = h("div", { class: `call-acts${take > 0 && !endures ? " side" : ""}` }, buttons);
  card.show({
    title,
    content: [el("h2", null, title), ...lines.map((line) => el("p", null, line)), acts],
    focus: buttons[0],
  });
}

function chipWords(): string {
  const notes = queue.filter((note) => isOpenChar(note) && later.has(note.id));
  return notes.length ? chipText(notes) : "";
}

const hurts = ({ kind }: HitNote) => kind === "hit" || kind === "save";

/** `endures`: the trait that can keep the character up against this. */
function buttonsFor(
  note: HitNote,
  { take: n, takeLabel }: CardText,
  endures: SheetResource | null,
): HTMLButtonElement[] {
  const putOff = () => {
    later.add(note.id);
    keepAside(note.charId);
    answer(note, 0);
    paint();
  };
  const notNow = button("Not now", putOff);
  if (n > 0)
    return [
      ...(endures ? [button(`${endures.name}: keep 1 hit point`, () => void take(note, n, endures), "primary")] : []),
      button(takeLabel || `Take ${n} damage`, () => void take(note, n), endures ? "" : "primary"),
      notNow,
    ];
  if (note.kind === "heal") return [notNow];
  const read = () => {
    finish(note, 0);
    paint();
  };
  return [button("OK", read, "primary")];
}

// ---------------------------------------------------------------- taking it

async function take(note: HitNote, n: number, endures: SheetResource | null = null): Promise<void> {
  if (isWorking || !char) return;
  isWorking = true;
  const s = note.kind === "temp" ? null : await loadSheet(char).catch(() => null);
  // It may have been dealt with meanwhile, or be another character's by now.
  try {
    if (isOpenChar(note) && queue.some(({ id }) => id === note.id)) {
      if (s || note.kind === "temp") apply(note, n, s, endures);
      else toast("your sheet could not be read - nothing was taken", "bad");
    }
  } finally {
    isWorking = false;
  }
  painted = "";
  paint();
}

function apply(note: HitNote, n: number, s: Sheet | null, endures: SheetResource | null): void {
  if (note.kind === "temp" || !s) {
    const taken = takeTempHp(n);
    finish(note, n);
    toast(tempTakenText(n, taken));
  } else if (note.kind === "heal") {
    if (note.undoes && char?.hp.deathSaves) char.hp.deathSaves.f = 0; // whoever died of that hit did not
    const healed = takeHealing(n, hpBounds(s));
    if (healed && !healed.dead) finish(note, n);
    toast(healedText(n, healed), healed?.dead ? "bad" : undefined);
  } else {
    const bounds = hpBounds(s);
    const taken = rememberHurt(note.id, bounds, endures, () => takeDamage(n, { ...bounds, crit: note.crit, endures }));
    finish(note, n);
    toast(`${tookText(n, taken, char)}${endures ? ` - ${endures.name}: you keep 1 hit point` : ""}`);
  }
}

// ---------------------------------------------------------------- the page

/** Another character may have notes that were put away, and may have become stable. */
function followChar(): void {
  const id = char?.id ?? "";
  if (id && id !== owner) {
    owner = id;
    const missing = laterNotes(id).filter((note) => !queue.some((one) => one.id === note.id));
    for (const note of missing) later.add(note.id);
    queue = [...missing, ...queue];
  }
  for (const note of untapped.filter(isOpenChar)) takeUntapped(note);
  paint();
}

let isListening = false;

/** Begins to listen, once. Call it before the phone's first "hello", which brings back the notes that wait for an answer. */
export function initHitCard(): void {
  if (isListening) return;
  isListening = true;
  onBus(hear);
  onChange(paint);
  onChar(followChar);
  onBoard(() => {
    if (card.isShown()) paint();
  });
  followChar();
}
