// Fair chance, for whoever needs no seed: from the platform's cryptographic source, where it has one.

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
