// Characters, who plays them, and what they are given.
import type { Hono } from "hono";
import type { Table } from "../api";
import { bodyOf } from "../bytes";
import { type Env, fieldsOf, forDm, json, refusal, upTo } from "./answers";

export function addCharacters(api: Hono<Env>, table: Table): void {
  const { relay, post, characters, people, gifts } = table;

  /** Whether a device only shows the board to everybody: nobody plays on it. */
  const isScreen = (device: string) => {
    const windows = [...relay.listeners()].filter(({ guest }) => guest.device === device);
    return windows.length > 0 && windows.every(({ isDisplay }) => isDisplay);
  };

  api.get("/api/characters", async (c) => {
    const id = c.req.query("id");
    const { device, role } = c.var.guest;
    if (id === undefined) return json(bodyOf([characters.listText(device, role === "dm")]));
    const found = await characters.read(id, role === "dm" ? null : device);
    return found.ok ? json(bodyOf([found.bytes()])) : refusal(c, found);
  });

  api.post("/api/characters", upTo(4), async (c) => {
    const { id, data, create } = await fieldsOf(c);
    const { device, role } = c.var.guest;
    const saved = await characters.save(id, data, device, create === true, role === "dm");
    if (!saved.ok) return refusal(c, saved);
    post.tell({ t: "char:saved", id: String(id), rev: saved.rev });
    return c.json(saved);
  });

  api.post("/api/claim-character", upTo(1), async (c) => {
    const claimed = await characters.claim((await fieldsOf(c)).id, c.var.guest.device);
    return claimed.ok ? c.json(claimed) : refusal(c, claimed);
  });

  api.post("/api/player-name", upTo(1), async (c) => {
    const isNamed = await people.rename(c.var.guest.device, (await fieldsOf(c)).name);
    return isNamed ? c.json({ ok: true }) : c.json({ error: "type a name first" }, 400);
  });

  /** The phones at the table, for the DM: their players' names, who is there, and their characters. */
  api.get("/api/players", forDm, (c) => {
    const all = people.list().map((one) => ({ ...one, characters: characters.heldBy(one.device) }));
    return c.json({ players: all.filter((one) => one.characters.length > 0 || !isScreen(one.device)) });
  });

  /** The DM hands a character to a phone of that list, or with `device` null to whoever claims it. */
  api.post("/api/assign-character", upTo(1), forDm, async (c) => {
    const { id, device } = await fieldsOf(c);
    const to = typeof device === "string" ? device : null;
    if (to !== null && !people.list().some((one) => one.device === to))
      return c.json({ error: "this phone is not at the table" }, 404);
    const given = await characters.assign(id, to);
    if (!given.ok) return refusal(c, given);
    const char = String(id);
    if (given.before !== to) {
      post.tell({ t: "char:moved", char }, ({ guest }) => guest.device === given.before);
      post.tell({ t: "char:assigned", char }, ({ guest }) => guest.device === to);
    }
    return c.json({ ok: true });
  });

  /** Takes a character off the table. */
  api.post("/api/remove-character", upTo(1), forDm, async (c) => {
    const removed = await characters.remove((await fieldsOf(c)).id);
    return removed.ok ? c.json(removed) : refusal(c, removed);
  });

  // ---- gifts

  api.post("/api/grant", upTo(1), forDm, async (c) => {
    const given = await gifts.give(await fieldsOf(c));
    return given.ok ? c.json(given) : refusal(c, given);
  });

  api.get("/api/transfer-targets", (c) => c.json({ targets: gifts.targets(c.var.guest.device) }));

  api.post("/api/transfer", upTo(1), async (c) => {
    const moved = await gifts.transfer(await fieldsOf(c), c.var.guest.device);
    return moved.ok ? c.json(moved) : refusal(c, moved);
  });
}
