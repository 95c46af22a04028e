/** The names that the set begins with. */
export type IconName =
  | "d20"
  | "dice"
  | "character"
  | "board"
  | "spells"
  | "inventory"
  | "gear"
  | "close"
  | "back"
  | "claim"
  | "release"
  | "abilities"
  | "skills"
  | "worldmap"
  | "story"
  | "prev"
  | "next"
  | "search"
  | "monster"
  | "pin"
  | "pinned"
  | "share"
  | "filter"
  | "random"
  | "settings"
  | "turnleft"
  | "turnright"
  | "dots";

/** A drawing in the set's one grammar around some shapes. What must read as a dot is a circle of radius 0.9. */
export function drawing(shapes: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round">${shapes}</svg>`;
}

/**
 * Drawings by name, as SVG text: 24 by 24, strokes of 1.75 in the text's colour, no fill. An app may add its own before it
 * draws, but replaces none.
 */
export const ICONS: Record<string, string> = {
  d20: drawing(
    '<path d="M12 2.5 20.2 7.25v9.5L12 21.5 3.8 16.75v-9.5zM12 12V2.5M12 12l8.2-4.75M12 12l8.2 4.75M12 12v9.5M12 12l-8.2 4.75M12 12 3.8 7.25"/>',
  ),
  dice: drawing(
    '<rect x="4" y="4" width="16" height="16" rx="2.5"/><circle cx="8.5" cy="8.5" r=".9"/><circle cx="15.5" cy="8.5" r=".9"/><circle cx="12" cy="12" r=".9"/><circle cx="8.5" cy="15.5" r=".9"/><circle cx="15.5" cy="15.5" r=".9"/>',
  ),
  character: drawing('<circle cx="12" cy="8" r="4"/><path d="M4.5 20.5c.5-4.3 3.4-6.5 7.5-6.5s7 2.2 7.5 6.5"/>'),
  board: drawing('<path d="M4 4h16v16H4zM4 9.33h16M4 14.67h16M9.33 4v16M14.67 4v16"/>'),
  spells: drawing(
    '<path d="M12 2.8c.8 5.6 3.6 8.4 9.2 9.2-5.6.8-8.4 3.6-9.2 9.2-.8-5.6-3.6-8.4-9.2-9.2 5.6-.8 8.4-3.6 9.2-9.2z"/>',
  ),
  inventory: drawing(
    '<path d="M6 9.5h12a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2v-7a2 2 0 0 1 2-2zM6.5 9.5C6.8 5.6 9 3.5 12 3.5s5.2 2.1 5.5 6M4 14h5.5M14.5 14H20M9.5 12.3h5v3.4h-5z"/>',
  ),
  gear: drawing(
    '<circle cx="12" cy="12" r="6.2"/><circle cx="12" cy="12" r="2"/><path d="M18.2 12L21 12M16.38 16.38L18.36 18.36M12 18.2L12 21M7.62 16.38L5.64 18.36M5.8 12L3 12M7.62 7.62L5.64 5.64M12 5.8L12 3M16.38 7.62L18.36 5.64"/>',
  ),
  close: drawing('<path d="M6 6l12 12M18 6 6 18"/>'),
  back: drawing('<path d="M20 12H4.5M10.5 5.5 4 12l6.5 6.5"/>'),
  claim: drawing(
    '<path d="M7 11h10a1.5 1.5 0 0 1 1.5 1.5V19a1.5 1.5 0 0 1-1.5 1.5H7A1.5 1.5 0 0 1 5.5 19v-6.5A1.5 1.5 0 0 1 7 11zM8.5 11V7.5a3.5 3.5 0 0 1 7 0V11"/>',
  ),
  release: drawing(
    '<path d="M7 11h10a1.5 1.5 0 0 1 1.5 1.5V19a1.5 1.5 0 0 1-1.5 1.5H7A1.5 1.5 0 0 1 5.5 19v-6.5A1.5 1.5 0 0 1 7 11zM8.5 11V7.5a3.5 3.5 0 0 1 6.9-.9"/>',
  ),
  abilities: drawing('<path d="M12 3l7.5 2.8v5.4c0 4.6-3 7.9-7.5 9.8-4.5-1.9-7.5-5.2-7.5-9.8V5.8z"/>'),
  skills: drawing('<circle cx="12" cy="12" r="9"/><circle cx="12" cy="12" r="4.8"/><circle cx="12" cy="12" r=".9"/>'),
  worldmap: drawing('<path d="M3.5 6.5 9 4l6 2.5L20.5 4v13.5L15 20l-6-2.5L3.5 20zM9 4v13.5M15 6.5V20"/>'),
  story: drawing(
    '<path d="M12 6.6C10 5.1 7 4.5 3.5 4.8v13.4c3.5-.3 6.5.3 8.5 1.8 2-1.5 5-2.1 8.5-1.8V4.8C17 4.5 14 5.1 12 6.6zM12 6.6V20"/>',
  ),
  prev: drawing('<path d="M14.5 5.5 8 12l6.5 6.5"/>'),
  next: drawing('<path d="M9.5 5.5 16 12l-6.5 6.5"/>'),
  search: drawing('<path d="M17 10.5a6.5 6.5 0 1 1-13 0 6.5 6.5 0 0 1 13 0zM15.4 15.4l5.1 5.1"/>'),
  monster: drawing('<path d="M7 9h10l2 5-7 7-7-7zM7 9 4.5 3.5M17 9l2.5-5.5M9.3 13l1.7 1M14.7 13 13 14"/>'),
  pin: drawing('<path d="M6 21V3.5M6 4.5h13l-3.5 4 3.5 4H6"/>'),
  pinned: drawing('<path d="M6 21V3.5M6 4.5h13l-3.5 4 3.5 4H6M9 7.3h4M9 9.8h4"/>'),
  share: drawing('<path d="M12 15V3.5M8 7.5l4-4 4 4M7.5 11h-3v9.5h15V11h-3"/>'),
  filter: drawing('<path d="M4 7h16M7 12h10M10 17h4"/>'),
  random: drawing('<path d="M4 7h3l10 10h3.5M4 17h3L17 7h3.5M18 4.5 20.5 7 18 9.5M18 14.5l2.5 2.5-2.5 2.5"/>'),
  settings: drawing('<path d="M4 8h3M11 8h9M7 5.5h4v5H7zM4 16h9M17 16h3M13 13.5h4v5h-4z"/>'),
  turnleft: drawing('<path d="M5 4.5v5h5M5.4 9.3A7.5 7.5 0 1 1 4.6 14"/>'),
  dots: drawing('<circle cx="5" cy="12" r=".9"/><circle cx="12" cy="12" r=".9"/><circle cx="19" cy="12" r=".9"/>'),
  turnright: drawing('<path d="M19 4.5v5h-5M18.6 9.3A7.5 7.5 0 1 0 19.4 14"/>'),
} satisfies Record<IconName, string>;

/** Each drawing that was asked for, to be copied. */
const parsed = new Map<string, SVGElement>();

function parse(source: string): SVGElement {
  const page = new DOMParser().parseFromString(source, "image/svg+xml");
  const svg = document.adoptNode(page.documentElement) as unknown as SVGElement;
  svg.setAttribute("class", "icon");
  for (const side of ["width", "height"]) {
    svg.setAttribute(side, "1em");
    svg.style.setProperty(side, "1em");
  }
  svg.setAttribute("aria-hidden", "true");
  svg.setAttribute("focusable", "false");
  return svg;
}

/**
 * A new element for a drawing, as large as the text around it and hidden from screen readers. An unknown name gives an empty
 * element and a warning.
 */
export function icon(name: string): SVGElement | HTMLElement {
  const source = Object.hasOwn(ICONS, name) ? ICONS[name] : undefined;
  if (!source) {
    // One bad name must not take out the controls around it.
    console.warn("[icons] unknown icon name:", name);
    return document.createElement("span");
  }
  const drawn = parsed.get(source) ?? parse(source);
  parsed.set(source, drawn);
  return drawn.cloneNode(true) as SVGElement;
}
