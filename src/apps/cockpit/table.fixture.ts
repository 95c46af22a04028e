// For tests: a table with characters and creatures, whose dice fall as the test says.
import type { MonsterRow, SpellRow } from "../../catalogue/rows";
import { setClassEntries } from "../../character/charmodel";
import { blankCharacter } from "../../character/record";
import type { CharacterRecord, WeaponRow } from "../../character/types";
import { unarmedWeapon } from "../../combat/attack";
import { defencesOf, immuneTo, strikeReach } from "../../combat/creature";
import type { RollMode } from "../../combat/modes";
import { monsterOptions } from "../../combat/monsteroptions";
import type { Option } from "../../combat/options";
import { sheetOptions } from "../../combat/sheetoptions";
import { spellIndex } from "../../combat/spellpick";
import { defaultState } from "../../core/board/empty";
import { applyMessage } from "../../core/board/reduce";
import type { BoardState, Mini } from "../../core/board/types";
import type { DiceTotal, MessageOf } from "../../core/bus/types";
import { computeAttack, featureDice } from "../../rules/attack";
import { buildSheet } from "../../rules/sheet";
import { advance, beginCreature, beginRequest, fill, needs, thrown } from "./judge";
import { optionsAt } from "./people";
import { roll } from "./roll";
import { mirror, startFight } from "./turns";
import type { Act, Beast, Deed, Hero, Prompt, Scene } from "./types";

/** A weapon row. */
export const weapon = (name: string, dmg1: string, dmgType: string, more: Partial<WeaponRow> = {}): WeaponRow => ({
  ...unarmedWeapon(),
  unarmed: false,
  name,
  dmg1,
  dmgType,
  ...more,
});

/** A table in the middle of an evening. */
export interface Table {
  readonly scene: Scene;
  acts: Map<string, Act>; // those in hand
  prompts: Prompt[]; // everything that players were asked and told
  answers: MessageOf<"act:res">[]; // to phones
  said: string[]; // to the DM
  mini: (id: string) => Mini;
  option: (id: string, optId: string) => Option;
  roll: (expr: string, mode?: RollMode) => DiceTotal; // with the next faces of the script
  die: (sides: number) => number; // likewise
  dice: (...faces: number[]) => void; // puts faces there
  commit: (deed: Deed | string) => void;
  play: (act: Act) => Act; // rolls all that the window's dice can tell, and goes on
  tell: (actId: string, at: number, known: Parameters<typeof fill>[2]) => Act; // something becomes known, and goes on
  sheet: (id: string, change: (ch: CharacterRecord) => void) => void; // a phone saves its character
}

