// The Connect tab: this screen becomes the display of a DM's table. Nothing is sent there before the page goes.
import { button, el, h } from "../../core/elements";
import { labelled, textField } from "../../core/fields";
import { record } from "../../core/read";
import { type Drawn, fill, keepDrawn } from "../../core/repaint";
import { JOIN_CODE_RE, JOIN_PATH_RE, privateHost, typedOrigin } from "../../link/address";
import { isSealed, seal, unseal } from "../../link/seal";
import { shell, toast } from "../shared/shell";
import { openStore } from "../shared/store";
import { withId } from "./choice";
import { ownScreen, tableScreen } from "./screen";

/** What one line of input leads to, or the sentence that says what is wrong with it. */
export type TableTarget =
  | {
      ok: true;
      origin: string; // scheme, host and port
      key: string | null; // the player key; the one in an address wins over the typed one
      url: string; // the table display's page
      display: string; // the hint under the field, without the key
    }
  | { ok: false; reason: string };

const refuse = (reason: string): TableTarget => ({ ok: false, reason });

function targetOf(origin: string, key: string | null): TableTarget {
  const page = `${origin}/table.html`;
  return {
    ok: true,
    origin,
    key,
    url: key ? `${page}?key=${encodeURIComponent(key)}` : page,
    display: `Opens ${page}${key ? " with the player key" : ""}`,
  };
}

