// The page's way to the corpus, which loads and works in a worker, or file by file on the page where there is none.
import type { KindId, LinkDictRow } from "../../reading/links";
import type { CorpusEngine, CorpusQueries } from "./engine";
import { answer, loadFiles, OPS } from "./serve";

/** A data file, without its ending. */
export type CorpusFile =
  | "spells"
  | "rules"
  | "classes"
  | "races"
  | "backgrounds"
  | "feats"
  | "optionalfeatures"
  | "tables"
  | "glossary"
  | "items"
  | "monsters";

/** What each file holds, in the order loaded. */
const KINDS_IN: Readonly<Record<CorpusFile, readonly KindId[]>> = {
  spells: ["spell"],
  rules: ["condition", "disease", "action", "rule"],
  classes: ["class", "subclass", "feature"],
  races: ["species"],
  backgrounds: ["background"],
  feats: ["feat"],
  optionalfeatures: ["option"],
  tables: ["table"],
  glossary: ["rule"],
  items: ["item"],
  monsters: ["monster"],
};

/** The files in the order loaded. */
export const FILES = Object.keys(KINDS_IN) as readonly CorpusFile[];

export type CorpusOp = keyof CorpusQueries;

/** Page to worker. */
export type CorpusRequest =
  | { op: "load"; base: string; files: CorpusFile[] } // `base`: the page's folder as an absolute address, "/" at its end
  | { id: number; op: CorpusOp; args: unknown[] }; // `id` counts up from 1

/** Worker to page. Times are in milliseconds. */
export type CorpusReply = ProgressMessage | ReadyMessage | AnswerMessage;

/** One file is done. */
export type ProgressMessage = { op: "progress"; file: CorpusFile; ms: number } & (
  | { ok: true; kinds: KindId[]; counts: Partial<Record<KindId, number>> } // kinds it had rows for; entries so far
  | { ok: false; kinds: []; error: string } // "HTTP 404", or the reason
);

/** All files of a load are done. */
export interface ReadyMessage {
  op: "ready";
  dict: LinkDictRow[];
  counts: Partial<Record<KindId, number>>;
  failed: CorpusFile[]; // those that did not load
  ms: number; // the whole load
  since?: number; // since the worker started
}

export type AnswerMessage =
  | { op?: undefined; id: number; ok: true; result: unknown; ms: number }
  | { op?: undefined; id: number; ok: false; error: string; ms?: number }; // no time when it was refused

/** What can be asked of the corpus, answered by promise. Each resolves, with null when it could not be answered. */
export type CorpusAnswers = {
  [Op in CorpusOp]: (...args: Parameters<CorpusQueries[Op]>) => Promise<ReturnType<CorpusQueries[Op]> | null>;
};

export interface Corpus extends CorpusAnswers {
  mode: "worker" | "page"; // where it works
  timings: {
    start: number; // page clock
    files: Partial<Record<CorpusFile, { ms: number; ok: boolean; at: number }>>; // `at`: since the start
    ready?: number; // since the start
  };
  ready: boolean; // the first load is through; it stays so
  failed: CorpusFile[]; // files that did not load
  isComing: (kind: KindId) => boolean; // a file is under way that could hold the kind
  settled: (kind: KindId) => Promise<void>; // once no file is under way that could hold the kind: only then is a name missing
  retry: () => void; // loads the failed files again
}

export interface CorpusHooks {
  onProgress?: (message: ProgressMessage) => void; // after every file
  onReady?: (message: ReadyMessage) => void; // after every load
}

