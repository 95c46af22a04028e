// The card of one source of spells: what it gives, what was picked and what is still owed.

import { ABILS } from "../../catalogue/data";
import type { AbilityKey, GrantBlock, GrantEntry } from "../../catalogue/rows";
import type { GrantPicks } from "../../character/types";
import { leadingInt } from "../grants";
import { nameMap, own } from "../tables";
import type { NameMap, SpellGrant } from "../types";
import { grantFilterWords } from "./grantfilter";

/** What a stored value holds where a record is expected; anything else reads as empty. */
export const record = <T extends object>(value: T | null | undefined): Partial<T> =>
  value && typeof value === "object" && !Array.isArray(value) ? value : {};

/** The names in a stored value; none when it is no list. */
export const names = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((name) => name && typeof name === "string") : [];

/** Whether there is such an ability: a pack may name any. */
const isAbility = (key: unknown): key is AbilityKey => ABILS.some((ability) => ability === key);

/** Spells that an entry gives. */
export const countOf = (spell: GrantEntry): number => Math.max(1, leadingInt(spell.count));

const daily = (more: GrantEntry): GrantEntry => ({
  lv: 1,
  how: "innate",
  use: "daily",
  per: 1,
  castAt: null,
  count: 1,
  ...more,
});

/** An entry that is learned for good, not cast so many times a day. */
export const learned = (more: GrantEntry): GrantEntry => daily({ how: "known", use: null, per: null, ...more });

/** For packs whose rows of these feats carry no grants of their own. */
const FEAT_GRANTS: NameMap<GrantBlock> = nameMap([
  [
    "fey touched",
    { ability: "inherit", spells: [daily({ name: "Misty Step" }), daily({ choose: "level=1|school=E;D" })] },
  ],
  [
    "shadow touched",
    { ability: "inherit", spells: [daily({ name: "Invisibility" }), daily({ choose: "level=1|school=I;N" })] },
  ],
  ["telepathic", { ability: "inherit", spells: [daily({ name: "Detect Thoughts" })] }],
  ["telekinetic", { ability: "inherit", spells: [learned({ name: "Mage Hand", cantrip: true })] }],
  [
    "artificer initiate",
    {
      ability: "int",
      spells: [learned({ choose: "level=0|class=Artificer" }), daily({ choose: "level=1|class=Artificer" })],
    },
  ],
]);

/** The options of spells that a row gives; null for none. */
export function grantBlocksOf(row: { name: string; spell_grants?: GrantBlock[] | null } | null): GrantBlock[] | null {
  if (row?.spell_grants?.length) return row.spell_grants;
  const block = own(
    FEAT_GRANTS,
    (row?.name ?? "")
      .trim()
      .toLowerCase()
      .replace(/^(fey|shadow)-/, "$1 "),
  );
  return block ? [block] : null;
}

/** The card of one source of spells: its option, its ability and each of its entries, as far as they are settled. */
export function resolveSpellGrant(
  key: string,
  title: string,
  blocks: readonly GrantBlock[],
  stored: GrantPicks | null | undefined,
  level: number,
  inherited: AbilityKey | null = null,
): SpellGrant {
  const store = record(stored);
  const blockNames = blocks.length > 1 ? blocks.map((block, i) => block.name || `Option ${i + 1}`) : null;
  const at = blockNames ? blockNames.indexOf(store.block ?? "") : 0;
  const grant: SpellGrant = {
    key,
    title,
    blockNames,
    block: blockNames?.[at] ?? "",
    needBlock: at < 0,
    ability: null,
    abilityOptions: null,
    abilityInherit: false,
    abilityUnset: false,
    fixed: [],
    picks: [],
    later: [],
    missing: 0,
    missingWords: [],
  };
  const owe = (n: number, words: string) => {
    grant.missing += n;
    grant.missingWords.push(words);
  };
  const block = blocks[at];
  if (!block) {
    owe(1, "which option it grants");
    return grant;
  }

  const { ability } = block;
  const options = Array.isArray(ability) ? ability.filter(isAbility) : [];
  if (options.length) {
    grant.abilityOptions = options;
    grant.ability = options.find((option) => option === store.ability) ?? null;
    grant.abilityUnset = !grant.ability;
    if (grant.abilityUnset) owe(1, "its spellcasting ability");
  } else {
    grant.abilityInherit = ability === "inherit";
    grant.ability = ability === "inherit" ? inherited : isAbility(ability) ? ability : null;
  }

  for (const [idx, spell] of (block.spells ?? []).entries()) {
    const { name, choose, from } = spell;
    const lv = spell.lv ?? 1;
    if (lv > level) {
      if (name) grant.later.push({ name, lv });
    } else if (name) grant.fixed.push(spell);
    else if (choose || from?.length) {
      const need = countOf(spell);
      const allowed = names(own(record(store.picks), String(idx))).filter(
        (pick) => !from?.length || from.includes(pick),
      );
      const chosen = allowed.slice(0, need);
      const short = need - chosen.length;
      grant.picks.push({ ...spell, idx, chosen });
      if (short) owe(short, `${short} ${choose ? grantFilterWords(choose) : "spell"}${short === 1 ? "" : "s"}`);
    }
  }
  return grant;
}
