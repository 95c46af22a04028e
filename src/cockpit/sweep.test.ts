// Every creature does everything that its stat block offers, to a character and to another creature, with dice as they fall.
import { join } from "node:path";
import { expect, test } from "vitest";
import { assemble } from "../../tools/data/files";
import type { MonsterRow } from "../catalogue/rows";
import { areaOf } from "../combat/rules";
import { mulberry } from "../core/geo";
import { scores } from "../rules/sheet.fixture";
import { advance, beginCreature, fill, needs } from "./judge";
import { libraryOf } from "./table.fixture";
import { startFight } from "./turns";
import type { Act, Known, Need } from "./types";

const files = assemble(join(import.meta.dirname, "../../content"));
const { hero, table } = libraryOf(files);
const monsters: MonsterRow[] = JSON.parse(files.get("monsters.json")!).monsters;

const SEED = 7;

test("every option of every creature comes to an end", () => {
  const random = mulberry(SEED);
  const die = (sides: number) => 1 + Math.floor(random() * sides);
  const mira = hero("Mira", "Rogue", 9, { base: scores(10, 18, 14, 10, 10, 10) });
  const faults: string[] = [];
  let played = 0;

  /** What dice, DM or player might say. */
  const told = (need: Need): Known => {
    if (need.from === "dm" && need.what === "riders")
      return { riders: need.options!.map((label) => (label ? random() < 0.5 : null)) };
    if (need.what === "alt") return { alt: die(need.options!.length + 1) - 2 };
    if (need.what === "cond") return { cond: need.options![0] as never };
    if (need.what === "reacted") return { reacted: random() < 0.5 ? need.options![0]! : null };
    if (need.what === "d20" || need.what === "save")
      return { [need.what]: { total: die(20) + 5, faces: [die(20), die(20)] } };
    if (need.what === "dmg" || need.what === "extra") return { [need.what]: { total: die(30), faces: [] } };
    return { [need.what]: random() < 0.5 };
  };

  for (const { name } of monsters) {
    const t = table([mira], { it: [name, 1, 0], ogre: ["Ogre", 1, 1] }, {});
    const own = t.scene.beasts
      .get(name)!
      .options.filter(({ slot, std }) => slot !== "passive" && (!std || name === "Goblin"));
    for (const opt of own) {
      t.commit(startFight([{ miniId: "it", init: 1 }], t.scene, 0));
      for (const id of ["it", "ogre", "pc:Mira"]) t.scene.board.minis.find((mini) => mini.id === id)!.conds = undefined;
      const area = areaOf(opt) ? { gx: 0.5, gy: 0.5, rot: 180 } : null;
      const targets = ["pc:Mira", "ogre"].slice(0, opt.targets ?? 2);
      const begun = beginCreature({ id: "dm:1", by: "it", opt, targets, area }, t.scene, 0);
      if (!begun.ok) {
        if (!/used up|recharging|not enough|not prone|not grappled|reaction used/.test(begun.reason))
          faults.push(`${name}, ${opt.name}: ${begun.reason}`);
        continue;
      }
      let act: Act = begun.act;
      try {
        for (let step = 0; act.state !== "final"; step++) {
          if (step > 60) throw new Error(`waits for ${JSON.stringify(needs(act, t.scene))}`);
          const deed = advance(act, t.scene, 0);
          t.commit(deed);
          act = deed.acts!.find((one) => one.id === act.id)!;
          const [need] = needs(act, t.scene);
          if (need) act = fill(act, need.at, told(need));
        }
        played++;
      } catch (fault) {
        faults.push(`${name}, ${opt.name}: ${fault}`);
      }
      t.acts.clear();
      t.prompts.length = 0;
    }
  }
  expect(faults).toEqual([]);
  expect(played).toBeGreaterThan(1000);
});
