// Who is here with which character, what they are given, and what they wrote to the DM.

import type { PhoneRow } from "../../core/bus/answers";
import type { RestKind } from "../../core/bus/types";
import { button, el, h, hint } from "../../core/elements";
import { type Drawn, painted } from "../../core/repaint";
import { namedLine } from "../shared/parts";
import { callRest } from "./ask";
import { three } from "./parts";
import { givePart, handTo, openGive } from "./players/give";
import { openRolls, rollsPart } from "./players/rolls";
import { wayPart } from "./players/way";
import { phoneOf, phoneWords, present, readRoster, roster, waitingFor } from "./roster";
import type { Cockpit, Ledger } from "./types";

const ASK_MS = 5000;

/** In a fight only the order tells who is gone. */
const ASK_IN_FIGHT_MS = 15_000;

/** A phone that comes, or comes back, has told the table of itself by then. */
const BACK_MS = 1000;

/** Mounts the panel, which asks for the players every 5 s while it shows. Answers what draws it anew. */
export function mountPlayers(host: HTMLElement, w: Cockpit): () => void {
  const repaint = painted(host, () => givePart(w) ?? rollsPart(w) ?? draw(w));
  // Before a fight the Fight panel lists the same people.
  const isShown = () => w.panel === "players" || (w.panel === "fight" && !w.desk.board.combat);
  const isDue = () => isShown() || (w.desk.board.combat !== null && Date.now() - roster.at >= ASK_IN_FIGHT_MS);
  setInterval(() => isDue() && !document.hidden && void readRoster(w.paint), ASK_MS);
  void readRoster(w.paint);
  w.bus.on((msg) => {
    if (msg.t === "hello" && msg.role === "player") setTimeout(() => void readRoster(w.paint), BACK_MS);
  });
  return repaint;
}

/** Back to the list from whatever stands in its place. */
export function showList(w: Cockpit): void {
  openGive(w, null);
  openRolls(w, false);
}

/** How a phone is there, in words; `isAway` when its player should be missed. */
function presence(phone: PhoneRow | undefined): { words: string; isAway: boolean } {
  if (!phone) return { words: "nobody plays this character", isAway: false };
  const name = phone.name || "A phone without a name";
  if (!phone.online) return { words: `${name}, away`, isAway: true };
  return { words: phone.visible ? `${name}, here` : `${name}, phone asleep`, isAway: false };
}

type Said = Ledger["said"][number];

const clock = new Intl.DateTimeFormat([], { hour: "2-digit", minute: "2-digit" });

/** The players' messages, newest first. Each is drawn once, as long as its writer goes by the same name. */
const messages = keepRows(({ text, at }: Said, name: string) =>
  namedLine(name, text, el("span", "lab num", clock.format(at))),
);

function keepRows(draw: (said: Said, name: string) => HTMLElement) {
  let kept = new Map<string, { from: string; row: HTMLElement }>();
  return (said: readonly Said[]): HTMLElement[] => {
    const before = kept;
    kept = new Map();
    return said.toReversed().map((one) => {
      const name = roster.characters.find(({ id }) => id === one.charId)?.name ?? "A player";
      const from = `${name}\n${one.text}`;
      const old = before.get(one.id);
      const made = old?.from === from ? old : { from, row: draw(one, name) };
      kept.set(one.id, made);
      return made.row;
    });
  };
}

/** A phone without a character. Its player may have come back with another one, while the old phone still holds the hero. */
function guestPart(w: Cockpit, phone: PhoneRow): HTMLElement[] {
  const heroes = waitingFor(phone).map((hero) => {
    const made = button(`Give it ${hero.name}`, () => void handTo(w, hero, phone.device), "small");
    made.ariaLabel = `Give ${hero.name} to ${phoneWords(phone)}`;
    return made;
  });
  const words = phoneWords(phone).replace(/, here$/, "");
  return [
    namedLine(words, "here, without a character"),
    ...(heroes.length ? [h("div", { class: "row" }, heroes)] : []),
  ];
}

function draw(w: Cockpit): Drawn {
  const { ledger, board } = w.desk;
  const people = roster.characters.map(({ id, name }) => {
    const phone = phoneOf(id);
    const { words, isAway } = presence(phone);
    const give = button(phone ? "Give" : "Hand over", () => openGive(w, id), "small");
    give.ariaLabel = `${phone ? "Give to" : "Hand over"} ${name}`;
    const made = namedLine(name, words, give);
    if (isAway) made.querySelector("small")?.classList.add("told", "warn");
    return made;
  });
  const guests = roster.phones.filter(({ characters, online }) => online && !characters.length);
  const call = (kind: RestKind) => () => {
    const ids = present(board);
    if (!ids.length) return w.say("No phone with a character is here");
    w.say(w.desk.commit({ prompts: [callRest(kind, ids, Date.now())] }) || `The players can take a ${kind} rest`);
    Object.assign(w, { selected: null, panel: "fight" }); // where it shows who has still to rest
    w.paint();
  };
  const rests = (["short", "long"] as const).map((kind) => {
    const made = button(`${kind[0]!.toUpperCase()}${kind.slice(1)} rest`, call(kind), "small");
    made.disabled = board.combat !== null;
    return made;
  });
  const said = messages(ledger.said);
  const late = roster.error && `Not up to date: ${roster.error}`;
  return [
    ...(late ? [el("p", "told warn", late)] : []),
    ...(people.length || !roster.at ? people : [hint("No characters yet.")]),
    ...guests.flatMap((phone) => guestPart(w, phone)),
    wayPart(w, roster.at > 0 && !roster.phones.some(({ online }) => online)),
    el("h3", null, "Ask everybody for"),
    three(
      button("A roll", () => openRolls(w, true), "small"),
      ...rests,
    ),
    el("h3", null, "Messages"),
    ...(said.length ? said : [hint("Nobody has written to you.")]),
  ];
}
