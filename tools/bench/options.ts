// How long it takes to list what a wizard of level 20 can do in a fight.
import { existsSync, readFileSync } from "node:fs";
import { performance } from "node:perf_hooks";
import type { SpellRow } from "../../src/catalogue/rows";
import { setClassEntries } from "../../src/character/charmodel";
import { blankCharacter } from "../../src/character/record";
import { shipped } from "../shipped";

const DATA = new URL("../../data/", import.meta.url);
const BUDGET = 2; // milliseconds

const list = (file: string, key: string) => JSON.parse(readFileSync(new URL(file, DATA), "utf8"))[key];

async function measure(): Promise<string> {
  const [{ buildSheet }, { computeAttack, featureDice }, { sheetOptions }, { spellIndex }] = await Promise.all([
    shipped<typeof import("../../src/rules/sheet")>("rules/sheet.ts"),
    shipped<typeof import("../../src/rules/attack")>("rules/attack.ts"),
    shipped<typeof import("../../src/combat/sheetoptions")>("combat/sheetoptions.ts"),
    shipped<typeof import("../../src/combat/spellpick")>("combat/spellpick.ts"),
  ]);
  const spells: SpellRow[] = list("spells.json", "spells");
  const find = spellIndex(spells);
  const wizards = spells.filter((row) => row.edition === "one" && row.classes?.includes("Wizard"));
  const names = (rows: SpellRow[], n: number) => rows.slice(0, n).map((row) => row.name);

  const ch = Object.assign(blankCharacter("Bench"), { edition: "one", race: "Human", background: "Sage" });
  setClassEntries(ch, [{ cls: "Wizard", level: 20, subclass: "Evoker", source: null }]);
  Object.assign(ch.spells, {
    cantrips: names(
      wizards.filter((row) => !row.level),
      5,
    ),
    prepared: names(
      wizards.filter((row) => row.level),
      25,
    ),
  });
  const sheet = buildSheet(ch, {
    classes: list("classes.json", "classes"),
    races: list("races.json", "races"),
    feats: list("feats.json", "feats"),
    backgrounds: list("backgrounds.json", "backgrounds"),
    optfeatures: list("optionalfeatures.json", "features"),
  });

  const ctx = { spellLookup: (name: string) => find(name, "one"), computeAttack, featureDice };
  const times = Array.from({ length: 2000 }, () => {
    const start = performance.now();
    sheetOptions(sheet, null, ctx);
    return performance.now() - start;
  });
  const warm = times.slice(500).sort((a, b) => a - b);
  const median = warm[warm.length >> 1]!.toFixed(2);
  const count = sheetOptions(sheet, null, ctx).length;
  return `the ${count} options of a Wizard 20 in a fight: ${median} ms (budget ${BUDGET} ms)`;
}

const ready = existsSync(new URL("spells.json", DATA));
console.log(ready ? await measure() : "options: not measured, the rules data is missing (`npm run data`)");
