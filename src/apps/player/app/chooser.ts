// The front door: the characters to open, claim, create or delete, and the tools around them.

import { classLevelsLabel } from "../../../character/charmodel";
import { displayName, PROVISIONAL_RE } from "../../../character/record";
import type { CharacterListing, StrictListing } from "../../../character/store";
import { isStranger } from "../../../core/bus/stranger";
import { button, card, el, hint, row, way, ways } from "../../../core/elements";
import { loadLate } from "../../../core/late";
import { open } from "../main/later";
import { askPlayerName, named, savedPlayerName } from "./about/name";
import {
  char,
  claimCharacter,
  fetchCharacterRes,
  listCharactersStrict,
  localCharacters,
  playerMode,
  removeCharacter,
  storeCapabilities,
} from "./app";
import { renewRules } from "./derived";
import { readKey, writeKey } from "./device";
import { tallSheet } from "./frame";
import { hooks } from "./hooks";
import { isBlank } from "./merge";
import { hasUnsavedEdits, loadCharacter, markReadOnly, setCharacter, setPlayerMode } from "./save";
import { closeSheet, sheet, toast } from "./sheets";
import { showOpened } from "./tabs";
import { ROOMS } from "./tabs/rooms";

/** Set while the player has asked for the chooser, so that a reload opens it again. */
const MARK_KEY = "jwp_chooser";
/** Why the last character was taken away, until another one is open. */
const MOVED_KEY = "jwp_moved_note";

/** Notes that the player asked for the chooser, so that a reload opens it again. */
export function markChooser(): void {
  writeKey(MARK_KEY, "1");
}

/** Opens the chooser over any open sheet. */
export function openPicker(): void {
  openWith(readKey(MOVED_KEY));
}

function openWith(note: string | null): void {
  sheet(
    "Characters",
    (body) => {
      tallSheet(body); // the lists that come late move nothing
      draw(body, note);
    },
    () => {
      if (char) writeKey(MARK_KEY, null);
    },
  );
}

/** Lets go of the open character, which now lives on another device, and opens the chooser with `name` and `how` as its reason. */
export function movedAway(name: string, how: string): void {
  const left = char;
  if (!left) return;
  const isLost = hasUnsavedEdits();
  markReadOnly(left.id); // before anything else: nothing more of it may be written from here
  setCharacter(null, "moved");
  closeSheet();
  hooks.switchTab("character");
  const what = `${name || "Your character"} ${how}`;
  const note = `${what}. Pick another character, or ask the DM.`;
  writeKey(MOVED_KEY, note);
  openWith(note);
  toast(what, "warn");
  if (isLost)
    hooks.fileRescue?.(`${what}, and its last changes had not reached the table. Write your copy to a file now.`, left);
}

// ---------------------------------------------------------------- the sheet

/** One drawing of the chooser. */
interface Drawing {
  lead: HTMLElement; // for someone who has no character yet
  list: HTMLElement;
  create: HTMLElement;
  more: HTMLDetailsElement;
  again: () => void; // draws afresh, unless the chooser was closed or covered
}

const isAtTable = (): boolean => storeCapabilities().network;

function draw(body: HTMLElement, note: string | null): void {
  const again = () => {
    if (drawing.list.isConnected) draw(body, note);
  };
  const drawing: Drawing = {
    lead: el("div", "stack"),
    list: el("div", "stack"),
    create: el("div"),
    more: moreTools(again),
    again,
  };
  drawing.list.append(hint("loading…"));
  drawing.create.append(...createButton());
  body.replaceChildren(
    ...(note ? [el("p", "told warn", note)] : []),
    hint(
      isAtTable()
        ? "Characters are stored on the DM's server, so the same sheet opens on any device."
        : "Characters are kept on this device. They need no DM and no server, and they stay here until you remove them.",
    ),
    drawing.lead,
    drawing.list,
    drawing.create,
    ...(isAtTable() ? [] : [switchCard()]),
    drawing.more,
  );
  void listCharactersStrict().then(async (listed) => {
    const rows = listed ?? [];
    const blank = await Promise.all(rows.map(isBlankRow));
    const begun = rows.filter((_, i) => !blank[i]);
    fill(drawing, listed, begun);
  });
  if (isAtTable() && !savedPlayerName()) void named.then(again); // the question who is playing lies over it
}

