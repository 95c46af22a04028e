// The app's menu: what belongs to no tab.
import { button, el } from "../../core/elements";
import { toggle } from "../../core/fields";
import { pref, setPref } from "../../feel/prefs";
import { openAbout } from "../shared/about";
import { openSheet } from "../shared/shell";
import { changed } from "./app";
import { backup, restore } from "./backup";
import { openImport } from "./exchange";
import { openHeroes } from "./heroes";

const BLURB =
  "Play fifth-edition adventures on your own: gamebook adventures with real checks and fights, a game-master-less oracle journal, and a studio to write and share your own.";

/** Opens the app's menu: import, heroes, backup, About and the one setting. */
export function openMenu(): void {
  openSheet("Menu", (body, close) => {
    const item = (label: string, work: () => void) =>
      button(label, () => {
        close();
        work();
      });
    const dice = toggle(
      "Roll the dice on screen",
      pref("diceAnim"),
      (isOn) => setPref("diceAnim", isOn),
      "Checks and attacks tumble in the dice tray. Off when your device asks for reduced motion.",
    );
    body.classList.add("jw-stack");
    body.append(
      item("Import an adventure or a hero", openImport),
      item("Heroes", () => openHeroes(changed)),
      item("Back up everything", () => void backup()),
      item("Restore from a backup", () => void restore()),
      item("About Kestrelon Solo", about),
      el("h3", null, "Settings"),
      dice,
    );
  });
}

function about(): void {
  const more =
    "Solo Markdown and the adventure format are documented with the app; Studio > How to write shows the essentials.";
  openAbout({
    appId: "solo",
    name: "Kestrelon Solo",
    blurb: BLURB,
    extra: (body) => body.append(el("p", "jw-small", more)),
  });
}
