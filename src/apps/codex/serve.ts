// The engine at work, in a worker or on the page: it takes in the data files and answers questions.
import type { CorpusFile, CorpusOp, ProgressMessage, ReadyMessage } from "./client";
import type { CorpusEngine } from "./engine";

/** What may be asked. The engine can do more, but not for everyone. */
export const OPS: readonly CorpusOp[] = ["search", "list", "get", "find", "random", "facets", "lookup"];

/** Answers a question. Throws for one that nobody may ask. */
export function answer(engine: CorpusEngine, op: CorpusOp, args: readonly unknown[]): unknown {
  if (!OPS.includes(op)) throw new Error("unknown request");
  return (engine[op] as (...args: readonly unknown[]) => unknown)(...args);
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : `${error}`);

/** Loads files one after another and tells of each. `pause` lets others work in between. */
export async function loadFiles(
  engine: CorpusEngine,
  base: string,
  files: readonly CorpusFile[],
  tell: (message: ProgressMessage | ReadyMessage) => void,
  pause?: () => Promise<void>,
): Promise<void> {
  const start = performance.now();
  const failed: CorpusFile[] = [];
  for (const file of files) {
    const message = await loadFile(engine, base, file);
    if (!message.ok) failed.push(file);
    tell(message);
    await pause?.();
  }
  tell({ op: "ready", dict: engine.linkDict(), counts: engine.counts(), failed, ms: performance.now() - start });
}

async function loadFile(engine: CorpusEngine, base: string, file: CorpusFile): Promise<ProgressMessage> {
  const start = performance.now();
  const done = () => ({ op: "progress", file, ms: performance.now() - start }) as const;
  try {
    const response = await fetch(new URL(`data/${file}.json`, base));
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const kinds = engine.add(file, await response.json());
    return { ...done(), ok: true, kinds, counts: engine.counts() };
  } catch (error) {
    return { ...done(), ok: false, kinds: [], error: messageOf(error) };
  }
}
