// Reloading into a new version of the app without losing an edit.
import { lastSaveFailed, saveNow } from "../save";
import { toast } from "../sheets";

/** Saves and reloads the page. Stays, and says so, while the open character is not saved. */
export async function reloadApp(): Promise<void> {
  await saveNow();
  if (lastSaveFailed()) toast("this character is not saved yet - reload once it saves, so nothing is lost", "bad");
  else location.reload();
}
