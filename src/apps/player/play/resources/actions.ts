// Resources that do something when they are used.

import type { CharacterRecord } from "../../../../character/types";
import { FEATURES, featureRule } from "../../../../combat/features";
import { button, el } from "../../../../core/elements";
import { once } from "../../../../core/taps";
import { counted } from "../../../../core/words";
import type { Sheet, SheetResource } from "../../../../rules/types";
import { edit, editAfter } from "../../app/edit";
import { toast } from "../../app/sheets";
import { rollAndReport } from "../../rolls/report";
import { featureRolls } from "../featuredice";
import { hpBounds, takeHealing, takeTempHp } from "../hp";
import { currentHp } from "../hp/rules";
import { openForms } from "../wildshape";
import { formPrinting } from "../wildshape/gate";
import { hasSpentSlots, openRecovery } from "./recovery";
import { helpless, leftOf, ownerOf, setSpent, spentOf, useResource } from "./uses";

/**
 * The button of a resource that does something, for the character as it is now, and why it cannot be pressed: a finger finds
 * no tooltip. Empty for any other resource.
 */
export function resourceAction(s: Sheet, r: SheetResource, c: CharacterRecord): HTMLElement[] {
  const action = r.species ? speciesUse(s, r, c) : ACTIONS.get(r.key)?.(s, r, c);
  if (!action) return [];
  const { label, why, does, use, cls = "small" } = action;
  const made = once(button(label, use, cls));
  made.disabled = why !== "";
  made.title = why || does;
  return why ? [made, el("span", "hint", why)] : [made];
}

/** One thing to do with a resource. */
interface Action {
  label: string;
  why: string; // it cannot be done now; "" when it can
  does: string; // in words
  use: () => void;
  cls?: string;
}

type Offer = (s: Sheet, r: SheetResource, c: CharacterRecord) => Action | null;

const USED = "already used since your last long rest";

/** What Second Wind heals. */
const windOf = (s: Sheet, r: SheetResource) =>
  FEATURES["second-wind"].heals?.({ level: levelFor(s, r), ed: s.editionRef, mods: s.mods }) ?? "";

const levelFor = (s: Sheet, r: SheetResource) => r.clsLevel ?? (s.level || 1);

/** Spent slots that come back after a short rest, by the level in that class. */
function recoveryOf(cls: "Wizard" | "Druid"): Offer {
  return (s, r, c) =>
    s.casting && {
      label: "Use: recover slots",
      why: !leftOf(c, r) ? USED : hasSpentSlots(c, s) ? "" : "no spell slot of 5th level or lower is spent",
      does: "recover spent slots after a short rest",
      use: () => openRecovery(s, r, cls),
    };
}

const ACTIONS: ReadonlyMap<string, Offer> = new Map<string, Offer>([
  [
    "second_wind",
    (s, r, c) => ({
      label: `Use: heal ${windOf(s, r)}`,
      why:
        helpless(c, "unconscious at 0 hit points - no bonus actions") ||
        (leftOf(c, r) ? "" : "no uses left until a rest"),
      does: "regain 1d10 + your fighter level hit points",
      use: () => void secondWind(s, r),
      cls: "rolls small",
    }),
  ],
  [
    "sorcerous_restoration",
    (s, r, c) => {
      const points = s.resources.find(({ key }) => key === "sorcery_points");
      const most = Math.floor(levelFor(s, r) / 2);
      return {
        label: `Use: regain up to ${most} sorcery points`,
        why: !leftOf(c, r) ? USED : points && spentOf(c, points) ? "" : "no sorcery points are spent",
        does: "after a short rest: regain up to half your sorcerer level in sorcery points",
        use: () => restoreSorcery(s, r, points, most),
      };
    },
  ],
  [
    "wild_shape",
    (s, r, c) => ({
      label: "Use: take a form",
      why: helpless(c, "unconscious at 0 hit points") || (leftOf(c, r) ? "" : "no uses left until a rest"),
      does: "spend one use and choose a beast",
      use: () => takeForm(s, r),
    }),
  ],
  ["arcane_recovery", recoveryOf("Wizard")],
  ["natural_recovery", recoveryOf("Druid")],
]);

