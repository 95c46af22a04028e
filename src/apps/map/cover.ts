// A layer over the whole app: a map on the table, or the laying of its grid. What lies beneath stays where it was scrolled.

/** Puts a layer over the app. Answers the way back, to whatever had the focus. */
export function cover(layer: HTMLElement): () => void {
  const opener = document.activeElement;
  document.body.append(layer);
  document.body.classList.add("mp-covered");
  return () => {
    layer.remove();
    if (!document.querySelector("body > .jw-layer")) document.body.classList.remove("mp-covered");
    if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true });
  };
}
