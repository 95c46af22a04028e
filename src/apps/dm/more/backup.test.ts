import { expect, test } from "vitest";
import { readBackup } from "./backup";

const file = (data: unknown, v: unknown = 1) => JSON.stringify({ kestrelon: "dm-backup", v, data });
const ASHFEN = { id: "c1", name: "Ashfen", created: "2027" };

test.each([
  ["no JSON", "{", "That is not a Kestrelon DM backup file."],
  ["another file", '{"kestrelon":"link"}', "That is not a Kestrelon DM backup file."],
  ["from a newer app", file({}, 2), "That backup was made by a newer Kestrelon DM. Update the app, then restore it."],
  ["campaigns that are none", file({ campaigns: [1, {}, { id: "a-b" }] }), "That backup holds no campaigns."],
])("a backup is refused: %s", (_, text, error) => {
  expect(readBackup(text)).toEqual({ ok: false, error });
});

test("a backup brings only what the app keeps", () => {
  const data = { campaigns: [ASHFEN, 1], "party:c1": [], "party:a-b": [], prefs: 1, active: "c1" };
  const read = readBackup(file(data, undefined));
  expect(read).toMatchObject({ campaigns: [ASHFEN], data: { campaigns: [ASHFEN], "party:c1": [], active: "c1" } });
  expect(Object.keys(read.ok ? read.data : {}).sort()).toEqual(["active", "campaigns", "party:c1"]);
});
