// The Player among the suite's apps: sending a character to the DM or Solo app, and taking what they hand over.

import { APPS } from "../../../core/apps";
import { button, el, hint, row, telling } from "../../../core/elements";
import * as family from "../../../link/family";
import * as link from "../../../link/link";
import { type IncomingItem, isNative, onIncoming, sendTo } from "../../../link/native";
import { suiteOn } from "../../../link/suite";
import { storeCapabilities } from "./app";
import { IS_BACKUP, isBackup, openCharacterFileSheet } from "./files";
import { hooks } from "./hooks";
import { fileOf, saidOf, sendCard, sentence, TARGETS } from "./linkapps/send";
import { sheet, toast } from "./sheets";

/** Lists the suite's other apps in `host`; resolves once drawn. */
export async function familyList(host: HTMLElement): Promise<void> {
  await family.renderFamily(host, "player");
}

/** Whether this version has an app that a character can be sent to. */
export function takesHeroes(): boolean {
  return TARGETS.some((id) => APPS.includes(id));
}

/** Installs `hooks.sendCard`, and takes what other apps hand over once the first screen stands (`ready`). The boot calls it once. */
export function boot({ ready }: { ready: Promise<unknown> }): void {
  if (takesHeroes()) hooks.sendCard = sendCard;
  // At a table nothing is taken: it waits until the player is back on this device.
  if (!(isNative() || suiteOn()) || !storeCapabilities().importFile) return;
  const listen = () => onIncoming(receive);
  ready.then(listen, listen);
}

// ---------------------------------------------------------------- what other apps hand over

const ITEM_ERRORS: ReadonlyMap<string, string> = new Map([
  ["too-large", "That file is too large to open."],
  ["failed", "That file could not be read."],
]);

const queue: IncomingItem[] = [];
let isBusy = false;

function receive(items: readonly IncomingItem[]): void {
  queue.push(...items);
  if (!isBusy) void takeNext();
}

/** Takes the items one after the other; one that opens a sheet holds up the next until that closes. */
async function takeNext(): Promise<void> {
  isBusy = true;
  for (let item = queue.shift(); item; item = queue.shift()) {
    try {
      await take(item);
    } catch (failure) {
      console.error("[player] an incoming item was not opened", failure);
      toast("That could not be opened.", "bad");
    }
  }
  isBusy = false;
}

async function take({ error, dataUrl, mime, text }: IncomingItem): Promise<void> {
  if (error) return toast(ITEM_ERRORS.get(error) ?? "That could not be opened.", "bad");
  if (dataUrl || mime?.startsWith("image/")) return toast("The Player app does not open pictures.", "warn");
  const read = await link.readText(text);
  if (!read.ok) {
    if (isBackup(text)) return toast(IS_BACKUP, "warn");
    return toast(`${sentence(read.error)} The Player app opens characters.`, "bad");
  }
  const { env } = read;
  await new Promise<void>((onClose) => {
    if (env.kind !== "character") return openRefusal(env, onClose);
    openCharacterFileSheet({ incoming: { text: JSON.stringify(env.payload), name: env.title }, onClose });
  });
}

/** Says which app opens a link that is no character, and offers to send it there. */
function openRefusal(env: link.LinkEnvelope, onClose: () => void): void {
  const owner = family.app(link.KINDS[env.kind].owner);
  sheet(
    "Not a character",
    (body) => {
      const news = telling();
      const send = button(`Send it to ${owner.name}`, async () => {
        send.disabled = true;
        const file = fileOf(env);
        const sent = await sendTo(owner.package, { title: env.title, file });
        send.disabled = false;
        news.say(saidOf(sent, env.title, owner.name, file.name));
      });
      body.append(
        el("p", null, link.belongsElsewhere(env, family.names())),
        hint(
          `Kestrelon Player keeps characters, so "${env.title}" was not opened here. Nothing on this phone was changed.`,
        ),
        ...(APPS.includes(owner.id) ? [row(send), ...news.nodes] : []),
      );
    },
    onClose,
  );
}
