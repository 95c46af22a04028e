import { expect, it } from "vitest";
import { resolve } from "./connect";

it.each([
  ["192.168.1.42", "", "http://192.168.1.42:8137/table.html"],
  ["192.168.1.42:9000/", "", "http://192.168.1.42:9000/table.html"],
  ["192.168.1.42:443", "", "https://192.168.1.42/table.html"],
  ["table.example:9000", "", "https://table.example:9000/table.html"],
  ["203.0.113.5", "", "https://203.0.113.5/table.html"],
  ["Localhost", "", "http://localhost:8137/table.html"],
  ["[fd00::5]", "a key&more", "http://[fd00::5]:8137/table.html?key=a%20key%26more"],
  ["https://table.example/some/page?key=K", "typed", "https://table.example/table.html?key=K"],
  ["http://192.168.1.42:8137/?k=K", "", "http://192.168.1.42:8137/table.html?key=K"],
  ["https://table.example:8137", "typed", "https://table.example:8137/table.html?key=typed"],
])("%s with the key “%s” opens %s", (typed, key, url) => {
  expect(resolve(typed, key)).toMatchObject({ ok: true, url });
});

it.each([
  ["  ", "Type the table's address"],
  ["192.168.1", "That is not an address."],
  ["999.1.1.1", "That is not an address."],
  ["192.168.1.42:0", "That is not an address."],
  ["192.168.1.42:8137/table", "That is not an address."],
  ["ABCD12", "A join code opens the player page."],
  ["https://table.example/j/ABCD/", "That is a join-code link"],
  ["http://table.example:8137", "That address is not on this network"],
  ["https://", "That address could not be read."],
])("%s is refused", (typed, reason) => {
  expect(resolve(typed)).toMatchObject({ ok: false, reason: expect.stringContaining(reason) });
});
