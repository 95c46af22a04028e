import { expect, test } from "vitest";
import type { ClassRow } from "../../../catalogue/rows";
import { setClassEntries } from "../../../character/charmodel";
import { blankCharacter } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import {
  addFeat,
  classChangeKeeps,
  flipExpertise,
  pcClassRows,
  spellCount,
  takeBackground,
  takeClass,
  takeRace,
  takeSubrace,
} from "./picks";

const wizard: ClassRow = {
  name: "Wizard",
  source: "PHB",
  edition: "classic",
  proficiencies: { skills: ["choose 2 from arcana, history, insight"] },
};

test("a new species takes along all that was chosen for the old one", () => {
  const c = blankCharacter();
  Object.assign(c, {
    race: "Elf",
    subrace: "High",
    abilityPicks: { race: [], subrace: [], background: [{ int: 2 }] },
    choices: { "race:skill:0": ["stealth"], "subrace:cantrip:0": ["Light"], "background:skill:0": ["arcana"] },
    raceSpells: { picks: { 0: ["Light"] } },
  });
  takeRace(c, { name: "Elf", source: "XPHB", edition: "one" });
  expect(c).toMatchObject({ subrace: "", pickEd: { race: { ed: "one", source: "XPHB" } }, edition: "one" });
  expect([c.abilityPicks, c.choices, c.raceSpells]).toEqual([
    { background: [{ int: 2 }] },
    { "background:skill:0": ["arcana"] },
    undefined,
  ]);

  takeSubrace(c, { name: "Wood", source: "XPHB" });
  c.raceSpells = { block: "Wood" };
  takeSubrace(c, null);
  expect([c.subrace, c.pickEd.subrace, c.raceSpells]).toEqual(["", undefined, undefined]);
});

test("the printing follows the class, then whichever origin is of 2024", () => {
  const c = blankCharacter();
  takeRace(c, { name: "Elf", edition: "classic" });
  expect(c.edition).toBe("classic");
  takeBackground(c, { name: "Sage", edition: "one" });
  expect(c.edition).toBe("one");
  takeClass(c, wizard, []);
  expect(c.edition).toBe("classic");
  expect(c.classes).toEqual([{ cls: "Wizard", subclass: "", level: 1, source: { ed: "classic", source: "PHB" } }]);
});

const bard = (): CharacterRecord => ({
  ...blankCharacter(),
  skills: ["stealth", "arcana", "history", "insight"],
  expertise: ["stealth"],
  spellOptions: { Lore: "a" },
  hp: { cur: null, temp: 0, rolls: [5, 6], bonusPerLevel: 0 },
});

test("a new class ends what was chosen for the old one, another printing of it nothing", () => {
  const c = setClassEntries(bard(), [{ cls: "Bard", subclass: "Lore", level: 3, source: null }]);
  c.spells.cantrips = ["Light"];
  c.spells.known = ["Sleep", "Heroism"];
  takeClass(c, { name: "Bard", edition: "one" }, ["bard"]);
  expect([c.subclass, c.spells.known.length, c.skills.length]).toEqual(["", 2, 4]);
  const prepares: ClassRow = { name: "Bard", edition: "one", spellcasting: { ability: "cha", model: "prepared" } };
  takeClass(c, prepares, ["bard"]);
  expect([c.spells.known, c.spells.prepared]).toEqual([[], ["Sleep", "Heroism"]]);

  expect(spellCount(c, ["bard"])).toBe(3);
  const keep = classChangeKeeps(c, wizard);
  expect(keep).toEqual(["arcana", "history"]);
  takeClass(c, wizard, ["bard"], keep);
  expect(c).toMatchObject({ skills: keep, expertise: [], spellOptions: {}, hp: { rolls: [] } });
  expect(c.spells).toEqual({ cantrips: [], known: [], prepared: [], book: [], swaps: 0 });
});

test("in a mix, the other classes keep their spells, rolls and expertise", () => {
  const c = setClassEntries(bard(), [
    { cls: "Bard", subclass: "", level: 2, source: null },
    { cls: "Cleric", subclass: "", level: 1, source: null },
  ]);
  const none = { known: [], prepared: [], book: [] };
  Object.assign(c.spells, {
    cantrips: ["Light", "Friends", "Guidance"],
    known: ["Sleep"],
    prepared: ["Bless"],
    byClass: {
      bard: { ...none, cantrips: ["Light", "Friends"], known: ["Sleep"] },
      cleric: { ...none, cantrips: ["Light", "Guidance"], prepared: ["Bless"] },
    },
  });
  c.levelLog = { 2: { cls: "Bard" }, 3: { cls: "Cleric", expertise: ["religion"] } };
  expect(spellCount(c, ["bard", "cleric"])).toBe(2);
  takeClass(c, wizard, ["bard", "cleric"]);
  expect(c).toMatchObject({ hp: { rolls: [null, 6] }, expertise: ["religion"], spellOptions: { Lore: "a" } });
  expect(c.spells).toMatchObject({ cantrips: ["Light", "Guidance"], known: [], prepared: ["Bless"] });
  expect(Object.keys(c.spells.byClass ?? {})).toEqual(["cleric"]);
});

test("new expertise takes the place of one whose proficiency has gone", () => {
  const c = { ...blankCharacter(), expertise: ["stealth", "deception"] };
  const s = { skillProf: { deception: true, arcana: true }, expertiseGrant: { dropped: [] as string[] } } as never;
  flipExpertise(c, s, "arcana");
  expect([c.expertise, c.expertiseOwnLevel]).toEqual([["deception", "arcana"], true]);
  flipExpertise(c, s, "deception");
  expect(c.expertise).toEqual(["arcana"]);
});

test("a feat is taken once, with its stamp, and no sidekick is a class to take", () => {
  const c = blankCharacter();
  addFeat(c, "Alert", { ed: "one", source: "XPHB" });
  addFeat(c, "Alert", { ed: "classic", source: "PHB" });
  expect([c.feats, c.pickEd.feats]).toEqual([["Alert"], { Alert: { ed: "classic", source: "PHB" } }]);
  const rows = [wizard, { name: "Expert Sidekick" }, { name: "Warrior Sidekick" }];
  expect(pcClassRows(rows, ({ name }) => name === "Expert Sidekick")).toEqual(rows.slice(0, 2));
});
