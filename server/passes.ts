// The passes that a browser shows, each in a cookie of its own. A DM who opens the players' link keeps both: the DM's
// pages then go on with the DM's pass, and all others with the players'.
import type { Context } from "hono";
import { getCookie, setCookie } from "hono/cookie";
import type { TableRole } from "../src/core/bus/types";
import type { Guest, Keys } from "./keys";

const COOKIES: Readonly<Record<TableRole, string>> = { dm: "kestrelon_dm", player: "kestrelon_pass" };

/** How long a browser keeps a pass. */
const SECONDS = 365 * 24 * 60 * 60;

/** Where the DM is the DM, also in a browser that plays. */
const DM_PAGES: ReadonlySet<string> = new Set(["/index.html", "/table.html"]);

/** Whether a DM's page is asked for, or asks: browsers name the page that a request comes from. */
function isOfDmPage(c: Context): boolean {
  const from = c.req.header("Referer") ?? "";
  return DM_PAGES.has(c.req.path) || (URL.canParse(from) && DM_PAGES.has(new URL(from).pathname));
}

export interface Passes {
  /** Who asks; null for a browser that was never let in, or with an older key. */
  guestOf: (c: Context) => Guest | null;
  /** Lets a browser in that came with a key. */
  admit: (c: Context, role: TableRole) => void;
}

export function openPasses(keys: Keys): Passes {
  const shown = (c: Context) => [getCookie(c, COOKIES.player), getCookie(c, COOKIES.dm)];

  const give = (c: Context, role: TableRole, old: string | undefined) =>
    setCookie(c, COOKIES[role], keys.admit(role, old), {
      httpOnly: true,
      maxAge: SECONDS,
      path: "/",
      sameSite: "Lax",
    });

  return {
    guestOf: (c) => {
      const guests = shown(c).flatMap((pass) => keys.guest(pass) ?? []);
      const role: TableRole = isOfDmPage(c) ? "dm" : "player";
      return guests.find((one) => one.role === role) ?? guests[0] ?? null;
    },
    admit: (c, role) => {
      const old = shown(c);
      // The device stays the same one: it holds characters.
      const known = old.find((pass) => keys.guest(pass)) ?? old.find(Boolean);
      give(c, role, known);
      // Older DMs have theirs where the players' pass goes now.
      if (role === "player" && keys.guest(old[0])?.role === "dm") give(c, "dm", known);
    },
  };
}
