// Whether the page runs in the native shell. Every page asks that as it starts, long before it needs the shell for anything.

/** The object that the shell gives its pages. Replies arrive on it as "message" events with JSON text. */
export interface NativeBridge {
  postMessage: (json: string) => void; // asks for something
  addEventListener?: (type: "message", fn: (event: MessageEvent) => void) => void; // hears the replies
  removeEventListener?: (type: "message", fn: (event: MessageEvent) => void) => void; // stops hearing them
  onmessage?: ((event: MessageEvent) => void) | null; // where it takes no listeners
}

declare global {
  /** The native shell's bridge, where the page runs in one. */
  var KestrelonNative: NativeBridge | undefined;
}

/** The bridge, or null in a browser. */
export function bridge(): NativeBridge | null {
  const found = globalThis.KestrelonNative;
  return typeof found?.postMessage === "function" ? found : null;
}

/** Whether the page runs in the native shell. */
export function isNative(): boolean {
  return bridge() !== null;
}
