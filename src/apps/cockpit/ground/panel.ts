// The panel for the map: its picture, and how the squares lie on it.

import type { BoardMap } from "../../../core/board/types";
import type { BoardMessage } from "../../../core/bus/types";
import { button, el, h, hint } from "../../../core/elements";
import { check, numberField } from "../../../core/fields";
import type { Drawn } from "../../../core/repaint";
import { readSamples } from "../../../core/samplemaps";
import { stepper } from "../../shared/parts";
import { line, who } from "../parts";
import { dmPrefs, setDmPrefs } from "../prefs";
import type { Cockpit } from "../types";
import { type Asset, pickUpload, ratioOf, readAssets, sampleAsset } from "./assets";
import { fillTable, mapWith } from "./grid";
import { broughtIn, roomOf } from "./room";
import { beginWith, leaving } from "./scene";

const FILES = "image/png,image/jpeg,image/webp,image/gif,video/webm,video/mp4";

const isMap = ({ kind, path }: Asset) => kind.startsWith("map-") || /\.(?:webm|mp4)$/i.test(path);

/** What the panel shows; `repaint` asks for it again. */
export function drawGround(w: Cockpit, repaint: () => void): () => Drawn {
  let assets: Asset[] | null = null; // to choose from; null while the list is closed
  let news = ""; // of an upload
  let isMeasuring = false; // against a ruler, on the table
  let isCovered: boolean | null = null; // how a new map begins; null for as the last one was
  let isEmpty = true; // likewise

  const send = (text: string, ...board: BoardMessage[]) => w.say(w.desk.commit({ text, board }));

  /** Shows a map, as large as the table allows: unless its squares were measured, they follow the map. */
  const show = async (map: BoardMap, text: string, isNew = false) => {
    const { path, cellsAcross } = map.base ?? {};
    const ratio = path ? await ratioOf(path) : null;
    const grid = ratio && cellsAcross && !dmPrefs().isMeasured ? fillTable(cellsAcross, ratio, w.view) : null;
    const { board } = w.desk;
    const room = roomOf({ ...board.grid, ...grid }, w.view, map.base, ratio);
    const picture: BoardMessage[] = [{ t: "map:set", map }, ...(grid ? [{ t: "grid" as const, g: grid }] : [])];
    const begun = isNew ? beginWith(board, { isCovered: startsCovered(), isEmpty }, picture) : picture;
    const gone = new Set(begun.map((msg) => (msg.t === "mini:del" ? msg.id : "")));
    const stay = board.minis.filter(({ id }) => !gone.has(id));
    send(text, ...begun, ...broughtIn(stay, room));
  };

  const startsCovered = () => isCovered ?? w.desk.board.fog.on;

  /** How a new map begins, to be set before it is chosen: the players see it at once. */
  const beginning = () => [
    check("A new map starts covered", startsCovered(), (on) => {
      isCovered = on;
    }),
    leaving(w.desk.board).length > 0 &&
      check("A new map starts empty, but for the heroes", isEmpty, (on) => {
        isEmpty = on;
      }),
  ];

  const showWhole = () => {
    const { map } = w.desk.board;
    if (map?.base) void show(map, "The table shows the whole map.");
  };

  w.bus.on((msg) => {
    if (msg.t === "calib") {
      isMeasuring = msg.v === true;
      repaint();
    }
    // A screen that comes after the map has a size of its own. In a fight nothing moves by itself.
    const { view, desk } = w;
    if (msg.t !== "view" || (msg.w === view.w && msg.h === view.h) || dmPrefs().isMeasured) return;
    if (desk.leads() && !desk.board.combat) queueMicrotask(showWhole); // by then the window knows the size
  });

  const use = (asset: Asset) => {
    assets = null;
    const isNew = asset.path !== w.desk.board.map?.base?.path;
    const how = isNew && startsCovered() ? " It is covered: uncover it with Fog." : "";
    void show(mapWith(asset), `The map is ${asset.name}.${how}`, isNew);
    repaint();
  };

  const choose = async () => {
    if (assets) assets = null;
    else {
      const [read, samples] = await Promise.all([readAssets(), readSamples()]);
      if (!read.ok) w.say(`The table's own pictures could not be read: ${read.error}`);
      assets = [...(read.ok ? read.assets.filter(isMap) : []), ...samples.map(sampleAsset)];
    }
    repaint();
  };

  const upload = async () => {
    const sent = await pickUpload("map", FILES, (share) => {
      news = `${Math.round(100 * share)} % is on its way`;
      repaint();
    });
    news = "";
    if (sent?.ok) use(sent.asset);
    else if (sent) news = `Not uploaded: ${sent.error}`;
    repaint();
  };

  const pictures = (): HTMLElement[] => {
    if (!assets) return [];
    if (!assets.length) return [hint("The table has no maps yet. Upload a picture or a video.")];
    return assets.map((asset) => {
      const isStill = !/\.(?:webm|mp4)$/i.test(asset.path);
      const picture = isStill && h("img", { src: `/${asset.thumb ?? asset.path}`, alt: "", loading: "lazy" });
      if (picture) picture.onclick = () => use(asset); // whoever taps the picture means its name
      return h("div", { class: "ck-picture" }, [
        picture || el("span", null, "Video"),
        button(asset.name, () => use(asset), "small"),
      ]);
    });
  };

  return () => {
    const { map, grid } = w.desk.board;
    const base = map?.base;
    const move = (change: Partial<NonNullable<typeof base>>, text: string) =>
      map && base && void show({ ...map, base: { ...base, ...change } }, text);
    const nudge = (axis: "gx" | "gy", by: number) =>
      map &&
      base &&
      send("The map is moved.", {
        t: "map:set",
        map: { ...map, base: { ...base, [axis]: Math.round(10 * (base[axis] + by)) / 10 } },
      });
    const across = (n: number) => move({ cellsAcross: n }, `The map is ${n} squares wide.`);
    const measure = (on: boolean) => {
      isMeasuring = on;
      if (on) setDmPrefs({ isMeasured: true });
      w.bus.send({ t: "calib", v: on });
      repaint();
    };
    const fitTable = () => {
      setDmPrefs({ isMeasured: false });
      showWhole();
    };
    const sized = (by: number) =>
      send("The squares change their size.", { t: "grid", g: { cell: Math.round(10 * (grid.cell + by)) / 10 } });
    return [
      who("Map", base ? `${map.name || "No name"}, ${base.cellsAcross} squares across` : "No picture yet"),
      h("div", { class: "ck-two" }, [
        button("Choose a picture", () => void choose(), "small"),
        button("Upload a file", () => void upload(), "small"),
      ]),
      h("p", { class: "told", role: "status" }, [news]),
      ...beginning().filter((one) => one !== false),
      ...pictures(),
      ...(base
        ? [button("Take the map away", () => send("The map is gone.", { t: "map:set", map: null }), "quiet")]
        : []),
      el("h3", null, "Grid"),
      check("Lines on the table", grid.on, (on) =>
        send(`The lines are ${on ? "on" : "off"}.`, { t: "grid", g: { on } }),
      ),
      ...(base
        ? [
            line(
              "Squares across",
              stepper(
                ["Fewer", "More"],
                numberField("Squares across", base.cellsAcross, across, { min: 2, max: 400 }),
                () => across(Math.max(2, base.cellsAcross - 1)),
                () => across(Math.min(400, base.cellsAcross + 1)),
              ),
            ),
            line(
              "Left and right",
              stepper(
                ["To the left", "To the right"],
                base.gx,
                () => nudge("gx", -0.1),
                () => nudge("gx", 0.1),
              ),
            ),
            line(
              "Up and down",
              stepper(
                ["Up", "Down"],
                base.gy,
                () => nudge("gy", -0.1),
                () => nudge("gy", 0.1),
              ),
            ),
          ]
        : []),
      ...(isMeasuring
        ? [
            hint("Hold a ruler to the red box on the table: ten squares are ten inches."),
            line(
              "Size of a square",
              stepper(
                ["Smaller", "Larger"],
                grid.cell,
                () => sized(-0.5),
                () => sized(0.5),
              ),
            ),
          ]
        : []),
      h("div", { class: "row" }, [
        button(isMeasuring ? "The squares fit" : "Measure a square on the table", () => measure(!isMeasuring), "block"),
      ]),
      ...(base && !isMeasuring ? [h("div", { class: "row" }, [button("Show the whole map", fitTable, "block")])] : []),
    ];
  };
}
