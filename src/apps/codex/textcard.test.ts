import { expect, test, vi } from "vitest";
import type { KindId } from "../../reading/links";
import type { CorpusRecord } from "./corpus";
import { ATTRIBUTION, textCard } from "./textcard";

// Typesetting needs a page; of all of it, the card uses only this.
vi.mock("../../reading/prose", () => ({ untag: (text: string) => text.replace("{@dice 1d6}", "1d6") }));

/** The lines of a card between its name and its close. */
function card(kind: KindId, record: CorpusRecord, meta = ""): string {
  const text = textCard({ id: 1, kind, name: "Some Name", meta, record, printings: [], extra: null });
  const close = `\n\nSource: SRD. ${ATTRIBUTION.SRD52}\nShared from Kestrelon Codex.`;
  expect([text.startsWith("SOME NAME\n"), text.endsWith(close)]).toEqual([true, true]);
  return text.slice(10, -close.length);
}

test("a spell's card", () => {
  const spell = {
    level: 3,
    school: "Evocation",
    ritual: true,
    casting_time: "1 action",
    range: 7,
    duration: "1 minute",
  };
  const more = {
    concentration: true,
    components: "V, M",
    materials: "a hair",
    description: "A\n\n\n\nB {@dice 1d6}",
    classes: ["Bard", "Druid"],
  };
  expect(card("spell", { ...spell, ...more })).toBe(
    "Level 3 Evocation (ritual)\nCasting time: 1 action\nRange: 7\nComponents: V, M (a hair)\n" +
      "Duration: Concentration, 1 minute\n\nA\n\nB 1d6\n\nClasses: Bard, Druid",
  );
});

test("a monster's card", () => {
  const scores = { str: 21, dex: 9, con: 10, int: "x" };
  const monster = { size: "Large", type: "Ooze", alignment: "Unaligned", ac: 6, ac_text: null, ...scores };
  const lists = { traits: "Ooze. It is one.", attacks: [{ name: "Legendary: Slap", text: "Ouch." }], actions: "No." };
  expect(card("monster", { ...monster, ...lists })).toBe(
    "Large Ooze, Unaligned\nArmor Class: 6\nSTR 21 (+5)  DEX 9 (-1)  CON 10 (+0)  INT -  WIS -  CHA -\nChallenge: —\n\n" +
      "TRAITS\nOoze. It is one.\n\nACTIONS\nLegendary: Slap. Ouch.",
  );
});

test.each<[KindId, CorpusRecord, string]>([
  [
    "item",
    {
      type: "Melee Weapon",
      weapon_category: "martial",
      dmg1: "1d8",
      dmg2: "1d10",
      dmg_type: "slashing",
      value_gp: 0.5,
      weight: 0,
    },
    "Martial melee weapon\nDamage: 1d8 slashing\nCost: 5 sp",
  ],
  [
    "class",
    { hit_die: "d8", saves: ["DEX", "CHA"], features: [{ name: "Song" }, { name: "Ode", level: 2 }] },
    "Hit die: d8\nSaving throws: DEX, CHA\n\nLevel ?: Song\nLevel 2: Ode",
  ],
  [
    "subclass",
    { __class: "Bard", features: [{ name: "Lore", level: 3, text: "Know." }] },
    "Bard subclass\n\nLevel 3 - Lore\nKnow.",
  ],
  [
    "species",
    {
      size: "Small",
      traits: [
        { name: "Brave", text: "Bold." },
        { name: "Quick", text: "Fast." },
      ],
    },
    "Size: Small\n\nBrave. Bold.\n\nQuick. Fast.",
  ],
  [
    "table",
    {
      columns: ["d4", "Fate"],
      rows: [
        ["1", "Good"],
        ["2–4", "Bad"],
      ],
    },
    "d4 | Fate\n1 | Good\n2–4 | Bad",
  ],
  [
    "feat",
    { prerequisite: "level 4+; STR 13+", text: "Strong." },
    "Meta\nPrerequisite: Level 4+, Strength 13+\n\nStrong.",
  ],
])("a card of kind %s", (kind, record, expected) => expect(card(kind, record, "Meta")).toBe(expected));

test("a card names its own printing", () => {
  const view = { id: 1, kind: "rule" as const, name: "Rest", meta: "", printings: [], extra: null };
  expect(textCard({ ...view, record: { source: "SRD51" } })).toContain(`\nSource: SRD 5.1. ${ATTRIBUTION.SRD51}\n`);
  expect(textCard({ ...view, record: null as never })).toContain("Source: SRD. ");
});
