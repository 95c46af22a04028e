// The starting equipment, taken into the Pack once and handed back when it no longer fits. The receipt on the character
// tells exactly what was granted.
import { loadFailed, loadItems } from "../../../catalogue/data";
import type { ItemRow, KitGroup } from "../../../catalogue/rows";
import { type RollResult, rollAsk } from "../../../core/dice/rolls";
import { button, card, el, h, hint, row } from "../../../core/elements";
import { dropDown } from "../../../core/fields";
import { painted } from "../../../core/repaint";
import { startGearKey } from "../../../rules/sheet";
import type { Sheet } from "../../../rules/types";
import { char } from "../app/app";
import { edit, noteOpen } from "../app/edit";
import { toast } from "../app/sheets";
import { tellFull } from "../pack/buy";
import { report } from "../rolls/report";
import { dropStartGear, grantPackage, startGearStale } from "./gear/package";
import {
  type ChosenEntry,
  entriesOf,
  entryWords,
  type GearSource,
  type GearSourceKey,
  gearSources,
  gpWords,
  optionOf,
  optionsFor,
  type StartPicks,
  settleItems,
  takesGold,
} from "./startkit";

export { dropStartGear } from "./gear/package";

/** What the player chose on the card, while that character is open. */
let chosen: { isSame: () => boolean; of: Pick<Sheet, GearSourceKey>; picks: StartPicks } | null = null;

/** Another class or background prints other equipment, so that what was chosen of the old one's is forgotten. */
function startPicks({ cls, bg }: Sheet): StartPicks {
  const of = { cls, bg };
  if (!chosen?.isSame()) chosen = { isSame: noteOpen(), of, picks: {} };
  const { picks, of: before } = chosen;
  for (const place of Object.keys(picks) as (keyof StartPicks)[]) {
    const key = place.startsWith("cls:") ? "cls" : "bg";
    if (before[key] !== of[key]) delete picks[place];
  }
  chosen.of = of;
  return picks;
}

/** The item list, once it is there. */
let items: readonly ItemRow[] | null = null;

/** The card of the Gear step. */
export function startGearCard(s: Sheet): HTMLElement {
  if (s.char.startGear) return card("Starting equipment", ...takenWords(s));
  const sources = gearSources(s);
  const none =
    s.char.cls || s.char.background
      ? "No starting equipment is listed for this class or background. Add gear below."
      : "Choose a class and a background first: they list what you start with.";
  if (!sources.length) return card("Starting equipment", hint(none));

  const made = card(null);
  const repaint = painted(made, () => [el("h3", null, "Starting equipment"), ...offer(s, sources, () => repaint())]);
  if (!items)
    void loadItems().then((loaded) => {
      if (!loaded.length || loadFailed("items.json")) return; // taking the equipment says so
      items = loaded;
      repaint();
    });
  return made;
}

// ---------------------------------------------------------------- taken

function takenWords(s: Sheet): HTMLElement[] {
  const { startGear: taken } = s.char;
  const told = hint(`Taken: ${taken?.summary || "your starting equipment"}. Change it on the Pack tab.`);
  if (!taken || !startGearStale(s.char)) return [told];
  const what = [taken.cls, taken.background].filter(Boolean).join(" · ") || "previous";
  return [
    told,
    el("p", "missing", `That was the ${what} package. Your class or background has changed since.`),
    row(
      button("Drop it and take the current equipment", () => edit((c) => void dropStartGear(c), s)),
      button("Keep it", () =>
        edit((c) => {
          if (c.startGear) c.startGear.key = startGearKey(c);
        }, s),
      ),
    ),
  ];
}

// ---------------------------------------------------------------- what is offered

function offer(s: Sheet, sources: readonly GearSource[], again: () => void): HTMLElement[] {
  const picks = startPicks(s);
  if (items) settleItems(items, sources, picks, s);
  const take = button("Take this equipment", () => {
    take.disabled = true;
    void takeStartGear(s).finally(() => {
      take.disabled = false; // nothing was granted, or another card stands here
    });
  });
  take.classList.add("primary", "block");
  return [
    ...sources.flatMap((source) => {
      const isGold = takesGold(source, picks);
      const groups = source.kit.groups ?? [];
      return [
        el("h4", null, `From your ${source.label}`),
        ...(source.kit.text ?? "")
          .split("\n")
          .map((line) => line.trim())
          .filter(Boolean)
          .map(hint),
        ...groups.flatMap((group, at) => [
          groupRow(source, group, at, picks, isGold, again),
          ...(isGold ? [] : entriesOf(source, group, at, picks).flatMap((entry) => itemRows(s, entry, picks))),
        ]),
        ...(source.key === "cls" && source.kit.gold ? [goldButton(source.kit.gold, isGold, picks, again)] : []),
      ];
    }),
    take,
  ];
}

