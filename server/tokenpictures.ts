// The pictures on tokens, each in a file of its own. Windows send them as data addresses; a board that held two hundred of
// those would take megabytes with every reload of a phone.
import { createHash } from "node:crypto";
import { access, mkdir } from "node:fs/promises";
import { join } from "node:path";
import { sanitizeMini } from "../src/core/board/minis";
import type { BusMessage } from "../src/core/bus/types";
import { record } from "../src/core/read";
import { clearUnfinished, writeWhole } from "./disk";

/** Under which address the pictures are served. */
export const TOKENS = "tokens";

const DATA = /^data:image\/(jpeg|png|webp);base64,/;

export interface TokenPictures {
  folder: string;
  /** The message with the names of pictures in place of them. */
  take: (msg: BusMessage) => Promise<BusMessage>;
}

export async function openTokenPictures(tableFolder: string): Promise<TokenPictures> {
  const folder = join(tableFolder, TOKENS);
  await mkdir(folder, { recursive: true });
  await clearUnfinished(folder);

  const nameOf = async (img: string, type: string): Promise<string> => {
    const name = `${createHash("sha256").update(img).digest("hex").slice(0, 24)}.${type === "jpeg" ? "jpg" : type}`;
    const path = join(folder, name);
    const isThere = await access(path).then(
      () => true,
      () => false,
    );
    if (!isThere) await writeWhole(path, Buffer.from(img.replace(DATA, ""), "base64"));
    return `${TOKENS}/${name}`;
  };

  /** A token that names its picture; the same one when it has none to keep. */
  const named = async <Token>(token: Token): Promise<Token> => {
    const { img } = record(token);
    const [, type] = (typeof img === "string" && DATA.exec(img)) || [];
    return type && sanitizeMini(token)?.img ? { ...token, img: await nameOf(img as string, type) } : token;
  };

  return {
    folder,
    take: async (msg) => {
      if (msg.t === "mini:add") return { ...msg, mini: await named(msg.mini) };
      if (msg.t === "mini:update" && msg.reveal) return { ...msg, reveal: await named(msg.reveal) };
      const minis = msg.t === "state:full" ? record(msg.s).minis : null;
      if (msg.t !== "state:full" || !Array.isArray(minis)) return msg;
      return { ...msg, s: { ...msg.s, minis: await Promise.all(minis.map(named)) } };
    },
  };
}
