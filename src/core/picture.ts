// Decoding pictures, which may have 50 million pixels: that must not hold up the page.

/** A decoded picture. */
export interface Picture {
  src: ImageBitmap | HTMLImageElement; // to draw from
  w: number; // its own pixels
  h: number;
}

/**
 * Decodes a picture's file, so many pixels wide if that is given and the platform can. Fails for one that cannot be shown.
 * There is no height to give: a browser would squash a photo that asks to be turned.
 */
export async function decodePicture(file: Blob, width?: number): Promise<Picture> {
  try {
    // Decoded beside the page, once and for all. An element's picture is decoded when a frame first needs it, and holds it up.
    const src = await createImageBitmap(file, width ? { resizeWidth: width, resizeQuality: "high" } : undefined);
    return { src, w: src.width, h: src.height };
  } catch {
    // A web view that cannot do this, or a kind of picture.
    const src = new Image();
    src.src = URL.createObjectURL(file);
    await src.decode().finally(() => URL.revokeObjectURL(src.src));
    return { src, w: src.naturalWidth, h: src.naturalHeight };
  }
}

/** Gives a picture's memory back. */
export function closePicture(picture: Picture | null | undefined): void {
  if (picture && "close" in picture.src) picture.src.close();
}
