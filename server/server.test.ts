import { createHash } from "node:crypto";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Hook } from "./hook";
import { startServer, type TableServer } from "./server";

let folder: string;
let table: TableServer;
let hook: Hook = () => undefined;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "table-"));
  await mkdir(join(folder, "pages", "js"), { recursive: true });
  await writeFile(join(folder, "secret.txt"), "outside");
  await writeFile(join(folder, "pages", ".hidden"), "outside");
  await writeFile(join(folder, "pages", "index.html"), "<title>Player</title>");
  await writeFile(join(folder, "pages", "js", "app.js"), "let a = 1;\n".repeat(500));
  table = await startServer({
    port: 0,
    dataDir: join(folder, "table"),
    pages: join(folder, "pages"),
    hook: (seen) => hook(seen),
  });
});

afterAll(async () => {
  await table.close();
  await rm(folder, { recursive: true });
});

/** A GET of exactly this path: fetch would tidy it first. */
const rawGet = (path: string) =>
  new Promise<string>((resolve, reject) => {
    const { port } = table;
    get({ port, path, host: "127.0.0.1" }, (answer) => {
      let text = "";
      answer.on("data", (part) => {
        text += part;
      });
      answer.on("end", () => resolve(text));
    }).on("error", reject);
  });

test("serves a page compressed, and an unchanged one as a short answer", async () => {
  const first = await fetch(`${table.url}/js/app.js`, { headers: { "Accept-Encoding": "gzip" } });
  expect(first.headers.get("Content-Type")).toContain("javascript");
  expect(Number(first.headers.get("Content-Length"))).toBeLessThan(200);
  expect(await first.text()).toHaveLength(5500);
  const tag = first.headers.get("ETag") ?? "";
  const again = await fetch(`${table.url}/js/app.js`, { headers: { "If-None-Match": tag } });
  expect([again.status, await again.text()]).toEqual([304, ""]);
  await writeFile(join(folder, "pages", "js", "app.js"), "let b = 2;\n");
  const changed = await fetch(`${table.url}/js/app.js`, { headers: { "If-None-Match": tag } });
  expect(await changed.text()).toBe("let b = 2;\n");
});

test("browsers keep the code of a version, and ask again for what a build may change", async () => {
  const code = join("code", "1f0c2a77d9", "js");
  await mkdir(join(folder, "pages", code), { recursive: true });
  await writeFile(join(folder, "pages", code, "main.js"), "let a = 1;");
  const kept = async (path: string) => (await fetch(`${table.url}/${path}`)).headers.get("Cache-Control");
  expect([await kept(`${code}/main.js`), await kept("js/app.js")]).toEqual(["max-age=604800, immutable", "no-cache"]);
});

test.each([
  ["bytes=2-4", 206, "234", "bytes 2-4/10"],
  ["bytes=7-", 206, "789", "bytes 7-9/10"],
  ["bytes=-2", 206, "89", "bytes 8-9/10"],
  ["bytes=5-99", 206, "56789", "bytes 5-9/10"],
  ["bytes=10-", 416, "", "bytes */10"],
  ["bytes=1-2,4-5", 200, "0123456789", null],
])("answers a video's %s with %i", async (Range, status, body, part) => {
  await writeFile(join(folder, "pages", "storm.webm"), "0123456789");
  const answer = await fetch(`${table.url}/storm.webm`, { headers: { Range } });
  expect([answer.status, await answer.text(), answer.headers.get("Content-Range")]).toEqual([status, body, part]);
});

test.each([
  "/../secret.txt",
  "/js/../../secret.txt",
  "/%2e%2e/secret.txt",
  "/..%2fsecret.txt",
  "/..%5csecret.txt",
  "//secret.txt",
  "/.hidden",
  "/data/../secret.txt",
  "/%",
])("%s reaches nothing outside the pages", async (path) => {
  expect(await rawGet(path)).not.toContain("outside");
});

test("an address with a key lets the browser in, and takes the key off the address", async () => {
  const arrival = await fetch(`${table.url}/?key=${table.playerKey}&perf=1`, { redirect: "manual" });
  expect(arrival.headers.get("Location")).toBe("/?perf=1#jw-joined");
  const pass = (arrival.headers.get("Set-Cookie") ?? "").split(";")[0] ?? "";
  const who = async (cookie: string) =>
    (await fetch(`${table.url}/api/whoami`, { headers: { Cookie: cookie } })).json();
  expect(await who(pass)).toEqual({ role: "player" });
  expect(await who(`${pass}x`)).toEqual({});
  expect(await who("")).toEqual({});
});

