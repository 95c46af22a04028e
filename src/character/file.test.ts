import { afterEach, expect, test, vi } from "vitest";
import { characterFile, characterSummary, parseCharacterFile } from "./file";
import { freeCharacterId, idStem, slug } from "./ids";
import { blankCharacter, migrate } from "./record";
import type { CharacterRecord } from "./types";

afterEach(() => vi.restoreAllMocks());

const refusalOf = (text: string) => {
  const read = parseCharacterFile(text);
  expect([read.ok, read.code, read.status]).toEqual([false, "invalid", 0]);
  return read.error;
};

test("an old character is exported with its class list, and reads back as the same", () => {
  const rook = migrate(JSON.parse('{"id": "rook", "name": "Rook", "cls": "Wizard", "level": 5}'));
  const file = characterFile(rook);
  expect(file.name).toBe("rook.json");
  expect(file.text).toContain('{\n  "id": "rook",\n  "name": "Rook",\n  "cls": "Wizard",\n  "level": 5,\n');
  expect(file.text.endsWith("\n}\n")).toBe(true);
  const read = parseCharacterFile(file.text);
  expect(characterFile(migrate(read.data as CharacterRecord))).toEqual(file);
  expect(rook.classes).toHaveLength(1);
  expect(characterFile({ ...rook, id: "", name: "Kira Moon" }).name).toBe("Kira_Moon.json");
  expect(characterFile({ ...rook, id: "_Vex" }).name).toBe("Vex.json");
});

const PICK = "Choose a character file you exported from Kestrelon (Export or import a file, then Export).";

test("a damaged file is refused by its first damaged member", () => {
  expect(refusalOf('{"name": "Rook", "hp": 3, "level": "3"}')).toBe(
    "That character file is damaged: its `level` should be a level, but it holds string. Export the character again from the device that made it.",
  );
  expect(refusalOf('{"name": "Rook", "story": null}')).toContain(
    "its `story` should be a backstory, but it holds null.",
  );
  expect(refusalOf(" \n")).toBe(`That file is empty. ${PICK}`);
  expect(refusalOf(`"${"x".repeat(5 * 1024 * 1024)}"`)).toBe(
    `That file is 5.0 MB, far too large for a character sheet (the limit is 4.0 MB), so it is probably not one. ${PICK}`,
  );
});

test.each([
  ["{", /^not JSON: /],
  ["[1]", /^holds a list, not one object$/],
  ["null", /^holds null, not one object$/],
  ['{"name": " ", "id": 7, "hp": 1}', /^no name and no id; keys: name, id, hp$/],
])("%s is no character, and the console says why", (text, why) => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  expect(refusalOf(text)).toBe(`That file is not a Kestrelon character. ${PICK}`);
  expect(String(warn.mock.calls[0]?.[0])).toMatch(/^\[player\] import refused - /);
  expect(String(warn.mock.calls[0]?.[0]).replace("[player] import refused - ", "")).toMatch(why);
});

test("names and ids fill each other in, and a save's body counts as its character", () => {
  const read = (value: object) => parseCharacterFile(JSON.stringify(value)).data;
  expect(read({ name: "_Vex!" })).toEqual({ name: "_Vex!", id: "Vex" });
  expect(read({ name: "…" })).toEqual({ name: "…", id: "unnamed" });
  expect(read({ id: "a_b" })).toEqual({ id: "a_b", name: "a b" });
  expect(read({ id: "a", data: { name: "A" } })).toEqual({ id: "a", name: "A" });
  expect(read({ name: "B", data: { name: "A" } })).toMatchObject({ id: "B", data: {} });
});

test("unsafe names go at every depth, and so does a portrait that is no picture of ours", () => {
  const deep = `${'{"a":'.repeat(40)}{"__proto__":{"x":1},"constructor":2}${"}".repeat(40)}`;
  const read = parseCharacterFile(
    `{"name": "A", "feats": [], "extra": ${deep}, "portrait": "https://example.com/a.png"}`,
  );
  expect(JSON.stringify(read.data)).not.toMatch(/__proto__|constructor|portrait/);
  const portrait = `data:image/png;base64,${"A".repeat(229_376 - 22)}`;
  const kept = (picture: string) => parseCharacterFile(JSON.stringify({ name: "A", portrait: picture })).data;
  expect(kept(portrait)).toMatchObject({ portrait });
  expect(kept(`${portrait}A`)).toEqual({ name: "A", id: "A" });
});

test("ids hold what a table takes, and a free one keeps to the limit", () => {
  expect([" Kira  Moön! ", "__x", "é"].map(idStem)).toEqual(["Kira_Mon", "x", ""]);
  expect(slug("é")).toBe("unnamed");
  expect(freeCharacterId("a", new Set(["a", "a_2"]))).toBe("a_3");
  expect(freeCharacterId("", new Set())).toBe("character");
  const long = "x".repeat(64);
  expect(freeCharacterId(long, new Set([long]))).toBe(`${"x".repeat(62)}_2`);
});

test("a character in one line", () => {
  const c = { ...blankCharacter("A"), race: "Elf", subrace: "High", cls: "Wizard", level: 1 };
  expect(characterSummary(c)).toBe("High Elf · Wizard · level 1");
  const mix = {
    race: "Half-Orc",
    cls: "Fighter",
    level: 3,
    classes: [
      { cls: "Fighter", level: 2 },
      { cls: "Rogue", level: 1 },
    ],
  };
  expect(characterSummary(mix)).toBe("Half-Orc · Fighter 2 / Rogue 1 · level 3");
  expect([characterSummary({ race: "Elf", level: 0 }), characterSummary(null)]).toEqual(["Elf", ""]);
});
