// The level-up window, in which the player takes exactly one level. The files beside this one draw its blocks. Everything is
// picked into a plan; the character stays as it is until Confirm.
import "/styles/build.css";
import { bareSpellName, loadSpells } from "../../../catalogue/data";
import type { ProvenanceStamp, SpellRow } from "../../../catalogue/rows";
import { button, card, el, h, hint } from "../../../core/elements";
import { byKeys } from "../../../core/keyboard";
import { type Drawn, painted, type Repaint } from "../../../core/repaint";
import { rulesText } from "../../../reading/typeset";
import { classOptionSets } from "../../../rules/classoptions";
import { andList, nameKey } from "../../../rules/grants";
import { hitPointsALevel } from "../../../rules/sheet/defence";
import { draconicResilience } from "../../../rules/spellcasting";
import type { RulesRefs, Sheet } from "../../../rules/types";
import { tallSheet } from "../app/frame";
import { closeSheet, sheet, toast } from "../app/sheets";
import { heldSpellLabels } from "../guide/spellchooser/held";
import { rollAndReport } from "../rolls/report";
import { choicesBlock, increaseBlock, optionCards } from "./levelchoices";
import { owedOptions, previewOwed } from "./levelchoices/owed";
import { classPickRow, subclassBlock } from "./levelclass";
import { applyLevel } from "./levelcommit";
import { featuresAt } from "./levelread";
import { spellStep } from "./levelspells";
import { countSpells, type LevelSpells } from "./levelspells/due";
import { blockersOf, type LevelNeed } from "./levelup/blockers";
import { type AdvancingClass, advancingClass, type LevelTaken, planFor } from "./levelup/plan";

/** The open window, as its blocks see it. */
export interface LevelWindow extends LevelTaken {
  setClass: (name: string, source: ProvenanceStamp | null) => void; // nothing for the class that advances already
  repaint: Repaint; // after a change of the plan; a picker that closes over the window draws it anyway
  settles: (need: LevelNeed, ...controls: HTMLElement[]) => void; // names, on each paint, what to mark while this is missing
}

/** Opens the window for the open character. One without a class is told to pick one first. */
export function levelUp(refs: RulesRefs, s: Sheet): void {
  if (!s.cls) return void toast("pick a class first");
  const ed = s.char.edition || "classic";
  const anchors = new Map<LevelNeed, HTMLElement[]>();
  let spells: readonly SpellRow[] | null = null;
  let isRolling = false;
  let isConfirmed = false;
  let repaint: Repaint = () => {};

  const w: LevelWindow = {
    refs,
    s,
    ed,
    total: s.level + 1,
    plan: planFor({ refs, s, ed }, s.classEntries[0]?.name ?? s.cls.name, null),
    spellList: () => spells,
    setClass(name, source) {
      if (nameKey(name) === nameKey(w.plan.cls)) return;
      w.plan = planFor({ refs, s, ed }, name, source);
      repaint();
    },
    repaint: () => repaint(),
    settles: (need, ...controls) => void anchors.set(need, [...(anchors.get(need) ?? []), ...controls]),
  };
  void loadSpells().then((list) => {
    const missing = () => {
      const c = advancingClass(w);
      return blockersOf(w, c, countSpells(w, c)).length;
    };
    const before = missing();
    spells = list;
    if (missing() < before) repaint(); // there is nothing left to pick, as turns out now
  });

  const rollHitDie = async (c: AdvancingClass) => {
    const { plan } = w;
    isRolling = true;
    repaint();
    const res = await rollAndReport(`1${c.def?.hit_die}`, "hit die", `${c.name} level ${c.next} HP`);
    isRolling = false;
    if (res) Object.assign(plan, { hp: res.total, hpMode: "roll" });
    repaint();
    // Both buttons are off now. The keyboard stays with what came of the roll, not on Confirm.
    if (byKeys()) queueMicrotask(() => document.querySelector<HTMLElement>("#sheetHost .gain")?.focus());
  };

  const confirm = () => {
    if (isConfirmed || isRolling) return;
    const c = advancingClass(w);
    const due = countSpells(w, c);
    const [first] = blockersOf(w, c, due);
    if (first) {
      repaint();
      return toast(first[1]);
    }
    isConfirmed = applyLevel(s, w.total, w.plan, due?.after ?? null);
    if (isConfirmed) return;
    closeSheet();
    toast("this character has changed meanwhile - open Level up again", "warn");
  };

  const draw = (): Drawn => {
    anchors.clear();
    const c = advancingClass(w);
    const top = classPickRow(w, c);
    if (!c.def)
      return [
        top,
        el(
          "p",
          "missing",
          `"${c.name}" is not in this device's data - if it came from a content pack, that pack is not installed. Pick another class.`,
        ),
      ];
    const due = countSpells(w, c);
    const owed = previewOwed(w, c);
    const blocks = [
      subclassBlock(w, c),
      ...optionCards(w, c, owedOptions(s.char, c)),
      newFeatures(c),
      speciesSpells(w),
      hitPoints(w, c, isRolling, () => void rollHitDie(c)),
      due && spellStep(w, c, due),
      c.isAsi && increaseBlock(w, c),
      owed && choicesBlock(w, c, owed),
    ];
    return [top, ...blocks.filter((block): block is HTMLElement => !!block), foot(w, c, due, anchors, confirm)];
  };

  let scrolled = 0; // how far down the window the player is, in pixels
  sheet(`Level ${w.total}`, (body) => {
    tallSheet(body);
    const paint = painted(body, draw);
    repaint = () => body.isConnected && paint(); // a sheet over this one has taken its place: it is built again then
    const box = body.closest(".sheet");
    if (!box) return;
    const note = () => {
      if (body.isConnected) scrolled = box.scrollTop;
    };
    box.addEventListener("scroll", note, { passive: true });
    queueMicrotask(() => box.scrollTo(0, scrolled)); // once it stands
  });
}

