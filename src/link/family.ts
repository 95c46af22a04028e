// Import it as a whole, `family.app(id)`: elsewhere its short names mean other things.
import { APPS } from "../core/apps";
import { APP_SITES, APP_WEB, packageOf, type SpaceId } from "../core/settings";
import { installed, isNative, openStore } from "./native";
import { SPACES, space, spaceLink, suiteOn } from "./suite";

export { storeUrl } from "./native"; // for whoever lists the apps in another way

/** One app of the suite. */
export interface FamilyApp {
  id: SpaceId; // which app
  package: string; // its package identifier
  name: string; // "Kestrelon Solo"
  tagline: string; // one sentence
  page: string; // its page on the maker's web site
  web: string; // where its web version runs
}

/** The five apps, in the switcher's order. */
export const FAMILY: readonly FamilyApp[] = SPACES.map(({ id, name, tagline }) => ({
  id,
  package: packageOf(id),
  name,
  tagline,
  page: APP_SITES[id],
  web: APP_WEB[id],
}));

/** An app; null for an id that names none. */
export function app(id: SpaceId): FamilyApp;
export function app(id: string): FamilyApp | null;
export function app(id: string): FamilyApp | null {
  return FAMILY.find((one) => one.id === id) ?? null;
}

/** Every app's name, for a refusal that sends the user elsewhere. */
export function names(): Record<SpaceId, string> {
  return Object.fromEntries(FAMILY.map(({ id, name }) => [id, name])) as Record<SpaceId, string>;
}

function textOf({ name, tagline }: FamilyApp): HTMLElement {
  const text = document.createElement("span");
  text.className = "jw-family-text";
  for (const [part, words] of [
    ["name", name],
    ["tag", tagline],
  ] as const) {
    const line = document.createElement("span");
    line.className = `jw-family-${part}`;
    line.textContent = words;
    text.append(line);
  }
  return text;
}

function logoOf({ id }: FamilyApp): HTMLImageElement {
  const logo = new Image(40, 40);
  logo.className = "jw-family-logo";
  logo.alt = "";
  logo.src = space(id).logo;
  return logo;
}

/** In a browser, the way to an app's web version. */
function webLink({ name, web }: FamilyApp): HTMLAnchorElement {
  const link = document.createElement("a");
  link.href = web;
  link.target = "_blank";
  link.rel = "noopener";
  link.setAttribute("aria-label", `Open ${name} in the browser`);
  return link;
}

/** In the native shell, whether an app is there, or where to get it. */
function storeButton({ name, package: packageId }: FamilyApp, isInstalled: boolean): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.textContent = isInstalled ? "Installed" : "Get it";
  button.disabled = isInstalled;
  button.setAttribute("aria-label", isInstalled ? `${name} is installed` : `Get ${name}`);
  button.addEventListener("click", () => void openStore(packageId));
  return button;
}

/** Fills `host` with the other apps, to open or to get; answers how many. */
export async function renderFamily(host: HTMLElement, selfId: SpaceId): Promise<number> {
  const others = FAMILY.filter(({ id }) => id !== selfId && APPS.includes(id));
  const list = document.createElement("div");
  list.className = "jw-family";
  host.replaceChildren(list);

  const addRow = (one: FamilyApp, way: HTMLElement, logo?: HTMLElement) => {
    const row = document.createElement("div");
    row.className = "jw-family-row";
    row.dataset.app = one.id;
    way.className = "jw-btn jw-family-go";
    way.textContent ||= "Open";
    row.append(...(logo ? [logo] : []), textOf(one), way);
    list.append(row);
  };

  if (suiteOn()) {
    for (const one of others) addRow(one, spaceLink(space(one.id), globalThis.JW_SPACE), logoOf(one));
  } else {
    const here = await installed(others.map((one) => one.package));
    for (const one of others) addRow(one, isNative() ? storeButton(one, here.includes(one.package)) : webLink(one));
  }
  return others.length;
}

/** The heading over the list of the other apps. */
export function familyHeading(): string {
  return suiteOn() ? "Everything in Kestrelon" : "More Kestrelon apps";
}
