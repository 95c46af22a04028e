// The sheet for what this device prefers.
import { roll } from "../../../core/dice/rolls";
import { button, card, el, h, hint } from "../../../core/elements";
import { type Choices, oneOf, slider, toggle } from "../../../core/fields";
import { isPhysical, setPhysical } from "../../../core/physdice";
import { haptic, sound } from "../../../feel/feel";
import { type DiceColor, pref, reducedMotion, setPref } from "../../../feel/prefs";
import { play } from "../../../feel/tray";
import { bodyColor } from "../../../feel/tray/colour";
import { familyList, takesHeroes } from "./linkapps";
import { sheet, toast } from "./sheets";

/** Opens the sheet over any open one. */
export function openSettings(): void {
  sheet("Settings", (body) => {
    const colours = swatches();
    const theme = choices("theme", "Theme", [
      ["dark", "Dark"],
      ["light", "Light"],
      ["system", "Device"],
    ]);
    theme.addEventListener("click", colours.paint); // each theme has its own
    const size = choices("textSize", "Text size", [
      ["normal", "Normal"],
      ["large", "Large"],
      ["larger", "Larger"],
    ]);
    body.append(
      hint("Kept on this device, for every character on it."),
      card("Look", theme, size),
      card(
        "Dice",
        colours.node,
        ...switches(),
        button("Try a throw", () => void tryThrow(), "rolls block"),
      ),
      family(),
    );
  });
}

// ---------------------------------------------------------------- one of several

/** A preference of the device as a row of buttons under its name. */
function choices<Key extends "theme" | "textSize" | "diceColor">(
  key: Key,
  name: string,
  words: Choices<ReturnType<typeof pref<Key>>>,
): HTMLElement {
  const pick = (value: ReturnType<typeof pref<Key>>) => {
    setPref(key, value);
    haptic("select");
  };
  return h("div", { class: "choice" }, [el("span", null, name), oneOf(name, words, pref(key), pick)]);
}

/** The colours of the dice, each with a chip that shows it as the theme in force has it. */
function swatches(): { node: HTMLElement; paint: () => void } {
  const words: Choices<DiceColor> = [
    ["bone", "Bone"],
    ["oxblood", "Oxblood"],
    ["slate", "Slate"],
    ["umber", "Umber"],
    ["verdigris", "Verdigris"],
    ["brass", "Brass"],
  ];
  const node = choices("diceColor", "Dice colour", words);
  const chips = words.map(([colour, name], i) => {
    const choice = node.querySelectorAll("button")[i]!;
    const chip = el("span", "swatch");
    choice.title = name;
    choice.prepend(chip);
    return { chip, colour };
  });
  const paint = () => {
    for (const { chip, colour } of chips) chip.style.background = bodyColor(colour);
  };
  node.classList.add("swatches");
  paint();
  return { node, paint };
}

// ---------------------------------------------------------------- on or off

function switches(): HTMLElement[] {
  const thrown = reducedMotion()
    ? "Your device asks for reduced motion, so results show without the throw."
    : "Every roll tumbles onto the screen and lands on what you rolled. Tap to skip.";
  const buzzes =
    "vibrate" in navigator
      ? "A buzz on each bounce, a crit, a hit and your turn."
      : "This browser cannot make the device vibrate. On an iPhone none can.";
  const soundOn = (on: boolean) => {
    setPref("diceSound", on);
    if (on) sound("settle");
  };
  const hapticsOn = (on: boolean) => {
    setPref("haptics", on);
    if (on) haptic("success");
  };
  return [
    felt("Throw the dice", pref("diceAnim"), (on) => setPref("diceAnim", on), thrown),
    felt(
      "Sound",
      pref("diceSound"),
      soundOn,
      "Dice clatter, crits, hits and healing. Made on the device, nothing downloaded.",
    ),
    volume(),
    felt("Vibration", pref("haptics"), hapticsOn, buzzes),
    felt("Physical dice", isPhysical(), setPhysical, "Roll your own dice and type what they show; the app adds it up."),
  ];
}

/** A switch that the hand feels. */
function felt(words: string, isOn: boolean, write: (isOn: boolean) => void, what: string): HTMLElement {
  const change = (on: boolean) => {
    write(on);
    haptic("select");
  };
  return toggle(words, isOn, change, what);
}

function volume(): HTMLElement {
  const change = (percent: number) => {
    setPref("volume", percent / 100);
    sound("bounce");
  };
  const percent = Math.round(pref("volume") * 100);
  const made = el("div", "line");
  made.append(el("b", null, "Volume"), slider("Sound volume", percent, change, { min: 0, max: 100, step: 5 }));
  return made;
}

// ---------------------------------------------------------------- trying it out

async function tryThrow(): Promise<void> {
  const res = roll("1d20+1d6+1d8");
  if (!res || (await play(res, "roll"))) return;
  const [d20, d6, d8] = res.rolls;
  toast(`Rolled ${d20}, ${d6} and ${d8} - the throw is off${reducedMotion() ? " (reduced motion)" : ""}`);
}

// ---------------------------------------------------------------- the other apps

function family(): HTMLElement {
  const isSuite = globalThis.JW_SUITE === true;
  const heading = isSuite ? "Everything in Kestrelon" : "More Kestrelon apps";
  const list = el("div");
  list.setAttribute("role", "group");
  list.ariaLabel = heading;
  familyList(list).catch((failure) => {
    console.error("[player] family list unavailable", failure);
    list.replaceChildren(hint("The list of apps could not be shown here."));
  });
  const how = isSuite
    ? "Run the game, play solo, put a map on the table or look up any rule. Switch with the logos at the top; a hero you send to DM or Solo from Export is waiting there."
    : "They work with this one: send a hero to Kestrelon DM or Solo from Export or import a file, and it comes back the same way.";
  return card(heading, ...(takesHeroes() ? [hint(how)] : []), list);
}
