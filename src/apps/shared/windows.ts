// The other windows of this browser that show the same app. Each says which key of the app's store it has written; what stands
// there is read from the device.
import type { SpaceId } from "../../core/settings";

/** The way to them and from them. */
export interface OtherWindows {
  tell: (key: string) => void; // this key's value is another now
  hear: (fn: (key?: string) => void) => void; // without a key when this window may have slept through some
}

export function otherWindows(app: SpaceId): OtherWindows {
  const channel = typeof BroadcastChannel === "function" ? new BroadcastChannel(`kestrelon-${app}`) : null;
  return {
    tell: (key) => channel?.postMessage(key),
    hear: (fn) => {
      channel?.addEventListener("message", ({ data }) => fn(`${data}`));
      globalThis.addEventListener?.("pageshow", ({ persisted }) => persisted && fn());
      globalThis.document?.addEventListener("visibilitychange", () => document.hidden || fn());
    },
  };
}
