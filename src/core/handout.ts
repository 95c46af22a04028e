// The card that shows a handout from the DM: a title, a picture and a text to read aloud.
import { el, h } from "./elements";
import { clamp } from "./geo";
import { staysInside, text } from "./read";

/** What a card reads of a message or of a kept handout. Anything of another type is left out. */
export interface HandoutWords {
  id?: string; // kept on the card as `data-ho-id`, its first 40 characters
  title?: string; // its first 80 characters are shown
  text?: string; // its first 2000, with their line breaks
  img?: string | null; // shown only when `isHandoutImg` allows it
}

/** Over the board, which nobody can scroll; or over the whole phone, where the card scrolls. */
export type HandoutPlace = "ho-table" | "ho-phone";

/**
 * Whether a handout may show this picture: a PNG, JPEG, WebP or GIF under "assets/", without query, fragment, white space
 * or any way out of that folder, encoded or not. Whoever keeps handouts asks this too.
 */
export function isHandoutImg(path: unknown): path is string {
  if (typeof path !== "string" || !path.startsWith("assets/")) return false;
  if (!/^assets\/[^?#\s]+\.(?:png|jpe?g|webp|gif)$/i.test(path)) return false;
  return staysInside(path);
}

/** A new card, not yet in the page. Sets texts as text. */
export function handoutCard(msg: HandoutWords, cls: HandoutPlace): HTMLElement {
  const id = text(msg.id, 40);
  const title = text(msg.title, Number.POSITIVE_INFINITY);
  const words = text(msg.text, 2000);

  const heading = title && el("h2", "ho-title", title.slice(0, 80));
  const body = words && el("p", "ho-text", words);
  const picture = isHandoutImg(msg.img) && h("img", { class: "ho-img", src: msg.img, alt: "" }); // the title names it
  const isRow = cls.split(" ").includes("ho-table") && picture && body;
  const box = isRow
    ? h("div", { class: "ho-box ho-row" }, [picture, h("div", { class: "ho-words" }, [heading, body])])
    : h("div", { class: "ho-box" }, [heading, picture, body]);
  const label = title ? `Handout: ${title}` : "Handout";
  return h("div", { class: cls, role: "dialog", "aria-label": label, "data-ho-id": id || null }, [box]);
}

/** The sizes chosen for a card, in percent of the window's height. */
export interface HandoutFit {
  img: number | null; // greatest height of the picture; null without one
  text: number; // size of the text
  fits: boolean; // false: even the smallest sizes are too large
}

const IMG_VH = [60, 50, 40, 32] as const;
const TEXT_VH = [3.2, 2.9, 2.6, 2.3, 2.1, 1.9, 1.75, 1.6] as const;

/** The largest sizes that pass the test: the picture shrinks first, then the text. Only asks `fits`. */
export function fitSteps(fits: (img: number | null, text: number) => boolean, hasImg: boolean): HandoutFit {
  const pictures: readonly (number | null)[] = hasImg ? IMG_VH : [null];
  const smallest = pictures.at(-1) ?? null;
  const [large, ...smaller] = TEXT_VH;
  const steps = [...pictures.map((img) => ({ img, text: large })), ...smaller.map((text) => ({ img: smallest, text }))];
  const found = steps.find((step) => fits(step.img, step.text));
  return { ...(found ?? steps.at(-1)!), fits: !!found };
}

/** Fits a card that is in the page, and may do so again; null when the element is no card. */
export function fitHandout(el: Element): HandoutFit | null {
  const find = (name: string) => el.querySelector<HTMLElement>(`.${name}`);
  const box = find("ho-box");
  if (!box) return null;
  const [picture, words, title] = [find("ho-img"), find("ho-text"), find("ho-title")];

  const apply = (img: number | null, size: number) => {
    if (picture && img) picture.style.maxHeight = `${img}vh`;
    // On a phone that would be too small to read: its card scrolls instead.
    if (words) words.style.fontSize = `max(${size}vh, 0.875rem)`;
    if (title) title.style.fontSize = `max(${clamp(1.6 * size, 3, 5).toFixed(2)}vh, 1.125rem)`;
  };
  const fit = fitSteps((img, size) => {
    apply(img, size);
    return box.scrollHeight <= box.clientHeight + 1 && box.scrollWidth <= box.clientWidth + 1;
  }, !!picture);
  apply(fit.img, fit.text);
  el.setAttribute("data-ho-fit", fit.fits ? "ok" : "over");
  return fit;
}
