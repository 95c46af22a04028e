// The Maps tab: the library, and every way into it.
import { button, el, h } from "../../core/elements";
import { icon } from "../../core/icons";
import type { Outcome } from "../../core/outcome";
import { type Drawn, fill, keepDrawn } from "../../core/repaint";
import type { LinkEnvelope } from "../../link/link";
import { chooseFile } from "../../link/native";
import { openImportSheet } from "../shared/linkui";
import { openSheet, shell, toast } from "../shared/shell";
import * as blobs from "./blobs";
import { current } from "./calib";
import { type TakenPicture, takePicture } from "./images";
import { alignMap, mapShows, showMap, steps } from "./layers";
import { blankSheet } from "./library/blank";
import { mapSheet, sizeLine } from "./library/options";
import { thumbnail } from "./library/thumb";
import { newMap, readPayload } from "./linkmap";
import { addImage, maps, missingSamples, restoreSamples } from "./store";
import type { ImageMap, MapRecord } from "./types";

// ---------------------------------------------------------------- the tab

const frame = keepDrawn<HTMLElement>();
const list = keepDrawn<HTMLElement>();

/** Everything in the tab. What is in use stays where it is. */
export function draw(): Drawn {
  const { calibrated } = current();
  const missing = missingSamples().length;
  const cards = list([], () => h("ul", { class: "mp-maps", "aria-label": "Maps" }));
  fill(cards, maps().map(cardOf));
  const none = "No maps yet. Import a picture of a battle map, start a blank grid, or put the sample maps back.";
  const content = [
    calibrated ? null : call(),
    h("div", { class: "jw-row mp-acts" }, [
      // What comes next stands out: first the screen, then the maps.
      act("image", "Import a picture", () => void importPicture(), calibrated ? "small primary" : "small"),
      act("board", "Blank grid", () => blankSheet()),
      act("file", "Open a map file", openFile),
    ]),
    maps().length ? cards : el("p", "jw-empty", none),
    missing ? h("div", null, [button(`Put back the sample maps (${missing})`, () => void putBack(), "quiet")]) : null,
    blobs.durable() ? null : h("p", { class: "jw-alert", role: "alert", text: NOT_KEPT }),
  ];
  const main = frame([], () => h("div", { class: "jw-stack" }));
  fill(
    main,
    content.filter((one) => one !== null),
  );
  return [main];
}

const NOT_KEPT =
  "This device is not letting the app keep pictures, so imported maps last only until the app closes. Sample maps and blank grids are not affected.";

/** The way to true scale, while the screen was never measured. */
function call(): HTMLElement {
  const why =
    "This screen is not calibrated yet, so a square is only an estimate of an inch. Calibrate once with a bank card or a ruler and every map shows at true scale.";
  const go = () => shell()?.go("calibrate");
  return h("div", { class: "mp-call" }, [el("p", null, why), button("Calibrate this screen", go, "primary")]);
}

function act(name: string, label: string, onTap: () => void, cls = "small"): HTMLButtonElement {
  const made = button(label, onTap, cls);
  made.prepend(icon(name));
  return made;
}

const cards = new WeakMap<MapRecord, ReturnType<typeof keepDrawn<HTMLElement>>>();

/** A map's card. It is kept as long as it would look the same, and its picture with it. */
function cardOf(rec: MapRecord): HTMLElement {
  const keep = cards.get(rec) ?? keepDrawn<HTMLElement>();
  cards.set(rec, keep);
  const { name, grid } = rec;
  return keep([name, grid, rec.kind === "blank" && rec.surface], () => {
    const show = h("button", {
      type: "button",
      class: "mp-thumb",
      "aria-label": `Show ${name}`,
      onclick: () => void showMap(rec),
    });
    show.append(thumbnail(rec));
    const options = button("Options", () => mapSheet(rec), "quiet small");
    options.ariaLabel = `Options for ${name}`;
    const isWaiting = rec.kind !== "blank" && !grid.cellPx;
    const size = el("span", isWaiting ? "mp-size warn" : "mp-size", sizeLine(rec));
    return h("li", { class: "mp-map" }, [show, h("div", null, [el("h2", null, name), size, options])]);
  });
}

