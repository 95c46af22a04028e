// Which modules of the Player's first screen come in one file. Left alone, the build makes a file for every set of pages and
// screens that share something: some eighty, of which a phone fetches six at a time.
import type { Rolldown } from "vite";

/** What loads as the page opens, and what follows once there is a character. */
const LOADS = {
  start: ["src/apps/player/main.ts"],
  sheet: ["src/rules/sheet.ts", "src/apps/player/play/sheet.ts"],
};

/**
 * The other apps, those that start with the least first. A module lies in the file of the first row that starts with it, so
 * that no app fetches much that only others need. What it imports is in the same file, or in that of a row above.
 */
const OTHERS = [["connect"], ["display"], ["map"], ["codex"], ["solo"], ["dm"]];

type Graph = Rolldown.ChunkingContext;

/** The modules that load this one, itself included: as they start, or also later. */
function usersOf(id: string, graph: Graph, isLater: boolean): Set<string> {
  const users = new Set([id]);
  for (const user of users) {
    const info = graph.getModuleInfo(user);
    for (const one of info?.importers ?? []) users.add(one);
    if (isLater) for (const one of info?.dynamicImporters ?? []) users.add(one);
  }
  return users;
}

/** The file for a module; null where the build is to decide. */
function fileFor(id: string, graph: Graph, root: string): string | null {
  const users = usersOf(id, graph, false);
  const isUsedBy = (path: string) => users.has(`${root}/${path}`);
  const load = Object.entries(LOADS).find(([, modules]) => modules.some(isUsedBy));
  if (!load || load[1].includes(id.slice(root.length + 1))) return null;
  const row = OTHERS.find((apps) => apps.some((app) => isUsedBy(`src/apps/${app}/main.ts`)));
  if (row) return `${load[0]}-${row.join("-")}`;
  const isShared = [...usersOf(id, graph, true)].some((user) => /\/apps\/(?!player\/)\w+\/main\.ts$/.test(user));
  return `${load[0]}-${isShared ? "shared" : "player"}`;
}

/** The groups of the build's option `codeSplitting`, in the order in which they take their modules. */
export function firstScreen(root: string): Rolldown.CodeSplittingGroup[] {
  const found = new Map<string, string | null>();
  const nameOf = (id: string, graph: Graph) => {
    if (!found.has(id)) found.set(id, fileFor(id, graph, root));
    return found.get(id);
  };
  const rows = [...OTHERS.map((apps) => apps.join("-")), "shared", "player"];
  const names = Object.keys(LOADS).flatMap((load) => rows.map((row) => `${load}-${row}`));
  return names.map((name, i) => ({
    name: (id, graph) => (nameOf(id, graph) === name ? name : null),
    debugName: name,
    test: /\.ts$/,
    priority: names.length - i,
  }));
}
