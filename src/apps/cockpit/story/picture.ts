// Choosing the picture of a handout or a text: one that the table has, or a new one.
import { button, h } from "../../../core/elements";
import { isHandoutImg } from "../../../core/handout";
import { type Asset, pickUpload, readAssets } from "../ground/assets";
import { two } from "../parts";
import type { Cockpit } from "../types";

const PICTURES = "image/png,image/jpeg,image/webp,image/gif";

/** What has a picture. */
export interface Pictured {
  id: string;
  img: string; // "" for none
  alt: string; // what its picture is called
  use: (path: string) => void; // "" takes it away
}

let choosing: { id: string; pictures: Asset[] } | null = null; // for what, and from which

/** The picture, with a way to change it. */
export function picturePart(w: Cockpit, { id, img, alt, use }: Pictured): HTMLElement[] {
  const done = (path: string) => {
    choosing = null;
    use(path);
    w.paint();
  };
  const choose = async () => {
    const read = choosing?.id === id ? null : await readAssets();
    if (read && !read.ok) return w.say(`The pictures could not be read: ${read.error}`);
    choosing = read && { id, pictures: read.assets.filter(({ path }) => isHandoutImg(path)) };
    w.paint();
  };
  const upload = async () => {
    const sent = await pickUpload("auto", PICTURES, () => {});
    if (sent && !sent.ok) w.say(`Not uploaded: ${sent.error}`);
    if (sent?.ok) done(sent.asset.path);
  };

  const change = button(img ? "Another picture" : "Add a picture", () => void choose(), "small");
  const shown = img
    ? h("div", { class: "ck-picture" }, [h("img", { src: `/${img}`, alt }), change])
    : h("div", { class: "row" }, [change]);
  if (choosing?.id !== id) return [shown];
  return [
    shown,
    two(
      button("Upload one", () => void upload(), "small"),
      img ? button("No picture", () => done(""), "small") : null,
    ),
    ...choosing.pictures.map(({ path, name }) =>
      h("div", { class: "ck-picture" }, [
        h("img", { src: `/${path}`, alt: "", loading: "lazy" }),
        button(name, () => done(path), "small"),
      ]),
    ),
  ];
}
