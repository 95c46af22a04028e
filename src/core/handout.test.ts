import { expect, test } from "vitest";
import { fitSteps, isHandoutImg } from "./handout";

test("a handout's picture comes from the assets folder and nowhere else", () => {
  for (const path of ["assets/a.png", "assets/maps/Old%20Map.PNG", "assets/x..y/a.b.webp"])
    expect(isHandoutImg(path)).toBe(true);
  const refused = `
    assets/../x.png assets/%2e%2E/x.png assets/a/.%2e/x.png assets/..%2fx.png assets/./x.png assets\\..\\x.png
    assets/%5c..%5cx.png assets/x.svg assets/x.png?a assets/x.png#a other/x.png /assets/x.png https://a.example/assets/x.png
    assets/.png`;
  for (const path of [...refused.trim().split(/\s+/), "assets/a b.png", "", null, ["assets/a.png"]])
    expect(isHandoutImg(path), String(path)).toBe(false);
});

test("a handout that is too large shrinks its picture first, then its words", () => {
  const tried: unknown[][] = [];
  const choose = (wanted: (img: number | null, text: number) => boolean, hasImg = true) => {
    tried.length = 0;
    return fitSteps((...sizes) => {
      tried.push(sizes);
      return wanted(...sizes);
    }, hasImg);
  };
  expect(choose(() => true)).toEqual({ img: 60, text: 3.2, fits: true });
  expect(choose((img) => img === 40)).toEqual({ img: 40, text: 3.2, fits: true });
  expect(choose((_, text) => text < 2)).toEqual({ img: 32, text: 1.9, fits: true });
  expect(choose(() => false)).toEqual({ img: 32, text: 1.6, fits: false });
  expect(tried).toHaveLength(11);
  expect(choose(() => false, false)).toEqual({ img: null, text: 1.6, fits: false });
  expect(tried).toHaveLength(8);
});
