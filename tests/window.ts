// A page at a table, without a browser: its own device or another window of one, with the real bus over real requests.
import type { Stream, World } from "../src/core/bus/bridge/world";
import { newClientId } from "../src/core/bus/bridge/world";

/** A device that was let in. */
export interface Device {
  fetch: typeof fetch; // with its cookie, for addresses from the site's root
  cookie: string; // its pass
  pace: number; // how many times faster its clocks run
}

const CLOSED = 2;

/** Opens a table's address with a key, as a browser does, and keeps the cookie. */
export async function openDevice(url: string, key: string, pace = 1): Promise<Device> {
  const arrival = await fetch(`${url}/?key=${key}`, { redirect: "manual" });
  const cookie = arrival.headers.get("Set-Cookie")?.split(";")[0] ?? "";
  return {
    pace,
    cookie,
    fetch: (path, init) => fetch(`${url}${path}`, { ...init, headers: { ...init?.headers, Cookie: cookie } }),
  };
}

/** An event stream over plain requests, which connects again as a browser's does. */
function openStream(device: Device, path: string): Stream {
  const ended = new AbortController();
  const stream: Stream = {
    readyState: 0,
    onopen: null,
    onmessage: null,
    onerror: null,
    close: () => {
      stream.readyState = CLOSED;
      ended.abort();
    },
  };
  let lastId = "";

  const read = async () => {
    const headers = lastId ? { "Last-Event-ID": lastId } : undefined;
    const answer = await device.fetch(path, { headers, signal: ended.signal });
    if (!answer.ok || !answer.body) {
      stream.readyState = CLOSED;
      return;
    }
    stream.readyState = 1;
    stream.onopen?.();
    let text = "";
    for await (const part of answer.body.pipeThrough(new TextDecoderStream())) {
      const events = (text + part).split("\n\n");
      text = events.pop() ?? "";
      for (const event of events) {
        lastId = /^id: (.*)$/m.exec(event)?.[1] ?? lastId;
        const data = /^data: (.*)$/m.exec(event)?.[1];
        if (data !== undefined && !ended.signal.aborted) stream.onmessage?.({ data });
      }
    }
  };

  void (async () => {
    while (!ended.signal.aborted) {
      await read().catch(() => {}); // a broken connection is what this is about
      if (ended.signal.aborted) return;
      if (stream.readyState !== CLOSED) stream.readyState = 0;
      stream.onerror?.();
      if (stream.readyState === CLOSED) return;
      await new Promise((done) => setTimeout(done, 1000 / device.pace));
    }
  })();
  return stream;
}

/** What the bus needs of a page, on this device. */
export function openPage(device: Device, hasStreams = true): World {
  const { pace } = device;
  return {
    cid: newClientId(),
    isServed: true,
    fetch: device.fetch,
    openStream: hasStreams ? (path) => openStream(device, path) : null,
    after: (ms, fn) => {
      const timer = setTimeout(fn, ms / pace);
      timer.unref();
      return () => clearTimeout(timer);
    },
    now: Date.now, // a silent stream counts by the server's clock
    isHidden: () => false,
    on: () => {},
  };
}
