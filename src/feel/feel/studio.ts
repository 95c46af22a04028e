// Where the sounds are made: one audio context a page, and the two voices that every sound is built from.

/** The page's audio: its clock, what leads to the speaker, and a stretch of noise. */
export interface Studio {
  context: AudioContext;
  out: AudioNode;
  noise: AudioBuffer;
}

/** A burst of noise around a pitch: everything that clatters. */
export interface Burst {
  hz: number;
  q?: number; // how narrow; 4 when absent
  gain: number; // loudness, 0 to 1
  decay: number; // seconds until it is gone
}

/** A tone that may glide: everything that sings. */
export interface Tone {
  hz: number;
  to?: number; // glides to this pitch
  gain: number; // loudness, 0 to 1
  lasts: number; // seconds
  wave?: OscillatorType; // "sine" when absent
  attack?: number; // seconds until it is at its loudest; 0.01 when absent
}

const NOISE_SECONDS = 0.25;
/** An exponential curve cannot reach 0; nobody hears this. */
const SILENCE = 0.0001;

let made: Studio | null = null;

/**
 * Whether the browser lets the page sound and vibrate at all. Before the first press it does not, and says so in the console
 * when asked. A browser that cannot tell is asked.
 */
export const mayStart = (): boolean => navigator.userActivation?.hasBeenActive !== false;

/** The page's audio, made at the first call that may; null where there is none. */
export function studio(): Studio | null {
  if (made) return made.context.state === "closed" ? null : made;
  if (!mayStart() || !globalThis.AudioContext) return null;
  try {
    made = build(new AudioContext());
  } catch {
    return null; // the device has no room for one now; the next sound asks again
  }
  // The page in the background gives the speaker back. The next sound or press takes it again.
  document.addEventListener("visibilitychange", () => {
    if (document.hidden) made?.context.suspend().catch(() => {}); // refused: it plays nothing either way
  });
  return made;
}

function build(context: AudioContext): Studio {
  const out = context.createGain();
  // A dozen dice that land together would clip on a phone's speaker.
  const limiter = context.createDynamicsCompressor();
  limiter.threshold.value = -18;
  limiter.ratio.value = 6;
  out.connect(limiter).connect(context.destination);
  const noise = context.createBuffer(1, Math.ceil(NOISE_SECONDS * context.sampleRate), context.sampleRate);
  const samples = noise.getChannelData(0);
  for (let i = 0; i < samples.length; i += 1) samples[i] = Math.random() * 2 - 1;
  return { context, out, noise };
}

/** Lets a suspended context go on. What is scheduled meanwhile plays when it does. */
export function wake({ context }: Studio): void {
  if (context.state !== "running") context.resume().catch(() => {}); // refused: the next press asks again
}

/** Silence, up to `gain` at `peak`, and back to silence at `end`. */
function envelope({ context, out }: Studio, t: number, gain: number, peak: number, end: number): GainNode {
  const node = context.createGain();
  node.gain.setValueAtTime(SILENCE, t);
  node.gain.exponentialRampToValueAtTime(Math.max(SILENCE * 2, gain), peak);
  node.gain.exponentialRampToValueAtTime(SILENCE, end);
  node.connect(out);
  return node;
}

/** Plays a burst at a time of the audio clock. */
export function burst(room: Studio, t: number, { hz, q = 4, gain, decay }: Burst): void {
  const source = room.context.createBufferSource();
  source.buffer = room.noise;
  const band = room.context.createBiquadFilter();
  band.type = "bandpass";
  band.frequency.value = hz;
  band.Q.value = q;
  // The narrower the band, the less of the noise is left: without this, dice could not be heard beside a tone.
  const lost = Math.sqrt(hz / q / (room.context.sampleRate / 2));
  source.connect(band).connect(envelope(room, t, gain / lost, t + 0.003, t + decay));
  // From another place each time, so that no two sound alike.
  source.start(t, Math.random() * 0.15, decay + 0.02);
}

/** Plays a tone at a time of the audio clock. */
export function tone(room: Studio, t: number, { hz, to, gain, lasts, wave = "sine", attack = 0.01 }: Tone): void {
  const source = room.context.createOscillator();
  source.type = wave;
  source.frequency.setValueAtTime(hz, t);
  if (to) source.frequency.exponentialRampToValueAtTime(to, t + lasts);
  source.connect(envelope(room, t, gain, t + attack, t + lasts));
  source.start(t);
  source.stop(t + lasts + 0.05);
}
