// Ids of what a phone asks of the DM's window in a fight.

/** Tells this page's ids from those of other pages that ask in the same millisecond. */
const PAGE = Array.from({ length: 5 }, () => Math.floor(36 * Math.random()).toString(36)).join("");

let made = 0;

/** A new id for a request. It fits the table server's rule for ids. */
export function newActId(): string {
  made += 1;
  return `act:${Date.now().toString(36)}:${PAGE}${made.toString(36)}`;
}