/** Offered once there is a guided build to lead into. */
const createButton = (): HTMLElement[] =>
  hooks.openBuild ? [button("Create a character", () => open((s) => s.startLocalCharacter()), "primary block")] : [];

// ---------------------------------------------------------------- the characters

/** A new character that was never begun is none to open or to delete. */
async function isBlankRow({ id, name }: CharacterListing): Promise<boolean> {
  if (name || !PROVISIONAL_RE.test(id)) return false;
  if (char?.id === id) return isBlank(char);
  const stored = await fetchCharacterRes(id);
  return stored.ok && isBlank(stored.data);
}

function fill(drawing: Drawing, listed: StrictListing | null, begun: readonly CharacterListing[]): void {
  const { lead, list, create, more, again } = drawing;
  list.replaceChildren();
  if (!listed) {
    const why =
      navigator.onLine === false
        ? "You are offline - this table's characters will show when the phone reconnects."
        : isAtTable()
          ? "Could not read this table's character list. If the DM changed the join code, join again with the new one; otherwise try again."
          : ["Could not read the characters on this device", storeCapabilities().error].filter(Boolean).join(": ");
    const on = row(button("Try again", again));
    list.append(el("p", "told warn", why), on);
    // Not while the table is away: a page that is left then may not come back.
    if (isAtTable())
      void isStranger().then((isOne) => isOne && on.append(button("Join again", () => open((s) => s.joinAgain()))));
    return;
  }
  const rows = [...begun].sort((a, b) => (keyOf(a) < keyOf(b) ? -1 : keyOf(a) > keyOf(b) ? 1 : 0));
  const mine = rows.filter((row) => row.mine === true);
  const unclaimed = rows.filter((row) => row.bound === false);
  const names = [...mine, ...unclaimed].map(nameOf);
  const isShared = (row: CharacterListing) => names.filter((name) => name === nameOf(row)).length > 1;
  const elsewhere = elsewhereWords(listed.elsewhere);

  if (mine.length) {
    void renewRules(); // on their way while the player chooses
    more.open = true;
    list.append(card("Your characters", ways(...mine.map((row) => openRow(row, isShared(row))))));
    if (!storeCapabilities().remove) list.append(hint("At a table, only your DM can delete a character."));
    else addDeleting(drawing, mine);
  } else {
    create.hidden = true;
    lead.append(...welcome(elsewhere));
    more.open = isAtTable() && !hooks.openBuild; // the way to play without the DM's help is there
    // The sheet opened on what was there before the list: the first thing to do is here.
    if (lead.closest(".sheet")?.contains(document.activeElement))
      lead.querySelector("button")?.focus({ preventScroll: true });
  }
  if (unclaimed.length)
    list.append(card("Unclaimed", ways(...unclaimed.map((row) => claimRow(drawing, row, isShared(row))))));
  if (mine.length && elsewhere) list.append(hint(elsewhere));
}

const keyOf = ({ name, id }: CharacterListing): string => (name || id).toLowerCase();

const nameOf = ({ name, id }: CharacterListing): string => name?.trim() || displayName(id);

function elsewhereWords(count: number): string {
  if (!(count > 0)) return "";
  const who = count === 1 ? "One character at this table is" : `${count} characters at this table are`;
  return `${who} tied to another device. If yours is missing, this phone counts as a new device (the table's link changed, or this is another browser): ask the DM to hand it to this phone (Game Tools > Players' phones) - then it opens here.`;
}

