// From a tapped row to the request: which slot, which targets, and for Ready what to do later.
import type { SpellRow } from "../../../../catalogue/rows";
import type { CharacterRecord } from "../../../../character/types";
import { type Option, sheetName } from "../../../../combat/options";
import { boardShape } from "../../../../combat/range";
import { areaOf, needsTarget, type OptionRow, optDetail } from "../../../../combat/rules";
import type { UseCost } from "../../../../combat/turn";
import { upcastOption } from "../../../../combat/upcast";
import { card, hint, way, ways } from "../../../../core/elements";
import { labelled, textField } from "../../../../core/fields";
import { isPotion } from "../../../../gear/inventory";
import { board, char } from "../../app/app";
import { noteOpen } from "../../app/edit";
import { closeSheet, sheet, toast } from "../../app/sheets";
import { useRow } from "../../pack/use";
import { openForms } from "../../play/wildshape";
import { type CastLevelChoice, castLevelChoices } from "../../spells/slots";
import { act, send } from "../act";
import { newActId } from "../actid";
import { startAim } from "../aim";
import { answersPrompt } from "../reactcard";
import { optionsNow, spellOf } from "./options";
import { readyChoices } from "./rows";

/** Does what a row offers, after whatever the player has still to choose. */
export function choose(row: OptionRow): void {
  if (!char || answersPrompt(row.opt)) return;
  if (row.opt.std === "ready") {
    chooseReady(row, char);
    return;
  }
  if (row.opt.std === "potion") {
    choosePotion(char);
    return;
  }
  pickLevel(row, char, (opt, cost, level) => {
    const area = areaOf(opt);
    const isAround = opt.range?.self && boardShape(area?.shape ?? "circle") === "circle"; // and so has no direction
    const isAimed = needsTarget(opt) || (area && !isAround);
    if (isAimed) startAim(opt, (picks, area) => void act(opt, cost, picks, area, level));
    else if (opt.id === "f:wild-shape") void takeForm(opt, cost);
    else void act(opt, cost, [], null, level);
  });
}

/** The beasts lie open while the DM's window answers. */
async function takeForm(opt: Option, cost: UseCost): Promise<void> {
  const { sheet: s } = char ? optionsNow(char) : { sheet: null };
  if ((await act(opt, cost, [], null)) && s) openForms(s);
}

/** The Pack's own buttons, for each potion in it. */
function choosePotion({ inventory }: CharacterRecord): void {
  sheet("Potion", (body) => {
    for (const e of inventory.filter(isPotion))
      body.append(card(e.qty > 1 ? `${e.name} × ${e.qty}` : e.name, useRow(e, closeSheet)));
  });
}

type Chosen = (opt: Option, cost: UseCost, level: number) => void;

function pickLevel({ opt, cost }: OptionRow, ch: CharacterRecord, then: Chosen): void {
  if (!cost.slot) {
    then(opt, cost, 0);
    return;
  }
  const lowest = (opt.cost && "slot" in opt.cost && opt.cost.level) || 1;
  const spell = spellOf(sheetName(opt), ch);
  const { sheet: s } = optionsNow(ch);
  // A feature that takes a slot is no spell: it goes by the lowest slot that serves.
  const asked = spell ?? (opt.perSlot ? ({ name: opt.name, level: lowest } as SpellRow) : null);
  const choices = asked && s ? castLevelChoices(asked, s, board.combat?.pcUse?.[ch.id]) : [];
  const take = ({ level, store }: CastLevelChoice) => {
    const raised = upcastOption(opt, level, spell);
    const { n = cost.n } = raised.also ?? {};
    then(raised, { ...cost, slot: level, store, ...(n && { n }) }, level);
  };
  const [only] = choices;
  if (!only) toast(`no spell slot of level ${lowest} or higher is left`);
  else if (choices.length === 1) take(only);
  else {
    const isSame = noteOpen();
    sheet(`Cast ${opt.name}`, (body) => {
      const pick = (choice: CastLevelChoice) => () => {
        closeSheet();
        if (isSame()) take(choice);
      };
      body.append(hint("Which spell slot?"), ways(...choices.map((one) => way(one.label, "", pick(one)))));
    });
  }
}

function chooseReady({ opt, cost }: OptionRow, ch: CharacterRecord): void {
  const isSame = noteOpen();
  const trigger = textField("Trigger", "", null, {
    maxlength: 80,
    placeholder: "e.g. when a goblin comes within reach",
  });
  const take = (readied: Option) => () => {
    closeSheet();
    if (!isSame()) return;
    const note = trigger.value.trim().slice(0, 80);
    const what = { optId: opt.id, slot: opt.slot, readyOpt: readied.id, ...(note && { note }) };
    send({ t: "act:req", id: newActId(), charId: ch.id, ...what }, { opt, cost, name: `Ready - ${readied.name}` });
  };
  const choices = readyChoices(optionsNow(ch).options);
  sheet("Ready an action", (body) => {
    const offers = choices.map((one) => way(one.name, optDetail(one), take(one)));
    body.append(
      hint("Your action now; it happens later as your reaction, when the trigger comes."),
      labelled(trigger),
      choices.length ? ways(...offers) : hint("Nothing on your sheet to ready."),
    );
  });
}
