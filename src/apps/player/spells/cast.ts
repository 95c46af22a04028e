// The Cast sheet. What it casts is the player's own bookkeeping: it spends at once, in a fight or not, and tells the DM
// nothing but the rolls.

import { SPELL_ORD, spellRangeText } from "../../../catalogue/data";
import type { SpellRow } from "../../../catalogue/rows";
import { isDead } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import { critDice } from "../../../combat/attack";
import { type SlotStore, signed } from "../../../combat/options";
import type { FxArea } from "../../../core/board/areas";
import type { FxShape, FxStyle } from "../../../core/board/types";
import { parseDice, rollAsk, rollLine, rollNote } from "../../../core/dice/rolls";
import { atSlot, upcastDamage } from "../../../core/dice/upcast";
import { button, el, hint } from "../../../core/elements";
import { swapped } from "../../../core/taps";
import { counted } from "../../../core/words";
import { rulesText } from "../../../reading/typeset";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { modText } from "../app/frame";
import { armTemplate } from "../app/hooks";
import { closeSheet, sheet as openSheet, toast } from "../app/sheets";
import { useAdvMode } from "../fight/weapons";
import { hpBounds, takeHealing } from "../play/hp";
import { rollModeWith } from "../rolls/modes";
import { forSameCharacter, type RollAdjust, report, rollAndReport } from "../rolls/report";
import { rememberCastLevel, type SpellRoll, spellRolls } from "./dice";
import { castLevelChoices, type FreeCast, freeCasts, type SpellSheet } from "./slots";
import { hasBoard, isSummonSpell, openSummon } from "./summons";

/** A spell's area, waiting for the player to place it on the board. Each one armed is a new record. */
export interface AreaTemplate {
  spell: string; // the spell's name, which the placed area keeps
  shape: FxShape; // the Table tab refuses any other word
  sizeFt: number; // feet, whole: radius, length or side; the board takes 5 to 120
  style: FxStyle | ""; // its look; "" is drawn as fire
  self: boolean; // starts at the caster's own token
  conc: boolean; // leaves the board when the caster's concentration changes
  how: string; // a sentence on placing it
  rangeFt?: number; // feet from the caster's token within which it may start; 0 or absent: anywhere
  onPlace?: (area: FxArea) => void; // takes the placed area, and no zone is sent; it may arm another template
}

/** How a spell was cast: with a slot, as a ritual, free, or as a cantrip. */
type Way =
  | { by: "slot"; level: number; store: SlotStore }
  | { by: "ritual" }
  | { by: "free"; free: FreeCast }
  | { by: "cantrip" };

const RITUAL = "Cast as a ritual (no slot, 10 minutes longer)";

// ---------------------------------------------------------------- the offer

/** What a button says of a cast that needs no slot. */
function freeWords({ from, max, left, back, ritual }: FreeCast, isClass: boolean): string {
  if (ritual) return RITUAL;
  if (!max) return "Cast it at will (no slot)";
  if (isClass) return `Cast it free with ${from} (${left} of ${max} left, back on a ${back} rest)`;
  if (max > 1) return `Cast it free (${left} of ${max} left, back on a ${back} rest)`;
  return `Cast it free (once per ${back} rest)${left ? "" : " - used"}`;
}

/** Opens the sheet with the ways to cast a spell now. `ritualOnly` is for one that is in the spellbook and not prepared. */
export function openCast(
  spell: SpellRow,
  name: string,
  sheet: SpellSheet,
  ritualOnly = sheet.casting?.ritualOnly ?? false,
): void {
  let done: Way | null = null; // the sheet is drawn again when another one above it closes
  openSheet(`Cast ${name}`, (body) => {
    const resolve = (way: Way) => {
      swapped();
      body.closest("#sheetHost")?.classList.add("casting");
      body.replaceChildren(...resolution(castAs(spell, way), name, sheet, way));
    };
    const use = (way: Way) => {
      // The button that was pressed goes. With the focus in it, the browser would lay the page out half drawn.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      if (!cast(castAs(spell, way), name, way, sheet)) return;
      done = way;
      resolve(way);
    };
    if (done) resolve(done);
    else body.replaceChildren(...offer(spell, name, sheet, ritualOnly, use));
  });
}

