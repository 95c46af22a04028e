// How long it takes to list what somebody can do in a fight: a stat block with many spells, and a wizard of level 20.
import { existsSync, readFileSync } from "node:fs";
import { performance } from "node:perf_hooks";
import type { MonsterRow, SpellRow } from "../../src/catalogue/rows";
import { setClassEntries } from "../../src/character/charmodel";
import { blankCharacter } from "../../src/character/record";
import { shipped } from "../shipped";

const DATA = new URL("../../data/", import.meta.url);
const BUDGET = { monster: 1, wizard: 2 }; // milliseconds

const list = (file: string, key: string) => JSON.parse(readFileSync(new URL(file, DATA), "utf8"))[key];

function median(times: number, task: () => unknown): string {
  const taken = Array.from({ length: times }, () => {
    const start = performance.now();
    task();
    return performance.now() - start;
  });
  const warm = taken.slice(times / 4).sort((a, b) => a - b);
  return warm[warm.length >> 1]!.toFixed(2);
}

async function measure(): Promise<string> {
  const [{ buildSheet }, { computeAttack, featureDice }, { sheetOptions }, { monsterOptions }, { spellIndex }] =
    await Promise.all([
      shipped<typeof import("../../src/rules/sheet")>("rules/sheet.ts"),
      shipped<typeof import("../../src/rules/attack")>("rules/attack.ts"),
      shipped<typeof import("../../src/combat/sheetoptions")>("combat/sheetoptions.ts"),
      shipped<typeof import("../../src/combat/monsteroptions")>("combat/monsteroptions.ts"),
      shipped<typeof import("../../src/combat/spellpick")>("combat/spellpick.ts"),
    ]);
  const spells: SpellRow[] = list("spells.json", "spells");
  const find = spellIndex(spells);
  const spellLookup = (name: string) => find(name, "one");
  const spellOfLich = (name: string) => find(name, lich.edition ?? "");

  const monsters: MonsterRow[] = list("monsters.json", "monsters");
  const lich = monsters.find(({ name }) => name === "Lich")!;

  const names = (level: (n: number) => boolean, n: number) =>
    spells
      .filter((row) => row.edition === "one" && row.classes?.includes("Wizard") && level(row.level ?? 0))
      .slice(0, n)
      .map((row) => row.name);
  const ch = Object.assign(blankCharacter("Bench"), { edition: "one", race: "Human", background: "Sage" });
  setClassEntries(ch, [{ cls: "Wizard", level: 20, subclass: "Evoker", source: null }]);
  Object.assign(ch.spells, { cantrips: names((level) => !level, 5), prepared: names((level) => level > 0, 25) });
  const sheet = buildSheet(ch, {
    classes: list("classes.json", "classes"),
    races: list("races.json", "races"),
    feats: list("feats.json", "feats"),
    backgrounds: list("backgrounds.json", "backgrounds"),
    optfeatures: list("optionalfeatures.json", "features"),
  });

  const ofMonster = median(2000, () => monsterOptions(lich, { spellLookup: spellOfLich }));
  const ofWizard = median(2000, () => sheetOptions(sheet, null, { spellLookup, computeAttack, featureDice }));
  const count = sheetOptions(sheet, null, { spellLookup, computeAttack, featureDice }).length;
  return [
    `options of a Lich in a fight: ${ofMonster} ms (budget ${BUDGET.monster} ms)`,
    `the ${count} options of a Wizard 20: ${ofWizard} ms (budget ${BUDGET.wizard} ms)`,
  ].join("\n");
}

const ready = existsSync(new URL("monsters.json", DATA));
console.log(ready ? await measure() : "options: not measured, the rules data is missing (`npm run data`)");
