// What the bridge needs of a page. A test gives it another one.

/** An event stream, as a browser has it. */
export interface Stream {
  readyState: number; // 2 once it is closed for good
  onopen: (() => void) | null;
  onmessage: ((event: { data: string }) => void) | null;
  onerror: (() => void) | null;
  close: () => void;
}

export interface World {
  cid: string; // the page's client id
  isServed: boolean; // the page came from a web server
  fetch: typeof fetch;
  openStream: ((url: string) => Stream) | null; // null on a platform without event streams
  after: (ms: number, fn: () => void) => () => void; // answers how to call it off
  now: () => number; // ms
  isHidden: () => boolean;
  on: (event: "online" | "pagehide" | "pageshow" | "visibilitychange", fn: () => void) => void;
}

/** "c" and eight random lower-case letters and digits. */
export function newClientId(): string {
  let id = "c";
  while (id.length < 9) id += Math.floor(Math.random() * 36).toString(36);
  return id;
}

/** The page that this runs in. Browsers' functions are looked up when they are called. */
export function pageWorld(): World {
  return {
    cid: newClientId(),
    isServed: /^https?:$/.test(globalThis.location?.protocol ?? "") && typeof fetch === "function",
    fetch: (...asked) => fetch(...asked),
    openStream: typeof EventSource === "function" ? (url) => new EventSource(url) as Stream : null,
    after: (ms, fn) => {
      const timer = setTimeout(fn, ms);
      return () => clearTimeout(timer);
    },
    now: Date.now,
    isHidden: () => document.visibilityState === "hidden",
    on: (event, fn) => (event === "visibilitychange" ? document : window).addEventListener(event, fn),
  };
}
