// A phone with WebKit, the engine of every browser on an iPhone: Debian's build of it, told what to do as the W3C's WebDriver
// describes.
import { type ChildProcess, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { createServer } from "node:net";
import { delimiter, join } from "node:path";
import type { Page } from "@playwright/test";
import { expect } from "./page";
import type { Scripted } from "./phones";
import type { Point } from "./touch";

const isThere = (program: string) =>
  process.env.PATH?.split(delimiter).some((folder) => existsSync(join(folder, program)));

/** Whether this machine can show and drive it. */
export const hasWebkit = isThere("WebKitWebDriver") && isThere("Xvfb");

export interface WebkitPhone extends Scripted {
  /** Opens a page by its path, in place of the one that is open. */
  open: (path: string) => Promise<void>;
  /** The text that shows. */
  text: () => Promise<string>;
  /** Taps the last control of this name, once it lies still where a finger can reach it. */
  press: (name: string | RegExp) => Promise<void>;
  /** Types into the field of this name. */
  type: (name: string | RegExp, text: string) => Promise<void>;
  /** A finger, down at the first point and up at the last. */
  drag: (...points: Point[]) => Promise<void>;
  /** Ends it; answers what its pages have complained of. */
  close: () => Promise<string[]>;
}

/** Runs in a page, and opens another one from there: only so is everything seen that goes wrong in that one as it loads. */
function openWatched(path: string): void {
  const own = globalThis as typeof globalThis & { trouble?: string[] };
  own.trouble ??= [];
  const { trouble } = own;
  const page = own.open(path, "_blank", "popup,width=390,height=844") as (Window & typeof globalThis) | null;
  let watched: Document | null = null;
  const looking = setInterval(() => {
    if (!page || page.closed) return clearInterval(looking);
    if (page.document === watched || page.location.href === "about:blank") return;
    watched = page.document;
    let isLeft = false; // its requests then break off
    const note = (...what: unknown[]) => isLeft || trouble.push(`${page.location.pathname}: ${what.join(" ")}`);
    page.addEventListener("pagehide", () => {
      isLeft = true;
    });
    Object.assign(page.console, { error: note, warn: note });
    page.addEventListener("unhandledrejection", ({ reason }) => note(reason, reason?.stack));
    page.addEventListener("error", ({ message, error, target }) => note(message, error?.stack, target), true);
  });
}

/** Runs in a page: where to tap for the last control of this name; null while there is none that a finger reaches. */
function placeOf({ name, isWhole }: { name: string; isWhole: boolean }): Point | null {
  const nameOf = (one: HTMLElement) =>
    (one.ariaLabel ?? (one as HTMLInputElement).labels?.[0]?.textContent ?? one.textContent ?? "").trim();
  const found = [...document.querySelectorAll<HTMLElement>("a, button, input, select, summary, textarea")].findLast(
    (one) =>
      (isWhole ? nameOf(one) === name : new RegExp(name).test(nameOf(one))) &&
      one.checkVisibility({ visibilityProperty: true }) &&
      !one.matches(":disabled, [inert] *"),
  );
  if (document.fonts.status === "loading") return null; // the lines may still break elsewhere
  for (const block of ["nearest", "center"] as const) {
    found?.scrollIntoView({ block, behavior: "instant" });
    const { x = 0, y = 0, width = 0, height = 0 } = found?.getBoundingClientRect() ?? {};
    const at = { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
    if (found?.contains(document.elementFromPoint(at.x, at.y))) return at;
  }
  return null;
}

const freePort = () =>
  new Promise<number>((found) => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const { port } = server.address() as { port: number };
      server.close(() => found(port));
    });
  });

