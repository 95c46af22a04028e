// The form of a hero card, for one that is made by hand and to correct any other.
import { ABILS } from "../../../catalogue/data/abilities";
import { el, h } from "../../../core/elements";
import { labelled, numberField, textArea, textField } from "../../../core/fields";
import { shell, toast } from "../../shared/shell";
import { openEditor } from "../editor";
import { blankCard, cleanCard } from "../records";
import { S, save } from "../store";
import type { HeroCard } from "../types";
import { classText, parseClasses } from "./classes";

/** A field's whole number; `otherwise` for one that was emptied. */
function numberIn({ value }: HTMLInputElement, otherwise: number): number {
  const typed = Number.parseInt(value, 10);
  return Number.isNaN(typed) ? otherwise : typed;
}

/** Opens the form for a card, or for a new one. */
export function editCard(card: HeroCard | null): void {
  const start = card ?? blankCard();
  const { hp, passives, spell, saves } = start;

  const name = textField("Name", start.name, null, { maxlength: 80, autocomplete: "off" });
  const player = textField("Player", start.player, null, { maxlength: 60, autocomplete: "off" });
  const species = textField("Species", start.ancestry, null, { maxlength: 60 });
  const classes = textField("Class and level (Fighter 3 / Wizard 2)", classText(start.classes), null, {
    maxlength: 120,
  });
  const ac = numberField("AC", start.ac, null, { max: 40 });
  const max = numberField("Max HP", hp.max, null, { min: 1, max: 999 });
  const cur = numberField("Current HP", hp.cur, null, { max: 999 });
  // Who is unhurt stays so as the maximum is typed.
  let isWhole = hp.cur === hp.max;
  cur.addEventListener("input", () => {
    isWhole = false;
  });
  max.addEventListener("input", () => {
    if (isWhole) cur.value = max.value;
  });
  const temp = numberField("Temp HP", hp.temp, null, { max: 999 });
  const speed = numberField("Speed", start.speed, null, { max: 300 });
  const init = numberField("Initiative", start.init, null, { min: -10, max: 30 });
  const perception = numberField("Passive Perception", passives.perception, null, { max: 50 });
  const insight = numberField("Passive Insight", passives.insight, null, { max: 50 });
  const investigation = numberField("Passive Investigation", passives.investigation, null, { max: 50 });
  const darkvision = numberField("Darkvision (ft)", start.darkvision, null, { max: 300 });
  const throws = ABILS.map(
    (key) => [key, numberField(key.toUpperCase(), saves[key], null, { min: -10, max: 30 })] as const,
  );
  const dc = numberField("Spell save DC", spell?.dc ?? null, null, { max: 40 });
  const attack = numberField("Spell attack bonus", spell?.atk ?? null, null, { min: -10, max: 30 });
  const languages = textField("Languages", start.languages, null, { maxlength: 300 });
  const notes = textArea("Notes", start.notes, null, { rows: 3, maxlength: 500 });
  const alert = h("p", { class: "jw-alert", role: "alert", hidden: true });

  const read = () => {
    const held = parseClasses(classes.value);
    const most = numberIn(max, hp.max);
    return {
      ...start,
      name: name.value.trim(),
      player: player.value.trim(),
      ancestry: species.value.trim(),
      classes: held,
      level: held.reduce((sum, { level }) => sum + level, 0),
      ac: numberIn(ac, start.ac),
      hp: { max: most, cur: numberIn(cur, most), temp: numberIn(temp, 0) },
      speed: numberIn(speed, 30),
      init: numberIn(init, 0),
      passives: {
        perception: numberIn(perception, 10),
        insight: numberIn(insight, 10),
        investigation: numberIn(investigation, 10),
      },
      darkvision: numberIn(darkvision, 0),
      saves: Object.fromEntries(throws.map(([key, field]) => [key, numberIn(field, 0)])),
      spell: dc.value.trim() ? { dc: numberIn(dc, 10), atk: numberIn(attack, 0) } : null,
      languages: languages.value.trim(),
      notes: notes.value.trim(),
    };
  };

  const figures = (...fields: HTMLElement[]) =>
    h(
      "div",
      { class: "dm-nums" },
      fields.map((field) => labelled(field)),
    );
  openEditor(card ? `Edit ${card.name}` : "Add a hero", {
    content: [
      h("div", { class: "jw-grid2" }, [labelled(name), labelled(player)]),
      labelled(species),
      labelled(classes),
      figures(ac, max, cur, temp, speed, init),
      figures(perception, insight, investigation, darkvision),
      el("h3", "jw-h3", "Saving throws"),
      figures(...throws.map(([, field]) => field)),
      el("h3", "jw-h3", "Spellcasting (leave empty when not a caster)"),
      figures(dc, attack),
      labelled(languages),
      labelled(notes),
      alert,
    ],
    cancel: true,
    enter: true,
    verb: card ? "Save" : "Add to the party",
    read,
    save: (typed) => {
      const clean = cleanCard({ ...typed, updated: new Date().toISOString() });
      if (!clean) {
        alert.textContent = "Give the hero a name first.";
        alert.hidden = false;
        setTimeout(() => name.focus());
        return false;
      }
      const at = S.party.findIndex(({ id }) => id === clean.id);
      if (at < 0) S.party.push(clean);
      else S.party[at] = clean;
      save("party");
      shell()?.rerender("party");
      toast(card ? `Saved ${clean.name}.` : `${clean.name} joins the party.`, { kind: "ok" });
      return true;
    },
  });
}