async function putBack(): Promise<void> {
  const { error } = await restoreSamples();
  toast(error ?? "The sample maps are back.", { kind: error ? "warn" : "ok" });
  shell()?.rerender("maps");
}

// ---------------------------------------------------------------- ways in

async function importPicture(): Promise<void> {
  const file = await chooseFile("image/png,image/jpeg,image/webp");
  if (file) await addPicture(file, file.name, "Imported map");
}

function openFile(): void {
  openImportSheet({
    appId: "map",
    accepts: ["map"],
    title: "Open a map file",
    hint: 'A map sent from another device running Kestrelon Map, or from Kestrelon DM. Pictures are added with "Import a picture".',
    handle: receiveMap,
  });
}

/** A map's name from its file's. */
function nameOf(fileName: string, fallback: string): string {
  const name = fileName
    .replace(/\.[a-z\d]{2,5}$/i, "")
    .replace(/[_-]+/g, " ")
    .trim();
  return name.slice(0, 80).trim() || fallback;
}

/** Puts a new map into the library, in place of another one if that is named, and goes on to its grid. */
async function take(rec: ImageMap, picture: TakenPicture, instead?: string): Promise<Outcome> {
  const added = await addImage(rec, picture, instead);
  if (!added.ok && !added.map) return added;
  shell()?.rerender("maps");
  // Whatever covers the app is in use.
  if (!rec.grid.cellPx && !steps()) void alignMap(rec, true);
  return added.ok ? { ok: true } : added;
}

/**
 * Adds a picture, a file or a data address, under its file's name or else `fallback`, and says itself how it went. Its grid is
 * laid next, unless a map shows at that moment.
 */
export async function addPicture(from: Blob | string, fileName: string, fallback: string): Promise<Outcome> {
  const name = nameOf(fileName, fallback);
  toast(`Opening ${name}...`);
  const taken = await takePicture(from);
  const added = taken.ok ? await take(newMap(taken.picture, name), taken.picture) : taken;
  if (added.ok) toast(`Added ${name}. Align its grid so its squares are one inch.`, { kind: "ok" });
  else toast(added.error, { kind: "warn" });
  return added;
}

/** Takes a map by link; the message or the error is for the caller to show. */
export async function receiveMap(env: LinkEnvelope): Promise<Outcome<{ message: string }>> {
  const read = await readPayload(env.payload, env.title);
  if (!read.ok) return read;
  const { rec, picture } = read;
  const { name, grid } = rec;
  const known = maps().find((one) => one.name === name);
  // A question would cover the table.
  const answer = known && !mapShows() ? await askWhich(name) : "new";
  if (answer === "cancel") return { ok: true, message: "Nothing was added." };
  if (!mapShows()) shell()?.go("maps");
  const added = await take(rec, picture, answer === "replace" ? known?.id : undefined);
  if (!added.ok) return added;
  const next = grid.cellPx ? ", aligned and ready to show." : ". Align its grid next.";
  return { ok: true, message: `Received ${name}${next}` };
}

/** Asks what to do with a second map of a name. */
function askWhich(name: string): Promise<"new" | "replace" | "cancel"> {
  return new Promise((resolve) => {
    let answer: "new" | "replace" | "cancel" = "cancel";
    const build = (body: HTMLElement, close: () => void) => {
      const offer = (label: string, means: typeof answer, cls: string) => {
        const choose = () => {
          answer = means;
          close();
        };
        return button(label, choose, cls);
      };
      body.classList.add("jw-stack");
      body.append(
        el("p", null, "A map with this name is already in the library. Keep both, or replace the one you have?"),
        offer("Keep both", "new", "primary block"),
        offer("Replace mine", "replace", "danger block"),
        offer("Cancel", "cancel", "block"),
      );
    };
    openSheet(`You already have ${name}`, build, { onClose: () => resolve(answer) });
  });
}