/** Characters, creatures and tables by the rules texts of `content`. */
export function libraryOf(files: ReadonlyMap<string, string>) {
  const rows = (file: string, list: string) => JSON.parse(files.get(file) ?? "{}")[list] ?? [];
  const refs = {
    classes: rows("classes.json", "classes"),
    races: rows("races.json", "races"),
    feats: rows("feats.json", "feats"),
    backgrounds: rows("backgrounds.json", "backgrounds"),
    optfeatures: rows("optionalfeatures.json", "features"),
  };
  const monsters: MonsterRow[] = rows("monsters.json", "monsters");
  const spells = spellIndex(rows("spells.json", "spells") as SpellRow[]);

  /** A character of 2024 with what the test is about; ten in every ability unless told. "Cleric: Life Domain" has that subclass. */
  function hero(id: string, cls: string, level: number, more: Partial<CharacterRecord> = {}): Hero {
    const ch = Object.assign(blankCharacter(id), { id, edition: "one", scoreMode: "manual", race: "Human" }, more);
    const [name = "", subclass = ""] = cls.split(": ");
    const source = ch.edition === "classic" ? ({ ed: "classic", source: "PHB" } as const) : null;
    setClassEntries(ch, [{ cls: name, level, subclass, source }]);
    return heroFrom(ch);
  }

  /** What the rules make of a stored character. */
  function heroFrom(ch: CharacterRecord): Hero {
    const sheet = buildSheet(ch, refs);
    const spellLookup = (name: string) => spells(name, ch.edition ?? "one");
    return { ch, sheet, options: sheetOptions(sheet, ch, { spellLookup, computeAttack, featureDice }) };
  }

  /** The stat block of a creature. */
  function beast(name: string): Beast {
    const row = monsters.find((one) => one.name === name);
    if (!row) throw new Error(`no creature "${name}"`);
    const options = monsterOptions(row, { spellLookup: (spell) => spells(spell, row.edition ?? "") });
    return { row, options, defences: defencesOf(row.wri), immune: immuneTo(row.wri), reach: strikeReach(options) };
  }

  /** A table with these on its board, a square apart unless told. */
  function table(
    heroes: readonly Hero[],
    creatures: Readonly<Record<string, [kind: string, x: number, y: number]>>,
    at: Readonly<Record<string, [x: number, y: number]>>,
  ): Table {
    const board: BoardState = defaultState();
    const beasts = new Map<string, Beast>();
    const byId = new Map(heroes.map((one) => [one.ch.id, one]));
    const scene: Scene = { board, heroes: byId, beasts, spell: (name, edition) => spells(name, edition ?? "") };
    const faces: number[] = [];

    const place = (mini: Partial<Mini> & { id: string; name: string }, [x, y]: [number, number]) =>
      applyMessage(board, { t: "mini:add", mini: { cells: 1, color: "#888888", gx: x + 0.5, gy: y + 0.5, ...mini } });
    for (const { ch, sheet } of heroes) {
      place({ id: `pc:${ch.id}`, name: ch.id, maxHp: sheet.hpMax, hp: sheet.hpCur }, at[ch.id] ?? [0, 0]);
    }
    for (const [id, [kind, x, y]] of Object.entries(creatures)) {
      if (!beasts.has(kind)) beasts.set(kind, beast(kind));
      const hp = beasts.get(kind)!.row.hp ?? 1;
      place({ id, name: id, monster: kind, hp, maxHp: hp }, [x, y]);
    }

    const die = (sides: number) => {
      const face = faces.shift();
      if (face === undefined) throw new Error(`a d${sides} falls, and the script has no face for it`);
      if (face < 1 || face > sides) throw new Error(`a d${sides} cannot show ${face}`);
      return face;
    };
    const t: Table = {
      scene,
      acts: new Map(),
      prompts: [],
      answers: [],
      said: [],
      mini: (id) => board.minis.find((mini) => mini.id === id)!,
      option: (id, optId) => {
        const own = optionsAt(t.mini(byId.has(id) ? `pc:${id}` : id), scene);
        const found = own.find((opt) => opt.id === optId);
        if (!found) throw new Error(`${id} has no ${optId}, but ${own.map((opt) => opt.id).join(" ")}`);
        return found;
      },
      roll: (expr, mode = "") => roll(expr, mode, die),
      die,
      dice: (...more) => void faces.push(...more),
      commit: (deed) => {
        if (typeof deed === "string") throw new Error(deed);
        for (const message of deed.board ?? []) applyMessage(board, structuredClone(message));
        for (const act of deed.acts ?? []) {
          if (act.state === "final") t.acts.delete(act.id);
          else t.acts.set(act.id, act);
        }
        t.prompts.push(...(deed.prompts ?? []));
        t.answers.push(...(deed.answers ?? []));
        if (deed.text) t.said.push(deed.text);
      },
      play: (start) => {
        let act = start;
        for (let step = 0; step < 100; step++) {
          act = thrown(act, scene, t.roll);
          const deed = advance(act, scene, 0);
          t.commit(deed);
          act = deed.acts?.find((one) => one.id === act.id) ?? act;
          if (!needs(act, scene).some((need) => need.from === "dice")) return act;
        }
        throw new Error(`${act.opt.name} does not come to an end`);
      },
      tell: (actId, at, known) => t.play(fill(t.acts.get(actId)!, at, known)),
      sheet: (id, change) => {
        const ch = structuredClone(byId.get(id)!.ch);
        change(ch);
        byId.set(id, heroFrom(ch));
        t.commit(mirror(id, scene));
      },
    };
    return t;
  }

  /** A fight in which it is this one's turn. */
  function fight(who: string, ...given: Parameters<typeof table>): Table {
    const t = table(...given);
    const others = t.scene.board.minis.filter(({ id }) => id !== who).map(({ id }) => ({ miniId: id, init: 1 }));
    t.commit(startFight([{ miniId: who, init: 30 }, ...others], t.scene, 0));
    return t;
  }

  return { hero, beast, table, fight };
}

// ---------------------------------------------------------------- what happens at it

/** Changes a token. */
export const set = (t: Table, id: string, change: Partial<Mini>) =>
  applyMessage(t.scene.board, { t: "mini:update", id, ...change } as never);

/** What somebody does by the DM's hand. */
export function creature(t: Table, by: string, optId: string, ...targets: string[]): Act {
  const begun = beginCreature({ id: "dm:1", by, opt: t.option(by, optId), targets, area: null }, t.scene, 0);
  if (!begun.ok) throw new Error(begun.reason);
  return t.play(begun.act);
}

/** A phone's request. */
export function ask(t: Table, charId: string, optId: string, more: Partial<MessageOf<"act:req">> = {}) {
  const slot = t.option(charId, optId).slot;
  return beginRequest({ t: "act:req", id: "act:1", charId, optId, slot, ...more }, t.scene, 0);
}

/** A phone's request that is granted. */
export function act(t: Table, charId: string, optId: string, more: Partial<MessageOf<"act:req">> = {}): Act {
  const begun = ask(t, charId, optId, more);
  if (!begun.ok) throw new Error(begun.reason);
  return t.play(begun.act);
}

/** A roll as a phone reports it. */
export const total = (n: number, ...faces: number[]): DiceTotal => ({ total: n, faces });
