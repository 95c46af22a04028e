import { film } from "./film";
import { expect, type Open, test } from "./page";
import type { MoodKit } from "./pages/mood";

declare const kit: MoodKit;

/** Opens the page without its gallery. */
async function openMood(open: Open, expects: readonly RegExp[] = []) {
  const page = await open("/mood.html#empty", { expects });
  await page.waitForFunction(() => "kit" in globalThis);
  return page;
}

test("a cropped, mirrored and turned video shows the same behind the canvases as within one, and leaves nothing behind", async ({
  open,
}) => {
  const page = await openMood(open);
  const path = await film(page, 500);
  const drawn = await page.evaluate(async (from) => {
    const { ctx } = kit.surface("video", 400, 400);
    const geo = kit.makeGeo({ cell: 10, ox: 0, oy: 0 });
    const changes = { path: from, kind: "map-video", cellsAcross: 20, gx: 10, gy: 5 } as const;
    const map = kit.forestMap({ ...changes, rot: 90, flip: true, crop: { l: 25, t: 0, r: 0, b: 0 } });
    const layer = await kit.settledLayer(map);
    while (!layer.baseNat()) await new Promise(requestAnimationFrame);
    // Twice around: the elements have changed places.
    const [first] = document.querySelectorAll("video");
    await new Promise((done) => first?.addEventListener("ended", done, { once: true }));
    await new Promise((done) => setTimeout(done, 300));
    layer.draw(ctx, geo);
    const rect = layer.baseRect(geo);
    if (!rect) return null;
    const colourAt = (x: number, y: number) => {
      const at = ctx.getImageData(rect.x + rect.w * x, rect.y + rect.h * y, 1, 1).data;
      return [...at].slice(0, 3).map((part) => (part > 127 ? 1 : 0));
    };
    const quarters = [colourAt(0.2, 0.2), colourAt(0.8, 0.2), colourAt(0.2, 0.9), colourAt(0.8, 0.9)];

    const behind = document.createElement("video");
    behind.style.cssText = "position:fixed;object-fit:fill";
    document.body.append(behind);
    const screen = await kit.settledLayer(map, { video: behind });
    while (!screen.baseNat()) await new Promise(requestAnimationFrame);
    screen.layout(geo);
    const count = document.querySelectorAll("video").length;
    layer.setMap(kit.forestMap());
    return { rect, quarters, live: layer.isLiveVideo(), count, left: document.querySelectorAll("video").length };
  }, path);
  // 240 of 320 by 160, on its side: two thirds as wide as high.
  expect(drawn?.rect).toMatchObject({ x: 100, y: 50, w: 200, h: 300 });
  const [red, green, blue, yellow] = [
    [1, 0, 0],
    [0, 1, 0],
    [0, 0, 1],
    [1, 1, 0],
  ];
  expect(drawn?.quarters).toEqual([yellow, green, blue, red]);
  expect(drawn).toMatchObject({ live: false, count: 3, left: 1 });

  const seen = await page.locator("video").evaluate((video) => {
    const style = getComputedStyle(video);
    return { transform: style.transform, clip: style.clipPath, box: video.getBoundingClientRect().toJSON() };
  });
  // The whole picture, of which a quarter is cut off.
  expect(seen.box).toMatchObject({ x: 100, width: 200, height: 400 });
  expect(seen.clip).toBe("inset(0% 0% 0% 25%)");
});

test("a map that fails to load is tried again, and does not hide the scene's own ground", async ({ open }) => {
  const page = await openMood(open, [/nowhere/, /404/]);
  const states = await page.evaluate(async () => {
    const layer = kit.createMapLayer();
    const heard = () => new Promise((done) => setTimeout(done, 300));
    const good = kit.forestMap().base?.path ?? "";
    layer.setMap(kit.forestMap({ path: "assets/nowhere.png" }));
    const loading = [layer.hasMap(), layer.settled()];
    await heard();
    const failed = [layer.hasMap(), layer.settled()];
    const prop = { id: "tree", path: good, gx: 1, gy: 1, wCells: 1, rot: 0 };
    layer.setMap({ ...kit.forestMap({ path: "assets/nowhere.mp4", kind: "map-video" }), props: [prop] });
    await heard();
    const withProps = [layer.hasMap(), layer.settled(), layer.isLiveVideo()];
    layer.setMap(kit.forestMap());
    await heard();
    return { loading, failed, withProps, mended: [layer.hasMap(), layer.settled()] };
  });
  expect(states).toEqual({
    loading: [true, false],
    failed: [false, false],
    withProps: [true, false, false],
    mended: [true, true],
  });
});

test("lights flicker, add up, and stand still on a board without motion", async ({ open }) => {
  const page = await openMood(open);
  const seen = await page.evaluate(() => {
    const { ctx } = kit.surface("lights", 400, 200);
    const geo = kit.makeGeo({ cell: 10, ox: 0, oy: 0 });
    const torch = (id: string, gx: number) => ({ id, kind: "torch" as const, gx, gy: 10 });
    const draw = (lights: ReturnType<typeof torch>[], now: number, motion?: number) => {
      ctx.clearRect(0, 0, 400, 200);
      kit.lights.drawLights(ctx, lights, geo, now, { motion });
      return String(ctx.getImageData(0, 0, 400, 200).data);
    };
    const [a, b] = [torch("a", 18), torch("b", 22)];
    const glow = () => ctx.getImageData(200, 100, 1, 1).data[3] ?? 0;
    const live = draw([a], 1000);
    const one = glow();
    const moved = draw([a], 1200);
    const still = draw([a], 9_000_000, 0);
    draw([a, b], 1200);
    return { flickers: live !== moved, holds: still === moved, adds: one > 0 && glow() > one };
  });
  expect(seen).toEqual({ flickers: true, holds: true, adds: true });
});

test("a settled scene asks for no frames when nothing in it moves, and a flash for its two seconds", async ({
  open,
}) => {
  const page = await openMood(open);
  const asked = await page.evaluate(async () => {
    const { ctx } = kit.surface("mood", 96, 54);
    const board = { ...kit.defaultState(), ambiance: { dapple: true, motes: true, breath: true } };
    const { isAnimating, createAmbiance } = kit.ambiance;
    const layer = createAmbiance();
    const paint = (seconds: number) => layer.render(ctx, 96, 54, board, seconds, performance.now(), { canSkip: true });
    const states: boolean[] = [isAnimating(board)];
    paint(0.03);
    states.push(isAnimating(board)); // a plain scene holds still
    board.scene = "parlor";
    states.push(isAnimating(board));
    paint(60);
    states.push(isAnimating(board)); // leaves and fireflies
    board.motion = 0;
    states.push(isAnimating(board));
    board.scene = "implosion";
    paint(60);
    states.push(isAnimating(board));
    layer.triggerImplosion();
    states.push(isAnimating(board));
    await new Promise((done) => setTimeout(done, 2150));
    states.push(isAnimating(board));
    board.ambiance.breath = false;
    return { states, painted: paint(0.03), flashes: kit.ambiance.implosionCount() };
  });
  expect(asked).toEqual({ states: [true, false, true, true, false, false, true, false], painted: false, flashes: 1 });
});
