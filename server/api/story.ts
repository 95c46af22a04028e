// What the party knows between two evenings: the campaign's texts, handouts and the world map. And whether it is recorded.
import type { Hono } from "hono";
import type { Table } from "../api";
import { bodyOf } from "../bytes";
import { searchShared } from "../search";
import { type Ask, type Env, fieldsOf, forDm, json, upTo } from "./answers";

const STALE = { error: "stale" };

export function addStory(api: Hono<Env>, table: Table): void {
  const { post, characters, campaign, handouts, recording, worldMap } = table;

  api.get("/api/campaign", forDm, (c) => c.json(campaign.read()));

  api.post("/api/campaign", upTo(16), forDm, async (c) => {
    const saved = await campaign.save(await fieldsOf(c));
    if (!saved) return c.json(STALE, 409);
    if (saved.isNews) post.tell({ t: "cc:shared", campaign: campaign.id() });
    return c.json({ ok: true, rev: saved.rev });
  });

  api.get("/api/campaign/shared", () => json(bodyOf([campaign.sharedText()])));

  api.post("/api/search", upTo(1), async (c) => c.json(searchShared(campaign.shared(), await fieldsOf(c))));

  api.get("/api/handouts/mine", (c) => {
    const { role, device } = c.var.guest;
    return c.json(handouts.list(role === "dm" ? null : characters.heldBy(device)));
  });

  // ---- the recording

  api.get("/api/recording/status", (c) => c.json(recording.status()));

  api.post("/api/recording", upTo(1), forDm, async (c) => {
    const told = await recording.set((await fieldsOf(c)).state);
    if (told === null) return c.json({ error: "there is no recording to change like that" }, 409);
    if (told) post.tell({ t: "cc:rec", ...told });
    return c.json({ ok: true, since: "", ...recording.status() });
  });

  // ---- the world map

  api.get("/api/worldmap", async (c) => {
    const isPlayers = c.var.guest.role !== "dm" || c.req.query("view") === "player";
    const found = worldMap.read(isPlayers);
    if (!found) return isPlayers ? c.json({ unavailable: true }) : c.json({ backups: await worldMap.backups() }, 409);
    const answer = json(bodyOf([found.bytes()]));
    answer.headers.set("X-Worldmap-Rev", found.rev);
    return answer;
  });

  /** Answers with the map's new revision, and tells every window of it, the writer's too. */
  const saved = (c: Ask, rev: string) => {
    post.tell({ t: "worldmap:updated", rev: Number(rev) });
    return c.json({ ok: true, rev: Number(rev) });
  };

  api.post("/api/worldmap", upTo(16), forDm, async (c) => {
    const rev = await worldMap.save(await fieldsOf(c));
    return rev === null ? c.json(STALE, 409) : saved(c, rev);
  });

  api.post("/api/worldmap-restore", upTo(1), forDm, async (c) => {
    const rev = await worldMap.restore((await fieldsOf(c)).name);
    return rev === null ? c.json({ error: "there is no such backup" }, 404) : saved(c, rev);
  });
}