/** What tells a character from another at a glance; its id when it shares its name. */
function about(row: CharacterListing, isShared: boolean): string {
  const { id, subrace, race, cls, background, level, mtime, classes } = row;
  const classWords = classes && classes.length > 1 ? classLevelsLabel(classes) : "";
  return [
    isShared && id,
    [subrace, race].filter(Boolean).join(" "),
    classWords || cls,
    background,
    typeof level === "number" && `lv ${level}`,
    mtime && new Date(mtime * 1000).toLocaleDateString(),
  ]
    .filter(Boolean)
    .join(" · ");
}

function characterRow(verb: string, row: CharacterListing, isShared: boolean, onTap: () => void): HTMLButtonElement {
  const made = way(nameOf(row), about(row, isShared), onTap);
  made.ariaLabel = `${verb} ${nameOf(row)}${isShared ? ` (${row.id})` : ""}`;
  made.classList.toggle("brief", (row.classes?.length ?? 0) > 1); // several classes make a long line
  return made;
}

function openRow(row: CharacterListing, isShared: boolean): HTMLButtonElement {
  const made = characterRow("Open", row, isShared, () => void openCharacter(row.id));
  if (row.portrait) {
    const picture = el("img");
    picture.src = row.portrait;
    picture.alt = "";
    made.prepend(picture);
    made.classList.add("faced");
  }
  return made;
}

/** Opens a character with everything that this phone has of it. One that stays shut leaves the chooser open. */
async function openCharacter(id: string): Promise<void> {
  await loadCharacter(id);
  if (char?.id !== id) return;
  closeSheet();
  showOpened();
}

function claimRow({ again }: Drawing, row: CharacterListing, isShared: boolean): HTMLButtonElement {
  const name = nameOf(row);
  return characterRow("Claim", row, isShared, async () => {
    if (!confirm(`Claim ${name}?`)) return;
    const { ok, status, data } = await claimCharacter(row.id);
    if (ok) return openCharacter(row.id);
    if (status === 409) toast("someone else just claimed it");
    else toast(`could not claim ${name}${data?.error ? `: ${data.error}` : ""}`, "bad");
    if (status === 409 || status === 404) again();
  });
}

/** What the app has for a character, as far as this version holds it. */
function whatIsHere(): string {
  const spells = ROOMS.has("spells") ? ["spells"] : [];
  const fight = ROOMS.has("combat") ? ["a fight tracker"] : [];
  return ["Your character", "dice", ...spells, ...fight].join(", ");
}

/** For someone without a character of their own: the ways to get one. */
function welcome(elsewhere: string): HTMLElement[] {
  const isTable = isAtTable();
  const have = el("div", "stack");
  if (isTable) {
    // Heroes that were played on this device alone are a tap away.
    void localCharacters().then((own) => {
      if (own.length)
        have.append(button("Bring one from this phone", () => open((s) => s.openBringSheet(openCharacter)), "block"));
      have.append(
        hint(
          elsewhere ||
            "If you made a character at this table on another phone or browser, ask the DM to hand it to this phone. A sheet the DM made for you is listed under Unclaimed.",
        ),
      );
    });
  } else have.append(button("I have one as a file", () => open((s) => s.openCharacterFileSheet()), "block"));
  return [
    ...(isTable ? [] : [el("p", null, `${whatIsHere()} and the rules - free, offline, no account.`)]),
    ...createButton(),
    button(
      "Play a ready-made hero",
      () => open((s) => void s.openPregens()),
      hooks.openBuild ? "block" : "primary block",
    ),
    have,
    ...(isTable || !globalThis.JW_SUITE ? [] : [otherSpaces()]),
  ];
}

function otherSpaces(): HTMLElement {
  const host = el("div");
  const made = card("Not playing a character?", host);
  loadLate(() => import("../../../link/family"), "renderFamily")
    .then(({ renderFamily }) => renderFamily(host, "player"))
    .catch((failure) => {
      console.error("[player] spaces list unavailable", failure);
      made.remove();
    });
  return made;
}

