// Puts the rows together into the files under data/, each with its envelope, and checks what refers to another row.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { DataEnvelope } from "../../src/player/data/rows";
import { type Card, checkFields, parseCards } from "./cards";
import { checkContents, gearRows, magicRows } from "./items";
import { checkMonsters, monsterRows } from "./monsters";
import { spellRows, spellSort } from "./spells";
import { compareNames } from "./words";

const LICENSE =
  "Rules facts from the System Reference Document 5.1 and the System Reference Document 5.2.1, licensed CC-BY-4.0; see the NOTICE file.";

interface Source {
  name: string; // without its ending
  cards: Card[];
}

/** All files of a folder below content/, by name. */
function folder(content: string, name: string): Source[] {
  const path = join(content, name);
  if (!existsSync(path)) return [];
  return readdirSync(path)
    .filter((file) => file.endsWith(".md"))
    .sort()
    .map((file) => ({ name: file.slice(0, -3), cards: parseCards(`content/${name}/${file}`, readFileSync(join(path, file), "utf8")) }));
}

/** File name below data/ to its text. */
export function assemble(content: string): Map<string, string> {
  const now = new Date().toISOString().replace(/\.\d+Z$/, "+00:00");
  const files = new Map<string, string>();
  const write = (name: string, head: DataEnvelope, lists: Record<string, unknown[]>) => {
    const about = { generated: now, srd_only: true, license: LICENSE, note: "Built from the files in content/.", ...head };
    const fields = Object.entries(about).map(([key, value]) => `${JSON.stringify(key)}:${JSON.stringify(value)}`);
    for (const [key, rows] of Object.entries(lists)) fields.push(`"${key}":[\n${rows.map((row) => JSON.stringify(row)).join(",\n")}\n]`);
    files.set(name, `{${fields.join(",\n")}}\n`);
  };

  const spellFiles = folder(content, "spells");
  const spells = spellFiles.flatMap((f) => spellRows(f.cards, Number(f.name))).sort(spellSort);
  write(
    "spells.json",
    {
      count: spells.length,
      editions: { classic: spells.filter((s) => s.edition === "classic").length, one: spells.filter((s) => s.edition === "one").length },
      preferred_edition: "classic",
      preferred_count: spells.filter((s) => s.preferred).length,
    },
    { spells },
  );

  const monsterFiles = folder(content, "monsters");
  const shared = new Map(monsterFiles.filter((f) => f.name === "shared").flatMap((f) => f.cards.map((c) => [c.name.toLowerCase(), c] as const)));
  const creatures = monsterFiles.filter((f) => f.name !== "shared").flatMap((f) => f.cards);
  checkMonsters(creatures);
  const spellNames = new Map(spells.map((s) => [s.name.toLowerCase(), s.name]));
  const monsters = monsterRows(creatures, { shared, spells: spellNames }).sort((a, b) => compareNames(a.name, b.name));
  write("monsters.json", { count: monsters.length }, { monsters });

  const gearFiles = folder(content, "items");
  const properties = new Map(gearFiles.filter((f) => f.name === "properties").flatMap((f) => f.cards.map((c) => [c.name, c] as const)));
  const gearCards = gearFiles.filter((f) => f.name !== "properties").flatMap((f) => f.cards);
  const gear = gearRows(gearCards, properties);
  checkContents(gearCards, gear);
  const magicFiles = folder(content, "magic");
  const items = [...gear, ...magicRows(magicFiles.flatMap((f) => f.cards), gear)].sort(
    (a, b) => compareNames(a.name, b.name) || compareNames(a.edition ?? "", b.edition ?? ""),
  );
  write("items.json", { count: items.length }, { items });

  for (const file of [...spellFiles, ...monsterFiles, ...gearFiles, ...magicFiles]) checkFields(file.cards);
  return files;
}
