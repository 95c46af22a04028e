// The editor's status line, and which tools can be used.
import type { MapMount } from "../mount";

/** What the line says, and whether something is wrong. */
function statusOf(m: MapMount): { says: string; isWrong: boolean } {
  const { state, loadError, capNotice, saveError } = m;
  if (!state.image && !loadError) return { says: "no world map yet - choose one with Map…", isWrong: false };
  const trouble = loadError || capNotice;
  let now = "saved";
  if (m.saving) now = "saving…";
  else if (m.dirtyTimer !== null) now = "editing…";
  else if (saveError) now = `SAVE FAILED — ${saveError}`;
  const size = state.image ? [`${state.w}×${state.h}`, `${state.reveals.length} shapes`] : [];
  if (size.length && m.lastSaveKB) size.push(`${m.lastSaveKB} KB`);
  const parts = [...size, trouble || now];
  if (m.previewOn) parts.push("PLAYER VIEW");
  return { says: parts.join(" · "), isWrong: trouble !== "" || now.startsWith("SAVE") };
}

/** Writes the editor's status line and enables its tools; nothing in a viewer. It runs in every frame and mostly finds all as it was. */
export function drawStatus(m: MapMount): void {
  const { status, bar } = m.els;
  if (!status || !bar) return;
  const { says, isWrong } = statusOf(m);
  if (status.textContent !== says) status.textContent = says;
  if (status.classList.contains("warn") !== isWrong) status.classList.toggle("warn", isWrong);
  const isEmpty = `${!m.state.image}`;
  if (bar.dataset.empty === isEmpty) return;
  bar.dataset.empty = isEmpty;
  const [, ...tools] = bar.querySelectorAll("button"); // the first chooses the map
  for (const tool of tools) tool.disabled = isEmpty === "true";
}
