// The sheet that plays an adventure while it is written.
import { button, el, h } from "../../core/elements";
import { dropDown, labelled, toggle } from "../../core/fields";
import { own } from "../../rules/tables/namemap";
import { openSheet, shell, toast } from "../shared/shell";
import { currentHero, S } from "./app";
import { openHeroes } from "./heroes";
import { startRun } from "./runs";
import { into, scenePicker } from "./studio/fields";
import { edited, flush, problemsOf } from "./studiostate";

/** Opens the sheet that plays a copy of the open adventure from a scene. Saves of real play are never touched. */
export function openPlaytest(from?: string | null): void {
  const adventure = edited();
  if (!adventure) return;
  void flush();
  const hero = currentHero() ?? S.heroes[0];
  const first = from && own(adventure.scenes, from) ? from : adventure.start;
  const how = { from: first, hero, god: true };

  openSheet("Playtest", (body, close) => {
    body.classList.add("jw-stack");
    body.append(
      el("p", null, "Play the adventure as it is now. Playtests are never saved over a real play-through."),
      scenePicker("Start at", adventure, first, into(how, "from")),
    );
    if (!hero) {
      const choose = () => {
        close();
        openHeroes(() => openPlaytest(how.from));
      };
      body.append(button("Choose a hero first", choose, "primary"));
      return;
    }
    const errors = problemsOf().filter(({ level }) => level === "error").length;
    const warning = `${errors} problem${errors === 1 ? "" : "s"} in Check: some choices may not work yet.`;
    let isBusy = false;
    const start = async () => {
      if (isBusy || !how.hero) return;
      isBusy = true;
      const { from, god } = how;
      const started = await startRun({ adventure: structuredClone(adventure) }, how.hero, {
        from,
        god,
        playtest: true,
      });
      isBusy = false;
      if (!started.ok) return toast(`The playtest could not start: ${started.error}`, { kind: "warn" });
      close();
      shell()?.go("play");
    };
    const heroes = S.heroes.map((one) => [one, one.character.name] as const);
    body.append(
      labelled(dropDown("Hero", heroes, hero, into(how, "hero"))),
      toggle(
        "God mode",
        true,
        into(how, "god"),
        "Shows flags and hidden choices, lets you set flags, and force checks and attacks to pass or fail.",
      ),
      ...(errors ? [h("p", { class: "told warn", text: warning })] : []),
      button("Start the playtest", () => void start(), "primary"),
    );
  });
}
