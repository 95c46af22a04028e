// The Party tab: the campaign's hero cards.
import { ABILS, fmtMod } from "../../catalogue/data/abilities";
import { button, type Child, el, h } from "../../core/elements";
import type { Drawn } from "../../core/repaint";
import { packageOf } from "../../core/settings";
import { makeLink } from "../../link/link";
import { openSendSheet } from "../shared/linkui";
import { confirmSheet, openSheet, shell, toast } from "../shared/shell";
import { openImport } from "./links";
import { editCard } from "./party/form";
import { campaign, S, save } from "./store";
import type { HeroCard, PartyPayload } from "./types";
import { empty } from "./ui";

const WHAT =
  "Import a hero from Kestrelon Player (a file, a code, or Send to Kestrelon DM on the player's phone), or add one by hand. Each card keeps the numbers you ask for at the table: AC, hit points, passives, saves and spell DC.";

/** What stands in the tab. */
export function draw(): Drawn {
  const { party } = S;
  const tools = h("div", { class: "jw-row" }, [
    button("Import a hero", openImport, "primary small"),
    button("Add by hand", () => editCard(null), "small"),
    party.length > 0 && button("Send the party", sendParty, "small"),
  ]);
  const rest = party.length
    ? [
        summary(party),
        h("section", null, [
          el("h2", "jw-h2", "Heroes"),
          h(
            "ul",
            { class: "dm-party" },
            party.map((card) => h("li", null, [heroRow(card)])),
          ),
        ]),
      ]
    : [empty("No heroes yet.", WHAT)];
  return [h("div", { class: "jw-stack" }, [tools, ...rest])];
}

function sendParty(): void {
  const name = campaign()?.name ?? "";
  const payload: PartyPayload = { campaign: name, heroes: S.party };
  openSendSheet(makeLink("party", payload, { from: packageOf("dm"), title: `${name} party` }), {
    appId: "dm",
    to: ["dm"],
  });
}

// ---------------------------------------------------------------- words and figures

/** "Dwarf · Wizard 3 / Fighter 2 · level 5". */
export function classLine({ ancestry, classes, level }: HeroCard): string {
  const names = classes
    .filter(({ name }) => name)
    .map((one) => (classes.length > 1 ? `${one.name} ${one.level}` : one.name))
    .join(" / ");
  return [ancestry, names, `level ${level}`].filter(Boolean).join(" · ");
}

/** The same with who plays the hero. */
export const playedLine = (card: HeroCard): string =>
  card.player ? `${classLine(card)} · played by ${card.player}` : classLine(card);

/** A figure over its word. */
export const figure = (word: string, value: Child, small = ""): HTMLElement =>
  h("span", null, [h("b", { class: "fig" }, [value, small && el("span", "of", small)]), el("span", "lab", word)]);

/** What is asked for most, in a row. */
export function figures({ ac, hp, speed, init, passives, spell }: HeroCard): HTMLElement {
  return h("span", { class: "dm-figs" }, [
    figure("AC", ac),
    figure("HP", hp.cur, ` / ${hp.max}${hp.temp ? ` +${hp.temp}` : ""}`),
    figure("Speed", speed),
    figure("Init", fmtMod(init)),
    figure("PP", passives.perception),
    spell ? figure("Spell DC", spell.dc) : el("span"),
  ]);
}

const firstName = ({ name }: HeroCard) => name.split(/\s+/)[0] ?? name;

/** Each name with its figure: "Wren 19 · Ilse 17". */
const listed = (pairs: readonly (readonly [name: string, value: string])[]): Child[] =>
  pairs.flatMap(([name, value], i) => [`${i ? " · " : ""}${name} `, el("b", "num", value)]);

