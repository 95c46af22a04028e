// Looking at a hero in play.
import { ABILS, fmtMod, SKILLS } from "../../catalogue/data";
import { button, el, h, tile } from "../../core/elements";
import type { Drawn } from "../../core/repaint";
import { own } from "../../rules/tables/namemap";
import { openSheet } from "../shared/shell";
import { S } from "./app/state";
import { goldNow } from "./engine";
import type { Adventure } from "./format";
import type { RunRecord } from "./run";
import { meter } from "./ui";

/** Rows of the hero's own things that the sheet shows. */
const MOST_THINGS = 40;

/** Opens the compact character sheet. */
export function openHeroSheet(run: RunRecord, adventure: Adventure): void {
  openSheet(
    run.stats.name,
    (body) => {
      body.classList.add("so-side");
      body.tabIndex = 0; // there is nothing to press in it, and it must scroll by keyboard
      body.append(...heroSheetBody(run, adventure));
    },
    { wide: true },
  );
}

const GOES_HOME = "What you find reaches the sheet in Kestrelon Player when you send the hero back at the end.";

const section = (heading: string, ...content: HTMLElement[]) =>
  h("section", null, [el("h3", "jw-h3", heading), ...content]);
const line = (text: string) => el("p", "jw-meta", text);
const lines = (...rows: (readonly [what: string, figure: string, isTrained?: boolean])[]) =>
  h(
    "ul",
    { class: "so-lines" },
    rows.map(([what, figure, isTrained]) =>
      h("li", { class: isTrained && "trained" }, [el("span", null, what), el("b", "num", figure)]),
    ),
  );
const times = (name: string, n: number) => (n > 1 ? `${name} x${n}` : name);

/** What it holds, which also stands beside the story where there is room. */
export function heroSheetBody(run: RunRecord, adventure: Adventure): Drawn {
  const { stats, hero } = run;
  const { features } = stats;
  return [
    line(stats.summary),
    h("div", { class: "tiles" }, [
      tile(`${hero.hp} / ${stats.maxHp}`, "Hit points"),
      tile(stats.ac, "Armour class"),
      tile(fmtMod(stats.init), "Initiative"),
      tile(fmtMod(stats.prof), "Proficiency"),
    ]),
    ...(hero.conds.length ? [line(`Conditions: ${hero.conds.join(", ")}`)] : []),
    section("Abilities", abilities(run), el("p", "jw-small", "* proficient saving throw")),
    skills(run),
    section(
      "Attacks",
      lines(...stats.attacks.map(({ name, atk, dmg, type }) => [name, `${fmtMod(atk)} · ${dmg} ${type}`] as const)),
    ),
    ...spells(run),
    section(
      "Features",
      ...[
        features.rage && `Rage: ${features.rage.max - (hero.uses.rage ?? 0)} of ${features.rage.max} left`,
        features.secondWind &&
          `Second Wind: ${features.secondWind.max - (hero.uses.secondWind ?? 0)} of ${features.secondWind.max}`,
        features.layOnHands &&
          `Lay on Hands: ${features.layOnHands.pool - (hero.uses.layOnHands ?? 0)} of ${features.layOnHands.pool} hit points`,
        features.sneak && `Sneak Attack: ${features.sneak.dice} when you attack with advantage`,
        features.wildShape && "Wild Shape: not used in fights",
        `Hit Dice: ${hero.hdLeft} of ${stats.level} (${stats.hitDie})`,
      ].flatMap((text) => (text ? [line(text)] : [])),
    ),
    section(
      "Inventory",
      inventory(run, adventure),
      ...(Object.keys(hero.items).length && !S.playtest ? [line(GOES_HOME)] : []),
      line(purse(run)),
    ),
  ];
}

