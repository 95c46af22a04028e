import { expect, test } from "vitest";
import { present, roster } from "./roster";

test("a rest calls whose phone is connected, and whoever is on the board and held by a phone", () => {
  const phone = (online: boolean, ...characters: string[]) => ({
    device: "",
    name: "",
    visible: true,
    online,
    characters,
  });
  const ids = ["here", "away", "awayOnBoard", "nobodysOnBoard"];
  roster.characters = ids.map((id) => ({ id, name: id, bound: true }));
  roster.phones = [phone(true, "here"), phone(false, "away", "awayOnBoard")];
  const minis = ["awayOnBoard", "nobodysOnBoard"].map((id) => ({ id: `pc:${id}` }));
  expect(present({ minis } as never)).toEqual(["here", "awayOnBoard"]);
});
