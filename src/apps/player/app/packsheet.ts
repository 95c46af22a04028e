// The sheet for a player's own rules content.

import { PACK_TYPES } from "../../../catalogue/packfile/types";
import { exportPack, importPackText, listPacks, MAX_PACK_FILE, removePack } from "../../../catalogue/packs";
import type { PackCounts } from "../../../catalogue/rows";
import { mb } from "../../../character/store";
import { button, card, el, hint, row, telling } from "../../../core/elements";
import { chooseFile } from "../../../link/native";
import { writeOut } from "./files/write";
import { hooks } from "./hooks";
import { sheet, toast } from "./sheets";
import { refreshTabs } from "./tabs";

type Pack = Awaited<ReturnType<typeof listPacks>>[number];

/** What a pack holds, in words: "1 spell · 12 items", or "nothing". */
export function packCounts(counts: PackCounts): string {
  const words = PACK_TYPES.flatMap(({ key, one }) => {
    const count = counts[key] ?? 0;
    return count > 0 ? [`${count} ${count === 1 ? one.replace(/^an? /, "") : key}`] : [];
  });
  return words.join(" · ") || "nothing";
}

/** A size in words: "900 bytes", "2 KB", "1.0 MB". */
export function packSize(bytes: number): string {
  const size = Number(bytes) || 0;
  if (size >= 1_048_576) return mb(size);
  return size >= 1024 ? `${Math.round(size / 1024)} KB` : `${size} bytes`;
}

/** Opens the sheet that adds, lists, exports and removes content packs. */
export function openContentPackSheet(): void {
  sheet("Content packs", (body) => {
    const installed = installedCard();
    body.append(
      hint(
        "A content pack is a JSON file of your own spells, items, monsters, classes, races, backgrounds or feats — the same shape as the data Kestrelon ships. It is read on this device and kept on this device; it is never sent to a DM or anywhere else.",
      ),
      hint(
        "Pack entries are ADDED to the bundled list, never over it. Where a name collides both stay, the rules-legal one keeps the name, and yours is marked HOMEBREW wherever it appears.",
      ),
      addCard(installed.repaint),
      installed.node,
    );
  });
}

/** The rules changed under everything that shows. */
function repaintAll(): void {
  hooks.refreshHeader();
  refreshTabs();
}

// ---------------------------------------------------------------- adding

function addCard(repaint: () => void): HTMLElement {
  const news = telling();
  const refuse = (sentence: string) => {
    news.say(sentence);
    toast("pack refused — nothing was changed", "bad");
  };

  const add = async (text: string, name: string, onCollision?: "replace" | "copy") => {
    const added = await importPackText(text, { name, onCollision });
    if (added.ok) {
      news.say(`Added “${added.data.name}” — ${packCounts(added.data.counts)}.`);
      repaintAll();
      repaint();
    } else if (added.code === "collision") {
      news.say(
        added.error ?? "",
        button("Replace it", () => void add(text, name, "replace"), "danger"),
        button("Keep both", () => void add(text, name, "copy")),
      );
    } else refuse(added.error ?? "that file could not be added");
    news.nodes.findLast((node) => !node.hidden)?.scrollIntoView({ block: "nearest" }); // a small screen ends above it
  };

  const pick = async () => {
    const file = await chooseFile("application/json,.json,text/xml,application/xml,.xml");
    if (!file) return;
    if (file.size > MAX_PACK_FILE)
      return refuse(`${file.name} is ${mb(file.size)} - larger than a content pack may be (24 MB).`);
    news.say(`reading ${file.name}…`);
    const text = await file.text().catch(() => null);
    if (text === null) news.say(`this browser could not read ${file.name}.`);
    else await add(text, file.name);
  };

  return card(
    "Add a pack",
    hint(
      "The file is read, never run, and it is checked whole before anything is stored — a file with a problem in it changes nothing at all.",
    ),
    row(button("Choose a file", () => void pick())),
    ...news.nodes,
  );
}

// ---------------------------------------------------------------- installed

function installedCard(): { node: HTMLElement; repaint: () => void } {
  const node = card("On this device");
  const show = (...content: HTMLElement[]) => node.replaceChildren(node.firstElementChild as Element, ...content);
  const repaint = async () => {
    try {
      const packs = await listPacks();
      const none = hint("No content packs yet. Everything you see in the app is the bundled data.");
      show(...(packs.length ? packs.map((pack) => packNode(pack, () => void repaint())) : [none]));
    } catch (failure) {
      console.error("[player] content packs not listed", failure);
      show(hint("This device would not say what it is storing. Nothing has been changed."));
    }
  };
  show(hint("loading…"));
  void repaint();
  return { node, repaint: () => void repaint() };
}

function packNode({ id, name, mtime, bytes, counts }: Pack, repaint: () => void): HTMLElement {
  const news = telling();

  const write = async () => {
    const file = await exportPack(id);
    if (file.ok) await writeOut(file.data, news.say);
    else news.say(file.error ?? "");
  };

  const remove = async () => {
    const question = `Remove the content pack “${name}” from this device?\n\nYour characters are not touched. Anything already in a character's pack stays there and stays readable; a spell you prepared keeps its name and says the entry is gone. Import the file again and it all comes back.`;
    if (!confirm(question)) return;
    const removed = await removePack(id);
    if (!removed.ok) return news.say(removed.error ?? "that pack could not be removed");
    toast(`removed “${name}” — characters untouched`);
    repaintAll();
    repaint();
  };

  const added = mtime ? ` · added ${new Date(mtime * 1000).toLocaleDateString()}` : "";
  const line = el("div", "line");
  const words = el("span");
  words.append(el("b", null, name), hint(`${packCounts(counts)} · ${packSize(bytes)}${added}`));
  line.append(
    words,
    row(
      button("Export", () => void write(), "small"),
      button("Remove", () => void remove(), "small danger"),
    ),
  );
  const made = el("div");
  made.append(line, ...news.nodes);
  return made;
}
