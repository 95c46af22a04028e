import type { PlaywrightTestArgs, PlaywrightWorkerArgs, ViewportSize } from "@playwright/test";
import { findChromium } from "../tools/install.mjs";
import type { Table } from "./table";

type Playwright = (PlaywrightTestArgs & PlaywrightWorkerArgs)["playwright"];

/** A browser whose graphics processor is all software, and can fail as a real one does after a sleep. */
export async function openWithGraphics(playwright: Playwright, { port }: Table, viewport: ViewportSize) {
  const args = ["--use-angle=swiftshader"];
  const browser = await playwright.chromium.launch({ executablePath: findChromium() ?? undefined, args });
  const context = await browser.newContext({ baseURL: `http://localhost:${port}`, viewport });
  const fail = async () => {
    await (await browser.newBrowserCDPSession()).send("Browser.crashGpuProcess");
  };
  return { context, fail, close: () => browser.close() };
}
