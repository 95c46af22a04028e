// Encounters that come by link.
import { button, el, h } from "../../../core/elements";
import type { LinkEnvelope } from "../../../link/link";
import { rowList } from "../../shared/encounter";
import type { Handled } from "../../shared/linkui";
import { openSheet, shell, toast } from "../../shared/shell";
import { monster, monsters } from "../data";
import { cleanEncounter, freshId } from "../records";
import { S, save } from "../store";
import type { SavedEncounter } from "../types";
import { desk } from "./desk";

/** Takes an encounter by link, and offers to save it once the sheet that brought it has closed. */
export async function receiveEncounter({ payload }: LinkEnvelope): Promise<Handled> {
  const encounter = cleanEncounter(payload);
  if (!encounter) return { ok: false, error: "That encounter link holds no monsters." };
  await monsters();
  setTimeout(() => review(encounter));
  return { ok: true };
}

function review(encounter: SavedEncounter): void {
  const { name, monsters: rows, exit } = encounter;
  const unknown = rows.filter((row) => !monster(row.name)).map((row) => row.name);
  const keep = () => {
    // Asked now: another campaign may have opened, or the same link may have come twice.
    const isTaken = S.encounters.some(({ id }) => id === encounter.id);
    S.encounters.push(isTaken ? { ...encounter, id: freshId("e") } : encounter);
    save("encounters");
    desk.redraw("all");
    shell()?.go("build");
    toast(`Saved "${name}".`, { kind: "ok" });
  };
  openSheet(`Add "${name}"?`, (body, close) => {
    const agree = () => {
      close();
      keep();
    };
    const warning = `Not in the SRD bestiary on this device: ${unknown.join(", ")}. They are kept by name.`;
    body.classList.add("jw-stack");
    body.append(
      el("p", "jw-prose", rowList(rows)),
      ...(unknown.length ? [el("p", "told warn", warning)] : []),
      ...(exit ? [el("p", "jw-prose", `Exit: ${exit}`)] : []),
      h("div", { class: "jw-row jw-row-end" }, [
        button("Cancel", close),
        button("Save to my encounters", agree, "primary"),
      ]),
    );
  });
}
