// Joining the table that served this page, and bringing characters from this device along.

import { PACK_DEVICE_NOTE } from "../../../catalogue/packs";
import { calledNow, isCalledById } from "../../../character/called";
import { displayName } from "../../../character/record";
import type { CharacterListing, OnCollision } from "../../../character/store";
import { isStranger } from "../../../core/bus/stranger";
import { button, card, el, hint, row, telling } from "../../../core/elements";
import { localCharacters } from "./app";
import { DEVICE_LABEL, TABLE_LABEL, type UploadCollision, type UploadSide, uploadLocalCharacter } from "./join/upload";
import { setPlayerMode } from "./save";
import { sheet, toast } from "./sheets";
import { ROOMS } from "./tabs/rooms";

export {
  DEVICE_LABEL,
  TABLE_LABEL,
  type UploadCollision,
  type UploadedCharacter,
  type UploadSide,
  uploadLocalCharacter,
} from "./join/upload";

/** Opens the sheet that uploads characters and joins the table. */
export function openJoinSheet(): void {
  sheet("Join a table", (body) => {
    body.append(
      hint(
        `A table is a DM running Kestrelon on the same network. Joining one turns on ${ROOMS.has("table") ? "the board mirror, " : ""}initiative, the effects the DM pushes, and your rolls landing in their log — and opens the characters kept on their server instead of the ones kept here.`,
      ),
      uploadCard(),
      card(
        "Join the table",
        hint(
          "The app will open the characters on the DM's server from here on. The characters on this device are kept exactly as they are — leaving the table brings them back, and nothing on either side is deleted by joining or by leaving.",
        ),
        row(button("Join the table", () => void joinTable(), "primary")),
      ),
    );
  });
}

/** Opens the sheet that brings characters of this device to the table that the page is joined to, and opens one there. */
export function openBringSheet(open: (id: string) => void): void {
  sheet("Bring a character", (body) => body.append(uploadCard(open)));
}

/** Leaves for the page that finds a table: also for one that no longer takes this device's key. */
export function joinAgain(): void {
  // The Connect page does not fade in, and the browser reports an error when only one of two pages asks for it.
  document.getElementById("jwFade")?.remove();
  void document.documentElement.offsetWidth; // the browser takes note
  location.assign(globalThis.JW_JOIN_HREF ?? "connect.html");
}

/** Does so where this page has no table at its own address; answers whether it does. */
export function goConnect(): boolean {
  if (!globalThis.JW_JOIN_HREF) return false;
  joinAgain();
  return true;
}

/** Opens this page joined to its table. One that does not know this device would show it nothing but refusals. */
export async function joinTable(): Promise<void> {
  if (await isStranger())
    toast("this table does not know this device yet - to join, open the link that the DM shares", "bad");
  else await setPlayerMode("hosted");
}

const dateOf = (mtime: number): string => new Date(mtime * 1000).toLocaleDateString();

function uploadCard(open?: (id: string) => void): HTMLElement {
  const news = telling();
  if (news.nodes[0]) news.nodes[0].id = "jwJoinStatus";
  const both = el("div");

  const upload = async (id: string, onCollision?: OnCollision) => {
    both.replaceChildren();
    news.say(`uploading ${displayName(id)}…`);
    const result = await uploadLocalCharacter(id, { onCollision });
    both.replaceChildren();
    if (result.ok) {
      const { id: there, character } = result.data;
      const next = open ? [button(`Play ${character.name || displayName(there)}`, () => open(there), "primary")] : [];
      const called = isCalledById({ id: there, name: character.name }) ? there : character.name;
      news.say(`Uploaded "${called}" to ${TABLE_LABEL}. The copy on ${DEVICE_LABEL} is untouched.`, ...next);
    } else if (result.code === "collision") {
      if (result.data) both.append(...[result.data.local, result.data.table].map(sideNode));
      news.say(result.error ?? "", ...(result.data ? choices(id, result.data) : []));
    } else {
      news.say(result.error ?? "that character could not be uploaded");
      toast("nothing was uploaded", "bad");
    }
    news.nodes.findLast((node) => !node.hidden)?.scrollIntoView({ block: "nearest" }); // a small screen ends above it
  };

  const choices = (id: string, { canReplace }: UploadCollision) => {
    const leave = () => {
      both.replaceChildren();
      news.say("Nothing was uploaded. Both copies are as they were.");
    };
    return [
      ...(canReplace ? [button("Replace it", () => void upload(id, "replace"), "danger")] : []),
      button("Keep both", () => void upload(id, "copy")),
      button("Leave it alone", leave, "quiet"),
    ];
  };

  const line = ({ id, name, mtime }: CharacterListing) => {
    const words = el("span");
    words.append(el("b", null, calledNow({ id, name })), el("br"), el("span", "hint", dateOf(mtime)));
    const made = el("div", "line");
    made.append(
      words,
      button("Upload", () => void upload(id), "small"),
    );
    return made;
  };

  const list = el("div");
  list.append(hint("loading…"));
  void localCharacters().then((characters) => {
    const none = hint("There are no characters on this device to bring.");
    list.replaceChildren(...(characters.length ? characters.map(line) : [none]));
  });

  const [status, choice] = news.nodes;
  return card(
    "Bring a character",
    hint(
      "Uploading a character is a copy, not a move: it stays on this device as well, and it stays here if you leave the table. Nothing is uploaded until you press it, and nothing already on the table is replaced unless you say so.",
    ),
    list,
    ...[status, both, choice].filter((node) => node !== undefined),
    hint(PACK_DEVICE_NOTE),
  );
}

/** One of the two characters that share an id. */
function sideNode({ where, name, summary, note, mtime }: UploadSide): HTMLElement {
  const made = el("div", "line");
  const words = el("span");
  words.append(el("b", null, name || "this character"));
  for (const text of [summary, note]) if (text) words.append(el("br"), el("span", "hint", text));
  const place = el("span", "hint", where);
  if (mtime !== null) place.append(el("br"), dateOf(mtime));
  made.append(words, place);
  return made;
}
