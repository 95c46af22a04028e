// The Library tab: who plays, every adventure, and how far each has come.
import { button, el, h } from "../../core/elements";
import type { Drawn } from "../../core/repaint";
import { namedLine } from "../shared/parts";
import { adventures, changed, currentHero, type LibraryEntry } from "./app";
import { heroLine } from "./heroes/line";
import { open } from "./later";
import { hookOf } from "./lint/hook";
import { levelText, progressText } from "./setout/progress";

/** The Library tab: who plays, every adventure, and how far each has come. */
export function renderLibrary(): Drawn {
  const entries = adventures();
  const isGoing = entries.some(({ adventure }) => progressText(adventure).state === "going");
  const none = "No adventures here. Import one, or write your own in the Studio.";
  return [
    h("div", { class: "so-shelf" }, [
      who(),
      h("header", null, [el("h2", null, "Adventures"), button("Import", () => open((app) => app.openImport()))]),
      entries.length
        ? h("ul", { class: isGoing ? "so-tales going" : "so-tales", "aria-label": "Adventures" }, entries.map(tale))
        : el("p", "jw-prose", none),
      el("p", "jw-small", "Monsters and rules come from the 5E SRD."),
    ]),
  ];
}

/** Who plays. */
function who(): HTMLElement {
  const hero = currentHero();
  const choose = () => open((app) => app.openHeroes(changed));
  if (!hero) {
    const how = "Bring one from Kestrelon Player, take a ready-made one, or make a quick hero.";
    const made = namedLine("No hero yet", how, button("Choose a hero", choose, "primary"));
    made.classList.add("so-who");
    return made;
  }
  return h("div", { class: "line named so-who" }, [
    h("span", null, [
      el("small", null, "Playing as"),
      el("b", null, hero.character.name),
      el("small", null, heroLine(hero)),
    ]),
    button("Change hero", choose),
  ]);
}

function tale(entry: LibraryEntry): HTMLElement {
  const { adventure, source } = entry;
  const { id, title, author, scenes } = adventure;
  const { text, state } = progressText(adventure);
  const facts = [levelText(adventure), `${Object.keys(scenes).length} scenes`, `by ${author || "unknown"}`];
  if (source !== "bundled") facts.push(source === "written" ? "written here" : "imported");
  const isGoing = state === "going";
  const play = button(
    isGoing ? "Continue" : state === "done" ? "Play again" : "Play",
    () => open((app) => (isGoing ? void app.continueAdventure(id) : app.beginAdventure(entry))),
    "primary",
  );
  play.ariaLabel = `${isGoing ? "Continue" : "Play"} ${title}`;
  const details = button("Details", () => open((app) => app.openDetails(entry)));
  details.ariaLabel = `Details for ${title}`;
  return h("li", { class: state, dataset: { adventure: id } }, [
    el("b", null, title),
    el("span", "jw-meta", facts.join(" · ")),
    el("p", "jw-prose", hookOf(adventure)),
    el("span", "so-how", text),
    h("div", { class: "jw-row" }, [play, details]),
  ]);
}
