// The edits of a page that has gone, put onto what this device has stored by now.
import { normalizeCharacterClasses } from "../../../../character/charmodel";
import { migrate, PROVISIONAL_RE } from "../../../../character/record";
import { mendWith, type Parting } from "../../../../character/store";
import type { CharacterRecord } from "../../../../character/types";
import { copyOf } from "../merge";
import { carry, handOf, holds } from "./ledger";
import { lastingId } from "./place";

const handsOf = (c: CharacterRecord): string[] => (c._writes ?? []).map(handOf);

/** Whether a stored record is the character that was left: a passing id may be another's by now, and a name gives a new one. */
function isOf({ base, sent }: Parting, stored: CharacterRecord): boolean {
  const states = [...(base ? [base] : []), ...sent];
  const own = new Set(states.flatMap(handsOf));
  const isSameId = states.some(({ id }) => id === stored.id);
  const isPassing = states.some(({ id }) => PROVISIONAL_RE.test(id));
  if (isSameId && !PROVISIONAL_RE.test(stored.id) && !stored._writes?.length) return true; // from before there were marks
  return (isSameId || isPassing) && handsOf(stored).some((hand) => own.has(hand));
}

function mend({ base, sent }: Parting, stored: CharacterRecord): CharacterRecord | null {
  const last = sent.at(-1);
  if (!last || holds(stored, last)) return null;
  const fresh = migrate(copyOf(stored));
  const [from, ...rest] = base ? [base, ...sent] : sent;
  const chain = { base: from ?? null, sent: rest.map((data) => ({ data, on: null })) };
  const data = carry(chain, fresh).sent.at(-1)?.data;
  if (!data) return null;
  normalizeCharacterClasses(data);
  return data;
}

/** Where its own window would put it, which may be about to: then it finds it there. */
const idFor = (c: CharacterRecord, now: string | null): string =>
  now !== null && (!c.name.trim() || !PROVISIONAL_RE.test(now)) ? now : lastingId(c, handsOf(c)[0] ?? "");

mendWith({ isOf, mend, idFor });
