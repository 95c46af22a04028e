// The rules to look up in the middle of play: by topic, or by any word in them.
import { foldSearch } from "../../../catalogue/data";
import type { DataFile, RuleRow } from "../../../catalogue/rows";
import { el, h, hint } from "../../../core/elements";
import { type Choices, labelled, markChoice, oneOf } from "../../../core/fields";
import { painted, type Repaint } from "../../../core/repaint";
import { plainContext, richText } from "../../../reading/prose";
import { loadJson } from "../data";
import { rollAndShow } from "../dice";
import { getKey, setKey } from "../store";
import { searchField } from "../ui";
import { GROUPS, type Rule, type RuleGroup, search, TOPICS, type Topic, versionsOf } from "./topics";

type Edition = "one" | "classic";

const EDITIONS: Choices<Edition> = [
  ["one", "2024 rules (SRD 5.2.1)"],
  ["classic", "2014 rules (SRD 5.1)"],
];

const SHOWN = 40;
const PAUSE = 120; // ms without a keystroke before a search

let edition: Edition = "one";
let typed = "";
let openTopic = "conditions";

// ---------------------------------------------------------------- one rule

const context = (name: string) => plainContext(name, (expr, label) => rollAndShow(expr, label, "dice"));

/** A rule that opens; its text is set when it first does. */
function ruleCard({ row, name, text }: Rule, isOpen = false): HTMLElement {
  const printing = row.edition === "one" ? "SRD 5.2.1" : "SRD 5.1";
  const body = el("div", "record");
  const made = h("details", { class: "dm-part", open: isOpen }, [
    h("summary", null, [name, " ", el("small", null, printing)]),
    body,
  ]);
  const fill = () => {
    if (made.open && !body.firstChild) richText(body, text, context(name));
  };
  made.addEventListener("toggle", fill);
  fill();
  return made;
}

// ---------------------------------------------------------------- what shows

function topicPart(rules: readonly Rule[], topic: Topic): HTMLElement {
  const { id, heading, quick = [] } = topic;
  const rows = versionsOf(rules.filter(topic.has), edition);
  const made = h("details", { class: "dm-part dm-topic", open: id === openTopic }, [
    h("summary", null, [heading]),
    h("div", null, [
      quick.length
        ? h(
            "div",
            { class: "jw-prose dm-cheat" },
            quick.map((line) => el("p", null, line)),
          )
        : null,
      ...rows.map((rule) => ruleCard(rule)),
    ]),
  ]);
  made.addEventListener("toggle", () => {
    if (made.open) openTopic = id;
  });
  return made;
}

function found(rules: readonly Rule[], words: readonly string[]): HTMLElement[] {
  const hits = search(rules, words, edition);
  const more = hits.length > SHOWN ? `, the first ${SHOWN}` : "";
  const said = hits.length ? `${hits.length} rules${more}` : "Nothing in the SRD rules matches that. Try one word.";
  return [hint(said), ...hits.slice(0, SHOWN).map((rule, i) => ruleCard(rule, i === 0))];
}

// ---------------------------------------------------------------- the view

function read(file: DataFile<"rules.json">): Rule[] {
  return GROUPS.flatMap((group: RuleGroup) =>
    (file[group] ?? [])
      .filter((row: RuleRow) => row.name && row.text)
      .map((row) => {
        const [name, text] = [row.name, row.text ?? ""];
        return { row, group, name, text, inName: foldSearch(name).trim(), inText: foldSearch(text) };
      }),
  );
}

interface View {
  nodes: HTMLElement[];
  printing: HTMLElement;
  redraw: Repaint;
}

/** Made once: it comes back as it was left, with every rule open that was. */
let view: View | null = null;

function makeView(rules: readonly Rule[]): View {
  const results = h("div", { class: "dm-rules", "aria-live": "polite" });
  const redraw = painted(results, () => {
    const words = foldSearch(typed).split(/\s+/).filter(Boolean);
    return words.length ? found(rules, words) : TOPICS.map((topic) => topicPart(rules, topic));
  });
  const printing = oneOf("Which printing", EDITIONS, edition, (chosen) => {
    edition = chosen;
    void setKey("rulesEd", chosen);
    redraw();
  });
  let pause: ReturnType<typeof setTimeout> | undefined;
  const field = searchField("Search the rules", typed, "grappled, cover, long rest...", (words) => {
    typed = words;
    clearTimeout(pause);
    pause = setTimeout(redraw, PAUSE);
  });
  return { nodes: [printing, labelled(field), results], printing, redraw };
}

/** The printing that the device remembers; a backup may have brought another one. */
async function readEdition(): Promise<void> {
  const stored = await getKey("rulesEd");
  const at = EDITIONS.findIndex(([id]) => id === stored);
  const known = EDITIONS[at]?.[0];
  if (!known || known === edition) return;
  edition = known;
  if (view) markChoice(view.printing, at);
  view?.redraw();
}

export function rules(): HTMLElement[] {
  void readEdition();
  if (view) return view.nodes;
  const place = h("div", { class: "jw-stack" });
  void loadJson("rules.json").then((file) => {
    if (file) {
      view ??= makeView(read(file));
      place.replaceWith(...view.nodes);
    } else {
      const failure = "The rules did not load on this device. Close the app and open it again.";
      place.append(h("p", { class: "jw-alert", role: "alert", text: failure }));
    }
  });
  return [place];
}
