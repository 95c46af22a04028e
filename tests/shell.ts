// A stand-in for the phone's native shell, to be put into a page before it loads.
import type { Page } from "@playwright/test";
import type { NativeOp, NativeReply } from "../src/link/native";

/** What the shell does with an operation: the reply's fields, after a while, or silence. */
export type ShellAnswer = Partial<Omit<NativeReply, "id">> & { after?: number; silent?: true };

export interface Posted {
  op: NativeOp;
  id: string;
  [field: string]: unknown;
}

/** Puts the shell into a page: open(path, { before: (page) => addShell(page, { save: { ok: false, error: "busy" } }) }). */
export async function addShell(page: Page, answers: Partial<Record<NativeOp, ShellAnswer>> = {}): Promise<void> {
  await page.addInitScript((answers) => {
    const bridge = new EventTarget();
    const posted: Posted[] = [];
    const say = (message: object) => {
      bridge.dispatchEvent(new MessageEvent("message", { data: JSON.stringify(message) }));
    };
    const postMessage = (json: string) => {
      const request = JSON.parse(json) as Posted;
      posted.push(request);
      const { after = 0, silent, ...fields } = answers[request.op] ?? {};
      if (!silent) setTimeout(() => say({ id: request.id, ok: true, ...fields }), after);
    };
    Object.assign(globalThis, {
      JW_NATIVE_BACK: true,
      KestrelonNative: Object.assign(bridge, { postMessage, posted, say }),
    });
  }, answers);
}

/** Every request that the page has sent to the shell. */
export function postedBy(page: Page): Promise<Posted[]> {
  return page.evaluate(() => (globalThis.KestrelonNative as unknown as { posted: Posted[] }).posted);
}

/** The shell tells the page something on its own, such as that new items wait. */
export function tellPage(page: Page, message: object): Promise<void> {
  return page.evaluate((what) => {
    (globalThis.KestrelonNative as unknown as { say: (message: object) => void }).say(what);
  }, message);
}
