import { expect, test } from "vitest";
import { privateHost, typedOrigin } from "./address";

test.each([
  ["localhost", true],
  ["table.LAN", true],
  ["10.0.0.1", true],
  ["172.15.0.1", false],
  ["172.31.0.1", true],
  ["169.254.1.1", true],
  ["8.8.8.8", false],
  ["[::1]", true],
  ["fd12:3456::1", true],
  ["fe80::1", true],
  ["::ffff:192.168.1.4", true],
  ["::ffff:8.8.8.8", false],
  ["2001:db8::1", false],
  ["fdic.example", false],
])("%s is on this network: %s", (host, isPrivate) => expect(privateHost(host)).toBe(isPrivate));

test.each([
  ["192.168.1.42", "http://192.168.1.42:8137"],
  ["192.168.1.42:9000/", "http://192.168.1.42:9000"],
  ["192.168.1.42:443", "https://192.168.1.42"],
  ["Table.Example", "https://table.example"],
  ["table.example:9000", "https://table.example:9000"],
  ["8.8.8.8", "https://8.8.8.8"],
  ["[fd00::1]", "http://[fd00::1]:8137"],
  ["abc", "https://abc"],
  ["192.168.1", null],
  ["300.1.1.1", null],
  ["a..b", null],
  ["table.example:0", null],
  ["table.example:70000", null],
  ["table.example/page", null],
])("%s leads to %s", (text, origin) => expect(typedOrigin(text)).toBe(origin));
