// The browser's own Back, which on a phone closes what was opened last, as it does in the native shell.
// For every step that can be taken back, the page's history has an entry. It is made at the press that opened something: a
// browser passes over entries that nobody's press made. None can be taken out again, so those of what was closed by its own
// button serve the next things that open.

/** The key under which an entry keeps how many steps it stands above the page as it was opened. */
const MARK = "jwSteps";

const depthHere = (): number => Number((history.state as Record<string, unknown> | null)?.[MARK]) || 0;

/** Lets Back take one step at a time. `steps`: how many there are now; `back` takes one, and is false when there was none. */
export function followBack(steps: () => number, back: () => boolean): void {
  if (globalThis.JW_NATIVE_BACK) return;
  let depth = depthHere();

  const keepUp = () => {
    try {
      for (const open = steps(); depth < open; depth += 1) history.pushState({ [MARK]: depth + 1 }, "");
    } catch {
      // A frame that may not write its history: Back stays the browser's.
    }
  };
  // Whatever opens takes the focus, also when it had to be fetched first.
  for (const type of ["click", "input", "focusin"]) addEventListener(type, () => setTimeout(keepUp));

  addEventListener("popstate", () => {
    const before = depth;
    depth = depthHere();
    if (depth >= before || back()) return;
    history.go(-depth || -1); // nothing was open: past what is left of closed things, and out
  });
  addEventListener("pageshow", () => {
    depth = depthHere(); // the browser may show a page again as it was left, at another entry
  });
}
