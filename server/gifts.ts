// What the DM gives and takes, and what players hand to each other. The stored sheets change first, whole or not at all, and
// only then do the phones hear of it: a phone that is off finds it when it comes back.
import { COIN_MAX } from "../src/character/gear";
import type { CharacterRecord } from "../src/character/types";
import type { TransferReply, TransferRequest, TransferTarget } from "../src/core/bus/answers";
import { isRequestId } from "../src/core/bus/messages";
import type { GrantedItem, ItemGrant } from "../src/core/bus/types";
import { COIN_KINDS } from "../src/core/coins";
import { isRecord, number, record, text, whole } from "../src/core/read";
import { applyGift, barrier, coinsOf, type Gift } from "../src/gear/gift";
import { planTransfer, type Transfer } from "../src/gear/transfer";
import { type Answer, type Characters, refuse } from "./characters";
import type { Post } from "./post";

/** Gifts that a character remembers, and answers that the table does. */
const GRANTS_KEPT = 50;
const REPLIES_KEPT = 500;

const NOT_YOURS = refuse(403, "forbidden", "that character is not yours");
const NOT_AT_TABLE = refuse(404, "missing", "nobody at the table plays that character");
const UNREADABLE = refuse(400, "invalid", "the table could not read that");

/** Ends a change that was made before. */
const KNOWN = refuse(409, "known", "this was done already");

export interface Gifts {
  /** To whom the players of a device can give something: whoever others play. */
  targets: (device: string) => TransferTarget[];
  /** Moves things or coins between two characters for the giver's device. The same request again moves nothing more. */
  transfer: (body: unknown, device: string) => Promise<Answer<TransferReply>>;
  /** Gives something for the DM, or takes it back; the same `gid` again changes nothing. */
  give: (body: unknown) => Promise<Answer<object>>;
}

type Stored = CharacterRecord & Record<string, unknown>;

const isNoted = ({ _grants }: Stored, gid: string) => Array.isArray(_grants) && _grants.includes(gid);

/** Does to a stored record what a gift says, and notes it there, so that a phone does not do it again. */
function put(c: Stored, gift: Gift, gid: string): void {
  applyGift(c, gift);
  c._grants = [...(Array.isArray(c._grants) ? c._grants : []), gid].slice(-GRANTS_KEPT);
}

/** What the DM gives, built from anything; null when there is nothing in it. */
function readGift(body: Readonly<Record<string, unknown>>): Gift | null {
  const item = isRecord(body.item) && text(body.item.name, 200).trim() ? (body.item as GrantedItem) : undefined;
  const coins = coinsOf({ from: "dm", coins: record(body.coins) as Gift["coins"] });
  if (!item && Object.keys(coins).length === 0) return null;
  return {
    from: "dm",
    ...(item && { item, qty: whole(body.qty, -9999, 9999, 1) || 1 }),
    ...(item && body.custom === true && { custom: true }),
    ...(body.note ? { note: text(body.note, 200) } : {}),
    ...(Object.keys(coins).length > 0 && { coins }),
  };
}

/** Why a character cannot take a gift, in words for the DM; null when it can. */
function objection(c: Stored, gift: Gift): string | null {
  const who = c.name || "this character";
  const why = barrier(c, gift);
  if (why) return why === "full" ? `there is no room in the pack of ${who}` : `${who} does not have it any more`;
  const coins = coinsOf(gift);
  const purse = record(c.coins);
  const after = COIN_KINDS.map((kind) => number(purse[kind], 0, COIN_MAX, 0) + (coins[kind] ?? 0));
  if (after.some((count) => count < 0)) return `${who} does not have these coins`;
  return after.some((count) => count > COIN_MAX) ? `there is no room in the purse of ${who}` : null;
}

export function openGifts(characters: Characters, tell: Post["tell"]): Gifts {
  const replies = new Map<string, TransferReply>(); // by the gift's id on the giver's side

  const announce = (grant: ItemGrant) => {
    tell({ t: "item:grant", ...grant }, ({ guest }) => guest.device === characters.holder(grant.to));
    tell({ t: "char:saved", id: grant.to, rev: grant.rev ?? 0 }, ({ guest }) => guest.role === "dm");
  };

  return {
    targets: (own) =>
      characters
        .all()
        .filter(({ device }) => device !== null && device !== own)
        .map(({ id, name }) => ({ id, name: name || id })),

    transfer: async (body, device) => {
      const asked = record(body);
      const { id, from, to } = asked;
      if (!isRequestId(id) || typeof from !== "string" || typeof to !== "string") return UNREADABLE;
      if (characters.holder(from) !== device) return NOT_YOURS;
      const holder = characters.holder(to);
      if (holder === null || holder === device) return NOT_AT_TABLE;
      const [gave, got] = [`${id}:gave`, `${id}:got`];
      let plan: Transfer | undefined;
      const done = await characters.changeBoth([from, to], (data, other) => {
        const [giver, taker] = [data as Stored, other as Stored];
        if (isNoted(giver, gave)) return KNOWN;
        const planned = planTransfer(giver, taker, asked as unknown as TransferRequest);
        if (!planned.ok) return refuse(409, "refused", planned.error);
        plan = planned;
        put(giver, plan.given, gave);
        put(taker, plan.taken, got);
        return undefined;
      });
      if (done === KNOWN) return { ok: true, ...replies.get(gave) };
      if (!done.ok || !plan) return done.ok ? UNREADABLE : done;
      const [rev, otherRev] = done.revs;
      const grant: ItemGrant = { to: from, gid: gave, rev, ...plan.given };
      replies.set(gave, { grant });
      const oldest = replies.keys().next();
      if (replies.size > REPLIES_KEPT && !oldest.done) replies.delete(oldest.value);
      announce(grant);
      announce({ to, gid: got, rev: otherRev, ...plan.taken });
      return { ok: true, grant };
    },

    give: async (body) => {
      const asked = record(body);
      const to = text(asked.to, 200);
      const gid = text(asked.gid, 80);
      const gift = readGift(asked);
      if (!gid || !gift) return UNREADABLE;
      const done = await characters.change(to, (data) => {
        const c = data as Stored;
        if (isNoted(c, gid)) return KNOWN;
        const why = objection(c, gift);
        if (why) return refuse(409, "refused", why);
        put(c, gift, gid);
        return undefined;
      });
      if (done === KNOWN) return { ok: true };
      if (!done.ok) return done;
      announce({ to, gid, rev: done.rev, ...gift });
      return { ok: true };
    },
  };
}
