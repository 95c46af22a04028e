// The DM page's entry: opens the store, mounts the frame with its five tabs, and keeps the campaign's name and the menu in sight.
// Nothing imports it.
import { button, el, iconButton } from "../../core/elements";
import { applyPrefs } from "../../feel/prefs";
import { openAbout } from "../shared/about";
import { listenForLinks } from "../shared/linkui";
import { mountShell, shell, toast } from "../shared/shell";
import * as build from "./build";
import * as fight from "./fightui";
import * as links from "./links";
import { backupSheet, campaignSheet, desktopSheet, mapSheet } from "./more";
import * as party from "./party";
import * as prep from "./prep";
import { campaign, init, on, onError, onNews, S } from "./store";
import * as tools from "./tools";
import { menu } from "./ui";

const campaignLabel = () => campaign()?.name ?? "Campaign";

function about(): void {
  openAbout({
    appId: "dm",
    name: "Kestrelon DM",
    blurb: "Run the game: party, initiative, encounters and session prep. Offline, no account.",
    extra: (body) =>
      body.append(
        el(
          "p",
          "jw-small",
          "Fifth-edition rules, monsters and items come from the System Reference Document. Generator tables, the oracle and the weather are this app's own writing.",
        ),
      ),
  });
}

const openMenu = () =>
  menu("Kestrelon DM", [
    { label: "Import", hint: "a hero, a party, an encounter, prep or a note", run: links.openImport },
    {
      label: "Open the desktop table",
      hint: "the DM cockpit of Kestrelon on a computer",
      run: () => void desktopSheet(),
    },
    { label: "Send a map to Kestrelon Map", run: mapSheet },
    { label: "Campaigns", hint: campaignLabel(), run: campaignSheet },
    { label: "Backup and restore", run: backupSheet },
    { label: "About Kestrelon DM", run: about },
  ]);

function boot(): void {
  const frame = mountShell({
    appId: "dm",
    tag: "DM",
    tabs: [
      { id: "party", label: "Party", icon: "character", draw: party.draw },
      { id: "fight", label: "Fight", icon: "d20", draw: fight.draw },
      { id: "build", label: "Build", icon: "board", draw: build.draw },
      { id: "prep", label: "Prep", icon: "story", draw: prep.draw },
      { id: "tools", label: "Tools", icon: "gear", draw: tools.draw },
    ],
    start: S.fight?.running ? "fight" : "party",
  });

  frame.pane("fight")?.classList.add("dm-fight");

  const name = button("", campaignSheet);
  name.id = "dmCampaign";
  const nameIt = () => {
    name.textContent = campaignLabel();
    name.ariaLabel = `Campaign: ${campaignLabel()}. Switch or manage campaigns.`;
  };
  nameIt();
  const more = iconButton("gear", "Menu", openMenu);
  more.id = "dmMenu";
  more.append(el("span", null, "Menu"));
  frame.actions.append(name, more);

  const redraw = () => {
    const showing = shell()?.current();
    if (showing) shell()?.rerender(showing);
  };
  on("campaign", () => {
    nameIt();
    redraw();
  });
  onNews(redraw);

  // What is told and rolled during a fight leaves its bar free.
  const tabChanged = () => document.body.classList.toggle("dm-on-fight", frame.current() === "fight");
  frame.onTab(tabChanged);
  tabChanged();
  listenForLinks({ appId: "dm", accepts: links.ACCEPTS, handle: links.receive, handleRaw: links.receiveFile });
}

const warn = (sentence: string) => toast(sentence, { kind: "warn", ms: 9000 });

applyPrefs();
const early: string[] = []; // told before there was anything to tell it on
onError((sentence) => early.push(sentence));
await init();
boot();
onError(warn);
if (early.length) warn([...new Set(early)].join(" "));
