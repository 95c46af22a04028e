// The battle map under everything else: a picture or a looping video, and the props laid on it.
import type { BoardMap, Geo } from "../core/board/types";
import { gridToPx } from "../core/geo";
import { getPicture, loadedPicture } from "./maplayer/pictures";
import { drawShown, type MapRect, placeElement, rectOf, type Size } from "./maplayer/place";
import { createMapVideo } from "./maplayer/video";

export type { MapRect } from "./maplayer/place";

/** How one board view shows its map. */
export interface MapLayerOptions {
  video?: HTMLVideoElement | null; // plays a video behind the canvases; without it its frames are drawn into the canvas
  video2?: HTMLVideoElement | null; // its twin in the same place, for a loop without a seam
  onDirty?: () => void; // the map must be painted again; may run inside `setMap`, and more than once
}

/** One board view's map. What fails to load is left out, and the next `setMap` tries it again. */
export interface MapLayer {
  setMap: (map: BoardMap | null) => void; // the same video plays on
  layout: (geo: Geo) => void; // puts the page's video elements in place
  draw: (ctx: CanvasRenderingContext2D, geo: Geo) => void; // picture or frame, then the props
  baseRect: (geo: Geo) => MapRect | null; // as cropped and turned; null without a picture
  baseNat: () => Size | null; // the file's own size; null until it is known
  propAspect: (path: string) => number; // width by height; 1 until it is known
  hasMap: () => boolean; // false also when the picture failed and there are no props
  isLiveVideo: () => boolean; // a video is drawn into the canvas: paint on
  getMap: () => BoardMap | null; // as it was set
  settled: () => boolean; // all of it is loaded and playing, or there is none
  dispose: () => void; // stops a video and frees it
}

const hasPixels = (image: HTMLImageElement | null): image is HTMLImageElement => !!image && image.naturalWidth > 0;

function drawProps(ctx: CanvasRenderingContext2D, { props }: BoardMap, geo: Geo): void {
  for (const prop of props) {
    const image = loadedPicture(prop.path);
    if (!image) continue;
    const { x, y } = gridToPx(geo, prop.gx, prop.gy);
    const w = prop.wCells * geo.cell;
    const h = (w * image.naturalHeight) / image.naturalWidth;
    ctx.save();
    ctx.translate(x, y);
    ctx.rotate((prop.rot * Math.PI) / 180);
    ctx.drawImage(image, -w / 2, -h / 2, w, h);
    ctx.restore();
  }
}

/** A view without a map yet. */
export function createMapLayer({ video, video2, onDirty = () => {} }: MapLayerOptions = {}): MapLayer {
  const film = createMapVideo({ video, video2, onDirty });
  let map: BoardMap | null = null;
  let picture: HTMLImageElement | null = null; // the base's, unless that is a video
  let hasPictureFailed = false;

  const isVideo = () => map?.base?.kind === "map-video";
  const baseNat = (): Size | null =>
    hasPixels(picture) ? { w: picture.naturalWidth, h: picture.naturalHeight } : film.size();
  const baseRect = (geo: Geo) => (map?.base ? rectOf(map.base, baseNat(), geo) : null);

  /** A picture that comes late counts only while it is still the map's. */
  const takePicture = (path: string) => {
    const image = getPicture(path);
    picture = image;
    getPicture(path, () => {
      if (picture === image) hasPictureFailed = !hasPixels(image);
      onDirty();
    });
  };

  const setMap = (next: BoardMap | null) => {
    map = next;
    picture = null;
    hasPictureFailed = false;
    const { base = null, props = [] } = next ?? {};
    if (base?.kind === "map-video") film.play(base.path);
    else film.stop();
    if (base && base.kind !== "map-video") takePicture(base.path);
    for (const prop of props) getPicture(prop.path, onDirty);
    onDirty();
  };

  const isBaseSettled = () => {
    if (isVideo()) return film.isPlaying();
    return !map?.base || (!hasPictureFailed && hasPixels(picture) && picture.complete);
  };

  return {
    setMap,
    layout: (geo) => {
      const base = map?.base;
      if (base) film.place((el) => placeElement(el, base, rectOf(base, baseNat(), geo)));
    },
    draw: (ctx, geo) => {
      if (!map) return;
      const rect = baseRect(geo);
      const size = baseNat();
      const source = hasPixels(picture) ? picture : film.frame();
      if (map.base && rect && size && source) drawShown(ctx, source, size, map.base, rect);
      drawProps(ctx, map, geo);
    },
    baseRect,
    baseNat,
    propAspect: (path) => {
      const image = loadedPicture(path);
      return image ? image.naturalWidth / image.naturalHeight : 1;
    },
    hasMap: () => {
      const hasFailed = isVideo() ? film.hasFailed() : hasPictureFailed;
      return map !== null && (!map.base || !hasFailed || map.props.length > 0);
    },
    isLiveVideo: film.isDrawn,
    getMap: () => map,
    settled: () => map === null || (isBaseSettled() && map.props.every((prop) => loadedPicture(prop.path) !== null)),
    dispose: film.stop,
  };
}
