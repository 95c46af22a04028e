// Which character the page opens with.
import { migrate } from "../../character/record";
import { char } from "../app";
import { readKey } from "../device";
import { deviceCopyOf } from "../devicecopy";
import { refreshHeader } from "../header";
import { hooks } from "../hooks";
import { reopenId } from "../reopen";
import { loadCharacter, setCharacter } from "../save";
import { toast } from "../sheets";
import { openTab } from "../tabs";
import { open } from "./later";

const NOBODY = "unnamed";

/** Opens the character of last time, an unfinished one that only this phone has, or the chooser. Never rejects. */
export async function firstLoad(list: unknown, wanted: string | null): Promise<void> {
  refreshHeader();
  openTab("character");
  try {
    const isChooser = readKey("jwp_chooser") === "1";
    const isKept = !isChooser && wanted && wanted !== NOBODY && deviceCopyOf(wanted);
    const id = reopenId(list, wanted, isChooser) ?? (isKept ? wanted : null);
    if (id) await loadCharacter(id);
    else if (resumeBuild()) return;
    if (id && char?.id === id) return;
  } catch (failure) {
    console.error("[player] no character was opened", failure);
  }
  open((s) => s.openPicker());
}

/** A character that has no name yet is kept nowhere but on this phone. */
function resumeBuild(): boolean {
  const kept = deviceCopyOf(NOBODY);
  if (!kept?.dirty || kept.data.name?.trim()) return false;
  setCharacter(migrate(JSON.parse(JSON.stringify(kept.data))), "load");
  toast("your unfinished character was kept on this phone - carry on building");
  hooks.openBuild?.(null);
  return true;
}
