import { applyPrefs } from "../../feel/prefs";
import { getPrefs } from "./store";

/** Applies theme, text size and contrast. */
export function applyLook(): void {
  applyPrefs();
  const { dataset } = document.documentElement;
  if (getPrefs().contrast === "high") dataset.contrast = "high";
  else delete dataset.contrast;
}
