// A map's video without a seam: one element plays while its twin waits on the first frame, and at the end they change places.
// Neither ever loops or seeks while it can be seen.
import { addressOf } from "./pictures";
import type { Size } from "./place";

/** Where a window shows its videos. */
export interface VideoScreen {
  video?: HTMLVideoElement | null; // behind the canvases; without it the frames are drawn into the canvas
  video2?: HTMLVideoElement | null; // its twin; without it `video` loops by itself
  onDirty: () => void; // the size became known, or the video failed
}

/** One window's map video. */
export interface MapVideo {
  play: (path: string) => void; // the same one plays on
  stop: () => void; // and frees what it took
  place: (put: (el: HTMLVideoElement) => void) => void; // for each element behind the canvases that has a part in it
  frame: () => HTMLVideoElement | null; // whose frame is to be drawn; null for one behind the canvases, and before the first
  size: () => Size | null; // null until it is known
  isDrawn: () => boolean; // there is a video that shows only while its frames are drawn
  hasFailed: () => boolean; // what plays could not be loaded
  isPlaying: () => boolean;
}

/** What is playing. */
interface Reel {
  address: string; // of the file
  on: HTMLVideoElement; // seen
  next: HTMLVideoElement | null; // waits
  over: AbortController; // takes all listeners off
  failed: boolean; // the file could not be loaded
}

const HAS_FRAME = 2; // a video's `readyState` once it holds the frame to show

/** By opacity alone: a browser needs a moment to draw an element that was hidden otherwise, and the seam would be dark. */
const show = (el: HTMLVideoElement, isShown: boolean) => {
  el.style.opacity = isShown ? "" : "0";
};

/** Runs once a shown element has drawn a frame: to have it loaded is not enough on a slow machine. */
function whenDrawn(el: HTMLVideoElement, fn: () => void): void {
  if ("requestVideoFrameCallback" in el) el.requestVideoFrameCallback(fn);
  else requestAnimationFrame(() => requestAnimationFrame(fn));
}

/** An element that plays out of sight. It has to be in the page, since some browsers play no other. */
function hiddenVideo(): HTMLVideoElement {
  const el = document.createElement("video");
  el.ariaHidden = "true";
  el.style.cssText = "position:fixed;top:0;left:0;width:1px;height:1px;opacity:0;pointer-events:none";
  document.body.append(el);
  return el;
}

/** Frees the decoder. Without its attribute, since an empty one counts as a file that cannot be loaded. */
function unload(el: HTMLVideoElement): void {
  el.pause();
  el.removeAttribute("src");
  el.load();
}

/** The videos of one window. */
export function createMapVideo({ video, video2, onDirty }: VideoScreen): MapVideo {
  let reel: Reel | null = null;

  const prime = (el: HTMLVideoElement) => {
    el.pause();
    el.currentTime = 0;
    if (video) show(el, false);
  };

  const handOff = (playing: Reel) => {
    const { on, next } = playing;
    if (!next) return;
    if (next.readyState < HAS_FRAME) {
      // Rather a seam than a gap; the next end tries again.
      on.currentTime = 0;
      on.play().catch(() => {}); // it stays on its first frame, and the next `play` starts it
      return;
    }
    if (video) show(next, true);
    playing.on = next;
    playing.next = on;
    const rest = () => reel === playing && playing.next === on && prime(on);
    if (video) whenDrawn(next, rest);
    else rest();
    next.play().catch(() => {
      if (reel !== playing || playing.on !== next) return;
      next.currentTime = 0;
      next.play().catch(() => {}); // as above
    });
  };

  const listen = (playing: Reel, el: HTMLVideoElement, path: string) => {
    const { signal } = playing.over;
    // The elements behind the canvases are used again: what a file before this one still had to tell does not count.
    el.addEventListener("ended", () => el.ended && el === playing.on && handOff(playing), { signal });
    el.addEventListener("loadeddata", () => el === playing.next && prime(el), { signal });
    el.addEventListener("loadedmetadata", () => el === playing.on && onDirty(), { signal });
    const fail = () => {
      if (!el.error || el !== playing.on) return;
      playing.failed = true;
      console.warn("map video failed to load:", path);
      onDirty();
    };
    el.addEventListener("error", fail, { signal });
  };

  const stop = () => {
    if (!reel) return;
    reel.over.abort();
    for (const el of [reel.on, reel.next]) {
      if (!el) continue;
      unload(el);
      if (!video) el.remove();
      else Object.assign(el.style, { opacity: "0", transform: "", clipPath: "" });
    }
    reel = null;
  };

  const play = (path: string) => {
    const address = addressOf(path);
    if (reel?.address === address && !reel.failed && !reel.on.error) {
      if (reel.on.paused) reel.on.play().catch(() => {}); // the first refusal was told
      return;
    }
    stop();
    const on = video ?? hiddenVideo();
    const next = video ? (video2 ?? null) : hiddenVideo();
    const playing: Reel = { address, on, next, over: new AbortController(), failed: false };
    reel = playing;
    if (video) show(on, true);
    on.autoplay = true;
    for (const el of [on, next]) {
      if (!el) continue;
      listen(playing, el, path);
      el.loop = !next;
      el.muted = true;
      el.playsInline = true;
      el.preload = "auto";
      el.src = address;
    }
    if (next) {
      next.autoplay = false;
      prime(next);
    }
    on.play().catch((refusal: DOMException) => {
      if (refusal.name === "NotAllowedError") console.warn("video autoplay blocked", refusal.message);
    });
  };

  return {
    play,
    stop,
    place: (put) => {
      if (!video || !reel) return;
      put(reel.on);
      if (reel.next) put(reel.next);
    },
    frame: () => (!video && reel && reel.on.readyState >= HAS_FRAME && reel.on.videoWidth > 0 ? reel.on : null),
    size: () => (reel?.on.videoWidth ? { w: reel.on.videoWidth, h: reel.on.videoHeight } : null),
    isDrawn: () => !video && reel !== null && !reel.failed,
    hasFailed: () => reel?.failed === true,
    isPlaying: () => !!reel && !reel.failed && !reel.on.error && !reel.on.paused,
  };
}