/** Reads what the user typed or pasted. Join codes are refused: they lead to the player's page. */
export function resolve(raw: string, typedKey = ""): TableTarget {
  const [given, typed] = [raw.trim(), typedKey.trim() || null];
  if (!given) return refuse("Type the table's address, or paste the player link the DM shares.");
  if (/^https?:\/\//i.test(given)) return fromUrl(given, typed);
  if (JOIN_CODE_RE.test(given) && given.toLowerCase() !== "localhost") {
    return refuse(
      "A join code opens the player page. For the projector, type the table's address (the desktop shows it under Table connect), for example 192.168.1.42:8137.",
    );
  }
  const origin = typedOrigin(given);
  return origin
    ? targetOf(origin, typed)
    : refuse("That is not an address. Try 192.168.1.42:8137, or the DM's https:// address.");
}

function fromUrl(given: string, typed: string | null): TableTarget {
  let url: URL;
  try {
    url = new URL(given);
  } catch {
    return refuse("That address could not be read. Check it and try again.");
  }
  if (JOIN_PATH_RE.test(url.pathname)) {
    return refuse(
      "That is a join-code link, which opens the player page. For the projector, use the table's own address: on the desktop, Table connect lists it.",
    );
  }
  if (url.protocol === "http:" && !privateHost(url.hostname)) {
    return refuse("That address is not on this network, so it has to start with https://.");
  }
  const { searchParams } = url;
  return targetOf(url.origin, searchParams.get("key") || searchParams.get("k") || typed);
}

// ---------------------------------------------------------------- the way back

/** Per-tab storage: the page has left for a table. */
const LEFT_FOR_TABLE = "vnmap.leftForTable";

let isBack = false;

/** Whether the page has just come back from a table; then the screen returns to normal. The next call says no. */
export function cameBack(): boolean {
  try {
    if (sessionStorage.getItem(LEFT_FOR_TABLE) !== "1") return false;
    sessionStorage.removeItem(LEFT_FOR_TABLE);
  } catch {
    return false; // storage refuses, also when the page left
  }
  isBack = true;
  ownScreen();
  return true;
}

/** Says no more of the return: another tab shows. */
export function forgetReturn(): void {
  isBack = false;
}

// ---------------------------------------------------------------- the table of last time

const kv = openStore("map");
let last: { origin: string; key: string | null } | null = null;
let isRead = false;

/** Reads which table was opened last. A key that lies there in plain text, from an older version, is sealed. */
async function readLast(): Promise<void> {
  const { origin, key } = record(await kv.get("connect"));
  if (typeof origin !== "string" || !origin) return;
  const known = (await unseal(key)) || null;
  if (known && !isSealed(key)) await remember(origin, known);
  last = { origin, key: known };
  shell()?.rerender("connect");
}

/** Keeps a table for the next time; its key only where it can be sealed. */
async function remember(origin: string, key: string | null): Promise<boolean> {
  last = { origin, key };
  const sealed = key && (await seal(key));
  return (await kv.set("connect", { origin, key: sealed || "" })).ok;
}

// ---------------------------------------------------------------- the tab

const BEFORE = [
  "Lay the tablet flat, or aim the projector straight down at the table.",
  "Turn the brightness up - a projected map washes out.",
  "The view fills the screen in landscape and keeps the screen awake.",
  "Calibrate the grid on the desktop, in its own Grid panel (G), so a square is one inch here.",
  "Back returns to Kestrelon Map.",
];

const frame = keepDrawn<HTMLElement>();
const form = keepDrawn<HTMLElement>();

/** Everything in the tab; after a return from a table also a word on that, until `forgetReturn`. */
export function draw(): Drawn {
  if (!isRead) void readLast();
  isRead = true;
  const what =
    "When the group runs Kestrelon on a computer, this device can be its projector: the DM's map, grid and effects, shown on this screen.";
  const about = h("section", { class: "jw-stack" }, [
    isBack ? withId("mpBackFromTable", el("p", "told ok", "Back from the table. The screen is back to normal.")) : null,
    el("p", null, what),
    el("h2", "jw-h2", "Before you start"),
    h(
      "ol",
      { class: "mp-before" },
      BEFORE.map((step) => el("li", null, step)),
    ),
  ]);
  const main = frame([], () => h("div", { class: "mp-true" }));
  fill(main, [about, form([last?.origin], drawForm)]); // whoever is typing goes on
  return [main];
}

/** Leaves for a table's display. */
async function open(target: TableTarget & { ok: true }): Promise<void> {
  const ready = tableScreen(); // first: a browser gives its whole screen only at the tap itself
  if (!(await remember(target.origin, target.key))) {
    toast("This address could not be remembered, but the table opens anyway.", { kind: "warn" });
  }
  try {
    sessionStorage.setItem(LEFT_FOR_TABLE, "1");
  } catch {
    // Then the way back ends on the first tab.
  }
  await ready;
  location.assign(target.url);
}

function drawForm(): HTMLElement {
  const typing = { autocomplete: "off", autocapitalize: "off", spellcheck: "false", oninput: () => sayTarget() };
  const onkeydown = (event: KeyboardEvent) => event.key === "Enter" && openTyped();
  const address = textField("The table's address, or the DM's player link", last?.origin, null, {
    ...typing,
    ...{ id: "mpTableAddr", inputmode: "url", placeholder: "192.168.1.42:8137", onkeydown },
  });
  const key = textField("Player key, if the address has none (optional)", "", null, { ...typing, id: "mpTableKey" });
  const hint = h("p", { id: "mpResolved", class: "mp-said", "aria-live": "polite" });
  const alert = h("p", { id: "mpConnectError", class: "jw-alert", role: "alert", hidden: true });

  const sayTarget = () => {
    alert.hidden = true;
    const target = resolve(address.value, key.value);
    hint.textContent = address.value.trim() ? (target.ok ? target.display : target.reason) : "";
  };
  const openOrSay = (target: TableTarget) => {
    if (target.ok) return void open(target);
    alert.textContent = target.reason;
    alert.hidden = false;
    address.focus();
  };
  const openTyped = () => openOrSay(resolve(address.value, key.value));
  const openLast = () => last && openOrSay(resolve(last.origin, last.key ?? ""));

  sayTarget();
  const made = h("section", { class: "jw-stack jw-card" }, [
    labelled(address),
    labelled(key),
    hint,
    h("div", null, [withId("mpOpenTable", button("Open the table", openTyped, last ? null : "primary"))]),
    alert,
  ]);
  if (last) {
    made.append(withId("mpOpenAgain", button(`Open ${last.origin} again`, openLast, "primary block")));
  }
  return made;
}
