// What the DM changes of a token by hand: hit points, conditions, its name, and whether the players see it.
import { distFt } from "../../../combat/range";
import { CONDS } from "../../../core/board/limits";
import type { ConditionId, Mini } from "../../../core/board/types";
import type { MiniUpdate } from "../../../core/bus/types";
import { die } from "../../../core/chance";
import { conditionHelp } from "../../../core/conditions";
import { button, el, h } from "../../../core/elements";
import { check, dropDown, labelled, numberField, textField } from "../../../core/fields";
import { draftOf, joined } from "../draft";
import { byHand } from "../judge";
import { lay, liftOff } from "../judge/lay";
import { dropMarks } from "../lasting";
import { three } from "../parts";
import { charIdOf } from "../people";
import { takeAway } from "../tokens";
import { endConcentration } from "../turns";
import type { Cockpit } from "../types";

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
  const end = (cond: ConditionId) =>
    w.say(desk.commit(joined({ text: `${mini.name} is no longer ${cond}.` }, liftOff(mini.id, cond, desk.scene()))));
  const chips = held.map(({ id, rounds }) => {
    const made = button(`${id}${rounds ? ` ${rounds}` : ""} ×`, () => end(id), "small held");
    made.ariaLabel = `End ${id}`;
    made.title = conditionHelp(id);
    return made;
  });
  if (mini.conc) {
    const stop = () =>
      w.say(
        desk.commit(joined({ text: `${mini.name} stops concentrating.` }, endConcentration(mini.id, desk.scene()))),
      );
    const made = button(`${mini.concOn || "concentrates"} ×`, stop, "small held");
    made.ariaLabel = `End the concentration on ${mini.concOn || "a spell"}`;
    // A character's concentration is its phone's.
    if (charIdOf(mini) === null) chips.push(made);
  }
  const add = (cond: ConditionId, by: string, text: string) =>
    w.say(desk.commit(joined({ text }, lay(mini.id, cond, by, desk.scene()))));
  const free = CONDS.filter((id) => !held.some((entry) => entry.id === id));
  const others = dropDown<ConditionId | null>(
    "Add a condition",
    [[null, "Add a condition"], ...free.map((id) => [id, id[0]!.toUpperCase() + id.slice(1)] as const)],
    null,
    (id) => {
      seized = id === "grappled" ? mini.id : null;
      if (id && !seized) add(id, "", `${mini.name} is ${id}.`);
      w.paint();
    },
  );
  return [
    el("h3", null, "Conditions"),
    ...(chips.length ? [h("div", { class: "row" }, chips)] : []),
    h("label", null, [others]),
    ...(seized === mini.id ? [holders(w, mini, add)] : []),
  ];
}

let seized: string | null = null; // token that is about to be grappled: the DM has still to say by whom

/** Who may hold a creature, the nearest first. */
function holders(w: Cockpit, mini: Mini, add: (cond: ConditionId, by: string, text: string) => void): HTMLElement {
  const near = w.desk.board.minis
    .filter((other) => other.id !== mini.id && !other.defeated)
    .sort((a, b) => distFt(mini, a) - distFt(mini, b));
  const choices = [
    [null, "By whom?"],
    ...near.map(({ id, name }) => [id, name] as const),
    ["", "By no creature"],
  ] as const;
  const pick = (by: string | null) => {
    if (by === null) return;
    seized = null;
    const name = near.find(({ id }) => id === by)?.name;
    add("grappled", by, `${mini.name} is grappled${name ? ` by ${name}` : ""}.`);
    w.paint();
  };
  return h("label", null, [dropDown<string | null>(`Who holds ${mini.name}`, choices, null, pick)]);
}

/** A creature that goes by its kind's name, and a number. */
const isNamedByKind = ({ name, monster }: Mini) => !!monster && name.replace(/ \d+$/, "") === monster;

/** Whose names the players learn with this one's: whoever knows one goblin knows them all. */
const namesakes = (mini: Mini, minis: readonly Mini[]): Mini[] =>
  isNamedByKind(mini) ? minis.filter((one) => one.monster === mini.monster && isNamedByKind(one)) : [mini];

/** The token itself. */
export function tokenPart(w: Cockpit, mini: Mini): HTMLElement[] {
  const { desk } = w;
  const set = (text: string, change: Omit<MiniUpdate, "id">) =>
    w.say(desk.commit({ text: `${mini.name} ${text}.`, board: [{ t: "mini:update", id: mini.id, ...change }] }));
  const isHero = charIdOf(mini) !== null;
  const isNamed = mini.nameShown === true;
  const kin = namesakes(mini, desk.board.minis);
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
          check(kin.length > 1 ? "Players see the name of its kind" : "Players see its name", isNamed, (nameShown) =>
            w.say(
              desk.commit({
                text: `${mini.name} ${nameShown ? "tells" : "keeps"} its name.`,
                board: kin.map(({ id }) => ({ t: "mini:update", id, nameShown })),
              }),
            ),
          ),
        ]),
    three(button("Remove it", remove, "small danger")),
  ];
}
