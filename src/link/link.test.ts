import { deflateRawSync } from "node:zlib";
import { describe, expect, test } from "vitest";
import {
  belongsElsewhere,
  fileName,
  findCode,
  fromCode,
  type LinkEnvelope,
  MAX_TEXT,
  makeLink,
  readObject,
  readText,
  toCode,
  toFileText,
} from "./link";

const mill = { name: "Old Mill", rooms: ["cellar", "loft – with ghosts 👻"] };
const adventure = () => makeLink("adventure", structuredClone(mill), { from: "example.kestrelon.solo" });
const link = (change: object) => ({
  kestrelon: "link",
  v: 1,
  kind: "map",
  from: "",
  created: "",
  title: "M",
  payload: {},
  ...change,
});
const codeOf = (text: string | Buffer) => `KRV1.${deflateRawSync(text).toString("base64url")}`;

const written = async (env: LinkEnvelope) => {
  const { code } = await toCode(env);
  return code ?? "";
};

describe("a link travels", () => {
  test("as a file and as a code inside a message, and stays what it was", async () => {
    const env = adventure();
    const code = await written(env);
    for (const text of [toFileText(env), `\uFEFF ${toFileText(env)}`, `Here it is: ${code}, have fun!`]) {
      expect(await readText(text)).toEqual({ ok: true, env, error: null });
    }
    expect(findCode(`KRV1.short and then ${code}=`)).toBe(code);
    const plain = `KRV0.${Buffer.from(JSON.stringify(env)).toString("base64url")}`;
    expect(await fromCode(plain)).toMatchObject({ ok: true, env });
  });

  test("as a file that holds another link's code in its text", async () => {
    const prep = makeLink("prep", { note: `Try this: ${await written(adventure())}` });
    expect((await readText(toFileText(prep))).env?.kind).toBe("prep");
    const other = JSON.stringify({ chat: [{ text: await written(adventure()) }] });
    expect((await readText(other)).env?.kind).toBe("adventure");
  });

  test("as a plain character file", async () => {
    const hero = { name: "Tova", classes: [{ name: "Barbarian" }], base: { STR: 15 } };
    expect(await readText(JSON.stringify(hero))).toMatchObject({
      ok: true,
      env: { kind: "character", created: "", title: "Tova", payload: hero },
    });
    expect(readObject({ name: "Tova", base: {} }).ok).toBe(false);
  });

  test("without the names by which it could reach what all objects inherit", () => {
    const deep = `${'{"a":'.repeat(60)}{"constructor":1,"b":2}${"}".repeat(60)}`;
    const read = readObject(link({ payload: JSON.parse(`{"__proto__":{"x":1},"deep":${deep}}`) }));
    const text = JSON.stringify(read.env?.payload);
    expect(text).toContain('"b":2');
    expect(text).not.toMatch(/__proto__|constructor/);
  });
});

test.each([
  [[], "not-link", "That is not something a Kestrelon app made."],
  [link({ v: "1" }), "damaged", "That Kestrelon link is damaged: it has no version."],
  [link({ v: 0 }), "damaged", "That Kestrelon link is damaged: it has no version."],
  [link({ v: 2 }), "newer", "That link was made by a newer Kestrelon app. Update this app, then open it again."],
  [link({ kind: "toString" }), "kind", "That link holds something this version of Kestrelon does not know."],
  [link({ payload: 7 }), "damaged", "That Kestrelon link is damaged: it carries nothing."],
])("an object that is no link of ours is refused: %j", (value, code, error) => {
  expect(readObject(value)).toEqual({ ok: false, env: null, code, error });
});

test("a text that is no link says why", async () => {
  const code = await written(adventure());
  const cases: [text: string, code: string, error: string][] = [
    [" \n", "empty", "That is empty."],
    ["hello", "not-link", "That is not something a Kestrelon app made."],
    [code.slice(0, -5), "damaged", "That code is damaged - copy all of it and try again."],
    [`KRV1.${"A".repeat(120_000)}`, "too-large", "That code is too long."],
    ["x".repeat(MAX_TEXT + 1), "too-large", "That file is too large to be a Kestrelon link."],
  ];
  for (const [text, why, error] of cases) expect(await readText(text)).toMatchObject({ ok: false, code: why, error });
  expect((await fromCode(" ")).error).toBe("That is not a Kestrelon code.");
  // A parsed value may be no text, and not even turn into one.
  const odd = { name: JSON.parse('{"toString":1}') };
  expect((await readText(odd.name)).code).toBe("not-link");
  expect(makeLink("note", odd).title).toBe("[object Object]");
});

test("a code stops inflating at the longest text that is read", async () => {
  const bomb = codeOf(Buffer.alloc(26 * 1_048_576, " "));
  expect(await fromCode(bomb)).toMatchObject({ code: "too-large", error: "That code is too long." });
}, 30_000);

test("what is too big for a code goes as a file", async () => {
  const noise = Array.from({ length: 20_000 }, (_, i) => Math.sin(i));
  expect(await toCode(makeLink("map", noise))).toEqual({
    ok: false,
    code: null,
    error: "This is too big for a code - send it as a file instead.",
  });
});

test("files are named after what is in them", () => {
  const names = ["Old Mill, level 2!", "Café", "…", ""].map((title) => fileName({ title, kind: "map" }));
  expect(names).toEqual([
    "Old-Mill-level-2.kestrelon.json",
    "Caf.kestrelon.json",
    "kestrelon.kestrelon.json",
    "map.kestrelon.json",
  ]);
});

test("a link for another app names it", () => {
  expect(belongsElsewhere({ kind: "adventure" }, { solo: "Kestrelon Solo" })).toBe(
    "This is an adventure - open it in Kestrelon Solo.",
  );
  expect(belongsElsewhere({ kind: "note" }, {})).toBe("This is a note.");
});
