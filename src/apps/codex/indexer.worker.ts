// The corpus worker: loads the files it is told to, one after another, and answers questions in between. It takes a
// CorpusRequest and posts a CorpusReply, and offers nothing to import.
import type { CorpusReply, CorpusRequest } from "./client";
import { createEngine } from "./engine";
import { answer, loadFiles, messageOf, OPS } from "./serve";

const start = performance.now();
const engine = createEngine();
const post = (message: CorpusReply) => postMessage(message);

addEventListener("message", ({ data }: MessageEvent<CorpusRequest>) => {
  if (data.op === "load") {
    const files = Array.isArray(data.files) ? data.files : [];
    void loadFiles(engine, `${data.base}`, files, (message) =>
      post(message.op === "ready" ? { ...message, since: performance.now() - start } : message),
    );
    return;
  }
  const { id, op, args } = data;
  const began = performance.now();
  try {
    const result = answer(engine, op, Array.isArray(args) ? args : []);
    post({ id, ok: true, result, ms: performance.now() - began });
  } catch (error) {
    const refused = { id, ok: false, error: messageOf(error) } as const;
    post(OPS.includes(op) ? { ...refused, ms: performance.now() - began } : refused);
  }
});
