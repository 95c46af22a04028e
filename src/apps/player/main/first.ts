// Which character the page opens with.
import { PROVISIONAL_RE } from "../../../character/record";
import { tabBefore } from "../../shared/update";
import { char } from "../app/app";
import { readKey } from "../app/device";
import { deviceCopyOf, unsentIds } from "../app/devicecopy";
import { refreshHeader } from "../app/header";
import { hooks } from "../app/hooks";
import { isBlank } from "../app/merge";
import { reopenId } from "../app/reopen";
import { loadCharacter, setCharacter } from "../app/save";
import { toast } from "../app/sheets";
import { openTab, type TabId } from "../app/tabs";
import { openChooser } from "./later";

/** Opens the character of last time, an unfinished one that only this phone has, or the chooser. Never rejects. */
export async function firstLoad(list: unknown, wanted: string | null): Promise<void> {
  refreshHeader();
  openTab((tabBefore() ?? "character") as TabId);
  const id = firstId(list, wanted);
  // It says itself why it could not. Whatever else happens, the player gets to choose.
  if (id) await loadCharacter(id).catch((failure) => console.error("[player] no character was opened", failure));
  if (id && char?.id === id && isBlank(char)) setCharacter(null); // closed before anything was chosen
  // While all this was on its way, the DM may have handed over another one.
  if (!char) return openChooser((s) => char || s.openPicker());
  // Somebody left the build half-way: an empty sheet would not tell them how to go on.
  if (char.id === id && !char.name.trim() && !char.build?.done) {
    toast("your unfinished character was kept on this phone - carry on building");
    hooks.openBuild?.(null);
  }
}

function firstId(list: unknown, wanted: string | null): string | null {
  const isChooser = readKey("jwp_chooser") === "1";
  const kept = wanted && !isChooser ? deviceCopyOf(wanted) : null;
  // Edits that only this phone has go before everything that the list suggests.
  if (kept?.dirty) return wanted;
  return reopenId(list, wanted, isChooser) ?? (kept ? wanted : unfinishedId());
}

function unfinishedId(): string | null {
  const ids = [...unsentIds()];
  return ids.find((id) => PROVISIONAL_RE.test(id) && !deviceCopyOf(id)?.data.name?.trim()) ?? null;
}
