// For whom an adventure is, and how far it has come.
import { own } from "../../../rules/tables/namemap";
import { S } from "../app/state";
import type { Adventure } from "../format";

/** "Level 1" or "Levels 2-3". */
export function levelText({ levels: [low, high] }: Adventure): string {
  return low === high ? `Level ${low}` : `Levels ${low}-${high}`;
}

const ENDINGS = { victory: "a victory", defeat: "a defeat", fallen: "the hero fell", neutral: "an ending" } as const;

/** How far the autosave has come, in words. */
export function progressText(adventure: Adventure): { text: string; state: "new" | "going" | "done" } {
  const run = S.progress.get(adventure.id);
  if (!run) return { text: "Not started", state: "new" };
  const { ended, visited, scene } = run;
  if (ended) return { text: `Finished: ${ENDINGS[ended.kind]} - ${ended.title}`, state: "done" };
  const seen = Object.keys(visited).length;
  const here = scene === null ? undefined : own(adventure.scenes, scene);
  const where = here ? `: ${here.title}` : "";
  return {
    text: `In progress at scene ${seen} of ${Object.keys(adventure.scenes).length}${where}`,
    state: "going",
  };
}
