// The handouts that the DM has shown, for phones that were away.
import { join } from "node:path";
import type { HandoutsAnswer, ShownHandout } from "../src/core/bus/answers";
import type { BusMessage, MessageOf } from "../src/core/bus/types";
import { isHandoutImg } from "../src/core/handout";
import { cleanList, isNumber, isRecord, oneOf, present, record, text } from "../src/core/read";
import { inTurn, readOrSetAside, writeWhole } from "./disk";

/** Handouts that are kept, and ids of those taken back. */
const SHOWN_MAX = 300;
const REVOKED_MAX = 1000;

const ID_MAX = 40;
const TO = ["table", "phones", "both", "char", "chars"] as const;

type Kept = ShownHandout & { campaign: string };

export interface Handouts {
  /** Follows what the DM shows and takes back; over once it is on the disk. */
  hear: (msg: BusMessage) => Promise<void>;
  /** What lies on the table's display; null for nothing. A new start of the server clears it. */
  onTable: () => MessageOf<"handout:show"> | null;
  /** Those of the active campaign for a phone with these characters; null for the DM, who has them all. */
  list: (characters: readonly string[] | null) => HandoutsAnswer;
}

const idOf = (value: unknown) => text(value, ID_MAX);

function readHandout(value: unknown, at: number, campaign: string): Kept | null {
  const r = record(value);
  const id = idOf(r.id);
  const to = oneOf(TO, r.to);
  if (!id || !to) return null;
  return present<Kept>({
    id,
    title: text(r.title, 80),
    text: text(r.text, 2000),
    img: isHandoutImg(r.img) ? r.img : undefined,
    to,
    char: to === "char" ? text(r.char, 200) : undefined,
    chars: to === "chars" ? cleanList(r.chars, 100, (char) => text(char, 200) || null) : undefined,
    at,
    campaign,
  });
}

export async function openHandouts(
  folder: string,
  campaign: () => string,
  now: () => number = Date.now,
): Promise<Handouts> {
  const path = join(folder, "handouts.json");
  const write = inTurn();
  const read = (value: unknown) => (isRecord(value) && Array.isArray(value.shown) ? value : null);
  const kept = record(await readOrSetAside(path, read, "phones keep the handouts that they have had"));
  let shown = cleanList(kept.shown, SHOWN_MAX, (one) => {
    const { at, campaign: of } = record(one);
    return readHandout(one, isNumber(at) ? at : 0, text(of, ID_MAX));
  });
  let revoked = cleanList(kept.revoked, REVOKED_MAX, (id) => idOf(id) || null);

  const keep = () => write(() => writeWhole(path, JSON.stringify({ shown, revoked })));

  const takeBack = (isOver: (one: Kept) => boolean) => {
    revoked = [...new Set([...revoked, ...shown.filter(isOver).map(({ id }) => id)])].slice(-REVOKED_MAX);
    shown = shown.filter((one) => !isOver(one));
  };

  let onTable: MessageOf<"handout:show"> | null = null;
  const follow = (msg: BusMessage) => {
    if (msg.t === "handout:show" && (msg.to === "table" || msg.to === "both")) {
      const { _mid, quiet, ...shownNow } = msg;
      if (!quiet || onTable?.id === msg.id) onTable = shownNow;
    } else if (msg.t === "handout:clear" || (msg.t === "handout:revoke" && msg.id === onTable?.id)) onTable = null;
  };

  return {
    onTable: () => onTable,

    hear: async (msg) => {
      follow(msg);
      if (msg.t === "handout:show") {
        const handout = readHandout(msg, now(), campaign());
        if (!handout) return;
        shown = [...shown.filter(({ id }) => id !== handout.id), handout].slice(-SHOWN_MAX);
        revoked = revoked.filter((id) => id !== handout.id);
      } else if (msg.t === "handout:revoke") {
        const id = idOf(msg.id);
        if (!id) return;
        takeBack((one) => one.id === id);
        if (!revoked.includes(id)) revoked = [...revoked, id].slice(-REVOKED_MAX);
      } else if (msg.t !== "handout:clear") return;
      else if (msg.to === "table") shown = shown.filter(({ to }) => to !== "table");
      else takeBack((one) => one.campaign === campaign());
      await keep();
    },

    list: (characters) => {
      const isFor = ({ to, char, chars }: Kept) =>
        characters === null ||
        to === "phones" ||
        to === "both" ||
        (to === "char" && characters.includes(char ?? "")) ||
        (to === "chars" && characters.some((id) => chars?.includes(id)));
      const handouts = shown.filter((one) => one.campaign === campaign() && isFor(one));
      return {
        campaign: campaign(),
        // Who else has one is not for players to know.
        handouts: handouts.map(({ campaign: _, ...one }) => {
          const { to, char, chars, ...words } = one;
          return characters === null ? one : words;
        }),
        revoked,
      };
    },
  };
}
