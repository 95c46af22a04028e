import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { expect, it } from "vitest";
import { openUploads } from "./uploads";

it("gives no upload the address of a picture that the site has", async () => {
  const folder = await mkdtemp(join(tmpdir(), "kestrelon-uploads-"));
  const pages = join(folder, "pages");
  await mkdir(join(pages, "assets/maps"), { recursive: true });
  await writeFile(join(pages, "assets/maps/temple.webp"), "the site's");
  const uploads = await openUploads(join(folder, "table"), pages);
  const send = (name: string) => {
    const body = Readable.from(["the table's"]) as IncomingMessage;
    return uploads.take({ name, pack: "maps", kind: "map-image" }, body);
  };
  expect(await send("temple.webp")).toMatchObject({ asset: { path: "assets/maps/temple-2.webp" } });
  expect(await send("cave.webp")).toMatchObject({ asset: { path: "assets/maps/cave.webp" } });
  await rm(folder, { recursive: true });
});
