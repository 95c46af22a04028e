import { beforeEach, expect, test } from "vitest";
import type { MessageOf } from "../../../core/bus/types";
import {
  addGrant,
  addHandout,
  clearHandouts,
  INBOX_MAX,
  type InboxStore,
  markRead,
  readInbox,
  seedHandouts,
  unreadCount,
  visibleIn,
} from "./inboxlist";

let kept = new Map<string, string>();
const store: InboxStore = {
  get length() {
    return kept.size;
  },
  key: (at) => [...kept.keys()][at] ?? null,
  getItem: (key) => kept.get(key) ?? null,
  setItem: (key, text) => void kept.set(key, text),
};
beforeEach(() => {
  kept = new Map();
});

const shown = (id: string, more: object = {}): MessageOf<"handout:show"> => ({
  t: "handout:show",
  id,
  title: id,
  text: "",
  to: "phones",
  ...more,
});
const ids = (charId = "Ana") => readInbox(store, charId).map(({ id }) => id);
const fill = (n: number) => {
  for (let i = 0; i < n; i++) addHandout(store, "Ana", shown(`h${i}`), 1000 + i, "");
};

test("the thirty newest stay, and read ones go first", () => {
  fill(INBOX_MAX);
  markRead(store, "Ana", "h7");
  addHandout(store, "Ana", shown("next"), 2000, "");
  expect(ids()).not.toContain("h7");
  addHandout(store, "Ana", shown("more"), 2001, "");
  expect([ids()[0], ids().length]).toEqual(["h1", INBOX_MAX]);
});

test("a handout shown again takes the new words; quietly it stays read", () => {
  addHandout(store, "Ana", shown("list", { text: "rope" }), 1, "A");
  markRead(store, "Ana", "list");
  addHandout(store, "Ana", shown("list", { text: "rope, lamp", quiet: true }), 2, "A");
  expect(readInbox(store, "Ana")).toMatchObject([{ text: "rope, lamp", read: true, at: 1 }]);
  addHandout(store, "Ana", shown("list", { text: "lamp", img: "assets/../x.png" }), 3, "B");
  expect(readInbox(store, "Ana")).toMatchObject([{ text: "lamp", img: null, read: false, at: 3, campaign: "A" }]);
});

test("a campaign's handouts go when the DM clears them, gifts stay", () => {
  addHandout(store, "Ana", shown("a"), 1, "A");
  addHandout(store, "Ana", shown("b"), 2, "B");
  addHandout(store, "Bo", shown("none"), 3, "");
  addGrant(store, "Bo", "The DM gave you rope", "", 4, "A");
  expect(visibleIn(readInbox(store, "Ana"), "B").map(({ id }) => id)).toEqual(["b"]);
  expect(clearHandouts(store, "A")).toBe(2);
  expect([ids(), ids("Bo").length]).toEqual([["b"], 1]);
  expect(clearHandouts(store, "")).toBe(1);
});

test("what the table kept comes once, without pushing out a gift, and not again when it was trimmed", () => {
  for (let i = 0; i < 5; i++) addGrant(store, "Ana", `gift ${i}`, "", i, "");
  const list = Array.from({ length: 40 }, (_, i) => ({ id: `s${i}`, title: "t", text: "", at: 100 + i }));
  expect(seedHandouts(store, "Ana", [...list, list[3], null], [], "A")).toBe(25);
  expect(readInbox(store, "Ana").filter(({ kind }) => kind === "grant")).toHaveLength(5);
  for (const id of ids()) markRead(store, "Ana", id);
  expect(seedHandouts(store, "Ana", list, [], "A")).toBe(0);
  expect(unreadCount(readInbox(store, "Ana"))).toBe(0);
  // The DM shows a trimmed one again, and takes one back.
  expect(seedHandouts(store, "Ana", [{ ...list[0], at: 999 }], ["s39"], "A")).toBe(1);
  expect(ids()).not.toContain("s39");
});

test("what was read and trimmed stays away when the table's clock runs before the phone's", () => {
  for (let i = 0; i <= INBOX_MAX; i++) {
    addHandout(store, "Ana", shown(`h${i}`), i * 60_000, "");
    markRead(store, "Ana", `h${i}`);
  }
  const onTable = [{ id: "h0", title: "h0", text: "", at: 5000 }];
  expect(seedHandouts(store, "Ana", onTable, [], "")).toBe(0);
});

test("nothing throws without storage, a character or sound text", () => {
  expect([addHandout(null, "Ana", shown("a"), 1, ""), addGrant(store, null, "x", "", 1, "")]).toEqual([null, null]);
  kept.set("kestrelon_handouts_Ana", "{");
  expect(readInbox(store, "Ana")).toEqual([]);
  const full = {
    ...store,
    setItem: () => {
      throw new Error("full");
    },
  };
  expect(addHandout(full, "Ana", shown("a"), 1, "")?.id).toBe("a");
});
