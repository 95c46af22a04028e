// A creature's stat block, to read.
import { ABILS, crText, fmtMod, mod } from "../../../catalogue/data";
import type { MonsterRow } from "../../../catalogue/rows";
import { el, h } from "../../../core/elements";
import { asText, isRecord } from "../../../core/read";

/** A text with its name in front. */
const told = (name: unknown, text: unknown) =>
  h("p", null, [name ? el("b", null, `${asText(name)}. `) : null, asText(text)]);

const headed = (name: string, content: HTMLElement[]) =>
  content.length ? [h("section", { class: "headed" }, [el("h3", null, name), ...content])] : [];

const named = (list: unknown) =>
  (Array.isArray(list) ? list : []).filter(isRecord).map(({ name, text }) => told(name, text));

/** All that the book says of a creature. */
export function blockOf(row: MonsterRow): HTMLElement {
  const facts: [string, unknown][] = [
    ["Armour class", row.ac_text || row.ac],
    ["Hit points", row.hp_text || row.hp],
    ["Speed", row.speed],
    ["Saves", row.saves],
    ["Skills", row.skills],
    ["Defences", row.wri],
    ["Senses", row.senses],
    ["Languages", row.languages],
    ["Challenge", crText(row.cr)],
  ];
  const scores = ABILS.map((ability) => {
    const score = row[ability];
    return h("div", { class: "tile" }, [
      el("span", "lab", ability.toUpperCase()),
      el("b", "num", typeof score === "number" ? fmtMod(mod(score)) || "+0" : "—"),
      el("small", "num", score),
    ]);
  });
  const traits = named(row.traits_list);
  const actions = named(row.attacks);
  return h("article", { class: "record" }, [
    el("p", "sub", [row.size, row.type, row.alignment].filter(Boolean).join(" · ")),
    h("div", { class: "scores" }, scores),
    h(
      "dl",
      { class: "facts" },
      facts.flatMap(([name, value]) => (value ? [el("dt", null, name), el("dd", null, asText(value))] : [])),
    ),
    ...headed("Traits", traits.length || !row.traits ? traits : [told("", row.traits)]),
    ...headed("Actions", actions.length || !row.actions ? actions : [told("", row.actions)]),
  ]);
}