/** The spell level of a cast. */
function levelOf({ level: own }: SpellRow, way: Way): number {
  return way.by === "slot" ? way.level : way.by === "free" ? way.free.level : own || 0;
}

/** The spell as this way of casting makes it: how wide it is, and whether it needs concentration. */
const castAs = (spell: SpellRow, way: Way): SpellRow => atSlot(spell, levelOf(spell, way));

function offer(
  spell: SpellRow,
  name: string,
  sheet: SpellSheet,
  ritualOnly: boolean,
  use: (way: Way) => void,
): HTMLElement[] {
  const { level = 0, concentration, ritual, casting_time: time } = spell;
  const what = level ? `${SPELL_ORD[level] ?? `${level}th`}-level spell` : "cantrip";
  const first = [what, concentration && "concentration", ritual && "ritual", time].filter(Boolean).join(" · ");
  const ways = el("div", "casts");
  const made = [hint(first), ways];
  const needs = new Set<boolean>(); // whether a way needs concentration: a higher slot may not
  const add = (words: string, way: Way) => {
    needs.add(castAs(spell, way).concentration === true);
    const one = button(words, () => use(way));
    ways.append(one);
    return one;
  };

  /** Marks what most people want first, and says what else the cast would end. */
  const settle = () => {
    ways.querySelector("button:not(:disabled)")?.classList.add("primary");
    const { concentration: held } = sheet.char;
    if (!held || held === name || !needs.has(true)) return;
    const unless = needs.has(false) ? " unless it needs no concentration" : "";
    made.splice(1, 0, hint(`You are concentrating on ${held}, which this ends${unless}.`));
  };

  if (ritualOnly) {
    add(RITUAL, { by: "ritual" });
    made.push(hint("From your spellbook: a ritual needs no slot and does not have to be prepared."));
    made.push(rulesText(spell.description ?? "")); // the book has no card to read it on
    settle();
    return made;
  }
  if (!level) {
    add("Cast it (cantrip, no slot)", { by: "cantrip" });
    settle();
    return made;
  }

  const free = freeCasts(spell, name, sheet);
  for (const one of free) {
    const isClass = one.key.startsWith("class:");
    const way = add(freeWords(one, isClass), one.ritual ? { by: "ritual" } : { by: "free", free: one });
    if (isClass) way.dataset.freeCast = one.key;
    way.disabled = one.max > 0 && one.left < 1;
  }
  const choices = castLevelChoices(spell, sheet);
  for (const { label, level: at, store } of choices) add(label, { by: "slot", level: at, store });
  if (!choices.length) ways.append(hint(`No spell slot of level ${level} or higher is left.`));
  if (ritual && !free.some((one) => one.ritual)) {
    if (sheet.casting?.ritualCaster) add(RITUAL, { by: "ritual" });
    else ways.append(hint("Your class cannot cast rituals, so this one needs a slot."));
  }
  settle();
  return made;
}

// ---------------------------------------------------------------- the cast

/** Adds to a count of nine, made when it is missing. */
function spend(c: CharacterRecord, store: SlotStore, level: number): void {
  const stored = c[store];
  const spent = Array.isArray(stored) ? stored : Array<number>(9).fill(0);
  spent[level - 1] = (Number(spent[level - 1]) || 0) + 1;
  c[store] = spent;
}

