// The page's one link to the table server. Screens reach it through their Bus; only the bus module calls it.
import { createLink, type Link } from "./bridge/link";
import { pageWorld } from "./bridge/world";

let link: Link | undefined;

/** The link, made at the first call and kept for the page's life. */
export function pageLink(): Link {
  link ??= createLink(pageWorld());
  return link;
}