// ---------------------------------------------------------------- more

function moreTools(again: () => void): HTMLDetailsElement {
  const { importFile, exportFile } = storeCapabilities();
  const player = savedPlayerName();
  const changeName = () => {
    closeSheet();
    askPlayerName(true);
  };
  const more = el("details", "entry");
  more.append(
    el("summary", null, "More"),
    ...(isAtTable() ? [switchCard()] : []),
    ways(
      ...(playerMode() === "hosted" ? [way(`Change my name${player ? ` (${player})` : ""}`, "", changeName)] : []),
      ...(importFile || exportFile
        ? [
            way(
              importFile ? "Export or import a file" : "Export a file",
              "A copy you keep. Nothing is moved or deleted.",
              () => open((s) => s.openCharacterFileSheet()),
            ),
          ]
        : []),
      way("Content packs", "Your own spells, items and monsters. They stay on this device.", () =>
        open((s) => s.openContentPackSheet()),
      ),
      ...(importFile
        ? [
            way("Ready-made heroes", "Three finished level-1 characters to play straight away.", () =>
              open((s) => void s.openPregens()),
            ),
          ]
        : []),
    ),
    ...(importFile
      ? [
          row(
            button("Back up every character", () => open((s) => void s.backupAll())),
            button("Restore a backup", () => open(async (s) => (await s.restoreBackup()) && again())),
          ),
          hint("One file holding every character on this device. Restoring adds; it never overwrites."),
        ]
      : []),
    ways(
      way("Settings", "Theme, text size, dice, sound and vibration.", () => open((s) => s.openSettings())),
      way("About & licences", "Who made the rules content in this app, and under what licence.", () =>
        open((s) => s.openAboutSheet()),
      ),
    ),
  );
  return more;
}

/** The way between this device and a DM's table. */
function switchCard(): HTMLElement {
  if (isAtTable())
    return card(
      "Play without a DM",
      hint("Open the characters kept on this device instead. Nothing on the DM's server is changed or removed."),
      row(button("Use this device", () => void setPlayerMode("local"))),
    );
  const join = () =>
    open(async (s) => {
      if (s.goConnect()) return;
      if ((await localCharacters()).length)
        s.openJoinSheet(); // they may come along
      else void s.joinTable();
    });
  return card(
    "Join a DM's table",
    hint("Open the characters on the DM's server instead. The characters on this device are kept."),
    row(button("Join a table", join)),
  );
}

/** The open character is never offered for deletion. */
function addDeleting({ more, again }: Drawing, mine: readonly CharacterListing[]): void {
  const others = mine.filter((row) => row.id !== char?.id);
  if (!others.length) return;
  const made = el("details", "entry");
  made.append(el("summary", null, "Delete a character from this device"));
  for (const row of others) {
    const name = nameOf(row);
    const isShared = mine.some((other) => other !== row && nameOf(other) === name);
    const what = about(row, isShared); // two of one name are told apart by it
    const remove = async () => {
      const which = isShared ? ` (${what})` : "";
      const question = `Delete ${name}${which} from this device? This cannot be undone - export a copy first if you may want it back.`;
      if (!confirm(question)) return;
      const { ok, error } = await removeCharacter(row.id);
      if (!ok) return toast(`could not delete ${name}${error ? `: ${error}` : ""}`, "bad");
      toast(`${name} deleted`);
      again();
    };
    const pressed = button("Delete", () => void remove(), "danger small");
    pressed.ariaLabel = `Delete ${name}${isShared ? ` (${row.id})` : ""}`;
    const words = el("span");
    words.append(el("b", null, name), el("br"), el("span", "hint", what));
    const line = el("div", "line");
    line.append(words, pressed);
    made.append(line);
  }
  more.append(made);
}
