// Pictures, videos and packs.
import type { Hono } from "hono";
import type { Table } from "../api";
import { bodyOf } from "../bytes";
import { type Env, fieldsOf, forDm, json, upTo } from "./answers";

export function addPictures(api: Hono<Env>, table: Table): void {
  const { post, uploads, packs } = table;

  api.post("/api/upload", forDm, async (c) => {
    const { name = "", pack = "", kind = "", probe } = c.req.query();
    const objection = uploads.objection({ name, pack });
    if (objection !== null) {
      c.header("Connection", "close"); // the file may be large: nobody reads it
      return c.json({ error: objection }, 400);
    }
    if (probe === "1") return c.json({ ok: true });
    const taken = await uploads.take({ name, pack, kind }, c.env.incoming);
    if (!taken.ok) return c.json({ error: taken.error }, taken.status);
    post.tell({ t: "assets:updated", path: taken.asset.path });
    return c.json(taken);
  });

  api.post("/api/delete-asset", upTo(1), forDm, async (c) => {
    const { path } = await fieldsOf(c);
    if (!(await uploads.remove(path))) return c.json({ error: "only uploaded files can be deleted" }, 404);
    post.tell({ t: "assets:updated", removed: String(path) });
    return c.json({ ok: true });
  });

  api.get("/api/packs", async (c) => {
    const id = c.req.query("id");
    if (id === undefined) return c.json({ packs: await packs.list() });
    const pack = await packs.read(id);
    return pack ? json(bodyOf([pack])) : c.json({ error: "the table has no such pack" }, 404);
  });
}
