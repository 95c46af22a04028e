// How a fight ends: what it came to, and the treasure.
import { crText } from "../../../catalogue/data";
import { button, el, h } from "../../../core/elements";
import { isNumber } from "../../../core/read";
import { openSheet, toast } from "../../shared/shell";
import { loadJson } from "../data";
import { type FightSummary, summary } from "../fight";
import { clearFight } from "../fightdesk";
import { figure } from "../party";
import { today } from "../records";
import { S } from "../store";

const grouped = (n: number) => n.toLocaleString("en-US");

/** Shows what the fight came to and rolls treasure. The fight goes on unless the DM clears it. */
export function endFight(): void {
  if (!S.fight) return;
  const sum = summary(S.fight);
  const { rounds, defeated, xp, heroes, perHero } = sum;
  const worth = defeated.map((one) =>
    h("li", { class: "dm-ware" }, [
      el("span", null, one.name),
      el("span", "num", `CR ${crText(one.cr)} · ${grouped(one.xp)} XP`),
    ]),
  );

  openSheet(
    "The fight is over",
    (body, close) => {
      const found = h("div", { class: "dm-made", "aria-live": "polite", hidden: true });
      const roll = (label: string, mode: "individual" | "hoard") =>
        button(label, () => void rollTreasure(sum, mode, found), "rolls");
      const clear = () => {
        clearFight();
        close();
        toast("The fight is cleared. Well run.", { kind: "ok" });
      };
      body.classList.add("jw-stack");
      body.append(
        h("div", { class: "dm-big" }, [
          figure("Rounds", rounds),
          figure("Defeated", defeated.length),
          figure("XP", grouped(xp)),
          figure("Each hero", heroes.length ? grouped(perHero) : "-"),
        ]),
        worth.length
          ? h("ul", { class: "jw-list" }, worth)
          : el("p", null, "No monster was defeated, so there is no XP from this fight."),
        ...(heroes.length
          ? [el("p", "jw-meta", `XP split between ${heroes.join(", ")} (SRD XP by challenge rating).`)]
          : []),
        el("h3", null, "Treasure"),
        h("div", { class: "jw-row" }, [
          roll("Roll treasure for each defeated monster", "individual"),
          roll("Roll a treasure hoard", "hoard"),
        ]),
        found,
        h("div", { class: "jw-row jw-row-end" }, [
          button("Back to the fight", close),
          button("Clear the fight", clear, "primary"),
        ]),
      );
    },
    { wide: true },
  );
}

// ---------------------------------------------------------------- treasure

async function rollTreasure(
  { defeated }: FightSummary,
  mode: "individual" | "hoard",
  host: HTMLElement,
): Promise<void> {
  const [tables, items, { loot, magicPools, tierForCr }] = await Promise.all([
    loadJson("dmtools/loot.json"),
    loadJson("items.json"),
    import("../gen"),
  ]);
  host.hidden = false;
  const show = (title: string | null, lines: readonly string[]) =>
    host.replaceChildren(...(title ? [el("h3", null, title)] : []), ...lines.map((line) => el("p", null, line)));
  if (!tables) return show(null, ["The treasure tables did not load on this device."]);
  if (mode === "individual" && !defeated.length) return show(null, ["No defeated monster to search."]);

  const pools = magicPools(items);
  let text: string;
  if (mode === "individual") {
    const lines = defeated.map(({ name, cr }) => {
      const { lines: found } = loot(tables, mode, tierForCr(cr), pools);
      return `${name}: ${found.slice(0, -1).join(", ")}`; // the last line is what it is worth
    });
    show(null, lines);
    text = lines.join("\n");
  } else {
    const made = loot(tables, mode, tierForCr(hoardRating(defeated)), pools);
    show(made.title, made.lines);
    text = made.text;
  }
  host.append(button("Save to the notebook", () => void keep(text)));
}

/** The highest rating of the defeated, else the party's mean level in its place. */
function hoardRating(defeated: FightSummary["defeated"]): number {
  const ratings = defeated.map(({ cr }) => cr).filter(isNumber);
  if (ratings.length) return Math.max(...ratings);
  const levels = S.party.map(({ level }) => level);
  return levels.length ? Math.round(levels.reduce((sum, level) => sum + level, 0) / levels.length) : 1;
}

async function keep(body: string): Promise<void> {
  const { addNote } = await import("../notebook");
  const date = today().split("-").reverse().join("/");
  if (addNote({ type: "item", name: `Treasure, ${date}`, body, tags: "treasure" })) {
    toast("Saved to the notebook.", { kind: "ok" });
  }
}
