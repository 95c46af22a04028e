import { expect, test } from "vitest";
import type { SpellRow } from "../catalogue/rows";
import { editionOfCaster, pickRow, spellIndex } from "./spellpick";

const old: SpellRow = { name: "Bless", preferred: true };
const now: SpellRow = { name: "Bless", edition: "one" };
const packed: SpellRow = { name: "bless", edition: "one", __pack: { id: "p", name: "P" } };

test("the asked printing, then the preferred row, then the shipped one", () => {
  expect([pickRow([old, now], "one"), pickRow([now, old]), pickRow([packed, now]), pickRow([null])]).toEqual([
    now,
    old,
    now,
    null,
  ]);
});

test("an index over the whole list", () => {
  const find = spellIndex([packed, old, now]);
  expect([find("BLESS", "one"), find("bless", "homebrew" as never), find("bane")]).toEqual([now, old, null]);
});

test("the printing of a caster", () => {
  const casters = [{ edition: "one" }, { source: "xmm" }, { source: "SRD52" }, {}, null] as const;
  expect(casters.map(editionOfCaster)).toEqual(["one", "one", "classic", "", ""]);
});
