// The Scenes tab: maps in the order of a game.
import { button, el, h, iconButton } from "../../core/elements";
import { check } from "../../core/fields";
import { icon } from "../../core/icons";
import type { Outcome } from "../../core/outcome";
import type { Drawn } from "../../core/repaint";
import { confirmSheet, openSheet, shell, toast } from "../shared/shell";
import { showMap } from "./layers";
import { nameSheet } from "./namesheet";
import { addScene, map, maps, moveScene, removeScene, scenes, swap, updateScene } from "./store";
import type { MapRecord, Scene } from "./types";

const NAME_MAX = 60;

/** Everything in the tab. */
export function draw(): Drawn {
  const add = button("New scene", newScene, "primary");
  add.prepend(icon("plus"));
  const none =
    "No scenes yet. A scene is the maps for one session, in the order you will show them - the tavern, the road, the crypt. Make one, then add maps to it.";
  const list = scenes().length ? scenes().map(sceneCard) : [el("p", "jw-empty", none)];
  return [h("div", { class: "jw-stack" }, [h("div", null, [add]), ...list])];
}

/** Says when a change was not written, and shows it either way. */
async function saved(written: Promise<Outcome>): Promise<void> {
  shell()?.rerender("scenes");
  const { error } = await written;
  if (error) toast(error, { kind: "warn" });
}

// ---------------------------------------------------------------- a scene

/** A map of a scene that is in the library, with its place in the scene's list. */
interface Listed {
  rec: MapRecord;
  index: number;
}

function sceneCard(scene: Scene, place: number): HTMLElement {
  const { id, name, items } = scene;
  const listed = items.flatMap((item, index): Listed[] => {
    const rec = map(item);
    return rec ? [{ rec, index }] : [];
  });
  const [first] = listed;
  const play = button("Play", () => first && void showMap(first.rec, { id, index: first.index }), "primary");
  play.prepend(icon("play"));
  play.ariaLabel = `Play ${name}`;
  play.disabled = !first;

  const tool = (label: string, onTap: () => void, cls = "small") => {
    const made = button(label, onTap, cls);
    made.ariaLabel = label === "Add maps" ? `Add maps to ${name}` : `${label} ${name}`;
    return made;
  };
  const arrow = (way: "up" | "down", by: -1 | 1, end: number) => {
    const made = iconButton(way, `Move ${name} ${way}`, () => void saved(moveScene(id, by)));
    made.disabled = place === end;
    return made;
  };
  return h("section", { class: "jw-card jw-stack mp-scene" }, [
    h("header", null, [
      h("div", null, [
        el("h2", null, name),
        el("p", "jw-meta", `${listed.length} map${listed.length === 1 ? "" : "s"}`),
      ]),
      play,
    ]),
    listed.length
      ? h(
          "ol",
          { class: "mp-order" },
          listed.map((one, at) => mapLine(scene, one, at, listed.length)),
        )
      : el("p", "jw-meta", "No maps in this scene yet."),
    h("div", { class: "jw-row" }, [
      tool("Add maps", () => pickMaps(scene)),
      tool("Rename", () => rename(scene)),
      arrow("up", -1, 0),
      arrow("down", 1, scenes().length - 1),
      tool("Delete", () => void remove(scene), "small danger"),
    ]),
  ]);
}

function mapLine(scene: Scene, { rec, index }: Listed, at: number, count: number): HTMLElement {
  const { name } = rec;
  const show = button(name, () => void showMap(rec, { id: scene.id, index }));
  show.ariaLabel = `Show ${name} from ${scene.name}`;
  const arrow = (way: "up" | "down", words: string, by: -1 | 1, end: number) => {
    const made = iconButton(way, `Move ${name} ${words}`, () => moveMap(scene, index, by));
    made.disabled = at === end;
    return made;
  };
  const drop = () => void saved(updateScene(scene.id, { items: scene.items.filter((item) => item !== rec.id) }));
  return h("li", null, [
    el("span", null, at + 1),
    show,
    arrow("up", "earlier", -1, 0),
    arrow("down", "later", 1, count - 1),
    iconButton("close", `Take ${name} out of ${scene.name}`, drop),
  ]);
}

/** Moves a map past its neighbour, and past maps between them that have left the library. */
function moveMap(scene: Scene, index: number, by: -1 | 1): void {
  const items = [...scene.items];
  let at = index;
  while (swap(items, at, by)) {
    at += by;
    if (map(items[at - by]!)) break;
  }
  void saved(updateScene(scene.id, { items }));
}

async function remove({ id, name }: Scene): Promise<void> {
  const question = "The scene goes; its maps stay in the library.";
  if (await confirmSheet(`Delete ${name}?`, question, { yes: "Delete", danger: true })) await saved(removeScene(id));
}

// ---------------------------------------------------------------- sheets

const missing = "A scene needs a name.";

function rename({ id, name }: Scene): void {
  nameSheet({
    title: "Rename the scene",
    name,
    max: NAME_MAX,
    missing,
    save: (given) => updateScene(id, { name: given }),
    after: () => shell()?.rerender("scenes"),
  });
}

function newScene(): void {
  let made: Scene | null = null;
  nameSheet({
    title: "New scene",
    name: `Session ${scenes().length + 1}`,
    max: NAME_MAX,
    yes: "Make it",
    missing,
    save: async (name) => {
      const added = await addScene(name);
      if (added.ok) made = added.scene;
      return added;
    },
    after: () => {
      shell()?.rerender("scenes");
      if (made) pickMaps(made);
    },
  });
}

/** Asks which maps belong to a scene. */
function pickMaps(scene: Scene): void {
  openSheet(`Maps for ${scene.name}`, (body, close) => {
    body.classList.add("jw-stack");
    if (!maps().length) {
      body.append(el("p", null, "The library is empty. Add maps on the Maps tab first."));
      return;
    }
    let items = [...scene.items];
    const line = ({ id, name }: MapRecord) =>
      check(name, items.includes(id), (isIn) => {
        items = items.filter((item) => item !== id);
        if (isIn) items.push(id);
      });
    const done = () => {
      close();
      void saved(updateScene(scene.id, { items }));
    };
    const how = "Ticked maps are in the scene. New ones go at the end; order them after.";
    body.append(
      el("p", "jw-meta", how),
      h("div", { class: "mp-ticks" }, maps().map(line)),
      h("div", { class: "jw-row jw-row-end" }, [button("Cancel", close), button("Done", done, "primary")]),
    );
  });
}
