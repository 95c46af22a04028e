import { afterEach, expect, test, vi } from "vitest";
import { fetchLong } from "./patience";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A server whose answer comes in pieces, each so many ms after the one before. */
function answerAfter(...pauses: number[]): void {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", async (_path: string, { signal }: { signal: AbortSignal }) => {
    const start = (body: ReadableStreamDefaultController<Uint8Array>) => {
      signal.addEventListener("abort", () => body.error(signal.reason));
      let at = 0;
      for (const pause of pauses) {
        at += pause;
        setTimeout(() => signal.aborted || body.enqueue(new Uint8Array([120])), at);
      }
      setTimeout(() => signal.aborted || body.close(), at);
    };
    return new Response(new ReadableStream({ start }));
  });
}

test("a long text may take its time, as long as it keeps coming", async () => {
  answerAfter(900, 900, 900);
  const text = fetchLong("/long", 1000);
  await vi.advanceTimersByTimeAsync(3000);
  expect(await text).toBe("xxx");

  answerAfter(900, 1100);
  const stalled = expect(fetchLong("/stalled", 1000)).rejects.toThrow("no answer in time");
  await vi.advanceTimersByTimeAsync(3000);
  await stalled;
});
