// The pictures of all maps in this window. A picture is fetched once and stays for the page's life.

interface Picture {
  image: HTMLImageElement; // without pixels until it is there
  done: boolean; // loaded or failed
  waiting: (() => void)[]; // to be told when it is done
}

const pictures = new Map<string, Picture>();

/** A file's path as an address. Half characters, which no address can hold, become a mark. */
export const addressOf = (path: string) => encodeURI(path.replace(/\p{Cs}/gu, "\ufffd"));

/**
 * The picture of that path, which loads if it must. `onDone` also hears of a failure, where the image has no pixels; it runs
 * at once for a picture that is there.
 */
export function getPicture(path: string, onDone?: () => void): HTMLImageElement {
  const picture = pictures.get(path) ?? load(path);
  if (onDone && picture.done) onDone();
  else if (onDone) picture.waiting.push(onDone);
  return picture.image;
}

/** The picture of that path if it has loaded. */
export function loadedPicture(path: string): HTMLImageElement | null {
  const picture = pictures.get(path);
  return picture?.done && picture.image.naturalWidth > 0 ? picture.image : null;
}

function load(path: string): Picture {
  const picture: Picture = { image: new Image(), done: false, waiting: [] };
  const finish = () => {
    picture.done = true;
    for (const tell of picture.waiting.splice(0)) tell();
  };
  picture.image.onload = finish;
  picture.image.onerror = () => {
    console.warn("map asset failed to load:", path);
    // Whoever asks next tries it again.
    if (pictures.get(path) === picture) pictures.delete(path);
    finish();
  };
  pictures.set(path, picture);
  picture.image.src = addressOf(path);
  return picture;
}
