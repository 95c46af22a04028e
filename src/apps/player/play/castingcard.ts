// How the character casts, in numbers.
import { fmtMod } from "../../../catalogue/data";
import { button, card, el, h, hint, tile } from "../../../core/elements";
import { grantSourceNames } from "../../../rules/tables";
import type { Sheet, SheetCasting } from "../../../rules/types";
import { hooks } from "../app/hooks";
import { ROOMS } from "../app/tabs/rooms";
import { expandedBySource } from "../guide/spellchooser";
import { multiclassCastingLines } from "./castinglines";

/** The Sheet tab's card; null for a character that does not cast. */
export function spellSummaryCard(s: Sheet): HTMLElement | null {
  const { casting, char: c } = s;
  if (!casting) return null;
  const { multiclass, classNames, className, grantOptions, granted, expanded } = casting;
  const made = card(
    `Spellcasting · ${multiclass ? classNames.join(" / ") : className}`,
    lines(...summary(casting)),
    ...(multiclass ? [lines(...multiclassCastingLines(s))] : []),
    tiles(s, casting),
  );
  for (const { feature, labels, chosen } of grantOptions)
    if (!chosen)
      made.append(
        el(
          "p",
          "hint warn",
          `${feature} offers ${labels.length} different lists (${labels.join(", ")}) and none is chosen. Nothing from it is granted yet.`,
        ),
      );
  if (granted.length) {
    const names = granted.map(({ name, option }) => `${name}${option ? ` [${option}]` : ""}`);
    const from = grantSourceNames(granted, c.subclass).join(", ");
    made.append(hint(`Always prepared from ${from} (free, not counted): ${names.join(", ")}`));
  }
  for (const { from, names } of expandedBySource(expanded))
    made.append(hint(`${from} also adds to your spell list: ${names.join(", ")}`));
  if (ROOMS.has("spells")) made.append(button("Open the Spells tab →", () => hooks.switchTab("spells")));
  return made;
}

/** Several lines of one aside. */
const lines = (...texts: string[]) =>
  h(
    "p",
    { class: "hint" },
    texts.flatMap((text, i) => (i ? [el("br"), text] : [text])),
  );

function summary(casting: SheetCasting): string[] {
  const { abil, dc, atk, progression, prepares, book, multiclass, slotMaxLevel, maxLevel } = casting;
  return [
    `${abil.toUpperCase()} · DC ${dc} · attack ${fmtMod(atk)}`,
    `${progression} progression, ${prepares ? "prepared" : "known"} caster${book ? " with a spellbook" : ""}`,
    `Highest slot level: ${(multiclass ? slotMaxLevel : maxLevel) || "·"}`,
  ];
}

function tiles({ char: { spells } }: Sheet, casting: SheetCasting): HTMLElement {
  const { hasCantrips, cantripsMax, prepares, listKey, max, book, bookMax, granted } = casting;
  return h("div", { class: "tiles" }, [
    hasCantrips && tile(`${spells.cantrips.length}/${cantripsMax}`, "CANTRIPS"),
    tile(`${spells[listKey].length}/${max}`, prepares ? "PREPARED" : "KNOWN"),
    book && tile(`${spells.book.length}/${bookMax}`, "SPELLBOOK"),
    granted.length > 0 && tile(granted.length, "GRANTED"),
  ]);
}
