// The other windows of this browser that show the same campaigns. Each says which key it has written; what stands there is read
// from the device.

let channel: BroadcastChannel | null = null;

function otherWindows(): BroadcastChannel | null {
  if (typeof BroadcastChannel === "function") channel ??= new BroadcastChannel("kestrelon-dm");
  return channel;
}

/** Says that a key's value is another now. */
export const tellOthers = (key: string): void => otherWindows()?.postMessage(key);

/** Calls `fn` with each key that another window has written, and with none when this window may have slept through some. */
export function onOthers(fn: (key?: string) => void): void {
  otherWindows()?.addEventListener("message", ({ data }) => fn(`${data}`));
  globalThis.addEventListener?.("pageshow", ({ persisted }) => persisted && fn());
  globalThis.document?.addEventListener("visibilitychange", () => document.hidden || fn());
}
