// The tools beside an open journal: each asks the tables and writes down what they say.
import { crText } from "../../../catalogue/data/words";
import { button, el, h } from "../../../core/elements";
import { dropDown, labelled, numberField, textField } from "../../../core/fields";
import { toast } from "../../shared/shell";
import { monster } from "../content";
import * as rolls from "../oracle";
import { entryLines, LONGEST, type OracleJournal } from "../oraclelog";
import { add, type NewEntry, readLevel, takeText } from "./writing";

/** All of them, top to bottom. */
export function tools(journal: OracleJournal, known: rolls.OracleTables): HTMLElement[] {
  const card = (heading: string, ...content: HTMLElement[]) =>
    h("section", { class: "card" }, [el("h3", null, heading), ...content]);
  return [
    card("Ask the oracle", ...asking(journal, known)),
    card("Set up a scene", ...settingUp(journal, known)),
    card("Inspiration", inspiration(journal, known)),
    card("A random encounter", ...meeting(journal, known)),
  ];
}

/** Adds what a tool brought, and tells it beside the tool too: the log may be far up the page. */
function answering(journal: OracleJournal): { line: HTMLElement; answer: (entry: NewEntry) => void } {
  const line = h("p", { class: "told so-answer", hidden: true });
  const answer = (entry: NewEntry) => {
    add(journal, entry);
    const last = journal.entries.at(-1);
    const { head, body } = last ? entryLines(last) : { head: "", body: "" };
    line.replaceChildren(el("b", null, head), el("span", null, body));
    line.hidden = false;
    // Once the page is drawn: the button may stand at its lower edge.
    requestAnimationFrame(() => line.scrollIntoView({ block: "nearest" }));
  };
  return { line, answer };
}

function asking(journal: OracleJournal, known: rolls.OracleTables): HTMLElement[] {
  const question = textField("A yes-or-no question", "", null, {
    maxlength: LONGEST.question,
    placeholder: "Is the ferryman still at his post?",
  });
  const { line, answer } = answering(journal);
  let odds = known.odds.find(({ id }) => id === journal.lastOdds)?.id ?? "even";
  const picker = dropDown(
    "How likely is yes?",
    known.odds.map(({ id, label }) => [id, label] as const),
    odds,
    (picked) => {
      odds = picked;
    },
  );
  const ask = () => {
    const { odds: label, answer: said, roll, event = null } = rolls.ask(journal, known, odds);
    journal.lastOdds = odds;
    answer({ t: "ask", q: takeText(question, LONGEST.question), odds: label, answer: said, roll, event });
  };
  return [labelled(question), labelled(picker), button("Ask", ask, "primary block rolls"), line];
}

function settingUp(journal: OracleJournal, known: rolls.OracleTables): HTMLElement[] {
  const expected = textField("What you expect to happen", "", null, {
    maxlength: LONGEST.question,
    placeholder: "I reach the ford at dusk",
  });
  const { line, answer } = answering(journal);
  const setUp = () => {
    const { kind, roll, text, event = null } = rolls.setup(journal, known);
    answer({ t: "scene", expect: takeText(expected, LONGEST.question), kind, roll, text, event });
  };
  return [labelled(expected), button("Set up the scene", setUp, "block rolls"), line];
}

function inspiration(journal: OracleJournal, known: rolls.OracleTables): HTMLElement {
  const { line, answer } = answering(journal);
  const roll = (label: string, make: () => NewEntry) => button(label, () => answer(make()), "rolls");
  const made = h("div", { class: "so-two" }, [
    roll("An action", () => ({ t: "meaning", ...rolls.meaning(journal, known, "action") })),
    roll("A description", () => ({ t: "meaning", ...rolls.meaning(journal, known, "description") })),
    roll("Someone", () => ({ t: "npc", ...rolls.npc(journal, known) })),
    roll("Somewhere", () => ({ t: "location", ...rolls.location(journal, known) })),
  ]);
  return h("div", null, [made, line]);
}

function meeting(journal: OracleJournal, known: rolls.OracleTables): HTMLElement[] {
  const { line, answer } = answering(journal);
  let setting = rolls.SETTINGS.find(({ id }) => id === journal.lastSetting) ?? rolls.SETTINGS[0]!;
  const where = dropDown(
    "Where",
    rolls.SETTINGS.map((one) => [one, one.label] as const),
    setting,
    (picked) => {
      setting = picked;
    },
  );
  const level = numberField("Hero level", journal.level || 1, null, { min: 1, max: 20 });
  const meet = () => {
    journal.level = readLevel(level);
    level.value = `${journal.level}`;
    journal.lastSetting = setting.id;
    const met = rolls.encounter(journal, known, setting.id, journal.level, (name) => monster(name)?.cr ?? null);
    if ("error" in met) {
      toast(met.error, { kind: "warn" });
      return;
    }
    const text = encounterText(met);
    answer({ t: "encounter", setting: setting.label, level: journal.level, text, monsters: met.monsters });
  };
  const fields = h("div", { class: "so-two" }, [labelled(where), labelled(level)]);
  return [fields, button("Roll an encounter", meet, "block rolls"), line];
}

/** Whom the hero meets: "2 x Blood Hawk (challenge 1/8, AC 12, 7 hit points). 50 XP." */
function encounterText({ monsters: met, xp }: rolls.Encounter): string {
  const foes = met.map(({ name, count, cr }) => {
    const row = monster(name);
    const numbers = row ? `, AC ${row.ac}, ${row.hp} hit points` : "";
    return `${count > 1 ? `${count} x` : "A"} ${name} (challenge ${crText(cr)}${numbers})`;
  });
  return `${foes.join(", ")}. ${xp} XP.`;
}
