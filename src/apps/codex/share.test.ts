import { expect, test } from "vitest";
import type { CorpusRecord } from "./corpus";
import { readEntry } from "./received";
import { entryLink } from "./share";

test("a link brings back the entry that it was made from, with its class", () => {
  const record: CorpusRecord = { name: "Extra Attack", source: "SRD52", __class: "Fighter", text: "Attack twice." };
  const view = { id: 7, kind: "feature" as const, name: "Extra Attack", meta: "", record, printings: [], extra: null };
  const { payload, title } = entryLink(view);
  expect(title).toBe("Extra Attack");
  const ref = { kind: "feature", name: "Extra Attack", source: "SRD52", group: "Fighter" };
  expect(readEntry(JSON.parse(JSON.stringify(payload)))).toEqual({ ok: true, ref, record });
});

test("what is no entry is refused with the reason", () => {
  const cases: [payload: unknown, error: string][] = [
    [[], "That link carries no rules entry."],
    [{ kind: "Spell", name: "Wish" }, "That link holds a kind of entry this Codex does not know."],
    [{ kind: "toString", name: "Wish" }, "That link holds a kind of entry this Codex does not know."],
    [{ kind: "spell", name: "  " }, "That link is damaged: the entry has no name."],
  ];
  for (const [payload, error] of cases) expect(readEntry(payload)).toEqual({ ok: false, error });
  expect(readEntry({ kind: "spell", name: "Wish", source: "PHB", record: [1] })).toEqual({
    ok: true,
    ref: { kind: "spell", name: "Wish", source: "" },
    record: null,
  });
});

test("a hostile record is cut to its bounds", () => {
  let nested: unknown = "deep";
  for (let depth = 0; depth < 12; depth++) nested = { in: nested };
  const record = {
    ...Object.fromEntries(Array.from({ length: 500 }, (_, at) => [`key ${at}`, at])),
    name: "other",
    source: "x",
  };
  const small = JSON.parse(
    `{"text":"${"x".repeat(30_000)}","list":[${Array(1000).fill(1)}],"__proto__":{"kind":1},"bad":1e999}`,
  );
  const read = (given: unknown) => {
    const got = readEntry({ kind: "spell", name: "n".repeat(300), record: given });
    return (got.ok && got.record) || {};
  };
  expect(Object.keys(read(record))).toHaveLength(401); // its first 400 keys and the name
  const cut = read({ ...small, nested });
  expect(cut.name).toHaveLength(200);
  expect(cut.text).toHaveLength(20_000);
  expect(cut.list).toHaveLength(400);
  expect(cut.bad).toBe(null);
  expect(cut.source).toBeUndefined();
  expect(Object.getPrototypeOf(cut)).toBe(Object.prototype);
  expect(Object.keys(cut)).not.toContain("__proto__");
  expect(JSON.stringify(cut.nested)).toBe(`${'{"in":'.repeat(8)}null${"}".repeat(8)}`);
});