/** Starts the driver on a screen of its own. */
async function startDriver() {
  const screen = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", "1024x900x24", "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const display = await new Promise<string>((told) => screen.stdio[3]?.once("data", (data) => told(`:${data}`.trim())));
  const port = await freePort();
  const env = { ...process.env, DISPLAY: display, NO_AT_BRIDGE: "1" };
  const driver = spawn("WebKitWebDriver", [`--port=${port}`], { env, stdio: "ignore" });
  const ask = async <Answer>(method: string, path: string, body?: object): Promise<Answer> => {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body) });
    const { value } = (await answer.json()) as { value: Answer };
    if (!answer.ok) throw new Error(`WebKit refuses ${path}: ${JSON.stringify(value)}`);
    return value;
  };
  await expect(() => ask("GET", "/status")).toPass();
  const end = async () => {
    const ended = (one: ChildProcess) => new Promise((done) => one.once("exit", done).kill());
    await ended(driver);
    await ended(screen);
  };
  return { ask, end };
}

/** Looked at before the next tap: a second one at once would be a double tap, which does nothing to what is new. */
const LOOKED = 420; // ms

/** A phone for the pages of this address. */
export async function openWebkitPhone(url: string): Promise<WebkitPhone> {
  const { ask, end } = await startDriver();
  const args = ["--automation", "--javascript-can-open-windows-automatically=true"];
  const capabilities = { alwaysMatch: { "webkitgtk:browserOptions": { args } } };
  const { sessionId } = await ask<{ sessionId: string }>("POST", "/session", { capabilities });
  const session = `/session/${sessionId}`;
  const tell = <Answer>(path: string, body: object) => ask<Answer>("POST", session + path, body);
  const act = (type: string, actions: object[]) => tell<void>("/actions", { actions: [{ type, id: type, actions }] });
  const evaluate = ((what: unknown, arg: unknown) =>
    tell("/execute/sync", { script: `return (${what})(arguments[0])`, args: [arg] })) as Page["evaluate"];

  await tell("/timeouts", { script: 120_000 });
  await tell("/url", { url: `${url}/NOTICE` });
  const home = await ask<string>("GET", `${session}/window`); // the pages are opened from there
  let now = home;
  let tappedAt = 0; // ms
  const goTo = (window: string) => tell("/window", { handle: window });

  const drag: WebkitPhone["drag"] = (first, ...rest) =>
    act("pointer", [
      { type: "pointerMove", ...first },
      { type: "pointerDown", button: 0 },
      ...rest.map((point) => ({ type: "pointerMove", duration: 30, ...point })),
      { type: "pointerUp", button: 0 },
    ]);
  const press: WebkitPhone["press"] = async (name) => {
    await new Promise((later) => setTimeout(later, tappedAt + LOOKED - Date.now()));
    const isWhole = typeof name === "string";
    let at: Point | null = null;
    await expect(async () => {
      const before = at;
      at = await evaluate(placeOf, { name: isWhole ? name : name.source, isWhole });
      expect(at, `where to press ${name}`).not.toBeNull();
      expect(at).toEqual(before); // it has come to rest
    }).toPass({ timeout: 30_000, intervals: [50] });
    await drag(at!);
    tappedAt = Date.now();
  };

  return {
    evaluate,
    press,
    drag,
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden does not show
    text: () => evaluate(() => document.body.innerText),
    open: async (path) => {
      if (now !== home) await ask("DELETE", `${session}/window`);
      await goTo(home);
      await evaluate(openWatched, path);
      await expect(async () => {
        const windows = await ask<string[]>("GET", `${session}/window/handles`);
        now = windows.find((window) => window !== home) ?? home;
        expect(now).not.toBe(home);
      }).toPass();
      await goTo(now);
    },
    type: async (name, text) => {
      await press(name);
      await act(
        "key",
        [...text].flatMap((value) => [
          { type: "keyDown", value },
          { type: "keyUp", value },
        ]),
      );
    },
    close: async () => {
      await goTo(home);
      const trouble = await evaluate(() => (globalThis as { trouble?: string[] }).trouble ?? []);
      await ask("DELETE", session);
      await end();
      return trouble;
    },
  };
}
