// The chips under the header: what the character is under.

import { downOf } from "../../../../combat/down";
import type { ConditionEntry } from "../../../../core/board/types";
import { $, button, el } from "../../../../core/elements";
import { condId } from "../../../../core/read";
import { counted } from "../../../../core/words";
import { open } from "../../main/later";
import { selfConditions } from "../../rolls/modes";
import { char } from "../app";
import { edit } from "../edit";
import { toast } from "../sheets";
import { levelOf } from "./exhaustion";
import { ownToken } from "./seat";

// ---------------------------------------------------------------- chips

/** A condition as its chip words it: "Poisoned · 2 rounds · CON 13 save". */
function conditionLabel(id: string, { rounds, save }: Partial<ConditionEntry>): string {
  const parts = [`${id.charAt(0).toUpperCase()}${id.slice(1)}`];
  if (typeof rounds === "number") parts.push(counted(rounds, "round"));
  if (save) parts.push(`${save.abil} ${save.dc} save`);
  return parts.join(" · ");
}

function chip(label: string, rule: string, cls = "", c?: ConditionEntry): HTMLElement {
  const made = button(label, () => open((s) => s.openCondition(label, rule, c)), `cond-chip ${cls}`.trim());
  if (c?.note) made.title = c.note;
  return made;
}

/** Names the spell that the character keeps going, with a way to let it go. */
function spellChip(spell: string): HTMLElement {
  const made = el("span", "cond-chip conc", `Concentrating: ${spell} `);
  const end = button("×", endConcentration);
  end.ariaLabel = `end concentration on ${spell}`;
  made.append(end);
  return made;
}

function endConcentration(): void {
  edit((c) => {
    delete c.concentration;
  });
  paintConds(); // nobody is told of an edit on a read-only sheet
}

function chips(): HTMLElement[] {
  const token = ownToken();
  const conds: readonly (ConditionEntry | string)[] = token ? (token.conds ?? []) : selfConditions();
  const ids = conds.map(condId);
  const made = conds.flatMap((c) => {
    const [id, entry] = [condId(c), typeof c === "string" ? undefined : c];
    return id ? [chip(conditionLabel(id, entry ?? {}), id, "", entry)] : [];
  });
  const spell = char?.concentration;
  if (token?.conc && !spell) made.push(chip("Concentrating", "concentrating", "conc"));
  const down = downOf(char);
  if (down && !down.dead && !ids.includes("unconscious")) {
    made.push(chip(`Unconscious · ${down.stable ? "stable" : "dying"}`, "unconscious", "down"));
  }
  if (spell) made.push(spellChip(spell));
  const exhaustion = levelOf(char?.exhaustion);
  if (exhaustion) made.push(chip(`Exhaustion ${exhaustion}`, "exhaustion"));
  return made;
}

let drawn = "";

/** Repaints the condition chips. */
export function paintConds(): void {
  const strip = $("hdrConds");
  if (!strip) return;
  const made = chips();
  const signature = made.map((one) => one.textContent).join("|");
  if (signature === drawn) return; // screen readers would read them all again
  drawn = signature;
  strip.replaceChildren(...made);
  strip.classList.toggle("hidden", !made.length);
}

// ---------------------------------------------------------------- concentration that the DM ended

let watched: { id: string | undefined; conc: boolean } = { id: undefined, conc: false };

/** Ends the open character's concentration when the DM ended it on the board. */
export function followConc(): void {
  const token = ownToken();
  const had = watched.id === char?.id && watched.conc;
  watched = { id: char?.id, conc: token?.conc === true };
  const spell = char?.concentration;
  if (!had || !token || token.conc || !spell) return;
  toast(`you lost concentration on ${spell}`);
  endConcentration();
}
