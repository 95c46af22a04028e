const LINE_MS = 1000;
const SHORT = 40; // characters that are read at a glance
const CHARACTER_MS = 60;

let hiding: ReturnType<typeof setTimeout> | undefined;

/** Shows a line of plain text on the table display for a second, longer for a long one. */
export function toast(text: string): void {
  const line = document.getElementById("toast");
  if (!line) return;
  line.textContent = text;
  line.classList.add("show");
  clearTimeout(hiding);
  const ms = text.length <= SHORT ? LINE_MS : Math.max(LINE_MS, CHARACTER_MS * text.length);
  hiding = setTimeout(() => line.classList.remove("show"), ms);
}
