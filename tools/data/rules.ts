// content/rules/: conditions, diseases, actions, the glossary, and roll tables.
import type { RollTableRow, RuleRow } from "../../src/catalogue/rows";
import { type Card, fault, field, need, origin, rowHead, textMissing, textOf, yearsOf } from "./cards";

type Kind = "condition" | "status" | "disease";

export function ruleRows(cards: readonly Card[], kind: Kind | null): RuleRow[] {
  return cards.flatMap((card) =>
    yearsOf(card).map((year) => {
      const text = textOf(card, year);
      if (!text || text.includes("TODO")) textMissing(card);
      const time = field(card, "time", year);
      return {
        ...rowHead(card, year),
        ...(kind ? { kind } : {}),
        ...(time ? { time } : {}),
        text: text.replace(/\s*TODO\s*/g, "\n\n").trim(),
      };
    }),
  );
}

/** Rows are lines of cells with "|" between them, the header first and the roll in front. */
export function tableRows(cards: readonly Card[]): RollTableRow[] {
  return cards.map((card) => {
    const year = yearsOf(card)[0]!;
    const lines = textOf(card, year)
      .split("\n")
      .filter((line) => line.includes(" | "))
      .map((line) => line.split(" | "));
    const [columns = [], ...rows] = lines;
    const dice = need(card, "dice", year);
    if (rows.some((row) => row.length !== columns.length))
      fault(card, "has rows with more or fewer cells than its header");
    if (rows.some((row) => row.slice(1).some((cell) => !cell || cell === "TODO")))
      textMissing(card, "rows without a text yet");
    checkRolls(card, dice, rows);
    return {
      name: card.name,
      ...origin(year),
      dice,
      columns,
      rows: rows.map((row) => row.map((cell) => cell.replace("TODO", "").trim())),
    };
  });
}

/** Every result of the die must stand in exactly one row. */
function checkRolls(card: Card, dice: string, rows: readonly string[][]): void {
  const faces = Number(/^1d(\d+)$/.exec(dice)?.[1]);
  let next = 1;
  for (const [roll = ""] of rows) {
    const [from, to = from] = roll.split("–").map((n) => Number(n) || (/^0+$/.test(n) ? 100 : Number.NaN));
    if (from !== next) fault(card, `the roll "${roll}" does not follow ${next - 1}`);
    next = (to ?? 0) + 1;
  }
  if (next !== faces + 1) fault(card, `the rows end at ${next - 1}, not at ${faces}`);
}
