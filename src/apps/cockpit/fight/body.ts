// What the DM changes of a token by hand: hit points, conditions, its name, and whether the players see it.
import { CONDS } from "../../../core/board/limits";
import type { ConditionId, Mini } from "../../../core/board/types";
import type { MiniUpdate } from "../../../core/bus/types";
import { die } from "../../../core/chance";
import { conditionHelp } from "../../../core/conditions";
import { button, el, h } from "../../../core/elements";
import { check, dropDown, labelled, numberField, textField } from "../../../core/fields";
import { draftOf, joined } from "../draft";
import { byHand } from "../judge";
import { endIfHelpless } from "../judge/dealt";
import { dropMarks, endConditions, endGrapples, setConditions } from "../lasting";
import { three } from "../parts";
import { charIdOf } from "../people";
import { takeAway } from "../tokens";
import { endConcentration } from "../turns";
import type { Cockpit, Deed, Scene } from "../types";

let amount = ""; // of hit points, as typed

/** Hit points: a character takes them on its phone, a creature has them at once. */
export function lifePart(w: Cockpit, mini: Mini): HTMLElement[] {
  const { desk } = w;
  const field = numberField("Hit points", null, null, {
    max: 999,
    placeholder: "0",
    oninput: () => (amount = field.value),
  });
  field.value = amount;
  const change = (kind: "hit" | "heal" | "temp") => () => {
    const n = Math.min(999, Math.floor(Number(amount)) || 0);
    if (n <= 0) return w.say("Type how many hit points first");
    amount = "";
    const words = { hit: "loses", heal: "gets back", temp: "gets for now" }[kind];
    const deed = byHand({ ids: [mini.id], kind, n }, desk.scene(), Date.now());
    w.say(desk.commit(joined({ text: `${mini.name} ${words} ${n} hit points.` }, deed)));
    w.paint();
  };
  return [
    el("h3", null, "Hit points"),
    h("div", { class: "ck-hp" }, [
      field,
      button("Damage", change("hit"), "small"),
      button("Heal", change("heal"), "small"),
      button("Temporary", change("temp"), "small"),
    ]),
  ];
}

/** Lays a condition on a token until it is taken off, or takes it off. */
function lay(id: string, cond: ConditionId, isOn: boolean, scene: Scene): Deed {
  const draft = draftOf(scene);
  const held = draft.mini(id)?.conds ?? [];
  if (isOn) setConditions(draft, id, [...held, { id: cond, rounds: null, save: null }]);
  else endConditions(draft, id, (entry) => entry.id === cond);
  endIfHelpless(draft, id);
  endGrapples(draft);
  return draft.deed();
}

/** What lies on it besides, such as a spell or a die to be used: a tap takes it off. */
export function marksPart({ desk, say }: Cockpit, mini: Mini): HTMLElement[] {
  const chips = (mini.marks ?? []).map((mark) => {
    const end = () => {
      const draft = draftOf(desk.scene());
      dropMarks(draft, mini.id, (one) => one === mark);
      say(desk.commit(joined({ text: `${mini.name} has ${mark} no more.` }, draft.deed())));
    };
    const made = button(`${mark} ×`, end, "small held");
    made.ariaLabel = `Take off ${mark}`;
    return made;
  });
  return chips.length ? [h("div", { class: "row" }, chips)] : [];
}

/** The conditions that it has, each with a tap to end it, and all others to choose from. */
export function conditionsPart(w: Cockpit, mini: Mini): HTMLElement[] {
  const { desk } = w;
  const held = mini.conds ?? [];
  const commit = (text: string, cond: ConditionId, isOn: boolean) =>
    w.say(desk.commit(joined({ text: `${mini.name} ${text}.` }, lay(mini.id, cond, isOn, desk.scene()))));
  const chips = held.map(({ id, rounds }) => {
    const made = button(
      `${id}${rounds ? ` ${rounds}` : ""} ×`,
      () => commit(`is no longer ${id}`, id, false),
      "small held",
    );
    made.ariaLabel = `End ${id}`;
    made.title = conditionHelp(id);
    return made;
  });
  if (mini.conc) {
    const end = () =>
      w.say(
        desk.commit(joined({ text: `${mini.name} stops concentrating.` }, endConcentration(mini.id, desk.scene()))),
      );
    const made = button(`${mini.concOn || "concentrates"} ×`, end, "small held");
    made.ariaLabel = `End the concentration on ${mini.concOn || "a spell"}`;
    // A character's concentration is its phone's.
    if (charIdOf(mini) === null) chips.push(made);
  }
  const others = CONDS.filter((id) => !held.some((entry) => entry.id === id));
  const add = dropDown<ConditionId | null>(
    "Add a condition",
    [[null, "Add a condition"], ...others.map((id) => [id, id[0]!.toUpperCase() + id.slice(1)] as const)],
    null,
    (id) => id && commit(`is ${id}`, id, true),
  );
  return [
    el("h3", null, "Conditions"),
    ...(chips.length ? [h("div", { class: "row" }, chips)] : []),
    h("label", null, [add]),
  ];
}

/** The token itself. */
export function tokenPart(w: Cockpit, mini: Mini): HTMLElement[] {
  const { desk } = w;
  const set = (text: string, change: Omit<MiniUpdate, "id">) =>
    w.say(desk.commit({ text: `${mini.name} ${text}.`, board: [{ t: "mini:update", id: mini.id, ...change }] }));
  const isHero = charIdOf(mini) !== null;
  const rename = (name: string) => name.trim() && set(`is called ${name.trim()}`, { name: name.trim().slice(0, 40) });
  const remove = () => {
    w.selected = null;
    w.say(desk.commit(takeAway(mini, desk.scene(), die, Date.now())));
  };
  const hide = (hidden: boolean) =>
    // Players' windows never had a hidden creature: it comes to them whole.
    set(hidden ? "is hidden" : "shows itself", { hidden, ...(!hidden && { reveal: mini }) });
  return [
    el("h3", null, "Token"),
    ...(isHero ? [] : [labelled(textField("Name", mini.name, rename, { maxlength: 40 }))]),
    check("Hidden from the players", mini.hidden === true, hide),
    ...(isHero
      ? []
      : [
          check("Players see its name", mini.nameShown === true, (on) =>
            set(on ? "tells its name" : "keeps its name", { nameShown: on }),
          ),
        ]),
    three(button("Remove it", remove, "small danger")),
  ];
}
