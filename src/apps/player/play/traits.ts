// The Traits tab: attacks, limited uses and every feature with its dice.

import { button, card, el, hint, row } from "../../../core/elements";
import { keepCard, keepColumn, keepDrawn } from "../../../core/repaint";
import { raceTitle } from "../../../rules/tables";
import type { Sheet, SheetFeature, SheetResource } from "../../../rules/types";
import { sheetWarnings } from "../app/frame";
import { hooks } from "../app/hooks";
import { sheetTab } from "../app/sheettab";
import { attacksCard } from "../fight/weapons";
import { notesCard } from "../story/notes";
import { type ChannelDivinity, channelDivinityOf } from "./featuredice";
import { featureNode } from "./featurenode";
import type { Live } from "./pips";
import { resourceRow } from "./resources";
import { leftOf } from "./resources/uses";
import { wildShapeCard } from "./wildshape";

/**
 * `init` keeps the tab's pane and draws it. `refresh` draws the tab afresh, open features and the scroll position as they
 * were; it waits while a field in the pane has the focus. `invalidate` does nothing: nothing is kept that could grow old.
 */
export const { init, refresh, invalidate } = sheetTab({
  draw,
  nobody: "Pick a character first.",
  failed: "Abilities unavailable",
  waitsFor: "input, select, textarea",
});

const keptTop = keepDrawn<HTMLElement[]>();
const resources = keepCard("Resources");
const keptRows = keepDrawn<Live[]>();
const keptWildShape = keepDrawn<HTMLElement[]>();
const keptChannel = keepDrawn<HTMLElement>();
const keptFeatures = keepDrawn<HTMLElement[]>();

const toUse = keepColumn();
const ofClass = keepColumn();
const others = keepColumn();

function draw(s: Sheet): HTMLElement[] {
  const top = keptTop([hooks.openBuild], topRows);
  if (!s.char.cls) {
    const none = card("No class", hint("Choose a class on the Sheet tab to see its features here."));
    return [toUse(...top, none), others(notesCard(s))];
  }

  const channel = channelDivinityOf(s);
  const uses = channel.show ? s.resources.find(({ name }) => name === "Channel Divinity") : undefined;
  const { res, slots, pactSlots } = s.char;
  const spent = JSON.stringify([res, slots, pactSlots]);
  const rows = keptRows([s], () => s.resources.filter((r) => r !== uses).map((r) => resourceRow(s, r)));
  for (const { show } of rows) show();
  const [known, ...more] = keptFeatures([s], () => [...featureCards(s, channel), ...optionalCard(s)]);
  const first = toUse(
    ...top,
    ...(s.cls ? [] : [missingClass(s)]),
    attacksCard(s, refresh),
    ...(rows.length ? [resources(...rows.map(({ made }) => made))] : []),
    ...keptWildShape([s], () => [wildShapeCard(s)].filter((one) => one !== null)),
    ...(channel.show ? [keptChannel([s, spent], () => channelCard(s, channel, uses))] : []),
  );
  return [first, ...(known ? [ofClass(known)] : []), others(...more, notesCard(s))];
}

/** Says that the class came with a content pack which is not here: everything else still plays. */
function missingClass(s: Sheet): HTMLElement {
  const made = card(s.char.cls);
  sheetWarnings(made, s, "class");
  return made;
}

function topRows(): HTMLElement[] {
  const note = el(
    "p",
    "note",
    "Tap an attack or a dice chip to roll it. Checks are on the Skills tab and saves on the Sheet tab, each with advantage and disadvantage.",
  );
  const { openBuild } = hooks;
  return openBuild ? [note, row(button("Change ability scores", () => openBuild("abilities"), "small"))] : [note];
}

// ---------------------------------------------------------------- Channel Divinity

function channelCard(s: Sheet, { base, options }: ChannelDivinity, uses: SheetResource | undefined): HTMLElement {
  const title = uses ? `Channel Divinity · ${leftOf(s.char, uses)}/${uses.max}` : "Channel Divinity";
  return card(
    title,
    ...(uses ? [resourceRow(s, uses).made] : []),
    ...base.map((f) => featureNode(f, s)),
    hint(
      options.length
        ? "Each use creates one of these effects:"
        : "This printing does not list its Channel Divinity effects separately - the feature text above says what they are.",
    ),
    ...options.map((f) => featureNode(f, s)),
  );
}

// ---------------------------------------------------------------- features by where they come from

/** The card of each kind of feature, in their order, and its title. */
const KINDS: readonly (readonly [SheetFeature["kind"], (s: Sheet) => string])[] = [
  ["class", (s) => s.cls?.name ?? "Class"],
  ["subclass", (s) => s.subclass?.name ?? "Subclass"],
  [
    "race",
    ({ char: { race, subrace } }) => (race ? raceTitle({ name: race }, subrace ? { name: subrace } : null) : "Race"),
  ],
  ["background", ({ char: { background } }) => (background ? `${background} background` : "Background")],
  ["feat", () => "Feats"],
];

function featureCards(s: Sheet, channel: ChannelDivinity): HTMLElement[] {
  const elsewhere = new Set(channel.show ? channel.all : []);
  return KINDS.flatMap(([kind, title]) => {
    const ofKind = s.features.filter((f) => f.kind === kind);
    if (!ofKind.length) return [];
    const here = ofKind.filter((f) => !elsewhere.has(f));
    const made = card(title(s), ...here.map((f) => featureNode(f, s)));
    if (here.length < ofKind.length) {
      made.append(hint("Channel Divinity and its effects: see the Channel Divinity card above."));
    }
    return [made];
  });
}

/** Optional class features of further books that the character has not taken. */
function optionalCard(s: Sheet): HTMLElement[] {
  const features = s.optionalFeatures;
  if (!features.length) return [];
  const summary = el("summary");
  summary.append(el("span", "name", `Optional features, not taken (${features.length})`));
  const made = el("details", "entry");
  made.append(
    summary,
    hint(
      "These optional rules come from a supplement to the class. Each one replaces or adds to a feature above if your DM allows it; this sheet does not count them.",
    ),
    ...features.map((f) => featureNode(f, s)),
  );
  return [card(null, made)];
}