/** Spends what the cast takes and tells the player; false when it could not be cast. */
function cast(spell: SpellRow, name: string, way: Way, { char }: SpellSheet): boolean {
  const own = spell.level || 0;
  let said = "";
  let isDown = false;
  const done = edit(
    (c) => {
      isDown = c.hp?.cur === 0 || isDead(c);
      if (isDown) return false;
      if (way.by === "slot") {
        spend(c, way.store, way.level);
        said = ` at level ${way.level}${way.store === "pactSlots" ? " (a pact slot)" : ""}`;
        const raised = upcastDamage(spell, way.level)?.dmg.map(({ dice, type }) => `${dice} ${type ?? ""}`.trim());
        if (raised) said += ` - ${raised.join(" + ")}`;
      } else if (way.by === "free" && way.free.key) {
        c.res ??= {};
        c.res[way.free.key] = (Number(c.res[way.free.key]) || 0) + 1;
      } else if (way.by === "ritual") said = " as a ritual";
      if (spell.concentration) {
        const before = c.concentration;
        said += before && before !== name ? ` - it ends your concentration on ${before}` : " - concentrating";
        c.concentration = name;
      }
    },
    { char },
  );
  if (isDown) {
    toast("unconscious at 0 hit points - you cannot cast");
    closeSheet();
  }
  if (!done && (isDown || way.by !== "cantrip")) return false;
  if (own) rememberCastLevel(name, levelOf(spell, way));
  toast(`cast ${name}${said}`);
  return true;
}

// ---------------------------------------------------------------- what comes of it

function castWords(way: Way): string {
  switch (way.by) {
    case "slot":
      return `Cast at level ${way.level}: one level ${way.level} slot is spent.`;
    case "ritual":
      return "Cast as a ritual: no slot is spent.";
    case "cantrip":
      return "Cast: a cantrip spends no slot.";
    case "free": {
      const { from, max, back } = way.free;
      const again = max ? `, and the free cast is back after a ${back} rest` : "";
      return `Cast free with ${from}: no slot is spent${again}.`;
    }
  }
}

function resolution(spell: SpellRow, name: string, sheet: SpellSheet, way: Way): HTMLElement[] {
  const { casting } = sheet;
  const made: HTMLElement[] = [el("p", "cast-done", castWords(way))];
  if (spell.concentration) made.push(hint(`You are concentrating on ${name}.`));

  const rolls = el("div", "cast-rolls");
  let isCrit = false;
  const { several } = spellRolls(spell, name, sheet);
  if (several) made.push(hint(`${several}.`));
  const showRolls = () =>
    rolls.replaceChildren(...spellRolls(spell, name, sheet).rolls.flatMap((one) => rollStep(one, isCrit, sheet)));
  if (spell.cast?.attack && casting) {
    const attack = async () => {
      const kept = await rollSpellAttack(casting.atk, name);
      if (kept === null) return;
      isCrit = kept === 20;
      showRolls();
    };
    made.push(button(`Roll attack ${modText(casting.atk)}`, () => void attack(), "rolls cast-step"));
  }
  const save = spell.cast?.save;
  if (save && casting) {
    const half = spell.cast?.halfOnSave ? ", taking half damage on a success." : ".";
    const words = `Each target makes a ${save.toUpperCase()} saving throw against DC ${casting.dc}${half}`;
    made.push(el("p", "cast-save", words));
  }
  showRolls();
  made.push(rolls);
  const place = placeStep(spell, name);
  if (place) made.push(place);
  const ed = spell.edition ?? "classic";
  // A ritual from the book has no card of its own to summon from.
  if (isSummonSpell(name, ed)) made.push(button("⚑ Summon", () => openSummon(name, ed), "cast-step"));
  made.push(button("Done", closeSheet, "block"));
  return made;
}

function rollStep(one: SpellRoll, isCrit: boolean, sheet: SpellSheet): HTMLElement[] {
  const { expr, kind, type, label, what: purpose } = one;
  const doubled = isCrit && kind === "damage";
  const dice = doubled ? critDice(expr) : expr;
  const what = kind === "damage" ? `damage ${dice}${type && ` ${type}`}` : kind === "heal" ? `healing ${dice}` : dice;
  const own = el("div");
  const roll = () =>
    void rollAndReport(dice, kind === "damage" ? "damage" : "spell", doubled ? `${label} — CRIT` : label, {
      adjust: kind === "heal" ? healOffer(own, sheet) : undefined,
    });
  const made = button(`Roll ${what}${doubled ? " (critical)" : ""}`, roll, "rolls cast-step");
  return [made, ...(purpose ? [hint(purpose)] : []), ...(kind === "heal" ? [own] : [])];
}

