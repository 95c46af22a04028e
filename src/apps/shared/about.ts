import { el, h } from "../../core/elements";
import { COPYRIGHT, RULES_NOTICES, TYPEFACE_NOTICE } from "../../core/notices";
import type { BuildStamp, SpaceId } from "../../core/settings";
import * as family from "../../link/family";
import { openSheet } from "./shell";

/** What an app says about itself. */
export interface AboutOptions {
  appId: SpaceId; // which app
  name: string; // "Kestrelon DM"
  blurb: string; // one sentence
  privacy?: string; // else PRIVACY
  extra?: (body: HTMLElement) => void; // adds the app's own paragraphs
}

/** What every app of the suite says about privacy. */
export const PRIVACY =
  "What you make here is kept on this device, and nothing leaves it unless you send or share it yourself. There is no account, no advertising and no tracking.";

/** Version and date of this build; null where nobody wrote them down, as in development. */
async function buildLine(): Promise<string | null> {
  try {
    const answer = await fetch("build.json", { cache: "no-store" });
    if (!answer.ok) return null;
    const { versionName, commit, built } = (await answer.json()) as Partial<BuildStamp>;
    return versionName ? `Version ${versionName} · ${commit ?? "?"} · built ${String(built).slice(0, 10)}` : null;
  } catch {
    return null; // offline without a copy: the sheet says everything else
  }
}

/** A part of the sheet under a rule of its own. */
function section(heading: string, ...content: HTMLElement[]): HTMLElement {
  return h("section", { class: "jw-card jw-stack" }, [el("h3", "jw-h3", heading), ...content]);
}

/** Opens the About sheet, which also lists the other apps. */
export function openAbout(opts: AboutOptions): void {
  openSheet(`About ${opts.name}`, (body) => {
    const version = h("p", { class: "jw-meta", hidden: true });
    void buildLine().then((line) => {
      version.hidden = line === null;
      version.textContent = line;
    });
    const others = el("div");
    void family.renderFamily(others, opts.appId);
    const notices = [...RULES_NOTICES, TYPEFACE_NOTICE, COPYRIGHT];

    body.classList.add("jw-stack");
    body.append(el("p", "jw-prose", opts.blurb), version, el("p", null, opts.privacy ?? PRIVACY));
    opts.extra?.(body);
    body.append(
      section(family.familyHeading(), others),
      section("Licences", ...notices.map((notice) => el("p", "jw-small", notice))),
    );
  });
}
