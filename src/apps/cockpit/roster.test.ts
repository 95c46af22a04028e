import { expect, test } from "vitest";
import { phoneWords, present, roster, waitingFor } from "./roster";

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

test("a new phone is offered the heroes of the phones that are gone, and phones without a name are told apart", () => {
  const phone = (device: string, name: string, online: boolean, ...characters: string[]) => ({
    ...{ device, name, online, characters },
    visible: online,
  });
  const [old, lost, ben, fresh, kim] = [
    phone("a", "Kim", false, "Mira"),
    phone("b", "", false, "Tam"),
    phone("c", "Ben", true, "Bran"),
    phone("d", "", true),
    phone("e", "kim", true),
  ];
  roster.phones = [old!, lost!, ben!, fresh!, kim!];
  roster.characters = ["Mira", "Tam", "Bran"].map((id) => ({ id, name: id, bound: true }));
  const offered = [fresh!, kim!].map((one) => waitingFor(one).map(({ name }) => name));
  expect(offered).toEqual([["Mira", "Tam"], ["Mira"]]);
  expect([lost!, ben!, fresh!].map(phoneWords)).toEqual([
    "Phone 1 without a name, with Tam, away",
    "Ben, with Bran, here",
    "Phone 2 without a name, here",
  ]);
});
