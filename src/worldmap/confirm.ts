// Buttons that ask once more before they do what cannot be seen coming.
const ARMED_MS = 2600;

const waiting = new WeakMap<HTMLButtonElement, () => void>();

/** Whether this press may go on. The first only makes the button ask; a second one soon after it counts. */
export function isConfirmed(button: HTMLButtonElement, question: string): boolean {
  const disarm = waiting.get(button);
  if (disarm) {
    disarm();
    return true;
  }
  const label = button.textContent;
  const rest = () => {
    clearTimeout(timer);
    waiting.delete(button);
    button.classList.remove("wm-armed");
    button.textContent = label;
  };
  const timer = setTimeout(rest, ARMED_MS);
  waiting.set(button, rest);
  button.classList.add("wm-armed");
  button.textContent = question;
  return false;
}
