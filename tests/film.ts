/*
 * Records a canvas drawn in the browser and returns a blob address, which lasts only as long as
 * the page that made it.
 */
import type { Page } from "@playwright/test";

/** Films four coloured quarters, red, green, blue and yellow, with a dot that crosses them. An address within the page. */
export function film(page: Page, ms: number): Promise<string> {
  return page.evaluate(async (ms) => {
    const canvas = document.createElement("canvas");
    canvas.width = 320;
    canvas.height = 160;
    const ctx = canvas.getContext("2d");
    if (!ctx) throw new Error("no canvas");
    const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: "video/webm;codecs=vp8" });
    const parts: Blob[] = [];
    recorder.ondataavailable = ({ data }) => parts.push(data);
    // Set up before stop() is called, so the event cannot be missed. The recorder delivers its
    // last data before it, so parts is complete once this resolves.
    const isOver = new Promise((done) => {
      recorder.onstop = done;
    });
    recorder.start(100);
    for (const start = Date.now(); Date.now() < start + ms; ) {
      ["#f00", "#0f0", "#00f", "#ff0"].forEach((colour, i) => {
        ctx.fillStyle = colour;
        ctx.fillRect((i % 2) * 160, i < 2 ? 0 : 80, 160, 80);
      });
      ctx.fillStyle = "#fff";
      // Moves one pixel every 5 ms and wraps at the right edge: x is 200 after 1000 ms and 20
      // after 1700 ms.
      ctx.fillRect(((Date.now() - start) / 5) % 320, 76, 8, 8);
      await new Promise((done) => setTimeout(done, 30));
    }
    recorder.stop();
    await isOver;
    return URL.createObjectURL(new Blob(parts, { type: "video/webm" }));
  }, ms);
}
