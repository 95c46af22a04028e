// The card that shows how adventures are written.
import { el, h } from "../../core/elements";
import { openSheet } from "../shared/shell";

/** A beginning to copy from. The scenes that it leads to are the author's to write. */
export const SAMPLE = `# The Drowned Bell
id: the-drowned-bell | level: 1-2 | author: Wren Halloway | start: shore
licence: Wren Halloway, CC BY 4.0

The bell of a drowned village rings at low tide, and tonight somebody answers it.

## @items
- brass-key: Brass key | Green with age, and warm.
- tonic: Eel tonic | It tastes as it sounds. {use: heal 2d4+2}

## @flags
- bell-rung: The bell has been rung

## shore: Low tide
> effect: hp -1 (the water is colder than it looks)

The steeple stands out of the mud as far as its clock. Something has polished the bell.

- [Wade out to the steeple](#steeple)
- [Lift the rope off its hook without a sound](#rope) {check: Dexterity (Sleight of Hand) DC 13, fail: #steeple}
- [Drive off what lives in the nave](#nave) {fight: Giant Crab x2, lose: #mud, flee: #shore}
- [Unlock the vestry and ring the bell](#vestry) {requires: item brass-key, effects: flag +bell-rung}

## mud: The tide comes in
{end: defeat}

By morning there are two bells.
`;

const RULES: readonly (readonly [string, string])[] = [
  [
    "Scenes",
    '"## id: Title". Ids are lowercase letters, digits and hyphens. A scene that is not an ending needs a choice.',
  ],
  [
    "Endings and rests",
    'A line "{end: victory}", "{end: defeat}" or "{end: neutral}"; "{rest: short}" or "{rest: long}".',
  ],
  [
    "Choices",
    '"- [What you do](#scene-id) {attributes}". Attributes: requires, why, hide, check, fail, adv, effects, fight, lose, flee, xp.',
  ],
  [
    "Checks",
    '"Dexterity (Sleight of Hand) DC 13", "Stealth DC 12", "Strength DC 15", "Constitution save DC 12" - always with "fail: #scene".',
  ],
  [
    "Requirements",
    '"item key", "!item key", "flag x", "!flag x", "gold 5", "skill Athletics 2", "ability str 1", joined with & or "or", in parentheses to mix.',
  ],
  [
    "Effects",
    '"item +key", "item -key", "flag +x", "flag -x", "gold +10", "xp +50", "hp -1d6", "hp +2", "cond +poisoned", separated by ";". A reason in brackets goes in the journal.',
  ],
  [
    "Fights",
    'Monsters by their 5E SRD name ("Giant Crab x2 + Bandit"), or your own in a "## @monster Name" block: stats, abilities, then "- attack: Name | +4 | 1d8+2 slashing" lines.',
  ],
];

/** Every form of the dialect, with examples. */
const GRAMMAR = "assets/adventures/how-to-write.html";

/** Opens the card that shows how adventures are written. */
export function openHelp(): void {
  const what =
    "Solo Markdown is plain text you can write in any editor. A file is a title, a line of details, a blurb, then scenes.";
  openSheet(
    "Writing in Solo Markdown",
    (body) => {
      const grammar = h("a", { href: GRAMMAR, target: "_blank", rel: "noopener", text: "The whole grammar" });
      const copy =
        " ships with this app. The adventures that came with it are written the same way: copy one from the Library and open its Markdown view to read it.";
      body.classList.add("jw-stack");
      body.append(
        el("p", null, what),
        h("pre", { class: "so-code so-sample", tabindex: 0, "aria-label": "A sample adventure", text: SAMPLE }),
        ...RULES.map(([name, how]) => h("div", null, [el("h3", null, name), el("p", "jw-small", how)])),
        h("p", null, [grammar, copy]),
      );
    },
    { wide: true },
  );
}
