// The encounters that the DM app keeps on this device, each set on the board by one tap.
import { findByName, loadMonsters } from "../../../catalogue/data";
import { MINI_MAX } from "../../../core/board/limits";
import type { Mini } from "../../../core/board/types";
import type { MessageOf } from "../../../core/bus/types";
import { button, el } from "../../../core/elements";
import { cleanList, record, text } from "../../../core/read";
import { type EncounterRow, readRows, rowList } from "../../shared/encounter";
import { namedLine } from "../../shared/parts";
import { openStore } from "../../shared/store";
import { take } from "../board";
import { creatureToken } from "../tokens";
import type { Cockpit } from "../types";

interface Prepared {
  name: string;
  monsters: EncounterRow[];
}

let prepared: Prepared[] = [];
let isRead = false;

/** The encounters of the campaign that is open in the DM app. */
async function read(w: Cockpit): Promise<void> {
  isRead = true;
  const store = openStore("dm");
  const campaign = text(await store.get("active"), 40);
  const found = cleanList(await store.get(`encounters:${campaign}`), 200, (from) => {
    const r = record(from);
    const monsters = readRows(r.monsters);
    return monsters.length ? { name: text(r.name, 120) || "Encounter", monsters } : null;
  });
  if (JSON.stringify(found) === JSON.stringify(prepared)) return;
  prepared = found;
  w.paint();
}

/** An encounter's creatures, as far as the bestiary has them; none where the board has no room for all. */
async function creaturesOf(w: Cockpit, monsters: readonly EncounterRow[], hidden: boolean) {
  const rows = await loadMonsters();
  const { minis } = w.desk.board;
  const creatures: MessageOf<"mini:add">[] = [];
  const missing: string[] = [];
  for (const { name, count } of monsters) {
    const row = findByName(rows, name);
    if (!row) missing.push(name);
    for (let i = 0; row && i < count; i++)
      creatures.push(creatureToken(row, hidden, [...minis, ...creatures.map(({ mini }) => mini as Mini)]));
  }
  if (missing.length) w.say(`Not in the bestiary: ${missing.join(", ")}`);
  if (minis.length + creatures.length <= MINI_MAX) return creatures;
  w.say(`The board holds ${MINI_MAX} tokens: there is no room for all`);
  return [];
}

/** What was prepared; nothing where there is none. */
export function preparedPart(w: Cockpit, hidden: boolean): HTMLElement[] {
  if (!isRead) {
    void read(w);
    // Whoever prepares one in another tab comes back to this one.
    addEventListener("focus", () => void read(w));
  }
  if (!prepared.length) return [];
  return [
    el("h3", null, "Prepared encounters"),
    ...prepared.map(({ name, monsters }) => {
      const inHand = () => take(w, { does: "deploy", name, creatures: creaturesOf(w, monsters, hidden) });
      const place = button("Place", inHand, "small");
      place.ariaLabel = `Place ${name}`;
      return namedLine(name, rowList(monsters), place);
    }),
  ];
}
