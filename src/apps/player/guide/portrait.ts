// The character's picture.
import { MAX_PORTRAIT } from "../../../character/file";
import { chooseFile } from "../../../link/native";
import { edit, noteOpen } from "../app/edit";
import { toast } from "../app/sheets";

/** Side of the stored picture, in pixels. */
const SIDE = 256;

/** Asks for a picture and keeps it with the open character, cut square and small; says itself why it could not. */
export async function pickPortrait(): Promise<void> {
  const isSame = noteOpen();
  const file = await chooseFile("image/*");
  if (!file) return;
  const made = await portraitOf(file);
  if (!isSame()) return;
  if (!made.ok) return toast(made.error, "bad");
  const kept = edit((c) => {
    c.portrait = made.data;
  });
  if (kept) toast("picture set");
}

type Portrait = { ok: true; data: string } | { ok: false; error: string };

async function portraitOf(file: File): Promise<Portrait> {
  const refused = (error: string): Portrait => ({ ok: false, error });
  const bytes = await file.arrayBuffer().catch(() => null); // a file that has gone, or that may not be read
  if (!bytes) return refused("could not read that file");
  const address = URL.createObjectURL(new Blob([bytes], { type: file.type }));
  try {
    const picture = new Image();
    picture.src = address;
    const isRead = await picture.decode().then(
      () => true,
      () => false,
    );
    if (!isRead || !picture.naturalWidth) return refused("that file is not an image the app can read");
    const data = squareOf(picture);
    if (!data) return refused("could not process that picture");
    if (data.length > MAX_PORTRAIT) return refused("that picture is too large even after resizing");
    return { ok: true, data };
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** The middle square of a picture as a JPEG data URL; null where this device cannot make one. */
function squareOf(picture: HTMLImageElement): string | null {
  const { naturalWidth: width, naturalHeight: height } = picture;
  const side = Math.min(width, height);
  const canvas = document.createElement("canvas");
  canvas.width = SIDE;
  canvas.height = SIDE;
  const brush = canvas.getContext("2d");
  if (!brush) return null;
  try {
    brush.drawImage(picture, (width - side) / 2, (height - side) / 2, side, side, 0, 0, SIDE, SIDE);
    const data = canvas.toDataURL("image/jpeg", 0.8);
    return data.startsWith("data:image/jpeg") ? data : null;
  } catch {
    return null; // the browser ran out of memory for it
  }
}
