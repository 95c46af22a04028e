import { expect, test } from "vitest";
import { notebookMarkdown, sessionMarkdown } from "./markdown";
import { cleanEncounter, cleanNote, cleanSession } from "./records";

const session = (from: object) => cleanSession({ title: "Low tide", date: "2026-12-05", ...from })!;

test("an empty session has all its headings, and ends with one line break", () => {
  expect(sessionMarkdown(session({}), [])).toBe(`# Low tide

Date: 2026-12-05

## State at Open

-

## Cast

## Places

## Hooks


## Encounter Toolbox


## DM Cheat Sheet

-

## Cold Close Options


## Pre-Decisions


## After-Play Notes

- Diverged: 
- New canon: 
- Threads: 
- For next session: 
`);
});

test("what was written stands under its heading, links as they are", () => {
  const fight = cleanEncounter({
    id: "e1",
    name: "Toll",
    monsters: [{ name: "Bandit", count: 6 }],
    exit: "They flee.",
  })!;
  const sections = {
    open: " The bell of [[Ashfen|the village]] rings. ",
    cast: [{ name: "Abbot Hale", wants: "the hour", lines: ["", "You are early."], beat: "they pray, he weeps" }],
    places: [{ name: "The nave", can: "swim" }],
    hooks: [{ text: "Follow the lamp", pressure: "it sinks" }],
    toolbox: ["gone", "e1"],
    cold: ["The tide turns."],
    pre: [{ text: "Who rang?", done: true }, { text: "Is he dead?" }],
  };
  const words = sessionMarkdown(session({ sections }), [fight]);
  for (const part of [
    "## State at Open\n\nThe bell of [[Ashfen|the village]] rings.\n\n## Cast",
    '### [[Abbot Hale]]\n\n- Wants: the hour\n- "You are early."\n- Reactive beat: they pray, he weeps\n\n## Places',
    "### [[The nave]]\n\n- The party can: swim\n\n## Hooks\n\n1. Follow the lamp - pressure: it sinks\n\n## Encounter",
    "Toolbox\n\n- Toll: 6 Bandit - exit: They flee.\n\n## DM",
    "Options\n\n1. The tide turns.\n\n## Pre-Decisions\n\n- [x] Who rang?\n- [ ] Is he dead?\n\n## After",
  ]) {
    expect(words).toContain(part);
  }
});

test("the notebook goes by kind", () => {
  const notes = [
    { type: "place", name: "Ashfen", body: "Wet.\n" },
    { type: "npc", name: "Hale", tags: "dead" },
    { type: "place", name: "Abbey" },
  ].map((note) => cleanNote(note)!);
  expect(notebookMarkdown(notes)).toBe(
    "# Notebook\n\n## NPCs\n\n### Hale\n\nTags: dead\n\n## Places\n\n### Ashfen\n\nWet.\n\n### Abbey\n",
  );
  expect(notebookMarkdown([])).toBe("# Notebook\n");
});
