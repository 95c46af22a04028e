// What a press on the character's name offers.

import { $, way, ways } from "../../../core/elements";
import { askPlayerName, savedPlayerName } from "./about/name";
import { char, playerMode } from "./app";
import { markChooser, openPicker } from "./chooser";
import { startLocalCharacter } from "./create";
import { hooks } from "./hooks";
import { openSettings } from "./settings";
import { closeSheet, sheet } from "./sheets";
import { intoCharacter, openTab } from "./tabs";
import { ROOMS } from "./tabs/rooms";

interface Item {
  label: string;
  what: string; // in small print
  go: (() => void) | undefined; // undefined: not offered
}

/** Opens the menu of everything to do with the open character. */
export function openNameMenu(): void {
  const name = $("charName");
  if (name) name.ariaExpanded = "true";
  sheet(
    char ? char.name || "New character" : "Character",
    (body) => {
      const offered = items().flatMap(({ label, what, go }) => {
        const press = () => {
          closeSheet();
          go?.();
        };
        return go ? [way(label, what, press)] : [];
      });
      body.append(ways(...offered));
    },
    () => {
      if (name) name.ariaExpanded = "false";
    },
  );
}

function items(): Item[] {
  const isHosted = playerMode() === "hosted";
  const player = savedPlayerName();
  const { openBuild } = hooks;
  return [
    ...(char ? ofCharacter(isHosted) : []),
    {
      label: "Create a new character",
      what: "Starts the guided build.",
      go: openBuild && startLocalCharacter,
    },
    { label: "Settings", what: "Theme, text size, dice, sound and vibration.", go: openSettings },
    {
      label: "Select a character",
      what: isHosted ? "Your characters on the DM's server." : "Everything kept on this device.",
      go: () => {
        markChooser();
        openPicker();
      },
    },
    {
      label: "Change my name",
      what: player ? `The DM sees this phone as "${player}".` : "So the DM can tell the phones apart.",
      go: isHosted ? () => askPlayerName(true) : undefined,
    },
  ];
}

/** What can be done with the open character. What this version cannot do yet has no hook. */
function ofCharacter(isHosted: boolean): Item[] {
  const { levelUp, characterDetails, openBuild } = hooks;
  return [
    { label: "Level up", what: "Features, hit points, and any choice the new level brings.", go: levelUp },
    {
      label: "Character details",
      what: "Every choice, score, proficiency and feat in one place.",
      go: characterDetails,
    },
    {
      label: "Notes & backstory",
      what: `Your notes, personality, backstory${isHosted ? ", and a private message to the DM." : "."}`,
      go: ROOMS.has("campaign") ? openNotes : undefined, // the notes come with the Story tab
    },
    {
      label: char?.portrait ? "Change picture" : "Add picture",
      what: `Kept with the character${isHosted ? ", on the DM's server." : ", on this device."}`,
      go: openBuild && (() => intoCharacter("pickPortrait")),
    },
    {
      label: "Modify character",
      what: "Race, class, abilities, skills, spells and the name.",
      go: openBuild && (() => openBuild(null)),
    },
  ];
}

const NOTES_LIMIT = 4_000; // ms
const NOTES_STEP = 80;

/** Opens the Traits tab at the notes card, which is there once the tab has drawn. */
function openNotes(): void {
  openTab("abilities");
  const until = Date.now() + NOTES_LIMIT;
  const look = () => {
    const notes = $("notesCard");
    if (notes)
      notes.scrollIntoView(); // without the focus: a phone's keyboard would cover it
    else if (Date.now() < until) setTimeout(look, NOTES_STEP);
  };
  look();
}
