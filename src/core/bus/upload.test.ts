import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deleteAsset, fileExt, humanSize, UPLOAD_MAX, uploadFile } from "./upload";

const urls: string[] = [];
let probe: () => Response;
let answer: [status: number, body: string] | "cut" = [200, ""];

/** As much of the browser's request as the upload uses. */
class FakeRequest {
  upload: { onprogress?: (event: object) => void } = {};
  status = 0;
  responseText = "";
  onload?: () => void;
  onerror?: () => void;
  open(_: string, url: string) {
    urls.push(url);
  }
  setRequestHeader() {}
  send() {
    this.upload.onprogress?.({ lengthComputable: true, loaded: 5, total: 0 });
    if (answer === "cut") return this.onerror?.();
    [this.status, this.responseText] = answer;
    this.onload?.();
  }
}

const file = (name: string, size = 10) => ({ name, size }) as File;
const asset = { path: "assets/uploads/a.png", size: 10 };

beforeEach(() => {
  urls.length = 0;
  probe = () => Response.json({ ok: true });
  answer = [200, JSON.stringify({ ok: true, asset })];
  vi.stubGlobal("XMLHttpRequest", FakeRequest);
  vi.stubGlobal("fetch", async (url: string) => {
    urls.push(url);
    return probe();
  });
});
afterEach(() => vi.unstubAllGlobals());

test("reads extensions and sizes", () => {
  const names = ["A.PNG", "a.png.txt", "png", "a."];
  expect(names.map(fileExt)).toEqual(["png", "txt", "", ""]);
  const sizes = [0, 1023, 1536, UPLOAD_MAX, 1024 ** 3, "none"];
  expect(sizes.map(humanSize)).toEqual(["0 B", "1023 B", "2 KB", "250.0 MB", "1.00 GB", "0 B"]);
});

test.each([
  [file("a.txt", 0), "unsupported file type — allowed: png, jpg, jpeg, webp, gif, webm, mp4"],
  [file("a.png", UPLOAD_MAX + 1), "too large (250.0 MB) — the limit is 250.0 MB"],
  [file("a.png", 0), "empty file"],
])("refuses a bad file without a request", async (bad, why) => {
  await expect(uploadFile(bad)).rejects.toThrow(why);
  expect(urls).toEqual([]);
});

test.each([
  ["a.jpg", { kind: "map", pack: "world map" }, "name=a.jpg&pack=world%20map&kind=map-image"],
  ["a.webm", { kind: "map" }, "name=a.webm&kind=map-video"],
  ["a&b.png", { kind: "auto" }, "name=a%26b.png"],
  ["a.png", { kind: "prop-image" }, "name=a.png&kind=prop-image"],
] as const)("asks first, then sends %s", async (name, opts, query) => {
  const onProgress = vi.fn();
  expect(await uploadFile(file(name, UPLOAD_MAX), { ...opts, onProgress })).toEqual(asset);
  expect(urls).toEqual([`/api/upload?${query}&probe=1`, `/api/upload?${query}`]);
  expect(onProgress).toHaveBeenCalledWith(5, 5, 0);
});

test("tells each refusal in words", async () => {
  const upload = () => uploadFile(file("a.png"));
  probe = () => Response.json({ error: "a player's" }, { status: 403 });
  await expect(upload()).rejects.toThrow("uploads need the DM key (a player's)");
  probe = () => new Response("<html>", { status: 502 });
  await expect(upload()).rejects.toThrow("HTTP 502");
  expect(urls).toHaveLength(2);
  probe = () => Response.json({ error: "empty upload" }, { status: 400 });
  expect(await upload()).toEqual(asset);
  answer = "cut";
  await expect(upload()).rejects.toThrow("the upload was cut off before it finished");
  answer = [404, ""];
  await expect(upload()).rejects.toThrow("this server has no /api/upload — ");
  probe = () => {
    throw new TypeError("Failed to fetch");
  };
  await expect(upload()).rejects.toThrow("network error — ");
  probe = () => Response.json({ error: "not yours" }, { status: 404 });
  await expect(deleteAsset("assets/a.png")).rejects.toThrow("not yours");
});
