// A character on its way to another app, as a file or as a code to paste.

import { characterFile } from "../../../../character/file";
import { storeErrorText } from "../../../../character/store";
import type { CharacterRecord } from "../../../../character/types";
import { APPS } from "../../../../core/apps";
import { button, card, el, hint, row, telling } from "../../../../core/elements";
import type { DialogOutcome } from "../../../../core/outcome";
import type { SpaceId } from "../../../../core/settings";
import * as family from "../../../../link/family";
import * as link from "../../../../link/link";
import { isNative, type OutgoingFile, type ShareRoad, sendTo, share } from "../../../../link/native";
import { suiteOn } from "../../../../link/suite";
import { char } from "../app";
import { writeKey } from "../device";
import { toast } from "../sheets";

/** What came of sending, as the player reads it. */
interface Sent {
  ok: boolean;
  cancelled?: boolean;
  said: string;
  code?: string; // the character as a code
}

type Road = ShareRoad | "app" | "store";

/** An error's words as a whole sentence. */
export function sentence(error: string | null | undefined): string {
  const words = (error ?? "").trim();
  if (!words) return "That did not work.";
  return `${words.charAt(0).toUpperCase()}${words.slice(1)}${/[.!?]$/.test(words) ? "" : "."}`;
}

/** A link as a file to hand on. */
export function fileOf(env: link.LinkEnvelope): OutgoingFile & { name: string } {
  return { name: link.fileName(env), text: link.toFileText(env), mime: "application/json" };
}

/** What to say once a file was sent to an app. */
export function saidOf(sent: DialogOutcome<{ via?: Road }>, title: string, app: string, file: string): string {
  if (!sent.ok) return sent.cancelled ? "Not sent - nothing was chosen." : sentence(sent.error);
  switch (sent.via) {
    case "app":
      return `Sent ${title} to ${app}.`;
    case "store":
      return `${app} is not on this phone yet, so its Play page is open. Send again once it is installed.`;
    case "web-share":
      return `Shared ${file}. Open it in ${app}.`;
    case "download":
      return `Saved ${file}. Open it in ${app} (or share it to the phone that has it).`;
    default:
      return `Sent ${title}.`;
  }
}

/** The character as its export writes it, ready to travel. */
function characterLink(c: CharacterRecord): link.LinkEnvelope {
  return link.makeLink("character", JSON.parse(characterFile(c).text), {
    from: family.app("player").package,
    title: c.name.trim() || "A character",
  });
}

async function sendCharacter(c: CharacterRecord, to: family.FamilyApp): Promise<Sent> {
  const env = characterLink(c);
  const file = fileOf(env);
  // The way here leads through the list of characters, which would open in place of the sheet when the player comes back.
  if (c === char) writeKey("jwp_chooser", null);
  const sent = await sendTo(to.package, { title: env.title, file });
  return { ok: sent.ok, cancelled: !sent.ok && sent.cancelled, said: saidOf(sent, env.title, to.name, file.name) };
}

async function shareCode(c: CharacterRecord): Promise<Sent> {
  const env = characterLink(c);
  const { title } = env;
  const made = await link.toCode(env);
  if (!made.ok) return { ok: false, said: made.error };
  const { code } = made;
  const sent = await share({
    title: `${title} (Kestrelon)`,
    text: `Here is ${title} for Kestrelon - open Kestrelon Player, DM or Solo and paste this: ${code}`,
  });
  const said = () => {
    if (!sent.ok) {
      return sent.cancelled
        ? "Not shared. The code is below if you want to copy it yourself."
        : `${sentence(sent.error)} The code is below - copy it yourself.`;
    }
    if (sent.via === "clipboard") return `The code for ${title} is copied - paste it into a message.`;
    if (sent.via === "native") return `The code for ${title} is ready - choose where to send it.`;
    return `Shared the code for ${title}.`;
  };
  return { ok: sent.ok, cancelled: !sent.ok && sent.cancelled, said: said(), code };
}

/** The apps that take characters. */
export const TARGETS: readonly SpaceId[] = ["dm", "solo"];

const WORDS = {
  suite:
    "Opens Kestrelon DM or Kestrelon Solo, right here in this app, with a copy of this character waiting. The sheet stays here.",
  native:
    "Hands a copy of this character straight to Kestrelon DM or Kestrelon Solo on this phone, or opens its Play page if it is not installed yet. The sheet stays here.",
  browser:
    "A browser cannot open another app, so Send shares the character file (or saves it) for you to open in Kestrelon DM or Kestrelon Solo. The sheet stays here.",
};

/** The card that sends a character to another app. */
export function sendCard(c: CharacterRecord): HTMLElement {
  const news = telling();
  const code = el("textarea", "num");
  code.readOnly = true;
  code.rows = 3;
  code.ariaLabel = "The character as a Kestrelon code";
  code.hidden = true;

  const way = (label: string, work: () => Promise<Sent>) =>
    button(label, async () => {
      for (const one of ways) one.disabled = true;
      news.say("Working…");
      try {
        const sent = await work();
        news.say(sent.said);
        code.value = sent.code ?? code.value;
        code.hidden = !code.value;
        if (!sent.ok && !sent.cancelled && !sent.code) toast(sent.said, "bad");
      } catch (failure) {
        news.say(`That did not work: ${storeErrorText(failure)}`);
      }
      for (const one of ways) one.disabled = false;
    });
  const apps = TARGETS.filter((id) => APPS.includes(id)).map((id) => family.app(id));
  const ways = [
    ...apps.map((to) => way(`Send to ${to.name}`, () => sendCharacter(c, to))),
    way("Share as a code", () => shareCode(c)),
  ];

  const words = WORDS[suiteOn() ? "suite" : isNative() ? "native" : "browser"];
  return card(suiteOn() ? "Send to DM or Solo" : "Send to another app", hint(words), row(...ways), ...news.nodes, code);
}
