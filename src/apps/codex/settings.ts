// How the app looks and rolls on this device, and where to find what it knows of itself.

import { button, el, h } from "../../core/elements";
import { type Choices, oneOf } from "../../core/fields";
import * as prefs from "../../feel/prefs";
import { openAbout } from "../shared/about";
import { openSheet, toast } from "../shared/shell";
import { openImport } from "./incoming";
import { applyLook } from "./look";
import { reprint } from "./reader";
import { saved } from "./rows";
import { app } from "./state";
import { type CodexPrefs, clearRecents, getPrefs, setPref } from "./store";
import { KINDS, kindWord } from "./vocabulary";

/** Opens the Settings sheet. */
export function openSettings(): void {
  openSheet(
    "Settings",
    (body) => {
      body.classList.add("jw-stack");
      body.append(
        section("Reading", ...reading()),
        section("Dice", ...dice()),
        section("Links", ...links()),
        section(
          "This device",
          button("Clear recent history", () => void forget()),
        ),
        section("About", button("About Kestrelon Codex", about)),
      );
    },
    { wide: true },
  );
}

const section = (title: string, ...content: readonly HTMLElement[]) =>
  h("section", { class: "jw-card jw-stack" }, [el("h3", "jw-h2", title), ...content]);

/** One of several under a legend; a press applies it at once. */
const choiceGroup = <Value>(legend: string, choices: Choices<Value>, chosen: Value, choose: (value: Value) => void) =>
  h("fieldset", null, [el("legend", "jw-label", legend), oneOf(null, choices, chosen, choose)]);

/** A preference of the device, which all apps share. */
const deviceChoice = <Key extends keyof prefs.DevicePrefs>(
  key: Key,
  legend: string,
  ...choices: Choices<prefs.DevicePrefs[Key]>
) =>
  choiceGroup(legend, choices, prefs.pref(key), (value) => {
    prefs.setPref(key, value);
    applyLook();
  });

/** A preference of this app. */
const ownChoice = <Key extends keyof CodexPrefs>(
  key: Key,
  legend: string,
  then: () => void,
  ...choices: Choices<CodexPrefs[Key]>
) =>
  choiceGroup(legend, choices, getPrefs()[key], (value) => {
    void setPref(key, value).then(saved);
    then();
  });

const reading = () => [
  deviceChoice("textSize", "Text size", ["normal", "Normal"], ["large", "Large"], ["larger", "Larger"]),
  ownChoice("contrast", "Contrast", applyLook, ["standard", "Standard"], ["high", "High contrast"]),
  deviceChoice("theme", "Theme", ["dark", "Dark"], ["light", "Light"], ["system", "Follow the device"]),
  ownChoice(
    "printing",
    "Show first",
    () => void reprint(null),
    ["newest", "The 2024 rules (SRD 5.2.1)"],
    ["classic", "The 2014 rules (SRD 5.1)"],
  ),
  el("p", "jw-small", "Where an entry is in both printings, the other is one tap away above it."),
];

const dice = () => [
  deviceChoice("diceAnim", "Throw the dice on screen", [true, "On"], [false, "Off"]),
  deviceChoice("diceSound", "Dice sound", [true, "On"], [false, "Off"]),
];

const links = () => [
  el("p", "jw-prose", "Someone sent you a Kestrelon code or file for a rules entry? Open it here."),
  button("Open a Kestrelon link", openImport),
];

async function forget(): Promise<void> {
  const cleared = await clearRecents();
  if (cleared.ok) toast("Recent history cleared.", { kind: "ok" });
  else saved(cleared);
  app.home();
}

// ---------------------------------------------------------------- about

const BLURB =
  "Every SRD rule, spell, monster and item, offline - cross-linked, filterable, and found the way you type it.";
const PRIVACY =
  "There is no account, no advertising, no tracking of what you read, and no permission to use the internet at all. The codex is on this device, and your lists and recent history stay here until you share something.";

/** What the codex holds, in one sentence. */
function contents(): string {
  const held = KINDS.flatMap(({ id }) => (app.counts[id] ? [[id, app.counts[id]] as const] : []));
  const total = held.reduce((sum, [, count]) => sum + count, 0);
  if (!total) return "The codex is still loading.";
  const each = held.map(([kind, count]) => `${count} ${kindWord(kind, count).toLowerCase()}`);
  return `${total.toLocaleString("en-US")} entries: ${each.join(", ")}.`;
}

function about(): void {
  openAbout({
    appId: "codex",
    name: "Kestrelon Codex",
    blurb: BLURB,
    privacy: PRIVACY,
    extra: (body) => body.append(el("p", null, contents())),
  });
}
