import { expect, it } from "vitest";
import { imageRank, rankImages } from "./imagerank";

it("puts the thing itself first", () => {
  const names = [
    "doorbell.png",
    "bell-pepper.png",
    "bell-shield.png",
    "owl.png",
    "bellows.png",
    "ringing-bell.png",
    "bell.png",
  ];
  const assets = [{ name: "x.png", path: "props/Bell/x.png" }, ...names.map((name) => ({ name, path: "" }))];
  expect(rankImages(assets, "Bell").map((asset) => asset.name)).toEqual([
    "bell.png",
    "ringing-bell.png",
    "bell-pepper.png",
    "bell-shield.png",
    "bellows.png",
    "doorbell.png",
    "x.png",
  ]);
  expect(rankImages(assets, " -- ", 2)).toEqual(assets.slice(0, 2));
  expect(rankImages(assets, "bell", -1)).toHaveLength(7);
});

it.each([
  ["Ringing_Bell-01.webp", "ringing bell", 2],
  ["bell.png", "bell.png", 4],
  ["map.webm", "map", 2],
  ["x.png", "png", 4],
  [null, "bell", -1],
])("%s for %s ranks %d", (name, typed, rank) => {
  expect(imageRank({ name }, typed)).toBe(rank);
});
