// Class features that let a player take so many entries of a catalogue: invocations, metamagic, a pact boon.

import { editionOf } from "../../catalogue/data";
import type { ClassRow, OptionalFeatureRow, OptionalProgression } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import {
  entryLevel,
  type GrantContext,
  type GrantReader,
  leadingInt,
  nameKey,
  type OwedChoice,
  storedPicks,
  subclassDefOf,
} from "../grants";
import { nameMap } from "../tables";

/** Where the picks of a catalogue are stored, by its type code: "EI", "PB". */
export function optionalFeatureId(className: string, type: string): string {
  return `class:optfeat:${nameKey(className)}:${nameKey(type)}`;
}

/** So many of a catalogue: invocations, metamagic, a pact boon. */
export const optionalFeatureChoices: GrantReader = (ctx) =>
  ctx.s.classEntries.flatMap(({ def }, i) => {
    if (!def) return [];
    const level = entryLevel(ctx, i);
    return [def, subclassDefOf(ctx, i)].flatMap((owner) =>
      (owner?.optional_progression ?? []).flatMap((group) => groupChoice(ctx, def, level, owner?.name ?? "", group)),
    );
  });

const typesOf = (row: Pick<OptionalFeatureRow, "type" | "types">) =>
  (row.types?.length ? row.types : [row.type]).filter((type) => typeof type === "string" && type !== "") as string[];

function groupChoice(
  ctx: GrantContext,
  def: ClassRow,
  level: number,
  owner: string,
  group: OptionalProgression,
): OwedChoice[] {
  const types = typesOf(group);
  const [type] = types;
  const due = leadingInt(group.level_counts?.[Math.min(20, level) - 1]);
  // Fighting styles have choices of their own.
  if (!type || types.every((code) => code.startsWith("FS")) || due < 1) return [];

  const id = optionalFeatureId(def.name, type);
  const picked = storedPicks(ctx.ch, id);
  const boons = pactBoons(ctx.ch);
  const canTake = ({ ua, prereq }: OptionalFeatureRow) =>
    !ua && (prereq?.level ?? 0) <= level && (!prereq?.pact || boons.includes(prereq.pact.toLowerCase()));
  const ofGroup = ctx.s.optFeatureCatalogue.filter((row) => typesOf(row).some((code) => types.includes(code)));
  const open = ofGroup.filter((row) => picked.includes(row.name) || canTake(row));
  // The class's own printing, as long as there is enough of it.
  const own = open.filter((row) => picked.includes(row.name) || editionOf(row) === editionOf(def));
  const rows = own.length >= due ? own : open;
  if (!rows.length) return [];

  const pool = [...new Set(rows.map((row) => row.name))].sort();
  const ownLast = [...rows].sort(
    (a, b) => Number(editionOf(a) === editionOf(def)) - Number(editionOf(b) === editionOf(def)),
  );
  const name = group.name || group.type_label || "";
  return [
    {
      id,
      source: "class",
      sourceName: owner,
      kind: "optionalFeature",
      count: Math.min(due, pool.length),
      pool,
      label: `${owner}: ${name} - choose ${due}`,
      poolNote: `Your ${def.name} level ${level} knows ${due}. The text of each one you take is shown below and on the Traits tab.`,
      step: "class",
      details: nameMap(ownLast.map((row) => [row.name, needs(row) + (row.text ?? "").slice(0, 600)])),
      optionOf: name,
      className: def.name,
    },
  ];
}

/** What an option asks for besides levels, which are met: whether the player has it nobody checks. */
function needs({ prerequisite }: OptionalFeatureRow): string {
  const others = (prerequisite ?? "").split("; ").filter((part) => part && !/\blevel \d/i.test(part));
  return others.length ? `Needs ${others.join(" and ")}. ` : "";
}

/** The pact boons that any class picked, in lower case, as one text: "pact of the tome". */
function pactBoons(ch: CharacterRecord): string {
  const ids = Object.keys(ch.choices ?? {}).filter((id) => id.endsWith(":pb"));
  return ids
    .flatMap((id) => storedPicks(ch, id))
    .join()
    .toLowerCase();
}
