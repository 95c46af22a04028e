// Asking players for a roll. The DC stays here.

import { ABIL_NAMES, ABILS, SKILLS } from "../../../catalogue/data";
import type { AbilityKey, SkillId } from "../../../catalogue/rows";
import { checkMode, saveMode } from "../../../combat/modes";
import type { RollAskKind } from "../../../core/bus/types";
import { button, el, h } from "../../../core/elements";
import { dropDown, labelled, numberField, oneOf } from "../../../core/fields";
import { findById } from "../../../core/read";
import { counted } from "../../../core/words";
import { askRoll } from "../ask";
import { switchable, three, two, who } from "../parts";
import { editionOf } from "../people";
import { roster } from "../roster";
import type { Cockpit, Prompt, Scene } from "../types";

type Mode = "" | "adv" | "dis";

/** What is asked of whom. */
export interface RollWish {
  of: string[]; // character ids
  kind: Extract<RollAskKind, "save" | "check">;
  ability: AbilityKey | SkillId;
  mode: Mode; // by the DM's word; conditions add to it
  dc: number | null; // null: the DM judges the totals
}

let wish: RollWish | null = null;

/** Opens the form for everybody who is at the table; closes it when it is open. */
export function openRolls(w: Cockpit, isOpen: boolean): void {
  const of = roster.characters.filter(({ bound }) => bound).map(({ id }) => id);
  wish = isOpen ? { of, kind: "check", ability: "perception", mode: "", dc: null } : null;
  w.paint();
}

/** The DM's word and the conditions of whoever rolls: advantage and disadvantage cancel each other out. */
function modeFor(charId: string, { kind, ability, mode }: RollWish, scene: Scene): Mode {
  const mini = findById(scene.board.minis, `pc:${charId}`);
  if (!mini) return mode;
  const edition = editionOf(mini, scene) || null;
  const own = kind === "save" ? saveMode({ saver: mini, ability, edition }) : checkMode({ actor: mini, edition });
  if (!own.mode || own.mode === mode) return mode;
  return mode ? "" : own.mode;
}

/** The prompts that a wish comes to. */
export function asksFor(on: RollWish, scene: Scene, now: number): Prompt[] {
  const { kind, ability, dc } = on;
  return on.of.map((charId) => {
    const adv = modeFor(charId, on, scene);
    return askRoll({ charId, kind, label: "", ability, ...(adv && { adv }) }, dc === null ? {} : { dc }, now);
  });
}

/** The open form; null when there is none. */
export function rollsPart(w: Cockpit): HTMLElement[] | null {
  const on = wish;
  if (!on) return null;
  const set = (change: Partial<RollWish>) => {
    Object.assign(on, change);
    w.paint();
  };
  const people = roster.characters.map(({ id, name }) => {
    const isIn = on.of.includes(id);
    return switchable(name, isIn, () => set({ of: isIn ? on.of.filter((one) => one !== id) : [...on.of, id] }));
  });
  const abilities = ABILS.map((ability) => {
    const made = switchable(ability.toUpperCase(), on.ability === ability, () => set({ ability }));
    made.ariaLabel = ABIL_NAMES[ability];
    return made;
  });
  const skills = dropDown<AbilityKey | SkillId>(
    "Skill",
    [[on.ability in ABIL_NAMES ? on.ability : "str", "No skill"], ...SKILLS.map(({ id, name }) => [id, name] as const)],
    on.ability,
    (ability) => set({ ability }),
  );
  const ask = () => {
    w.say(w.desk.commit({ prompts: asksFor(on, w.desk.scene(), Date.now()) }));
    wish = null;
    w.selected = null;
    w.panel = "fight"; // where the answers come in
    w.paint();
  };
  const go = button(`Ask ${counted(on.of.length, "player")}`, ask, "primary block");
  go.disabled = !on.of.length;
  const dc = numberField("DC, for your eyes only", on.dc, (n) => set({ dc: n || null }), {
    max: 40,
    placeholder: "none",
  });
  return [
    who(
      "Ask for a roll",
      "",
      button("Back", () => openRolls(w, false), "small"),
    ),
    two(...people),
    el("h3", null, "What"),
    oneOf(
      "What",
      [
        ["save", "Save"],
        ["check", "Check"],
      ] as const,
      on.kind,
      (kind) => set({ kind, ability: kind === "save" && !(on.ability in ABIL_NAMES) ? "dex" : on.ability }),
    ),
    three(...abilities),
    ...(on.kind === "check" ? [h("label", null, [skills])] : []),
    modes(on.mode, (mode) => set({ mode })),
    labelled(dc),
    h("div", { class: "row" }, [go]),
  ];
}

function modes(mode: Mode, onPick: (mode: Mode) => void): HTMLElement {
  const made = oneOf<Mode>(
    "How",
    [
      ["dis", "Disadvantage"],
      ["", "Normal"],
      ["adv", "Advantage"],
    ],
    mode,
    onPick,
  );
  made.classList.add("modes");
  return made;
}
