import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { clearSite } from "./version";

test("a build keeps the code of the last versions, and nothing else", () => {
  const site = mkdtempSync(join(tmpdir(), "kestrelon-site-"));
  const ago = (days: number) => Date.now() / 1000 - days * 24 * 3600;
  for (const [name, days] of [
    ["aaaa", 30], // in use until now
    ["bbbb", 6],
    ["cccc", 8],
  ] as const) {
    mkdirSync(join(site, "code", name), { recursive: true });
    utimesSync(join(site, "code", name), ago(days), ago(days));
  }
  writeFileSync(join(site, "index.html"), '<script src="/code/aaaa/js/main.js"></script>');
  mkdirSync(join(site, "data"));
  clearSite(site);
  expect([readdirSync(site), readdirSync(join(site, "code")).sort()]).toEqual([["code"], ["aaaa", "bbbb"]]);
  clearSite(join(site, "nothing"));
  expect(existsSync(join(site, "nothing"))).toBe(false);
  rmSync(site, { recursive: true });
});