/** The options of one line of the kit, or what everybody gets. */
function groupRow(
  source: GearSource,
  group: KitGroup,
  at: number,
  picks: StartPicks,
  isGold: boolean,
  again: () => void,
): HTMLElement {
  const options = Object.entries(group.options).map(
    ([letter, entries]) => [letter, entries.map(entryWords).filter(Boolean).join(", ")] as const,
  );
  const [only] = options;
  if (options.length < 2) {
    const made = el("p", null, `${only?.[0] === "_" ? "You get: " : ""}${only?.[1] ?? ""}`);
    made.classList.toggle("off", isGold);
    return made;
  }
  const held = optionOf(source, group, at, picks);
  const made = h("div", { class: "learn", role: "group", "aria-label": `${source.label}, choice ${at + 1}` });
  for (const [letter, words] of options) {
    const choice = button(`(${letter.toLowerCase()}) ${words}`, () => {
      picks[`${source.key}:${at}`] = letter;
      again();
    });
    choice.ariaPressed = `${!isGold && letter === held}`;
    choice.classList.toggle("held", !isGold && letter === held); // only the button that takes it all is loud
    choice.disabled = isGold;
    made.append(choice);
  }
  return made;
}

/** The drop-downs for what the kit leaves to the player: one for each thing. */
function itemRows({ char: c }: Sheet, { entry, units }: ChosenEntry, picks: StartPicks): HTMLElement[] {
  const options = items && units.length ? optionsFor(items, entry, c.edition) : [];
  const words = entryWords({ ...entry, qty: 1 });
  return units.map((unit, i) => {
    const field = dropDown(
      `choose ${words}`,
      options.map(({ name }) => [name, name] as const),
      `${picks[unit]}`,
      (name) => {
        picks[unit] = name;
      },
    );
    return h("label", { class: "field" }, [
      el("span", null, units.length > 1 ? `${words} (${i + 1} of ${units.length})` : words),
      field,
    ]);
  });
}

function goldButton(gold: string, isOn: boolean, picks: StartPicks, again: () => void): HTMLElement {
  const made = button(`Take ${gold.replace("*", " × ")} GP gold instead of this equipment`, () => {
    picks["cls:gold"] = !isOn;
    again();
  });
  made.ariaPressed = `${isOn}`;
  return made;
}

// ---------------------------------------------------------------- taking it

/** Gold as a class prints it: dice, and what they are multiplied by. */
interface GoldDice {
  dice: string; // "5d4"
  times: number;
  words: string; // "Starting gold (5d4 × 10)"
}

function readGold(text: string): GoldDice | null {
  const [, dice, by] = /^(\d*d\d+)(?:\*(\d+))?$/i.exec(text.replace(/\s+/g, "")) ?? [];
  if (!dice) return null;
  const times = Number(by ?? 1);
  return { dice, times, words: `Starting gold (${dice}${times > 1 ? ` × ${times}` : ""})` };
}

/**
 * Puts what was chosen in the Pack and its gold in the purse, wears what can be worn and writes the receipt. Nothing happens
 * when there is one already, or when the class or background is another by the time the list and the dice are there. Without
 * the item list, or with nothing to grant, it refuses and says so.
 */
export async function takeStartGear(s: Sheet): Promise<void> {
  const sources = gearSources(s);
  const picks = startPicks(s);
  const isSame = noteOpen();
  const kit = startGearKey(s.char);
  const isDue = () => isSame() && !!char && !char.startGear && startGearKey(char) === kit;
  const all = await loadItems();
  if (!isDue()) return;
  if (!all.length || loadFailed("items.json")) {
    const why = navigator.onLine === false ? "you are offline" : "it did not arrive, try again";
    return void toast(`could not load the item list for your starting equipment: ${why}`, "bad");
  }

  settleItems(all, sources, picks, s); // the list may not have been there when the card was drawn
  const goldText = sources.find((source) => takesGold(source, picks))?.kit.gold ?? "";
  const gold = readGold(goldText);
  const roll = gold && (await rollAsk(gold.dice, {}, { label: gold.words }));
  if (gold && !roll) return; // the box for typed dice was closed
  if (goldText && !gold) toast(`cannot roll "${goldText}"`, "bad");
  const rolled = gold && roll ? Math.max(0, roll.total) * gold.times : null;

  let taken = { gp: 0, things: 0 };
  if (!isDue()) return;
  edit((c) => {
    taken = grantPackage(c, all, sources, picks, rolled);
    return c.startGear ? undefined : false;
  });
  const { gp, things } = taken;
  if (!gp && !things) return goldText ? undefined : tellFull();
  if (gold && roll && rolled !== null) void report(asGold(roll, gold, rolled), "gold", gold.words);
  toast(
    things
      ? `Starting equipment is in your Pack${gp ? `, with ${gpWords(gp)}` : ""}`
      : `${gpWords(gp)} is in your Pack, instead of starting equipment`,
  );
}

/** The roll with the gold itself as its total. */
const asGold = (roll: RollResult, { dice, times }: GoldDice, total: number): RollResult => ({
  ...roll,
  total,
  expr: times > 1 ? `${dice}*${times}` : dice,
});