/** Starts loading. Questions asked meanwhile are answered from what is there. */
export function startCorpus(hooks: CorpusHooks): Corpus {
  const base = new URL(".", document.baseURI).href;
  const start = performance.now();
  const since = () => performance.now() - start;
  const coming = new Set<CorpusFile>(FILES);
  let waiting: { kind: KindId; go: () => void }[] = [];

  const isComing = (kind: KindId) => [...coming].some((file) => KINDS_IN[file].includes(kind));

  /** Lets those go on who wait for a kind that nothing under way could add to. They do so after the hooks. */
  const settle = () => {
    for (const { kind, go } of waiting) if (!isComing(kind)) go();
    waiting = waiting.filter(({ kind }) => isComing(kind));
  };

  const hear = (message: ProgressMessage | ReadyMessage) => {
    if (message.op === "progress") {
      coming.delete(message.file);
      corpus.timings.files[message.file] = { ms: message.ms, ok: message.ok, at: since() };
      settle();
      hooks.onProgress?.(message);
      return;
    }
    coming.clear();
    Object.assign(corpus, { ready: true, failed: message.failed });
    corpus.timings.ready = since();
    settle();
    hooks.onReady?.(message);
  };

  const toPage = () => {
    corpus.mode = "page";
    host = hostOnPage(base, hear);
    host.load(FILES);
  };

  const asking = OPS.map((op) => [op, (...args: unknown[]) => host?.ask(op, args)]);
  const corpus: Corpus = {
    ...(Object.fromEntries(asking) as CorpusAnswers),
    ...{ mode: "worker", timings: { start, files: {} }, ready: false, failed: [] },
    isComing,
    settled: (kind) =>
      new Promise((go) => {
        waiting.push({ kind, go });
        settle();
      }),
    retry() {
      const files = corpus.failed;
      corpus.failed = [];
      for (const file of files) coming.add(file);
      if (files.length) host?.load(files);
    },
  };
  let host = hostInWorker(base, hear, toPage);
  if (host) host.load(FILES);
  else toPage();
  return corpus;
}

// ---------------------------------------------------------------- where the corpus works

/** What loads files and answers questions. An answer is null when there is none. */
interface Host {
  load: (files: readonly CorpusFile[]) => void;
  ask: (op: CorpusOp, args: unknown[]) => Promise<unknown>;
}

type Hear = (message: ProgressMessage | ReadyMessage) => void;

/** The corpus in a worker; null where there can be none. `onDead`: the worker never said a word. */
function hostInWorker(base: string, hear: Hear, onDead: () => void): Host | null {
  let worker: Worker;
  try {
    worker = new Worker(new URL("./indexer.worker.ts", import.meta.url), { type: "module" });
  } catch {
    return null; // the page does the work
  }
  const waiting = new Map<number, (result: unknown) => void>();
  let asked = 0;
  let hasSpoken = false;

  worker.addEventListener("message", ({ data }: MessageEvent<CorpusReply>) => {
    hasSpoken = true;
    if (data.op) return hear(data);
    const resolve = waiting.get(data.id);
    waiting.delete(data.id);
    resolve?.(data.ok ? data.result : null);
  });
  worker.addEventListener("error", (event) => {
    event.preventDefault();
    if (hasSpoken) return; // one slip, and it works on
    worker.terminate();
    onDead();
    for (const resolve of waiting.values()) resolve(null);
    waiting.clear();
  });

  const post = (request: CorpusRequest) => worker.postMessage(request);
  return {
    load: (files) => post({ op: "load", base, files: [...files] }),
    ask: (op, args) =>
      new Promise((resolve) => {
        asked += 1;
        post({ id: asked, op, args });
        waiting.set(asked, resolve);
      }).catch(() => null), // an argument that cannot be sent
  };
}

/** The corpus on the page itself, which paints and listens between two files. */
function hostOnPage(base: string, hear: Hear): Host {
  const pause = () => new Promise<void>((go) => setTimeout(go));
  const tell: Hear = (message) => queueMicrotask(() => hear(message)); // a hook that fails must not end the load
  let engine: Promise<CorpusEngine | null> = Promise.resolve(null);
  const fetchEngine = () => import("./engine").then(({ createEngine }) => createEngine()).catch(() => null);
  return {
    async load(files) {
      const start = performance.now();
      engine = engine.then((there) => there ?? fetchEngine());
      const now = await engine;
      if (now) return loadFiles(now, base, files, tell, pause);
      const ms = performance.now() - start;
      for (const file of files)
        tell({ op: "progress", file, ms, ok: false, kinds: [], error: "The search did not load." });
      tell({ op: "ready", dict: [], counts: {}, failed: [...files], ms });
    },
    async ask(op, args) {
      const now = await engine;
      try {
        return now && answer(now, op, args);
      } catch {
        return null; // what the caller hears when there is no answer
      }
    },
  };
}
