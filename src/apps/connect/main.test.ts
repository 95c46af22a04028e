import { afterEach, expect, test, vi } from "vitest";
import { resolveJoinLink } from "../../link/join";
import { failureMessage, playerUrl, probeWhoami, resolveTarget, trustTable } from "./main";

afterEach(() => vi.unstubAllGlobals());

const read = (text: unknown) => {
  const target = resolveTarget(text);
  if (target.kind === "invalid") return target.reason;
  return [target.kind === "join" ? target.url.replace(/.*\/j\//, "/j/") : target.origin, target.key];
};

test.each([
  [undefined, "Enter the table's address, the link the DM sent, or the join code."],
  ["abc123", ["/j/ABC123", null]],
  ["LocalHost", ["http://localhost:8137", null]],
  ["https://any.example/j/abcd/?k=secret", ["/j/ABCD", "secret"]],
  ["https://table.example/some/page?key=K%20y#x", ["https://table.example", "K y"]],
  ["http://192.168.1.42:8137/?k=K", ["http://192.168.1.42:8137", "K"]],
  ["https://", "That address could not be read. Check it and try again."],
  ["http://example.com", expect.stringContaining("has to start with https://")],
  ["192.168.1", expect.stringContaining("Try 192.168.1.42:8137")],
  ["table.example/page", expect.stringContaining("Try 192.168.1.42:8137")],
])("reads %j", (text, result) => expect(read(text)).toEqual(result));

test("puts the key into the address of the Player page", () => {
  expect(playerUrl("http://a", "it's a/key")).toBe("http://a/?key=it's%20a%2Fkey");
  expect(playerUrl("http://a", "")).toBe("http://a/");
});

test.each([
  [200, { role: "player" }, { ok: true }],
  [200, { locked: true }, { ok: false, reason: "locked" }],
  [200, {}, { ok: false, reason: "refused" }],
  [403, {}, { ok: false, reason: "refused" }],
  [530, {}, { ok: false, reason: "gone" }],
  [502, {}, { ok: false, reason: "unreachable" }],
])("a table that answers %i %j", async (status, body, result) => {
  vi.stubGlobal("fetch", async () => Response.json(body, { status }));
  expect(await probeWhoami("http://localhost:8137", "k")).toEqual(result);
});

test("a table away from this network whose address is gone needs a new link", () => {
  expect(failureMessage("https://a.example", "unreachable")).toContain("Tunnel links change");
  expect(failureMessage("http://10.0.0.1:8137", "unreachable")).toContain("same network");
});

test.each([
  [302, "https://table.example/x", { ok: true, origin: "https://table.example" }],
  [307, "http://192.168.1.4:8137/", { ok: true, origin: "http://192.168.1.4:8137" }],
  [302, "http://table.example/", { ok: false, reason: "service" }],
  [302, "javascript:alert(1)", { ok: false, reason: "service" }],
  [404, "", { ok: false, reason: "unregistered" }],
  [200, "", { ok: false, reason: "service" }],
])("a join code that the shell finds answered %i %s", async (status, location, result) => {
  vi.stubGlobal("KestrelonHttp", { get: async () => ({ status, headers: { LOCATION: location } }) });
  expect(await resolveJoinLink("https://join.example/j/ABCD")).toEqual(result);
});

test("asks the shell to trust a table, and takes only the answer to that", async () => {
  const hearers = new Set<(event: object) => void>();
  let asked = { op: "", id: "", origin: "" };
  vi.stubGlobal("KestrelonNative", {
    postMessage: (text: string) => {
      asked = JSON.parse(text);
    },
    addEventListener: (_: string, hear: (event: object) => void) => hearers.add(hear),
    removeEventListener: (_: string, hear: (event: object) => void) => hearers.delete(hear),
  });
  const trusted = trustTable("http://192.168.1.4:8137/?key=K");
  expect(asked).toMatchObject({ op: "trust", origin: "http://192.168.1.4:8137" });
  for (const data of ["no JSON", '{"id":"another","ok":false}', JSON.stringify({ id: asked.id, ok: true })])
    for (const hear of hearers) hear({ data });
  expect(await trusted).toBe(true);
  expect(hearers.size).toBe(0);
  expect(await trustTable("ftp://192.168.1.4")).toBe(false);
});
