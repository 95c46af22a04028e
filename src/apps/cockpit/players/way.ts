// How phones come to the table: the address to read out, to copy, or to point a camera at.
import { button, el, h, hint } from "../../../core/elements";
import { loadLate } from "../../../core/late";
import { keepDrawn } from "../../../core/repaint";
import { copyText } from "../../../link/native";
import { readWayIn } from "../requests";
import type { Cockpit } from "../types";

const SVG = "http://www.w3.org/2000/svg";

/** Light squares around a code, without which no camera finds it. */
const EDGE = 4;

let addresses: string[] | null = null; // null until the table has told them
let error = "";
let draw: typeof import("../../../core/qr")["qrCode"] | null = null; // comes when it is needed
let isAsked = false;

async function ask(w: Cockpit): Promise<void> {
  isAsked = true;
  const [answer, code] = await Promise.all([
    readWayIn(),
    loadLate(() => import("../../../core/qr"), "qrCode").catch(() => null), // the address alone does, too
  ]);
  if (answer.ok) addresses = answer.addresses;
  error = answer.ok ? "" : answer.error;
  draw = code?.qrCode ?? null;
  isAsked = answer.ok; // else the next opening asks again
  w.paint();
}

/** The code as a picture: dark on light in both themes. */
function pictureOf(rows: readonly (readonly boolean[])[]): SVGElement {
  const side = rows.length + 2 * EDGE;
  const make = (name: string, attributes: Record<string, string>) => {
    const made = document.createElementNS(SVG, name);
    for (const [key, value] of Object.entries(attributes)) made.setAttribute(key, value);
    return made;
  };
  const dark = rows.flatMap((row, y) => row.flatMap((on, x) => (on ? `M${x + EDGE} ${y + EDGE}h1v1h-1z` : [])));
  const picture = make("svg", { viewBox: `0 0 ${side} ${side}`, class: "ck-qr", role: "img", "aria-label": "QR code" });
  picture.append(
    make("path", { d: `M0 0h${side}v${side}H0z`, fill: "white" }),
    make("path", { d: dark.join(""), fill: "black" }),
  );
  return picture;
}

const code = keepDrawn<SVGElement | null>();

/** The address of the board for everybody: for a television, or for a window on a second screen of this computer. */
export function screenPart(w: Cockpit): HTMLElement[] {
  if (!isAsked) void ask(w);
  const there = addresses?.[0]?.replace("/?", "/table.html?");
  if (!there) return [];
  return [
    hint("Open this on a television, or in a window on a second screen:"),
    h("p", { class: "ck-address" }, [h("a", { href: there, target: "_blank", rel: "noopener" }, [there])]),
  ];
}

/** The way in; it stands open as long as nobody has come. */
export function wayPart(w: Cockpit, isOpen: boolean): HTMLElement {
  const open = () => void (isAsked || ask(w));
  if (isOpen) open();
  const [address] = addresses ?? [];
  const copy = async () => w.say((await copyText(address!)) ? "The address is copied" : "This browser copies nothing");
  const rows = address && draw ? draw(address) : null;
  const picture = code([address, draw !== null], () => rows && pictureOf(rows));
  const none = error
    ? `The table did not tell it: ${error}`
    : "This computer is in no network, so phones cannot reach it.";
  const content = address
    ? [
        ...(picture ? [picture] : []),
        h(
          "p",
          { class: "ck-address" },
          address.split(/(?=\/\?)/).map((part) => el("span", null, part)),
        ),
        h("div", { class: "row" }, [button("Copy the address", () => void copy(), "small")]),
      ]
    : [el("p", "hint", addresses || error ? none : "The table is being asked.")];
  return h("details", { class: "ck-way", open: isOpen }, [
    h("summary", { onclick: open }, ["How phones join"]),
    ...content,
  ]);
}
