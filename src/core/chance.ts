// Chance: fair dice from the platform's cryptographic source, where it has one, numbers for effects, and new ids.

/** A face from 1 to `sides`, each as likely as the others, however many there are. */
export function die(sides: number): number {
  if (!globalThis.crypto?.getRandomValues) return 1 + Math.floor(Math.random() * sides);
  // The topmost numbers would favour the low faces: they are drawn again.
  const limit = Math.floor(2 ** 32 / sides) * sides;
  const drawn = new Uint32Array(1);
  do crypto.getRandomValues(drawn);
  while (drawn[0]! >= limit);
  return 1 + (drawn[0]! % sides);
}

/** One of the list, each as likely as the others; undefined for an empty list or none. */
export function pick<Item>(list: readonly Item[] | null | undefined): Item | undefined {
  return list?.length ? list[die(list.length) - 1] : undefined;
}

/** A random number from a up to, but not including, b. Not for secrets. */
export function rnd(a: number, b: number): number {
  return a + Math.random() * (b - a);
}

/** A generator of numbers from 0 up to 1 that gives the same sequence for the same seed on every device. */
export function mulberry(seed: number): () => number {
  let state = seed | 0;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t = (t + Math.imul(t ^ (t >>> 7), t | 61)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** `length` random digits in base 36. */
export function randomDigits(length: number): string {
  let digits = "";
  while (digits.length < length) digits += Math.floor(Math.random() * 36).toString(36);
  return digits;
}

/** A new id: the time and five random characters. Works on pages without a secure context. */
export function newId(): string {
  return `${Date.now().toString(36)}-${randomDigits(5)}`;
}
