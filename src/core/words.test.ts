import { expect, it } from "vitest";
import { esc } from "./words";

it("escapes markup once and takes anything", () => {
  expect(esc(`<a b="c">'&amp;`)).toBe("&lt;a b=&quot;c&quot;&gt;&#39;&amp;amp;");
  expect([esc(null), esc(0), esc({ toString: 1 })]).toEqual(["", "0", "[object Object]"]);
});
