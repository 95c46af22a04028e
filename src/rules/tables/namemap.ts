import type { NameMap } from "../types";

/** A map for names from outside: without a prototype, so that "constructor" is a name like any other. */
export function nameMap<T>(entries: Iterable<readonly [string, T]> = []): NameMap<T> {
  const map: NameMap<T> = Object.create(null);
  for (const [name, value] of entries) map[name] = value;
  return map;
}

/** What a stored map holds under a name from outside; undefined for a name that only every object has. */
export function own<T>(map: Readonly<Record<string, T>> | null | undefined, name: string): T | undefined {
  return map && Object.hasOwn(map, name) ? map[name] : undefined;
}
