// Mounts the real page frame as the DM app does, with a button for everything that a flow needs to open.

import { openAbout } from "../../src/apps/shared/about";
import { type ImportOptions, listenForLinks, openImportSheet, openSendSheet } from "../../src/apps/shared/linkui";
import { confirmSheet, mountShell, openSheet, toast } from "../../src/apps/shared/shell";
import { openStore } from "../../src/apps/shared/store";
import { button, el, h } from "../../src/core/elements";
import { getFaces } from "../../src/core/physdice";
import { handOff } from "../../src/link/inbox";
import { type LinkEnvelope, makeLink, toCode } from "../../src/link/link";
import * as native from "../../src/link/native";
import * as suite from "../../src/link/suite";

const seen: LinkEnvelope[] = [];
const taker: ImportOptions = {
  appId: "dm",
  accepts: ["character", "prep"],
  handle: (env: LinkEnvelope) => {
    seen.push(env);
    return { ok: true, message: `Took ${env.title}.` };
  },
};
const adventure = makeLink("adventure", { name: "Old Mill", rooms: ["cellar", "loft"] });

/** For the flows to look at and to call. */
const kit = {
  characters: () => import("../../src/character/store"),
  ...native,
  ...suite,
  adventure,
  handOff,
  makeLink,
  openSheet,
  openStore,
  seen,
  toast,
  toCode,
};
export type Kit = typeof kit;
Object.assign(globalThis, { kit });

function outer(body: HTMLElement) {
  body.append(
    el("p", "jw-prose", "One sheet over another."),
    button("Open another", () => openSheet("Inner", (inner) => inner.append(h("input", { "aria-label": "Name" })))),
    button("Roll 8d6", () => void getFaces([{ n: 8, sides: 6 }], { ask: true, label: "Fireball" })),
  );
}

const start = mountShell({
  appId: globalThis.JW_SPACE === "codex" ? "codex" : "dm",
  tag: globalThis.JW_SPACE,
  tabs: [
    {
      id: "party",
      label: "Party",
      icon: "character",
      render: (pane) =>
        pane.append(
          h("div", { class: "jw-row" }, [
            button("About", () =>
              openAbout({ appId: "dm", name: "Kestrelon DM", blurb: "Run the game: party, initiative and prep." }),
            ),
            button("Import", () => openImportSheet({ ...taker, hint: "Bring in a character or prep." })),
            button("Send", () => openSendSheet(adventure, { appId: "dm", to: ["solo", "codex"] })),
            button("Delete", async () => {
              const isSure = await confirmSheet("Delete it?", "There is no way back.", { yes: "Delete", danger: true });
              toast(isSure ? "Deleted." : "Kept.", { kind: isSure ? "ok" : "warn" });
            }),
          ]),
        ),
    },
    {
      id: "fight",
      label: "Fight",
      icon: "d20",
      title: "The fight",
      render: (pane) => pane.append(button("Open a sheet", () => openSheet("Outer", outer))),
    },
    { id: "prep", label: "Prep", icon: "story" },
  ],
});
Object.assign(globalThis, { __jwShell: start });
listenForLinks(taker);