function abilities({ stats }: RunRecord): HTMLElement {
  const { scores, mods, saves, saveProf } = stats;
  return h(
    "div",
    { class: "so-scores" },
    ABILS.map((key) =>
      h("span", null, [
        el("span", "lab", key.toUpperCase()),
        el("b", "fig", fmtMod(mods[key])),
        el("span", "jw-small", `${scores[key]} · save ${fmtMod(saves[key])}${saveProf[key] ? "*" : ""}`),
      ]),
    ),
  );
}

function skills({ stats }: RunRecord): HTMLElement {
  const rows = SKILLS.map(({ id, name }) => {
    const training = stats.expert[id] ? " (expertise)" : stats.skillProf[id] ? " (proficient)" : "";
    return [name + training, fmtMod(stats.skills[id] ?? 0), training !== ""] as const;
  });
  const made = section("Skills", lines(...rows));
  made.className = "so-skills";
  return made;
}

function spells({ stats, hero }: RunRecord): HTMLElement[] {
  if (!stats.spells.length && !stats.spellsOther.length) return [];
  const slots = stats.slots.flatMap((max, level) =>
    level && max ? [`level ${level}: ${max - (hero.slotsUsed[level] ?? 0)} of ${max}`] : [],
  );
  return [
    section(
      "Spells",
      ...(stats.spellDc === null
        ? []
        : [line(`Save DC ${stats.spellDc} · spell attack ${fmtMod(stats.spellAtk ?? 0)}`)]),
      ...(slots.length ? [line(`Slots ${slots.join(", ")}`)] : []),
      lines(
        ...stats.spells.map(({ name, level }) => [name, level ? `level ${level}` : "cantrip"] as const),
        ...stats.spellsOther.map((name) => [name, "not used in fights"] as const),
      ),
    ),
  ];
}

function inventory({ stats, hero }: RunRecord, adventure: Adventure): HTMLElement {
  const found = Object.entries(hero.items).map(([id, qty]) => {
    const item = own(adventure.items, id);
    return h("li", null, [el("b", null, times(item?.name || id, qty)), item?.text ? ` - ${item.text}` : null]);
  });
  const potions = Object.entries(hero.potions).flatMap(([name, { qty }]) =>
    qty > 0 ? [el("li", null, `${name} x${qty}`)] : [],
  );
  const brought = stats.inventory.filter(({ name }) => !/^potion of/i.test(name)).slice(0, MOST_THINGS);
  return h("ul", { class: "so-held" }, [
    ...found,
    ...potions,
    ...brought.map(({ name, qty, note }) => el("li", null, `${times(name, qty)}${note ? ` - ${note}` : ""}`)),
  ]);
}

const purse = (run: RunRecord) => `Gold: ${goldNow(run)} gp · XP earned this adventure: ${run.hero.xp}`;

/** The strip above a scene: hit points, armour class and what is running out. A press opens the sheet. */
export function heroBar(run: RunRecord, adventure: Adventure): HTMLButtonElement {
  const { stats, hero } = run;
  const { rage } = stats.features;
  const max = stats.slots.reduce((sum, n) => sum + n, 0);
  const used = hero.slotsUsed.reduce((sum, n) => sum + n, 0);
  const running = [
    max > 0 && `slots ${max - used}/${max}`,
    rage && `rage ${rage.max - (hero.uses.rage ?? 0)}`,
    hero.conds.join(", "),
    hero.dying && "dying",
  ].filter(Boolean);
  const figure = (word: string, ...content: (string | number | HTMLElement)[]) =>
    h("span", null, [h("b", { class: "fig" }, content), el("span", "lab", word)]);
  const made = button("", () => openHeroSheet(run, adventure), "way so-hero");
  made.ariaLabel = `Open ${stats.name}'s sheet`;
  made.append(
    el("b", null, stats.name),
    ...(running.length ? [el("small", null, running.join(" · "))] : []),
    figure("HP", hero.hp, el("span", "of", `/${stats.maxHp}`)),
    figure("AC", stats.ac),
    meter(hero.hp, stats.maxHp, `Hit points ${hero.hp} of ${stats.maxHp}`),
  );
  return made;
}
