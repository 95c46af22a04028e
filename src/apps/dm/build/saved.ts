// The campaign's saved encounters.
import { button, el, h } from "../../../core/elements";
import type { Drawn } from "../../../core/repaint";
import * as family from "../../../link/family";
import { makeLink } from "../../../link/link";
import { rowList } from "../../shared/encounter";
import { openSendSheet } from "../../shared/linkui";
import { confirmSheet } from "../../shared/shell";
import { runEncounter } from "../fightdesk";
import { S } from "../store";
import type { SavedEncounter } from "../types";
import { askName, menu } from "../ui";
import { dangerOf, duplicate, edit, grouped, rateEncounter, remove, rename } from "./desk";

/** The list under its heading. */
export function savedView(): Drawn {
  const none = "Nothing saved yet. Saved encounters go into session prep and run in Fight in one tap.";
  return [
    el("h2", "jw-h2 dm-head", "Saved encounters"),
    S.encounters.length ? h("ul", { class: "jw-list" }, S.encounters.map(savedLine)) : el("p", "jw-meta", none),
  ];
}

function savedLine(encounter: SavedEncounter): HTMLElement {
  const { name, monsters } = encounter;
  const danger = dangerOf(encounter);
  const open = button("", () => openMenu(encounter));
  open.ariaLabel = `${name}, ${danger}. Options.`;
  open.append(el("b", null, name), el("span", "hint", `${danger} · ${rowList(monsters)}`));
  const run = button("Run", () => void runEncounter(encounter), "primary");
  run.ariaLabel = `Run ${name} in Fight`;
  return h("li", { class: "line named dm-beast" }, [open, run]);
}

function openMenu(encounter: SavedEncounter): void {
  const { name, monsters, exit, notes } = encounter;
  const { adjusted } = rateEncounter(encounter);
  const texts = [rowList(monsters), exit && `Exit: ${exit}`, ...notes.split("\n")].filter((line) => line.trim());
  const lead = h("div", null, [
    el("p", "jw-meta", `${dangerOf(encounter)} for this party · ${grouped(adjusted)} adjusted XP`),
    h(
      "div",
      { class: "jw-prose" },
      texts.map((line) => el("p", null, line)),
    ),
  ]);
  menu(
    name,
    [
      { label: "Run in Fight", run: () => void runEncounter(encounter), rank: "primary" },
      { label: "Open in the builder", run: () => edit(encounter) },
      { label: "Rename", run: () => askRename(encounter) },
      { label: "Duplicate", run: () => duplicate(encounter) },
      { label: "Send", run: () => send(encounter) },
      { label: "Delete", run: () => void askDelete(encounter), rank: "danger" },
    ],
    lead,
  );
}

const askRename = (encounter: SavedEncounter): void =>
  askName("Rename", { value: encounter.name, max: 120, ok: "Rename" }, (name) => rename(encounter, name));

function send(encounter: SavedEncounter): void {
  const env = makeLink("encounter", encounter, { from: family.app("dm").package, title: encounter.name });
  openSendSheet(env, { appId: "dm", to: ["dm"] });
}

async function askDelete(encounter: SavedEncounter): Promise<void> {
  const question = "The saved encounter goes. Session prep that listed it keeps the rest of its toolbox.";
  const isSure = await confirmSheet(`Delete "${encounter.name}"?`, question, { yes: "Delete", danger: true });
  if (isSure) remove(encounter);
}
