// Only one of the DM's prompt cards covers the screen at a time; the others wait behind their chips.

/** A reaction the DM waits for, a roll to make, a hit or heal to take. */
export type CardKind = "react" | "ask" | "hit";

/** Who goes first: react 3, ask 2, hit 1. */
export const PRIORITY: Readonly<Record<CardKind, number>> = { react: 3, ask: 2, hit: 1 };

const wanting = new Set<CardKind>();
const listeners: ((owner: CardKind | null) => void)[] = [];
let owner: CardKind | null = null;

/** A card wants the screen or lets it go. Answers whether it owns the screen now. */
export function want(kind: CardKind, on: boolean): boolean {
  if (!Object.hasOwn(PRIORITY, kind)) return false;
  if (on) wanting.add(kind);
  else wanting.delete(kind);
  const [first = null] = [...wanting].sort((a, b) => PRIORITY[b] - PRIORITY[a]);
  if (first !== owner) {
    owner = first;
    tell(first, [...listeners]);
  }
  return owner === kind;
}

function tell(now: CardKind | null, whom: readonly ((owner: CardKind | null) => void)[]): void {
  queueMicrotask(() => {
    for (const fn of whom) {
      try {
        fn(now);
      } catch (failure) {
        console.error("[modals]", failure);
      }
    }
  });
}

/** Whether that card owns the screen. */
export function mayShow(kind: CardKind): boolean {
  return owner === kind;
}

/** The card that owns the screen, or null. */
export function current(): CardKind | null {
  return owner;
}

/** Calls `fn` once for each change of owner, after the running task and never inside `want`. */
export function onChange(fn: (owner: CardKind | null) => void): void {
  if (typeof fn === "function") listeners.push(fn);
}
