// Conditions and exhaustion of a creature.

import { CONDS } from "../../../core/board/limits";
import { conditionHelp } from "../../../core/conditions";
import { button, el, h, hint } from "../../../core/elements";
import { labelled, numberField, oneOf } from "../../../core/fields";
import { capital } from "../../../core/words";
import { openSheet } from "../../shared/shell";
import { byId, clearCondition, setCondition, setExhaustion } from "../fight";
import { commit, ensure, followed } from "../fightdesk";
import { S } from "../store";
import type { FightCondition } from "../types";

const NAMES = CONDS.map(capital);

/** Opens what a creature is under, to add to it and to end it. */
export function conditionSheet(id: string): void {
  openSheet("Conditions", (body, close) => {
    body.classList.add("jw-stack");
    followed(body, () => {
      const c = S.fight && byId(S.fight, id);
      if (!c) return [el("p", null, "This creature has left the fight.")];
      const choose = (name: string, isOn: boolean) => {
        if (isOn) return commit(clearCondition(ensure(), id, name));
        close();
        addSheet(id, c.name, name);
      };
      const buttons = NAMES.map((name) => {
        const held = c.conds.find((cond) => cond.name === name);
        const made = button(held?.rounds ? `${name} (${held.rounds})` : name, () => choose(name, !!held));
        made.ariaPressed = `${!!held}`;
        return made;
      });
      const levels = oneOf(
        "Exhaustion",
        [0, 1, 2, 3, 4, 5, 6].map((level) => [level, `${level}`] as const),
        c.exh,
        (level) => commit(setExhaustion(ensure(), id, level)),
      );
      levels.classList.add("dm-exh");
      for (const [level, made] of [...levels.children].entries()) made.ariaLabel = `Exhaustion level ${level}`;
      const helps = c.conds.filter(({ name }) => conditionHelp(name));
      return [
        el(
          "p",
          "jw-meta",
          `${c.name}. Tap a condition to add it or end it. A duration counts down on ${c.name}'s turn and says when it ends.`,
        ),
        h("div", { class: "dm-conds" }, buttons),
        el("h3", null, "Exhaustion"),
        levels,
        ...helps.map(({ name }) => h("p", { class: "hint" }, [el("b", null, `${name}:`), ` ${conditionHelp(name)}`])),
      ];
    });
  });
}

function addSheet(id: string, who: string, name: string): void {
  openSheet(`${name} on ${who}`, (body, close) => {
    let ends: FightCondition["ends"] = "end";
    const rounds = numberField("For how many rounds (empty: until you end it)", null, null, { max: 100 });
    const turns = oneOf<FightCondition["ends"]>(
      "When it counts down",
      [
        ["start", `the start of ${who}'s turn`],
        ["end", `the end of ${who}'s turn`],
      ],
      ends,
      (pick) => {
        ends = pick;
      },
    );
    const add = () => {
      const typed = Number.parseInt(rounds.value, 10);
      close();
      commit(setCondition(ensure(), id, name, Number.isNaN(typed) ? 0 : typed, ends));
    };
    const help = conditionHelp(name);
    body.classList.add("jw-stack");
    body.append(
      ...(help ? [hint(help)] : []),
      labelled(rounds),
      h("div", null, [el("p", "jw-label", "It counts down at"), turns]),
      h("div", { class: "jw-row jw-row-end" }, [button("Cancel", close), button(`Add ${name}`, add, "primary")]),
    );
  });
}
