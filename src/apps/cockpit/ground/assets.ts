// The pictures and videos that the table server has, and new ones for it.
import type { MapBase } from "../../../core/board/types";
import { uploadFile } from "../../../core/bus/upload";
import type { Outcome } from "../../../core/outcome";
import { asText, isRecord, record } from "../../../core/read";
import { SAMPLE_FOLDER, type SampleEntry } from "../../../core/samplemaps";

/** A file of the table's asset bank. */
export interface Asset {
  path: string; // under "assets/"
  name: string; // as shown
  kind: string; // "map-image", "map-video", …
  w: number; // pixels, 0 when not known
  h: number; // likewise
  thumb?: string; // a small picture of it, likewise under "assets/"
  squares?: Pick<MapBase, "gx" | "gy" | "cellsAcross">; // where they are known
}

/** A map that comes with the suite, with the squares that are drawn on it. */
export function sampleAsset({ name, file, thumb, w, h, cellPx, offsetX = 0, offsetY = 0 }: SampleEntry): Asset {
  const squares = { gx: -offsetX / cellPx || 0, gy: -offsetY / cellPx || 0, cellsAcross: w / cellPx };
  return { path: SAMPLE_FOLDER + file, name, kind: "map-image", w, h, thumb: SAMPLE_FOLDER + thumb, squares };
}

/** Everything that the table has and that is still in use, the newest first. */
export async function readAssets(): Promise<Outcome<{ assets: Asset[] }>> {
  try {
    const answer = await fetch("/assets/manifest.json", { cache: "no-store" });
    const { assets } = record(answer.ok ? await answer.json() : null);
    if (!Array.isArray(assets)) return { ok: false, error: `the table answered ${answer.status}` };
    return {
      ok: true,
      assets: assets
        .filter((one) => isRecord(one) && !one.superseded)
        .map(readAsset)
        .reverse(),
    };
  } catch {
    return { ok: false, error: "the table could not be reached" };
  }
}

function readAsset(raw: unknown): Asset {
  const { path, name, id, kind, w, h } = record(raw);
  const file = asText(path);
  const words = asText(name || id) || (file.split("/").at(-1) ?? "");
  return { path: file, name: words, kind: asText(kind), w: Number(w) || 0, h: Number(h) || 0 };
}

/** A picture's or video's width by its height; null when this device cannot show it. */
export function ratioOf(path: string): Promise<number | null> {
  return new Promise((settle) => {
    const fail = () => settle(null);
    if (/\.(?:webm|mp4)$/i.test(path)) {
      const film = document.createElement("video");
      film.addEventListener("loadedmetadata", () => settle(film.videoWidth / film.videoHeight || null));
      film.addEventListener("error", fail);
      film.src = `/${path}`;
    } else {
      const picture = new Image();
      picture.addEventListener("load", () => settle(picture.naturalWidth / picture.naturalHeight || null));
      picture.addEventListener("error", fail);
      picture.src = `/${path}`;
    }
  });
}

/** Lets the DM pick a file of this device and sends it to the table; null when none was picked. */
export function pickUpload(
  kind: "map" | "auto",
  accept: string,
  onProgress: (share: number) => void,
): Promise<Outcome<{ asset: Asset }> | null> {
  const chooser = document.createElement("input");
  chooser.type = "file";
  chooser.accept = accept;
  return new Promise((settle) => {
    chooser.addEventListener("cancel", () => settle(null));
    chooser.addEventListener("change", async () => {
      const [file] = chooser.files ?? [];
      if (!file) return settle(null);
      try {
        const { path, w, h, kind: found } = await uploadFile(file, { kind, onProgress });
        const name = file.name.replace(/\.\w+$/, "").replace(/[_-]+/g, " ");
        settle({ ok: true, asset: { path, name, kind: asText(found), w: Number(w) || 0, h: Number(h) || 0 } });
      } catch (failure) {
        settle({ ok: false, error: failure instanceof Error ? failure.message : asText(failure) });
      }
    });
    chooser.click();
  });
}
