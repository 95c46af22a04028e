// Whose work is in this app, what becomes of a player's data, and which build this is.

import { loadEdition } from "../../../../catalogue/data";
import { card, el } from "../../../../core/elements";
import { COPYRIGHT, RULES_NOTICES, TYPEFACE_NOTICE } from "../../../../core/notices";
import { giveUpAfter } from "../../../../core/patience";
import type { BuildStamp } from "../../../../core/settings";
import { suiteOn } from "../../../../link/suite";
import { sheet } from "../sheets";

const FAN_CONTENT =
  "Kestrelon is unofficial fan content. It is not approved or endorsed by Wizards of the Coast, and portions of the materials used are property of Wizards of the Coast LLC.";

const PRIVACY = [
  "Kestrelon has no servers and no account. Your characters, imported content and settings are stored on this device, and the developer cannot see them.",
  "Nothing leaves this device unless you send it: joining a table sends your sheet to that DM’s computer, and exporting writes a file where you put it. There is no advertising, no analytics and no tracking. The only permission the app asks for is internet access, used to reach the table address you type in.",
  "To remove a sheet you have sent to a DM, ask the DM — the player app deliberately cannot delete from their machine.",
];

const EDITIONS = { srd: "SRD edition", personal: "Personal edition — not for distribution" };

/** Which build this is; null where nobody wrote it down, and on a table's page, which changes with the table. */
async function buildStamp(): Promise<Partial<BuildStamp> | null> {
  if (!suiteOn()) return null;
  try {
    const answer = await fetch("build.json", { cache: "no-store", signal: giveUpAfter(8_000) });
    return answer.ok ? await answer.json() : null;
  } catch {
    return null; // out of reach: the sheet says everything else
  }
}

async function buildLine(): Promise<string | null> {
  const [stamp, edition] = await Promise.all([buildStamp(), loadEdition()]);
  if (!stamp?.versionName) return null;
  const { versionName, versionCode, commit, dirty, built } = stamp;
  return [
    `Kestrelon ${versionName} (${versionCode})`,
    `${commit || "?"}${dirty ? "+" : ""}`,
    built ? `built ${built.slice(0, 10)}` : "",
    edition ? EDITIONS[edition] : "",
  ]
    .filter(Boolean)
    .join(" · ");
}

/** A paragraph in which addresses are links. */
function paragraph(text: string): HTMLElement {
  const made = el("p", "hint");
  for (const part of text.split(/(https:\/\/\S+[^\s.])/)) {
    const isAddress = part.startsWith("https://");
    const piece = isAddress ? el("a", null, part) : document.createTextNode(part);
    if (piece instanceof HTMLAnchorElement) Object.assign(piece, { href: part, target: "_blank", rel: "noopener" });
    made.append(piece);
  }
  return made;
}

const section = (heading: string, ...texts: string[]): HTMLElement => card(heading, ...texts.map(paragraph));

/** Opens the sheet with attributions, licences, privacy and the build. */
export function openAboutSheet(): void {
  sheet("About & licences", (body) => {
    const build = el("div");
    void buildLine().then((line) => {
      if (line) build.replaceChildren(section("This build", line));
    });
    body.append(
      paragraph(FAN_CONTENT),
      section(
        "Game content",
        ...RULES_NOTICES,
        "Content you import yourself is yours and carries whatever rights you hold. It stays on this device: Kestrelon never uploads it.",
      ),
      section("Privacy", ...PRIVACY),
      section("This app", COPYRIGHT),
      build,
      section("Typefaces", TYPEFACE_NOTICE, "The complete notice ships with this app as NOTICE."),
    );
  });
}
