// The actions that every creature has, and how they join a creature's own options.
import { listOf, type Option, type OptionKind, type OptionSlot, type StandardKey } from "./options";
import type { RangeSpec } from "./range";

const SELF: RangeSpec = { self: true };
const ARM: RangeSpec = { reach: 5 };

const standard = (
  std: StandardKey,
  name: string,
  slot: OptionSlot = "action",
  kind: OptionKind = "standard",
  range = SELF,
): Option => ({ id: `std:${std}`, name, slot, kind, range, dmg: [], text: "", std });

/** The fifteen standard actions, in the order listed. Copy before changing. */
export const STANDARD: readonly Option[] = [
  standard("attack", "Attack"),
  standard("dash", "Dash", "action", "move"),
  standard("disengage", "Disengage"),
  standard("dodge", "Dodge"),
  standard("help", "Help", "action", "standard", ARM),
  standard("hide", "Hide"),
  standard("influence", "Influence"),
  standard("magic", "Magic"),
  standard("ready", "Ready"),
  standard("search", "Search"),
  standard("study", "Study"),
  standard("utilize", "Utilize"),
  standard("opportunity-attack", "Opportunity Attack", "reaction", "attack", ARM),
  standard("stand", "Stand up", "free", "move"),
  standard("escape-grapple", "Escape grapple"),
];

/** The same options with their ids made different: "m:claw", "m:claw-2". Runs before the standard actions are added. */
export function uniqueIds(list: readonly Option[]): Option[] {
  const met = new Map<string, number>();
  return listOf(list).map((opt) => {
    let n = (met.get(opt.id) ?? 0) + 1;
    // A name may end in a number itself: "Claw 2" stands before the second "Claw".
    while (n > 1 && met.has(`${opt.id}-${n}`)) n++;
    met.set(opt.id, n);
    if (n === 1) return opt;
    const id = `${opt.id}-${n}`;
    met.set(id, 1);
    return { ...opt, id };
  });
}

/** The options, then the standard actions, then a bonus-action copy of each granted one. A grant counts once. */
export function withStandard(list: readonly Option[], grants: readonly string[]): Option[] {
  const copy = (opt: Option): Option => ({ ...opt, range: { ...opt.range }, dmg: [] });
  const own = listOf(list);
  const granted = [...new Set(listOf(grants))]
    .flatMap((key) => STANDARD.filter((opt) => opt.std === key))
    .map((opt): Option => ({ ...copy(opt), id: `${opt.id}:bonus`, slot: "bonus" }));
  return [...own, ...STANDARD.map(copy), ...granted.filter(({ id }) => !own.some((opt) => opt.id === id))];
}
