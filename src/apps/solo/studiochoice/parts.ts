// What the sheet of a choice shows only for a check, and only for a fight.
import { ABIL_NAMES, ABILS, SKILLS } from "../../../catalogue/data";
import { button, el, h } from "../../../core/elements";
import { type Choices, dropDown, labelled, numberField, textField } from "../../../core/fields";
import { once } from "../../../core/taps";
import { monsterNames } from "../content";
import { type Adventure, MAX, MAX_FOES } from "../format";
import { whenMonsters } from "../reading";
import { CODE, into, scenePicker, typed } from "../studio/fields";
import { type ChoiceForm, NEW_SCENE } from "./form";

const ROLLS: Choices<ChoiceForm["roll"]> = [
  ["skill", "Skill check"],
  ["ability", "Ability check"],
  ["save", "Saving throw"],
];
const ADVANTAGE: Choices<ChoiceForm["advantage"]> = [
  ["normal", "Normal roll"],
  ["advantage", "With advantage"],
  ["disadvantage", "With disadvantage"],
];

/** Makes a scene along with the choice. */
export const NEW: Choices<string> = [[NEW_SCENE, "A new scene…"]];

/** What is rolled, against what, and where a failure leads. */
export function checkPart(form: ChoiceForm, adventure: Adventure): HTMLElement {
  const skills = SKILLS.map(({ name, abil }) => [name, `${name} (${ABIL_NAMES[abil]})`] as const);
  const abilities = ABILS.map((key) => [key, ABIL_NAMES[key]] as const);
  const skill = labelled(dropDown("Skill", skills, form.skill, into(form, "skill")));
  const ability = labelled(dropDown("Ability", abilities, form.ability, into(form, "ability")));
  const pick = (roll: ChoiceForm["roll"]) => {
    form.roll = roll;
    skill.hidden = roll !== "skill";
    ability.hidden = roll === "skill";
  };
  pick(form.roll);
  const dc = numberField("DC (10 easy, 13 moderate, 15 hard, 20 very hard)", null, null, {
    min: 1,
    max: 30,
    ...typed(into(form, "dc")),
  });
  dc.value = form.dc;
  return h("div", { class: "jw-stack" }, [
    h("div", { class: "jw-grid2" }, [labelled(dropDown("Kind of roll", ROLLS, form.roll, pick)), skill, ability]),
    h("div", { class: "jw-grid2" }, [
      labelled(dc),
      labelled(dropDown("Advantage", ADVANTAGE, form.advantage, into(form, "advantage"))),
    ]),
    scenePicker("On a failure, go to", adventure, form.fail, into(form, "fail"), { after: NEW }),
  ]);
}

const SUGGESTED = "soMonsters";

/** Whom the hero fights, and where it leads when that goes badly. */
export function fightPart(form: ChoiceForm, adventure: Adventure): HTMLElement {
  const suggested = h("datalist", { id: SUGGESTED });
  void whenMonsters().then(() => {
    const names = [...monsterNames(), ...Object.keys(adventure.monsters)];
    suggested.replaceChildren(...names.map((value) => h("option", { value })));
  });
  const rows = el("div", "jw-stack");
  const add = button("Add a monster", () => {
    form.foes.push({ name: "", count: "1" });
    draw();
    rows.lastElementChild?.querySelector("input")?.focus();
  });
  const draw = () => {
    const remove = (at: number) => {
      form.foes.splice(at, 1);
      draw();
      add.focus(); // the button pressed is gone
    };
    rows.replaceChildren(...form.foes.map((foe, at) => foeRow(foe, at + 1, () => remove(at))));
    add.hidden = form.foes.length >= MAX_FOES;
  };
  draw();
  const xp = numberField("XP for winning", null, null, {
    placeholder: "by challenge rating",
    ...typed(into(form, "xp")),
  });
  xp.value = form.xp;
  return h("div", { class: "jw-stack" }, [
    h("fieldset", { class: "jw-stack so-foesheet" }, [
      el("legend", null, "Monsters (5E SRD names, or your own from Monsters)"),
      suggested,
      rows,
      add,
    ]),
    scenePicker("If the hero loses, go to", adventure, form.lose, into(form, "lose"), {
      before: [["", "No scene - the story ends"]],
      after: NEW,
    }),
    scenePicker("If the hero runs, go to", adventure, form.flee, into(form, "flee"), {
      before: [["", "The hero cannot flee"]],
      after: NEW,
    }),
    labelled(xp),
  ]);
}

function foeRow(foe: ChoiceForm["foes"][number], nth: number, onRemove: () => void): HTMLElement {
  const name = textField(`Monster ${nth}`, foe.name, null, {
    ...CODE,
    class: null,
    autocapitalize: "words", // as the bestiary spells them
    maxlength: MAX.name,
    list: SUGGESTED,
    ...typed(into(foe, "name")),
  });
  const count = numberField("How many", null, null, { min: 1, max: MAX_FOES, ...typed(into(foe, "count")) });
  count.value = foe.count;
  const remove = once(button("Remove", onRemove, "quiet"));
  remove.ariaLabel = `Remove monster ${nth}`;
  return h("div", { class: "so-foerow" }, [name, count, remove]);
}
