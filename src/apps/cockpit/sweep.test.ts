// Everybody does everything that there is to do, to a character and to a creature, with dice as they fall.
import { join } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../../tools/data/files";
import { CLASSES } from "../../../tools/data/words";
import type { MonsterRow, SpellRow } from "../../catalogue/rows";
import type { Option } from "../../combat/options";
import { areaOf } from "../../combat/rules";
import type { ConditionId } from "../../core/board/types";
import { mulberry } from "../../core/chance";
import { scores } from "../../rules/sheet.fixture";
import { advance, beginCreature, fill, needs } from "./judge";
import { libraryOf, set, type Table } from "./table.fixture";
import { startFight } from "./turns";
import type { Known, Need } from "./types";

const files = assemble(join(import.meta.dirname, "../../../content"));
const { hero, table } = libraryOf(files);
const monsters: MonsterRow[] = JSON.parse(files.get("monsters.json")!).monsters;

const spells: SpellRow[] = JSON.parse(files.get("spells.json")!).spells;
const SEED = 7;

const random = mulberry(SEED);
const die = (sides: number) => 1 + Math.floor(random() * sides);
const mira = hero("Mira", "Rogue", 9, { base: scores(10, 18, 14, 10, 10, 10) });

/** What dice, DM or player might say. */
function told(need: Need): Known {
  const { what, options = [] } = need;
  if (what === "riders") return { riders: options.map((label) => (label ? random() < 0.5 : null)) };
  if (what === "alt") return { alt: die(options.length + 1) - 2 };
  if (what === "cond") return { cond: options[0] as ConditionId };
  if (what === "type") return { type: options.at(-1)! };
  if (what === "reacted") return { reacted: random() < 0.5 ? options[0]! : null };
  if (what === "d20" || what === "save") return { [what]: { total: die(20) + 5, faces: [die(20), die(20)] } };
  if (what === "dmg" || what === "extra") return { [what]: { total: die(30), faces: [] } };
  return { [what]: random() < 0.5 };
}

/** Refusals by the state of things, which are no fault. */
const REFUSED =
  /used up|recharging|not enough|not prone|not grappled|reaction used|already|cast it first|no spell slot|light weapon/;

/** Plays one option to its end; what went wrong, or "". */
function play(t: Table, by: string, opt: Option): string {
  t.commit(startFight([{ miniId: by, init: 1 }], t.scene, 0));
  for (const mini of t.scene.board.minis) delete mini.conds;
  if (opt.after) set(t, by, { marks: [opt.after] }); // the spell lasts
  const area = areaOf(opt) ? { gx: 0.5, gy: 0.5, rot: 180 } : null;
  const targets = ["pc:Mira", "ogre"].slice(0, opt.targets ?? 2);
  const begun = beginCreature({ id: "dm:1", by, opt, targets, area }, t.scene, 0);
  if (!begun.ok) return REFUSED.test(begun.reason) ? "" : begun.reason;
  let { act } = begun;
  try {
    for (let step = 0; act.state !== "final"; step++) {
      if (step > 60) return `waits for ${JSON.stringify(needs(act, t.scene))}`;
      const deed = advance(act, t.scene, 0);
      t.commit(deed);
      act = deed.acts!.find((one) => one.id === act.id)!;
      const [need] = needs(act, t.scene);
      if (need) act = fill(act, need.at, told(need));
    }
  } catch (fault) {
    return String(fault);
  } finally {
    t.acts.clear();
    t.prompts.length = 0;
  }
  return "";
}

test("everything that a stat block offers comes to an end", () => {
  const faults = monsters.flatMap(({ name }) => {
    const t = table([mira], { it: [name, 1, 0], ogre: ["Ogre", 1, 1] }, {});
    const own = t.scene.beasts.get(name)!.options;
    const played = own.filter(({ slot, std }) => slot !== "passive" && (!std || name === "Goblin"));
    return played.map((opt) => {
      const fault = play(t, "it", opt);
      return fault && `${name}, ${opt.name}: ${fault}`;
    });
  });
  expect(faults.filter(Boolean)).toEqual([]);
});

test.each(CLASSES)("everything that a %s of level 20 can do and cast comes to an end", (cls) => {
  const known = spells.filter((row) => row.edition === "one" && row.classes?.includes(cls)).map((row) => row.name);
  const lists = { cantrips: [], known: [], prepared: known } as never;
  const t = table([mira, hero("Ilse", cls, 20, { spells: lists })], { ogre: ["Ogre", 1, 1] }, { Ilse: [1, 0] });
  const own = t.scene.heroes.get("Ilse")!.options.filter(({ slot }) => slot !== "passive");
  const faults = own.map((opt) => {
    const fault = play(t, "pc:Ilse", opt);
    return fault && `${opt.name}: ${fault}`;
  });
  expect(faults.filter(Boolean)).toEqual([]);
  expect(own.length).toBeGreaterThan(15);
});
