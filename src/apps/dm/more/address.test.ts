import { expect, test } from "vitest";
import { JOIN_BASE } from "../../../core/settings";
import { resolveDesktop } from "./address";

test.each([
  ["192.168.1.42", "a b", "http://192.168.1.42:8137/index.html?key=a%20b"],
  ["localhost", "K", "http://localhost:8137/index.html?key=K"],
  ["table.example/", "K", "https://table.example/index.html?key=K"],
  ["http://10.0.0.5:9000/index.html?key=theirs", "", "http://10.0.0.5:9000/index.html?key=theirs"],
  ["https://table.example/?key=theirs", "mine", "https://table.example/index.html?key=mine"],
  ["192.168.1.42", "", "http://192.168.1.42:8137/index.html"],
  // The DM's key never goes to whoever looks codes up.
  ["desktop", "K", `${JOIN_BASE}/j/DESKTOP`],
  ["http://203.0.113.5/j/abcd?k=p%26q", "K", `${JOIN_BASE}/j/ABCD?k=p%26q`],
])("%s with the key %j opens %s", (address, key, url) =>
  expect(resolveDesktop(address, key)).toMatchObject({ ok: true, url }),
);

test.each([
  ["", "Type the address"],
  ["http://[", "could not be read"],
  ["http://203.0.113.5:8137/", "has to start with https://"],
  ["192.168.1", "four numbers"],
  ["192.168.1.42:0", "not an address"],
  ["192.168.1.42:65536", "not an address"],
  // The end of the text would make a stranger's host look like one of this network.
  ["evil.example#x.lan", "not an address"],
  ["evil.example/x.lan", "not an address"],
])("%j is refused", (address, why) =>
  expect(resolveDesktop(address, "K")).toEqual({ ok: false, error: expect.stringContaining(why) }),
);