/** Offers what a roll healed to the caster, once: the spell may be for somebody else. Typed dice offer their own total. */
function healOffer(box: HTMLElement, sheet: SpellSheet): RollAdjust {
  let isTaken = false;
  return ({ total }) => {
    const { max, cur = max } = hpBounds(sheet);
    if (isTaken || (char?.hp.cur ?? cur) >= max) return;
    const take = () => {
      isTaken = true;
      const done = takeHealing(total, hpBounds(sheet));
      const gained = done?.healed ?? 0;
      box.replaceChildren(hint(`You regained ${counted(gained, "hit point")}.`));
    };
    box.replaceChildren(button(`Heal yourself: ${total}`, take, "cast-step"));
  };
}

/** Rolls a spell attack; the d20 that counts, or null when none was rolled. */
async function rollSpellAttack(atk: number, name: string): Promise<number | null> {
  const { adv, dis, why } = rollModeWith(useAdvMode(), "attack");
  const expr = `1d20${signed(atk) || "+0"}`;
  if (!parseDice(expr)) {
    toast(`cannot roll ${expr}`);
    return null;
  }
  const res = await forSameCharacter(rollAsk(expr, { adv, dis }, { label: `${name} attack${why && ` (${why})`}` }));
  if (!res) return null;
  const { keep: kept } = res;
  void report(res, "attack", `${name}${kept === 20 ? " — CRIT" : kept === 1 ? " — nat 1" : ""}`);
  const news = kept === 20 ? "  ✦ CRITICAL HIT - the damage dice are doubled" : kept === 1 ? "  ✖ natural 1" : "";
  const note = rollNote(res);
  toast(`${name} attack: ${rollLine(res)}${note && ` ${note}`}${news}`);
  return kept;
}

// ---------------------------------------------------------------- where it goes

/** The farthest that a board can draw an area, feet. */
const AREA_MAX = 120;

const isFromSelf = (spell: Pick<SpellRow, "range">) => /^\s*self/i.test(spellRangeText(spell as SpellRow));

const SHAPE_WORDS = {
  circle: "-foot-radius circle",
  cube: "-foot cube",
  line: "-foot line",
  cone: "-foot cone",
} as const;

/** Where a spell's area goes, in words: "A 15-foot cone from you"; "" without an area. */
export function areaWords(spell: Pick<SpellRow, "area" | "range">): string {
  const { shape, ft } = spell.area ?? {};
  if (!shape) return "";
  const range = spellRangeText(spell as SpellRow).toLowerCase();
  const far = range && ` at a point you choose within ${range}`;
  const place = isFromSelf(spell) ? (shape === "circle" ? " around you" : " from you") : far;
  return `A ${Math.trunc(ft ?? 0)}${SHAPE_WORDS[shape] ?? SHAPE_WORDS.cone}${place}`;
}

function placeStep(spell: SpellRow, name: string): HTMLElement | null {
  const { shape, ft, style } = spell.area ?? {};
  if (!shape) return null;
  const how = areaWords(spell);
  const drag = shape === "cone" || shape === "line" ? "drag to aim it" : "drag it where you want it";
  const made = el("div", "cast-place");
  made.append(hint(`Place it on the map: ${how}. On the Table tab, ${drag}, then press Place.`));
  const sizeFt = Math.trunc(ft ?? 0);
  if (sizeFt > AREA_MAX) {
    made.append(hint("Too large to place from here - ask the DM to place it."));
    return made;
  }
  const arm = () => {
    if (!hasBoard(name)) return;
    closeSheet();
    const self = isFromSelf(spell);
    armTemplate({ spell: name, shape, sizeFt, style: style ?? "", self, conc: !!spell.concentration, how });
  };
  made.append(button("Place it on the map", arm, "cast-step"));
  return made;
}