test("the DM's windows, and nobody else's, hear by which address phones join", async () => {
  const ask = async (key: string) => {
    const arrival = await fetch(`${table.url}/?key=${key}`, { redirect: "manual" });
    const answer = await fetch(`${table.url}/api/way-in`, {
      headers: { Cookie: arrival.headers.get("Set-Cookie") ?? "" },
    });
    return [answer.status, (await answer.json()).addresses];
  };
  expect([await ask(table.dmKey), await ask(table.playerKey)]).toEqual([
    [200, [`${table.url}/?key=${table.playerKey}`]],
    [403, undefined],
  ]);
});

test("ten different wrong keys pause joining with others, and the right one still opens", async () => {
  const own = await startServer({ port: 0, dataDir: join(folder, "locked"), pages: folder });
  const ask = (key: string) => fetch(`${own.url}/api/whoami?key=${key}`);
  for (let n = 0; n < 20; n++) expect((await ask("same")).status).toBe(403);
  for (let n = 0; n < 9; n++) await ask(`wrong${n}`);
  expect(await (await ask("another")).json()).toEqual({ locked: true });
  expect(await (await ask(own.playerKey)).json()).toEqual({ role: "player" });
  await own.close();
  const kept = JSON.parse(await readFile(join(folder, "locked", "keys.json"), "utf8"));
  expect(kept.dm).toBe(own.dmKey);
});

test("a hook can refuse a request, and lose it or its answer", async () => {
  const seen: string[] = [];
  const ask = () => fetch(`${table.url}/api/whoami`);
  hook = ({ path }) => {
    seen.push(path);
    return { refuse: { status: 503 } };
  };
  expect((await ask()).status).toBe(503);
  hook = () => ({ lose: "request" });
  await expect(ask()).rejects.toThrow();
  hook = () => ({ lose: "answer" });
  await expect(ask()).rejects.toThrow();
  hook = () => undefined;
  expect((await ask()).status).toBe(200);
  expect(seen).toEqual(["/api/whoami"]);
});

test("a table's folder serves one table at a time", async () => {
  const again = () => startServer({ port: 0, dataDir: join(folder, "table"), pages: folder });
  await expect(again()).rejects.toThrow("open already");
});

test.skipIf(process.platform === "win32")("names a folder in which nothing can be written", async () => {
  const dataDir = "/sys/kestrelon"; // where not even an administrator may
  await expect(startServer({ port: 0, dataDir, pages: folder })).rejects.toThrow(`in its folder ${dataDir}`);
});

test("a page runs no script but its own", async () => {
  const script = `<script>let a = "'";\n</script>`;
  await writeFile(join(folder, "pages", "connect.html"), script);
  const policyOf = async (page: string) =>
    (await fetch(`${table.url}/${page}`)).headers.get("Content-Security-Policy") ?? "";
  const digest = createHash("sha256").update(`let a = "'";\n`).digest("base64");
  expect(await policyOf("connect.html")).toContain(`script-src 'self' 'sha256-${digest}';`);
  expect(await policyOf("index.html")).toContain("connect-src 'self' data: blob:;");
});

test("a browser with both passes is the DM on the DM's pages, and a player on all others", async () => {
  await writeFile(join(folder, "pages", "cockpit.html"), "<title>DM</title>");
  const cookies = new Map<string, string>();
  const ask = async (path: string, page = "/") => {
    const headers = { Cookie: [...cookies].map((one) => one.join("=")).join("; "), Referer: `${table.url}${page}` };
    const answer = await fetch(`${table.url}${path}`, { headers, redirect: "manual" });
    for (const line of answer.headers.getSetCookie()) {
      const [, name = "", value = ""] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
      cookies.set(name, value);
    }
    return answer.text();
  };
  const role = async (page: string) => JSON.parse(await ask("/api/whoami", page)).role;
  await ask(`/index.html?key=${table.dmKey}`);
  expect([await role("/"), await role("/index.html")]).toEqual(["dm", "dm"]);
  await ask(`/?key=${table.playerKey}`);
  expect([await role("/"), await role("/index.html"), await role("/table.html?x=1")]).toEqual(["player", "dm", "dm"]);
  expect([await ask("/"), await ask("/index.html")]).toEqual(["<title>Player</title>", "<title>DM</title>"]);
  cookies.delete("kestrelon_dm");
  expect([await ask("/index.html"), await role("/index.html")]).toEqual(["<title>Player</title>", "player"]);
  expect(await (await fetch(`${table.url}/assets/manifest.json`)).text()).not.toContain("assets");
});