// ---------------------------------------------------------------- features

function newFeatures(c: AdvancingClass): HTMLElement {
  const gained = featuresAt(c.def, c.sub, c.next);
  if (!gained.length) return card(null, hint("No new class features at this level."));
  const sets = classOptionSets(c.def).filter(({ level }) => level === c.next);
  const feature = ({ name, text }: (typeof gained)[number]) => {
    const isStyle = /^(additional )?fighting style$/i.test(name.trim());
    const offering = sets.filter(({ options }) => options.includes(name));
    return h("div", { class: "feat" }, [
      el("b", null, name),
      text && rulesText(text),
      isStyle && hint("Choose it below."),
      ...offering.map((set) => hint(`One of the ${set.feature} options - only the one you choose is yours.`)),
    ]);
  };
  return card("New features", ...gained.map(feature));
}

/** Spells that the species brings at this total level. One that the character chose before takes a place for nothing. */
function speciesSpells({ s, total }: LevelWindow): HTMLElement | null {
  const grant = s.raceGrant;
  const names = grant?.later.filter(({ lv }) => lv === total).map(({ name }) => name) ?? [];
  if (!grant || !names.length) return null;
  const held = heldSpellLabels(s, true);
  const twice = names.filter((name) => held.has(bareSpellName(name)));
  return card(
    grant.title,
    h("p", null, ["Your species now gives you ", el("b", null, andList(names)), "."]),
    ...(twice.length
      ? [hint(`You have ${andList(twice)} already. Choose another spell in its place on the Spells tab.`)]
      : []),
  );
}

// ---------------------------------------------------------------- hit points

function hitPoints(
  { plan, s, repaint }: LevelWindow,
  c: AdvancingClass,
  isRolling: boolean,
  roll: () => void,
): HTMLElement {
  const die = c.def?.hit_die ?? "";
  const isRolled = plan.hpMode === "roll";
  const choice = (label: string, figure: string, isOn: boolean, onTap: () => void, cls = "") => {
    const made = button(label, onTap, `wide ${cls}`.trim());
    made.append(" ", el("span", "num", figure));
    made.classList.toggle("active", isOn);
    made.ariaPressed = `${isOn}`;
    made.disabled = isRolled || isRolling;
    if (isRolled) made.title = "hit points were rolled for this level";
    return made;
  };
  const average = choice("Average", `+${c.avg}`, !isRolled, () => {
    plan.hp = c.avg;
    repaint();
  });
  const rolled = choice("Roll", die, isRolled, roll, "rolls");
  if (!/^d\d+$/i.test(die)) {
    rolled.disabled = true;
    rolled.title = "this class has no usable hit die in the data - take the average";
  }
  const con = s.mods.con ?? 0;
  const gain = `+${Math.max(1, plan.hp + con)} hit points (${plan.hp} ${con < 0 ? "-" : "+"} ${Math.abs(con)} CON)`;
  const { typed, given } = hitPointsALevel(s.char, s);
  const isDragon = c.def?.name === "Sorcerer" && draconicResilience(s, s.subclass) !== null;
  const more = typed + given + Number(isDragon);
  const besides = more > 0 ? `, and ${more} more as at every level` : "";
  const status = h("p", {
    class: "gain",
    role: "status",
    tabindex: -1,
    text: `${isRolled ? `rolled ${plan.hp} on the ${die}: ` : ""}${gain}${besides}`,
  });
  return card("Hit points", h("div", { class: "row" }, [average, rolled]), status);
}

// ---------------------------------------------------------------- Confirm

/** Shows what settles a choice, and opens it where it is a button. */
function leadTo(need: LevelNeed, anchors: ReadonlyMap<LevelNeed, readonly HTMLElement[]>): void {
  const [control] = anchors.get(need) ?? [];
  control?.scrollIntoView({ block: "center" });
  control?.focus({ preventScroll: true });
  const press = () => {
    const [now] = anchors.get(need) ?? [];
    if (now instanceof HTMLButtonElement && now.isConnected) now.click();
  };
  const later = () => void setTimeout(press); // the window takes the list first
  void loadSpells().then(later, later); // a chooser of spells opens only with them
}

/** Marks what is missing, and names the first of it on the button, which leads there. */
function foot(
  w: LevelWindow,
  c: AdvancingClass,
  due: LevelSpells | null,
  anchors: ReadonlyMap<LevelNeed, readonly HTMLElement[]>,
  confirm: () => void,
): HTMLElement {
  const blockers = blockersOf(w, c, due);
  for (const [need] of blockers) for (const control of anchors.get(need) ?? []) control.classList.add("unset");
  const [first] = blockers;
  const go = first
    ? button(first[1], () => leadTo(first[0], anchors), "owes")
    : button(`Confirm level ${w.total}`, confirm, "primary");
  return h("div", { class: "foot" }, [go]);
}
