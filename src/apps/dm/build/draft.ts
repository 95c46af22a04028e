// The encounter being built: whom it is for, how hard it is, who is in it, and how it may end.
import { crText } from "../../../catalogue/data";
import { button, el, h } from "../../../core/elements";
import { dropDown, labelled, textArea, textField } from "../../../core/fields";
import type { Drawn } from "../../../core/repaint";
import type { EncounterRow } from "../../shared/encounter";
import { stepper } from "../../shared/parts";
import { wide } from "../../shared/shell";
import { openBestiary } from "../bestiary";
import { monster } from "../data";
import { xpOf } from "../encmath";
import { runEncounter } from "../fightdesk";
import { openStatblock } from "../statblock";
import { S } from "../store";
import { empty } from "../ui";
import { addToDraft, desk, emptyDraft, grouped, heroCount, MONSTERS_MAX, rateEncounter, saveDraft } from "./desk";
import { difficultyMeter } from "./meter";
import { openSuggest } from "./suggest";

/** Draws the section. Its meter stays on the page, so that a new difficulty is read out. */
export function draftView(): () => Drawn {
  const meter = difficultyMeter();
  return () => {
    const { draft } = desk;
    meter.show(rateEncounter(draft));
    const title = draft.id ? `Editing: ${draft.name || "encounter"}` : "New encounter";
    return [el("h2", "jw-h2 dm-head", title), whom(), meter.node, ...who(), ...how(), ends()];
  };
}

// ---------------------------------------------------------------- whom it is for

const upTo = (n: number) => Array.from({ length: n }, (_, i) => i + 1);

function whom(): HTMLElement {
  if (S.party.length) {
    const line = el("p", "jw-meta", "Against the party: ");
    for (const [i, { name, level }] of S.party.entries()) {
      line.append(i ? ", " : "", `${name.split(/\s+/)[0]} `, el("b", "num", level));
    }
    line.append(".");
    return line;
  }
  const { assumed } = desk;
  const choose = (key: keyof typeof assumed) => (n: number) => {
    assumed[key] = n;
    desk.redraw("draft");
  };
  const heroes = upTo(8).map((n) => [n, heroCount(n)] as const);
  const levels = upTo(20).map((n) => [n, `level ${n}`] as const);
  return h("div", { class: "dm-assumed" }, [
    el("p", "jw-meta", "No party in this campaign yet. Rate against"),
    dropDown("How many heroes", heroes, assumed.heroes, choose("heroes")),
    dropDown("Their level", levels, assumed.level, choose("level")),
  ]);
}

// ---------------------------------------------------------------- who is in it

const suggest = () => button("Suggest an encounter", openSuggest);

const addMonsters = (rank?: string) =>
  wide()
    ? []
    : [button("Add monsters", () => openBestiary("Add to the encounter", "Add to the encounter", addToDraft), rank)];

function who(): HTMLElement[] {
  const { monsters } = desk.draft;
  if (!monsters.length) {
    const where = wide() ? " on the left" : "";
    const text = `Add creatures from the SRD bestiary${where}, or let the app suggest a fight for this party.`;
    return [empty("No monsters yet.", text, ...addMonsters("primary"), suggest())];
  }
  return [h("div", null, monsters.map(monsterLine)), h("div", { class: "jw-row" }, [...addMonsters(), suggest()])];
}

function monsterLine(row: EncounterRow): HTMLElement {
  const { name, count } = row;
  const m = monster(name);
  const each = xpOf(m?.cr);
  const open = button("", () => openStatblock(m ?? name));
  open.ariaLabel = `${name}. Open the stat block.`;
  const what = m ? `CR ${crText(m.cr)} · ${grouped(each)} XP each` : "not in the bestiary";
  open.append(el("b", null, name), el("span", "jw-meta", what));
  const step = (by: number) => () => {
    row.count = Math.min(count + by, MONSTERS_MAX);
    if (!row.count) desk.draft.monsters = desk.draft.monsters.filter((one) => one !== row);
    desk.redraw("draft");
  };
  return h("div", { class: "line named dm-many" }, [
    open,
    stepper([`One fewer ${name}`, `One more ${name}`], count, step(-1), step(1)),
    el("span", "num", m ? `${grouped(each * count)} XP` : ""),
  ]);
}

// ---------------------------------------------------------------- how it goes

type Words = "name" | "exit" | "notes";

function how(): HTMLElement[] {
  const { draft } = desk;
  const attrs = (key: Words, maxlength: number, placeholder?: string) => ({
    maxlength,
    placeholder,
    oninput: ({ target }: Event) => {
      draft[key] = (target as HTMLInputElement).value;
    },
  });
  const exit = "Exit condition (how it can end without a fight to the death)";
  const example = "They flee at half strength; the leader surrenders if cornered.";
  return [
    labelled(textField("Name", draft.name, null, attrs("name", 120, "Bandits at the ford"))),
    labelled(textArea(exit, draft.exit, null, { rows: 2, ...attrs("exit", 1000, example) })),
    labelled(textArea("Notes", draft.notes, null, { rows: 2, ...attrs("notes", 4000) })),
  ];
}

function ends(): HTMLElement {
  const { draft } = desk;
  const isEmpty = !draft.monsters.length;
  const keep = button(draft.id ? "Save changes" : "Save the encounter", saveDraft, "primary");
  const run = button("Run in Fight", () => {
    const name = draft.name.trim() || "This encounter"; // as typed by now
    void runEncounter({ ...draft, name });
  });
  keep.disabled = isEmpty;
  run.disabled = isEmpty;
  const startOver = () => {
    desk.draft = emptyDraft();
    desk.redraw("all");
  };
  const canStart = !isEmpty || draft.id;
  return h("div", { class: "jw-row" }, [keep, run, canStart ? button("Start over", startOver, "quiet") : null]);
}
