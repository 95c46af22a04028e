// Channel Divinity among a sheet's features.

import type { Sheet, SheetFeature } from "../../../../rules/types";
import type { ChannelDivinity } from "../featuredice";

const SPENDS = /\bexpend (?:a|one) use of (?:your|this class['’]s) channel divinity\b/i;
const USES = /\b(?:using your channel divinity\b|use your channel divinity to\b)/i;

const nameOf = (f: SheetFeature) => f.name.trim();
const isBase = (f: SheetFeature) => nameOf(f).toLowerCase() === "channel divinity";

/** Whole words between blanks, so that a name can be looked for in a text. */
const spaced = (text: string) => ` ${text.match(/[\p{L}\p{N}]+/gu)?.join(" ") ?? ""} `;

/** What the feature itself names after "such effects:". */
function listed(base: readonly SheetFeature[]): string {
  const text = base.map((f) => f.text).join("\n");
  const from = text.search(/\bsuch effects?\b/i);
  const colon = from < 0 ? -1 : text.indexOf(":", from);
  return colon < 0 ? "" : (text.slice(colon + 1).split(".", 1)[0] ?? "");
}

/** Finds Channel Divinity and its effects among the sheet's features. */
export function channelDivinityOf({ features, resources }: Pick<Sheet, "features" | "resources">): ChannelDivinity {
  const base = features.filter(isBase);
  const effects = spaced(listed(base));
  const options = features.filter((f) => {
    const name = nameOf(f);
    if (isBase(f)) return false;
    if (/^channel divinity\s*:/i.test(name) || SPENDS.test(f.text) || USES.test(f.text)) return true;
    return name.length >= 4 && effects.includes(spaced(name));
  });
  const hasUses = resources.some(({ name }) => name === "Channel Divinity");
  return { base, options, all: [...base, ...options], show: options.length > 0 || (hasUses && base.length > 0) };
}
