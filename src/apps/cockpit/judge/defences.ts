// What a creature resists of one blow. Stat blocks qualify some defences, "from nonmagical weapons that aren't silvered", and
// mostly the weapon itself settles that.
import type { Option } from "../../../combat/options";
import type { Defences } from "../../../combat/resolve";
import type { Mini } from "../../../core/board/types";
import { defencesAt } from "../people";
import type { ActTarget, Scene } from "../types";

/** Whether a qualified defence holds against an option; null when only the DM can tell. */
function holds(words: string, { id, name, magic }: Option): boolean | null {
  const isWeapon = magic !== undefined;
  if (/\bnonmagical\b/i.test(words)) {
    const [, metal] = /\baren['’]t (silver|adamantine)/i.exec(words) ?? [];
    return isWeapon && !magic && !(metal && name.toLowerCase().includes(metal.toLowerCase()));
  }
  if (/\bfrom magic weapons\b/i.test(words)) return isWeapon && magic ? null : false;
  return /^damage from spells$/i.test(words) ? id.startsWith("s:") : null;
}

const LISTS = ["resist", "immune", "vuln"] as const;

/** The qualified defences that nobody but the DM can judge, in words: "piercing from magic weapons wielded by good creatures". */
export function unsettled(mini: Mini, opt: Option, scene: Scene): string[] {
  const own = defencesAt(mini, scene);
  const types = new Set(opt.dmg.map(({ type }) => type?.toLowerCase()));
  return LISTS.flatMap((list) =>
    Object.entries(own[list] ?? {}).flatMap(([type, words]) =>
      words && (type === "all" || types.has(type)) && holds(words, opt) === null
        ? [[type === "all" ? "" : type, words].filter(Boolean).join(" ")]
        : [],
    ),
  );
}

/** The defences that count against a blow. `special` is the DM's word on what nobody else can judge. */
export function defencesAgainst(mini: Mini, opt: Option, { special }: ActTarget, scene: Scene): Defences {
  const own = defencesAt(mini, scene);
  const settled = LISTS.map((list) => {
    const counts = Object.entries(own[list] ?? {}).filter(([, words]) => !words || (holds(words, opt) ?? special));
    return [list, Object.fromEntries(counts.map(([type]) => [type, ""]))] as const;
  });
  return Object.fromEntries(settled);
}
