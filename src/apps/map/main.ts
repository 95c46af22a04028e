// The Map app: a battle map on the table, an inch a square.
import { button, el, h } from "../../core/elements";
import { icon } from "../../core/icons";
import { applyPrefs } from "../../feel/prefs";
import { openAbout, PRIVACY } from "../shared/about";
import { listenForLinks } from "../shared/linkui";
import { mountShell, toast } from "../shared/shell";
import * as calib from "./calib";
import * as calibrate from "./calibrate";
import * as connect from "./connect";
import { addIcons } from "./glyphs";
import { back, mapShows, steps } from "./layers";
import * as library from "./library";
import * as scenes from "./scenes";
import { load, onNews } from "./store";

const BLURB =
  "The battle map on the table, at a true one-inch grid: any map picture, fullscreen and bright, calibrated so a square fits a 28 mm mini, with measuring templates at true scale. No tokens, no fog - the minis are real.";

function about(): void {
  const measuring =
    "Measuring follows the 5E SRD: 5 ft a square; diagonals 5 ft each by default, or alternating 5 / 10 ft. Sample maps are original art drawn for this app.";
  openAbout({
    appId: "map",
    name: "Kestrelon Map",
    blurb: BLURB,
    privacy: `${PRIVACY} The only connection this app ever makes is to a desktop Kestrelon address you type in Connect.`,
    extra: (body) =>
      body.append(
        h("section", { class: "jw-card jw-stack" }, [
          el("h3", "jw-h3", "True scale"),
          el("p", null, calib.describe()),
          el("p", "jw-small", measuring),
        ]),
      ),
  });
}

applyPrefs();
addIcons();
const loaded = await load();

const frame = mountShell({
  appId: "map",
  tag: "MAP",
  onBack: back,
  steps,
  start: connect.cameBack() ? "connect" : "maps",
  tabs: [
    { id: "maps", label: "Maps", icon: "worldmap", draw: library.draw },
    { id: "scenes", label: "Scenes", icon: "scenes", draw: scenes.draw },
    { id: "calibrate", label: "Calibrate", icon: "calibrate", title: "True scale", draw: calibrate.draw },
    { id: "connect", label: "Connect", icon: "connect", title: "Desktop table", draw: connect.draw },
  ],
});
if (!loaded.ok) toast(loaded.error, { kind: "warn" });

const info = button("", about, "small mp-about");
info.ariaLabel = "About Kestrelon Map";
info.append(icon("info"), el("span", null, "About"));
frame.actions.append(info);

frame.onTab((id) => {
  if (id !== "connect") connect.forgetReturn();
});
onNews(() => {
  const showing = frame.current();
  if (showing) frame.rerender(showing);
});
// A browser may show this page again as it was when it left for the table.
addEventListener("pageshow", ({ persisted }) => {
  if (persisted && connect.cameBack()) frame.go("connect");
});
// Another window, another screen, or the page zoomed: what was measured may hold no more.
addEventListener("resize", () => {
  for (const tab of ["maps", "calibrate"]) frame.rerender(tab);
});

listenForLinks({
  appId: "map",
  accepts: ["map"],
  images: true,
  handleImage: async ({ dataUrl, name }) => {
    if (!mapShows()) frame.go("maps");
    await library.addPicture(dataUrl, name, "Shared map");
  },
  handle: library.receiveMap,
});
