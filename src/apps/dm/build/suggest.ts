// A random encounter for the party, in place of the one being built.
import { CREATURE_TYPES } from "../../../catalogue/bestiary";
import { button, el, h } from "../../../core/elements";
import { type Choices, dropDown, labelled, oneOf } from "../../../core/fields";
import { rowList } from "../../shared/encounter";
import { openSheet, toast } from "../../shared/shell";
import { monsters } from "../data";
import { DANGERS, randomEncounter } from "../encmath";
import { S } from "../store";
import { dangerOf, desk, emptyDraft, heroCount, partyLevels, rateEncounter } from "./desk";

const DIFFICULTIES: Choices<number> = DANGERS.map((word, i) => [i, word] as const).slice(1);

/** Asks for a difficulty and a type of creature, and builds what comes nearest. */
export function openSuggest(): void {
  const levels = partyLevels();
  const { wish } = desk;
  const party = `${S.party.length ? "the party" : "assumed"}, levels ${levels.join(", ")}`;
  const lead = `For ${heroCount(levels.length)} (${party}). A solo, a pair, a leader with followers or a pack, picked from the SRD bestiary to land on the difficulty you ask for.`;

  openSheet("Suggest an encounter", (body, close) => {
    const refusal = h("p", { class: "jw-alert", role: "alert", hidden: true });
    const find = async () => {
      const all = await monsters();
      if (!body.isConnected) return; // closed meanwhile
      const isWanted = (type: string) => type.startsWith(wish.type);
      const pool = wish.type ? all.filter((m) => isWanted(m.base_type || m.type || "")) : all;
      const found = randomEncounter(pool, levels, wish.danger);
      if (!found) {
        refusal.textContent = `No ${wish.type && `${wish.type.toLowerCase()} `}creatures fit that. Try another type.`;
        refusal.hidden = false;
        return;
      }
      desk.draft = { ...emptyDraft(), monsters: found };
      close();
      desk.redraw("all");
      const isNear = rateEncounter(desk.draft).idx !== wish.danger;
      const danger = dangerOf(desk.draft).toLowerCase();
      toast(`Suggested: ${rowList(found)} - ${danger}${isNear ? " (the nearest the bestiary allows)" : ""}.`, {
        kind: "ok",
      });
    };
    const difficulty = oneOf("Difficulty", DIFFICULTIES, wish.danger, (danger) => {
      wish.danger = danger;
    });
    const types: Choices<string> = [["", "Any type"], ...CREATURE_TYPES.map((type) => [type, type] as const)];
    const type = dropDown("Creature type", types, wish.type, (chosen) => {
      wish.type = chosen;
    });
    body.classList.add("jw-stack");
    body.append(
      el("p", "jw-prose", lead),
      h("div", { class: "field" }, [el("span", null, "Difficulty"), difficulty]),
      labelled(type),
      refusal,
      h("div", { class: "jw-row jw-row-end" }, [
        button("Cancel", close),
        button("Suggest", () => void find(), "primary"),
      ]),
    );
  });
}