function summary(party: readonly HeroCard[]): HTMLElement {
  const average = party.reduce((sum, { level }) => sum + level, 0) / party.length;
  const seeing = party.filter(({ darkvision }) => darkvision > 0);
  const blind = party.filter(({ darkvision }) => !darkvision);
  const byPerception = [...party].sort((a, b) => b.passives.perception - a.passives.perception);
  const none = seeing.length && blind.length ? ` · none: ${blind.map(firstName).join(", ")}` : "";
  return h("section", { "aria-label": "Party summary" }, [
    h("p", null, [
      el("b", null, party.length),
      party.length === 1 ? " hero" : " heroes",
      " · average level ",
      el("b", "num", Number(average.toFixed(1))),
    ]),
    h("dl", { class: "facts dm-sum" }, [
      el("dt", null, "Passive Perception"),
      h("dd", null, listed(byPerception.map((card) => [firstName(card), `${card.passives.perception}`]))),
      el("dt", null, "Darkvision"),
      h("dd", null, [
        ...(seeing.length ? listed(seeing.map((card) => [firstName(card), `${card.darkvision} ft`])) : ["nobody"]),
        none,
      ]),
    ]),
  ]);
}

function heroRow(card: HeroCard): HTMLElement {
  const row = button("", () => openCard(card), "way dm-hero");
  row.ariaLabel = `${card.name}, ${classLine(card)}. Open the card.`;
  row.append(el("b", null, card.name), el("span", "jw-meta", playedLine(card)), figures(card));
  return row;
}

// ---------------------------------------------------------------- one hero

function openCard(card: HeroCard): void {
  const { name, from, ac, hp, speed, init, passives, saves, spell, darkvision, languages, notes } = card;
  const facts = [darkvision > 0 && `Darkvision ${darkvision} ft`, languages && `Languages: ${languages}`].filter(
    Boolean,
  );
  const row = (heading: string, ...content: HTMLElement[]) => [
    el("h3", "jw-h3", heading),
    h("div", { class: "dm-figs" }, content),
  ];
  openSheet(
    name,
    (body, close) => {
      const edit = () => {
        close();
        editCard(card);
      };
      const move = (by: -1 | 1) => () => {
        const at = S.party.indexOf(card);
        const other = S.party[at + by];
        if (at >= 0 && other) [S.party[at], S.party[at + by]] = [other, card];
        saved();
        close();
      };
      const up = button("Move up", move(-1));
      const down = button("Move down", move(1));
      up.disabled = S.party[0] === card;
      down.disabled = S.party.at(-1) === card;
      const remove = () => {
        close();
        void removeCard(card);
      };
      body.classList.add("jw-stack");
      body.append(
        el("p", "jw-meta", `${playedLine(card)} · ${from === "player" ? "from Kestrelon Player" : "made by hand"}`),
        h("div", { class: "dm-big" }, [
          figure("AC", ac),
          figure("HP", hp.cur, ` / ${hp.max}`),
          figure("Temp", hp.temp),
          figure("Speed", `${speed} ft`),
          figure("Init", fmtMod(init)),
        ]),
        ...row(
          "Passives",
          figure("Perception", passives.perception),
          figure("Insight", passives.insight),
          figure("Investigation", passives.investigation),
        ),
        ...row("Saving throws", ...ABILS.map((key) => figure(key.toUpperCase(), fmtMod(saves[key])))),
        ...(spell ? row("Spellcasting", figure("Save DC", spell.dc), figure("Attack", fmtMod(spell.atk))) : []),
        ...(facts.length ? [el("p", "jw-meta", `${facts.join(". ")}.`)] : []),
        ...notes.split("\n").flatMap((line) => (line.trim() ? [el("p", "jw-prose", line)] : [])),
        h("div", { class: "jw-row" }, [button("Edit", edit, "primary"), up, down, button("Remove", remove, "danger")]),
      );
    },
    { wide: true },
  );
}

function saved(): void {
  save("party");
  shell()?.rerender("party");
}

async function removeCard({ id, name }: HeroCard): Promise<void> {
  const what = `${name} leaves this campaign's party. A fight that is running keeps them until it ends.`;
  if (!(await confirmSheet(`Remove ${name}?`, what, { yes: "Remove", danger: true }))) return;
  S.party = S.party.filter((card) => card.id !== id);
  saved();
  toast(`${name} removed from the party.`);
}
