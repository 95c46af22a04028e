// The Map app's own drawings.
import { drawing, ICONS } from "../../core/icons";

const SHAPES: Readonly<Record<string, string>> = {
  scenes: '<path d="M3.5 10.5h12v10h-12zM6.5 7.5h12v10M9.5 4.5h11v10"/>',
  calibrate: '<path d="M3 6h18v12H3zM7 6v3M11 6v5M15 6v3M19 6v5"/>',
  connect: '<path d="M4 4h16v6H4zM7.5 10 4 20.5h16L16.5 10"/><circle cx="8" cy="7" r="1"/>',
  info: '<path d="M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18zM12 11v5.5"/><circle cx="12" cy="7.6" r=".9"/>',
  image: '<path d="M4 5h16v14H4zM4 16l4.5-4.5 4 4 2.5-2.5 5 4.5M15.5 9h.01"/>',
  file: '<path d="M6 3.5h8l4 4v13H6zM14 3.5v4h4"/>',
  plus: '<path d="M12 5v14M5 12h14"/>',
  play: '<path d="M7 4.5 19 12 7 19.5z"/>',
  up: '<path d="M5.5 15 12 8.5l6.5 6.5"/>',
  down: '<path d="M5.5 9 12 15.5 18.5 9"/>',
  corner: '<path d="M9 9l10 10M19 11v8h-8"/>',
  exit: '<path d="M14 4H5v16h9M10 12h10.5M16.5 8l4 4-4 4"/>',
  light:
    '<path d="M12 8a4 4 0 1 0 0 8 4 4 0 0 0 0-8zM12 2.5V5M12 19v2.5M2.5 12H5M19 12h2.5M5.3 5.3 7 7M17 17l1.7 1.7M18.7 5.3 17 7M7 17l-1.7 1.7"/>',
  measure: '<path d="M3 16.2 16.2 3 21 7.8 7.8 21zM7.4 11.8l2 2M11 8.2l2.6 2.6M14.6 4.6l2 2"/>',
  truescale: '<path d="M6.5 6v12M17.5 6v12"/><circle cx="12" cy="9.5" r=".9"/><circle cx="12" cy="14.5" r=".9"/>',
  fit: '<path d="M4 9V4h5M20 9V4h-5M4 15v5h5M20 15v5h-5"/>',
  hex: '<path d="M3 12l4.5-7.8h9L21 12l-4.5 7.8h-9z"/>',
  bolt: '<path d="M13 3 6 13.5h5L10.5 21 18 10.5h-5z"/>',
  ruler: '<path d="M7.4 16.6 16.6 7.4"/><circle cx="6" cy="18" r="2"/><circle cx="18" cy="6" r="2"/>',
  cone: '<path d="M5 12 19 5v14z"/>',
  sphere: '<circle cx="12" cy="12" r="8.5"/><circle cx="12" cy="12" r=".9"/>',
  cube: '<path d="M5 5h14v14H5z"/>',
  line: '<path d="M3 10h18v4H3z"/>',
  cylinder: '<path d="M5 6.5c0-1.6 3.1-3 7-3s7 1.4 7 3-3.1 3-7 3-7-1.4-7-3zM5 6.5v11c0 1.6 3.1 3 7 3s7-1.4 7-3v-11"/>',
};

/** Adds them to the icon set: image, file, scenes, … Before the frame is mounted. */
export function addIcons(): void {
  for (const [name, shapes] of Object.entries(SHAPES)) ICONS[name] ??= drawing(shapes);
}
