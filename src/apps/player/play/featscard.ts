// The feats on the Sheet tab: taken, taken off, and asked for what they leave to choose.
import type { CharacterRecord } from "../../../character/types";
import { button, card, el, h, hint } from "../../../core/elements";
import { nameKey } from "../../../rules/grants";
import type { FeatListEntry, Sheet } from "../../../rules/types";
import { rulesNow } from "../app/derived";
import { edit } from "../app/edit";
import { hooks } from "../app/hooks";
import { featAbilitySheet, featPicker } from "../guide/featpicker";
import { featAbilityChoices } from "../guide/increases";

/** The card that lists, adds and removes feats. */
export function featsCard(s: Sheet): HTMLElement {
  const increases = featAbilityChoices(s).filter(({ missing }) => missing > 0);
  const asked = s.issues.filter(({ step }) => step === "feats").map(({ msg }) => msg);
  const add = () => {
    const refs = rulesNow();
    if (refs) featPicker(refs, s);
  };
  return card(
    "Feats",
    ...(s.featList.length ? s.featList.map((feat) => featLine(s, feat)) : [hint("None yet.")]),
    ...increases.map((choice) => {
      const save = nameKey(choice.name) === "resilient" ? " (and the saving throw it makes you proficient in)" : "";
      const choose = button("Choose", () => featAbilitySheet(choice, s), "small");
      choose.ariaLabel = `Choose the ability that ${choice.name} raises`;
      return warning(`${choice.name}: choose the ability it raises${save}`, choose);
    }),
    ...(asked.length
      ? [
          warning(
            asked.join(" "),
            button("Choose in the build", () => hooks.openBuild?.("feats"), "small"),
          ),
        ]
      : []),
    button("+ Add feat", add),
  );
}

const warning = (text: string, settle: HTMLElement) =>
  h("div", { class: "line" }, [el("span", "hint warn", text), settle]);

function featLine(s: Sheet, { name, list, from }: FeatListEntry): HTMLElement {
  const what = h("span", null, [el("b", null, `${name}${list && ` (${list})`}`)]);
  if (from === "background")
    what.append(el("br"), el("span", "hint", `from ${s.bg?.name ?? "your background"} (background)`));
  const stored = from === "chosen" && s.char.feats?.find((one) => nameKey(one.split(";", 1)[0]) === nameKey(name));
  const remove = stored && button("remove", () => void edit((c) => removeFeat(c, stored), s), "small");
  if (remove) remove.ariaLabel = `Remove ${name}`;
  return h("div", { class: "line" }, [what, remove]);
}

/** Takes exactly that feat off, with its stamp and its increase. */
function removeFeat(c: CharacterRecord, stored: string): void {
  c.feats = c.feats.filter((one) => one !== stored);
  delete c.pickEd?.feats?.[stored];
  delete c.abilityPicks?.[`feat:${stored}`];
}
