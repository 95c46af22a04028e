// The corpus for flows to ask, started by them. What it told so far stands in `told`.
import { type Corpus, type ProgressMessage, type ReadyMessage, startCorpus } from "../../src/apps/codex/client";

const told: (ProgressMessage | ReadyMessage)[] = [];
const start = (): Corpus => startCorpus({ onProgress: (m) => told.push(m), onReady: (m) => told.push(m) });

const library = { start, told };
export type Library = typeof library;
Object.assign(globalThis, { library });