/** Those that belong to a short rest, which does not use them by itself. */
const AFTER_REST: readonly string[] = ["sorcerous_restoration", "arcane_recovery", "natural_recovery"];

/** The resources that could give something back after a short rest now, by name. */
export function offeredByRest(s: Sheet, c: CharacterRecord): string[] {
  const offered = s.resources.filter((r) => AFTER_REST.includes(r.key) && ACTIONS.get(r.key)?.(s, r, c)?.why === "");
  return offered.map(({ name }) => name);
}

// ---------------------------------------------------------------- Second Wind

async function secondWind(s: Sheet, r: SheetResource): Promise<void> {
  const bounds = hpBounds(s);
  const before = ownerOf(s);
  if (!before) return;
  const isFull = currentHp(before, bounds) >= bounds.max;
  const question = "You are at full hit points - Second Wind would heal nothing. Use it anyway?";
  if (isFull && typeof confirm === "function" && !confirm(question)) return;

  const res = await rollAndReport(windOf(s, r), "Second Wind");
  const c = ownerOf(s);
  if (!res || !c || !leftOf(c, r)) return; // the last use may have gone while the dice were typed
  const done = takeHealing(res.total, bounds);
  if (!done || done.dead) return;
  edit(() => useResource(c, r));
  const { healed } = done;
  const isCapped = healed < res.total;
  const told = healed
    ? `+${healed} hit points${isCapped ? " (at your maximum)" : ""}`
    : "already at full - nothing healed";
  toast(`Second Wind: rolled ${res.total}, ${told}`);
}

// ---------------------------------------------------------------- Wild Shape

function takeForm(s: Sheet, r: SheetResource): void {
  if (!edit((c) => (leftOf(c, r) ? useResource(c, r) : false), s)) return;
  const ed = formPrinting(s);
  const shield = Number(featureRule(r.name)?.shields?.({ level: levelFor(s, r), ed, mods: s.mods }));
  const taken = shield ? takeTempHp(shield) : null;
  if (taken) toast(`Wild Shape: you have ${counted(taken.temp, "temporary hit point")}`);
  openForms(s);
}

// ---------------------------------------------------------------- Sorcerous Restoration

function restoreSorcery(s: Sheet, r: SheetResource, points: SheetResource | undefined, most: number): void {
  if (!points) return;
  let back = 0;
  const regain = (c: CharacterRecord) => {
    if (!leftOf(c, r)) return false;
    const spent = spentOf(c, points);
    back = Math.min(most, spent);
    setSpent(c, points, spent - back);
    useResource(c, r);
  };
  if (edit(regain, s)) toast(`Sorcerous Restoration: ${counted(back, "sorcery point")} back`);
}

// ---------------------------------------------------------------- species traits

/** Rolls a trait's first dice and spends a use. The chips beside the button only roll. */
function speciesUse(s: Sheet, r: SheetResource, c: CharacterRecord): Action | null {
  const { rolls, badges } = featureRolls(r.feature ?? null, s);
  const expr = rolls[0]?.expr;
  if (!expr) return null;
  const untilRest = `no uses left until a ${r.rest === "short" ? "short or long" : "long"} rest`;
  return {
    label: `Use: roll ${expr}`,
    why: helpless(c, "unconscious at 0 hit points") || (leftOf(c, r) ? "" : untilRest),
    does: `roll ${expr} and spend one use of ${r.name}`,
    cls: "rolls small",
    async use() {
      const use = (c: CharacterRecord) => (leftOf(c, r) ? useResource(c, r) : false);
      const now = await editAfter(rollAndReport(expr, "feature", r.name), use);
      if (!now) return;
      const left = leftOf(now, r);
      const uses = left ? `${counted(left, "use")} left` : "no uses left until a rest";
      toast(`${r.name}: ${[...badges, uses].join(" · ")}`);
    },
  };
}
