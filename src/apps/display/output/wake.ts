// Keeps the projector's computer awake, and says so when it cannot.
const AGAIN_MS = 1000;

/** How it stands. */
export const wake = {
  held: false, // the screen is kept on
  requests: 0, // times it was asked for
  warned: false, // it could not be had
};

/** Nobody has a mouse there to put the warning away. */
const SHOWN_MS = 60_000;

let plate: HTMLElement | null = null;
let isDismissed = false; // for the rest of the page's life

function warn(why: string): void {
  wake.warned = true;
  if (isDismissed) return;
  if (!plate) {
    const made = document.createElement("div");
    made.id = "wakeWarn";
    made.role = "status";
    const dismiss = () => {
      isDismissed = true;
      made.hidden = true;
    };
    made.addEventListener("click", dismiss);
    setTimeout(dismiss, SHOWN_MS);
    document.body.append(made);
    plate = made;
  }
  plate.textContent = `This screen may sleep - keep the projector PC awake (${why}). Click to hide.`;
  plate.hidden = false;
}

/** Keeps the screen on, or says why it cannot. */
export async function requestWake(): Promise<void> {
  if (wake.held || document.visibilityState !== "visible") return;
  const { wakeLock } = navigator as Partial<Pick<Navigator, "wakeLock">>; // not there over plain http
  if (!wakeLock) {
    warn("not supported here");
    return;
  }
  wake.requests++;
  try {
    const lock = await wakeLock.request("screen");
    wake.held = true;
    if (plate) plate.hidden = true;
    lock.addEventListener("release", () => {
      wake.held = false;
      if (document.visibilityState === "visible") setTimeout(requestWake, AGAIN_MS);
    });
  } catch (refusal) {
    warn((refusal as Partial<DOMException> | null)?.name || "refused");
  }
}
