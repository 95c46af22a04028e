// The encounters that the DM app keeps on this device, each set on the board by one tap.
import { findByName, loadMonsters } from "../../../catalogue/data";
import { MINI_MAX } from "../../../core/board/limits";
import type { Mini } from "../../../core/board/types";
import type { MessageOf } from "../../../core/bus/types";
import { button, el } from "../../../core/elements";
import { cleanList, text } from "../../../core/read";
import { type EncounterCore, type EncounterRow, readEncounter, rowList } from "../../shared/encounter";
import { namedLine } from "../../shared/parts";
import { type KvStore, openStore } from "../../shared/store";
import { take } from "../board";
import { creatureToken } from "../tokens";
import type { Cockpit } from "../types";

let prepared: EncounterCore[] = [];
let store: KvStore | null = null; // of the DM app, opened when the list is first shown

/** The encounters of the campaign that is open in the DM app. */
async function read(w: Cockpit, store: KvStore): Promise<void> {
  const campaign = text(await store.get("active"), 40);
  const found = cleanList(await store.get(`encounters:${campaign}`), 200, readEncounter);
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
  if (!store) {
    const opened = openStore("dm");
    store = opened;
    void read(w, opened);
    // Whoever prepares one in another tab comes back to this one.
    addEventListener("focus", () => void read(w, opened));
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
