// The second column of a wide screen: the creature that is looked at.
import { fmtMod } from "../../../catalogue/data";
import { ABILS } from "../../../catalogue/data/abilities";
import { button, el, h } from "../../../core/elements";
import { type Drawn, keepDrawn } from "../../../core/repaint";
import { shell } from "../../shared/shell";
import { monster, monsters } from "../data";
import { byId, current } from "../fight";
import { deathSaveMenu, rowMenu } from "../fightactions";
import { desk, fighter } from "../fightdesk";
import { figure } from "../party";
import { NOT_THERE, statblock } from "../statblock";
import { S } from "../store";
import type { Combatant, FightRecord } from "../types";
import { rolled, vitals } from "./vitals";

/** The creature that the column shows. */
function shown(f: FightRecord): Combatant {
  const focused = desk.focusId === null ? null : byId(f, desk.focusId);
  return focused ?? current(f) ?? f.combatants.find(({ kind }) => kind === "monster") ?? f.combatants[0]!;
}

let turnedTo = ""; // the creature and, on its turn, the round

/** Has the column begin with what matters now: what the creature can do on its turn, else what it is. */
export function turnSide(column: HTMLElement, f: FightRecord): void {
  const c = shown(f);
  const isActing = c === current(f);
  const now = `${c.id} ${isActing ? f.round : ""}`;
  const does = column.querySelector<HTMLElement>(".dm-does");
  if (now === turnedTo || (c.kind === "monster" && !does)) return; // its stat block is on its way
  turnedTo = now;
  column.scrollTop = 0;
  // Where there is room, both stand side by side.
  if (isActing && does && does.offsetTop > column.clientHeight / 2) does.scrollIntoView();
}

const keepBlock = keepDrawn<HTMLElement>();

/** What stands in the column. */
export function drawSide(f: FightRecord): Drawn {
  const c = shown(f);
  const head = h("header", { class: "dm-who" }, [
    el("h2", null, c.name),
    vitals(null, c, ...rolled(c)),
    button("Actions", () => rowMenu(c.id)),
  ]);
  return [head, c.kind === "hero" ? heroOf(c) : monsterOf(c)];
}

// ---------------------------------------------------------------- a monster

let isOpen = false; // the bestiary has been asked for, whatever came of it

function monsterOf(c: Combatant): HTMLElement {
  const row = monster(c.ref);
  if (!row && !isOpen) {
    void monsters().then(() => {
      isOpen = true;
      shell()?.rerender("fight");
    });
    return el("p", "jw-meta", "Opening the bestiary...");
  }
  if (!row) return el("p", "told warn", NOT_THERE);
  const { legend, recharge } = c;
  // A stat block is long, and most taps change nothing in it.
  const values = [row, c.id, JSON.stringify([legend, recharge])];
  return keepBlock(values, () => {
    const now = fighter(c);
    return statblock(row, now);
  });
}

// ---------------------------------------------------------------- a hero

function heroOf(c: Combatant): HTMLElement {
  const card = S.party.find(({ id }) => id === c.ref);
  const host = el("div", "jw-stack jw-card");
  if (c.hp.cur === 0 && !c.dead) host.append(button("Death save", () => deathSaveMenu(c.id), "primary"));
  if (!card) return host;
  const { passives, speed, saves, spell } = card;
  host.append(
    h("div", { class: "dm-figs" }, [
      figure("Perception", passives.perception),
      figure("Insight", passives.insight),
      figure("Investigation", passives.investigation),
      figure("Speed", speed),
    ]),
    h("p", null, [
      "Saves ",
      el("span", "num", ABILS.map((ability) => `${ability.toUpperCase()} ${fmtMod(saves[ability])}`).join("  ")),
    ]),
  );
  if (spell) host.append(el("p", null, `Spell save DC ${spell.dc} · spell attack ${fmtMod(spell.atk)}`));
  return host;
}
