// What the screens write out for reading: rolls, and both kinds of journal.
import { expect, test } from "vitest";
import { backupFile, readBackup } from "./backup";
import { entryText, journalMarkdown } from "./journaltext";
import { type OracleJournal, oracleMarkdown } from "./oraclelog";
import type { LogEntry } from "./run";
import type { PlayJournal } from "./store";
import { rollLine } from "./ui";

test.each([
  [{ expr: "1d20+5", rolls: [14], total: 19 }, "1d20 14 + 5 = 19"],
  [{ expr: "1d20-2", rolls: [7], total: 5, mod: -2 }, "1d20 7 - 2 = 5"],
  [{ expr: "1d20+3", rolls: [8, 15], mode: "adv", keep: 15, mod: 3, total: 18 }, "advantage 8 / 15 keep 15 + 3 = 18"],
  [{ expr: "1d20", rolls: [8, 15], mode: "dis", keep: 8, mod: 0, total: 8 }, "disadvantage 8 / 15 keep 8 = 8"],
  [{ expr: "2d6+3", rolls: [4, 2], raw: 9, total: 4 }, "2d6 4 + 2 + 3 = 9"],
  [{ total: 4 }, "= 4"],
] as const)("%j reads %s", (roll, line) => {
  expect(rollLine(roll)).toBe(line);
});

const rolled = (more: object) => ({
  t: "roll",
  at: 1,
  what: "Stealth check",
  expr: "1d20+3",
  rolls: [17],
  total: 20,
  ...more,
});

test.each([
  [
    { mode: "adv", rolls: [4, 17], dc: 15, ok: true },
    "Stealth check - 1d20+3: advantage 4, 17 -> 20 vs DC 15 (success)",
  ],
  [{ what: "Sword", vs: "AC 13", ok: false }, "Sword - 1d20+3: 17 -> 20 vs AC 13 (miss)"],
  [{ what: "Wolf: saving throw", vs: "DC 13", ok: true }, "Wolf: saving throw - 1d20+3: 17 -> 20 vs DC 13 (success)"],
  [
    { what: "Death saving throw", ok: false, text: "A failure." },
    "Death saving throw - 1d20+3: 17 -> 20 (failure). A failure.",
  ],
  [{ dc: 15, ok: true, forced: "pass" }, "Stealth check - 1d20+3: 17 -> 20 vs DC 15 (success) [forced]"],
])("a roll in the journal: %j", (more, text) => {
  expect(entryText(rolled(more) as LogEntry)).toEqual({ cls: "roll", text });
});

test("a journal as Markdown", () => {
  const log = [
    { t: "scene", id: "a", title: "The gate" },
    { t: "choice", label: "Knock", scene: "a" },
    { t: "note", text: "Two\nlines", scene: "a" },
    { t: "rewind", text: "" },
    { t: "effect", text: "" },
    { t: "end", kind: "fallen", title: "Your story ends here" },
  ].map((line) => ({ ...line, at: 1 })) as LogEntry[];
  const ids = { runId: "r", advId: "a", advTitle: "Low Water" };
  const journal: PlayJournal = { ...ids, hero: "", started: "", rewinds: 1, story: true, log };
  expect(journalMarkdown(journal)).toBe(`# Low Water - journal

Hero: unknown · started  · story mode, 1 rewind

## The gate

**You chose: Knock**

> Two
> lines

*Rewound the last choice (story mode).*

**The hero fell: Your story ends here**
`);
});

test("a backup brings back what is sound, the oracle's journals among it", () => {
  const at = "2027-01-02T03:04:05.678Z";
  const journal: OracleJournal = {
    ...{ id: "oj-1", title: "The ford", created: "", updated: at, rng: 7, level: 1, hero: "Ash" },
    entries: [
      { t: "note", at, text: "Rain." },
      {
        t: "ask",
        at,
        q: "",
        odds: "Even odds",
        answer: "No",
        roll: 66,
        event: { focus: "Help", hint: "h", words: "Cut a rope" },
      },
      { t: "thread", at, open: false, text: "Dry boots" },
    ],
    threads: [{ text: "Dry boots", open: false }],
    characters: [],
    lastOdds: "even",
  };
  expect(oracleMarkdown(journal)).toBe(`# The ford

A freeform solo journal · hero: Ash · started${" "}

Rain.

- **A question (Even odds)** - No · d100 66 · Random event: Help - Cut a rope
- **Thread closed** - Dry boots

## Threads

- [x] Dry boots

## Characters

- none
`);

  const records = new Map<string, unknown>([
    ["oracle:oj-1", journal],
    ["oracle:oj-2", journal], // another's key
    ["settings", { heroId: "ash", later: 1 }],
    ["progress:a:auto", { v: 1, id: "r" }],
    ["elsewhere", {}],
  ]);
  const file = backupFile(records, at);
  expect(file.name).toBe("Kestrelon-Solo-backup-2027-01-02.json");
  expect(readBackup(file.text)).toEqual({
    ok: true,
    created: at,
    records: new Map<string, unknown>([
      ["oracle:oj-1", journal],
      ["settings", { heroId: "ash", later: 1 }],
    ]),
    skipped: 2,
  });
  for (const text of ["", "{", '{"format":"kestrelon-solo-backup","data":[]}', '{"data":{}}']) {
    expect(readBackup(text)).toEqual({ ok: false, error: "That is not a Kestrelon Solo backup." });
  }
});
