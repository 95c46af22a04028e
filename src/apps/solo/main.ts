// The Solo page's entry: reads what the device keeps, mounts the frame with its tabs, and then takes what the app was opened
// with. Nothing imports it.
import { button, iconButton } from "../../core/elements";
import { drawing, ICONS, icon } from "../../core/icons";
import { painted } from "../../core/repaint";
import { applyPrefs } from "../../feel/prefs";
import { listenForLinks } from "../shared/linkui";
import { mountShell, toast } from "../shared/shell";
import { changed, currentHero, load, onChange, S, type SoloState } from "./app";
import { monsters } from "./content";
import { loadAhead, loaded, load as loadRest, open, tabOf } from "./later";
import { renderLibrary } from "./library";
import { onError } from "./store";

/** A hold on the running app for the console and for tests in a browser. */
export interface SoloHandle {
  S: SoloState;
  seed: (n: number) => void; // gives the current run other dice
  redraw: () => void; // draws what shows again
}

declare global {
  var __solo: SoloHandle | undefined;
}

Object.assign(ICONS, {
  quill: drawing('<path d="M4 20.5h16M6.5 17.5C7 10 12 4.5 19.5 3.5c.5 7-4 12-11 12.5M6.5 17.5 14 9.5M11 12.5h3.5"/>'),
  oracle: drawing(
    '<path d="M12 3.5a8.5 8.5 0 1 0 0 17 8.5 8.5 0 0 0 0-17zM12 12V7M12 12l3.5 2M12 3.5v1.6M12 18.9v1.6M3.5 12h1.6M18.9 12h1.6"/>',
  ),
  journal: drawing('<path d="M5.5 3.5h13v17h-13zM8.5 3.5v17M11.5 8h4M11.5 11.5h4M11.5 15h4"/>'),
  menu: drawing('<path d="M4 7h16M4 12h16M4 17h16"/>'),
});

// ---------------------------------------------------------------- the page

function boot(): void {
  const isOn = (tab: string) => frame.current() === tab;
  const frame = mountShell({
    appId: "solo",
    tag: "SOLO",
    tabs: [
      { id: "library", label: "Library", icon: "story", draw: renderLibrary },
      { id: "play", label: "Play", icon: "d20", draw: tabOf((app) => app.renderPlay()) },
      { id: "studio", label: "Studio", icon: "quill", draw: tabOf((app) => app.renderStudio()) },
      { id: "oracle", label: "Oracle", icon: "oracle", draw: tabOf((app) => app.renderOracle()) },
      { id: "journal", label: "Journal", icon: "journal", draw: tabOf((app) => app.renderJournal()) },
    ],
    onBack: () => (isOn("oracle") && loaded()?.oracleBack()) || (isOn("studio") && loaded()?.studioBack()),
    steps: () => {
      if (isOn("studio")) return loaded()?.studioSteps() ?? 0;
      return Number(isOn("oracle") && loaded()?.isJournalOpen() === true);
    },
  });
  // The sheets that both open give the focus back to them, whoever plays by then.
  const chip = button("", openHero);
  const menu = iconButton("menu", "Menu", () => open((app) => app.openMenu()));
  const masthead = painted(frame.actions, () => {
    nameHero(chip, currentHero()?.character.name ?? "");
    return [chip, menu];
  });
  onChange(() => {
    masthead();
    frame.rerender(frame.current() ?? "");
  });
  globalThis.__jwShell = frame;
  globalThis.__solo = {
    S,
    seed: (n) => {
      const app = loaded();
      if (S.run && app) S.run.rng = app.seedFrom(n);
    },
    redraw: changed,
  };
  listenForLinks({
    appId: "solo",
    accepts: ["adventure", "character"],
    handle: async (env) => shown(await (await loadRest()).handleEnvelope(env)),
    handleRaw: async (file) => shown(await (await loadRest()).handleRaw(file)),
    images: true,
    handleImage: () => ({ ok: false, error: "Solo opens adventures and heroes, not pictures." }),
  });
}

/** Leads to the Library, where whatever was taken stands. */
function shown<Answer>(answer: Answer): Answer {
  if ((answer as { ok?: boolean }).ok) globalThis.__jwShell?.go("library");
  return answer;
}

const openHero = () =>
  open((app) => {
    if (S.run && S.adv && globalThis.__jwShell?.current() === "play") app.openHeroSheet(S.run, S.adv);
    else app.openHeroes(changed);
  });

/** Has the button for the hero say who plays. */
function nameHero(chip: HTMLButtonElement, name: string): void {
  const label = name ? `Hero: ${name}` : "Choose a hero";
  if (chip.ariaLabel === label) return;
  chip.ariaLabel = label;
  chip.replaceChildren(icon("character"), name.trim().split(/\s+/)[0] || "Hero");
}

applyPrefs();
onError((sentence) => toast(sentence, { kind: "warn", ms: 8000 }));
const read = await load();
boot();
if (!read.ok) toast(read.error, { kind: "warn", ms: 8000 });
setTimeout(() => void monsters()); // parsing them would hold up the first tab
loadAhead();
