import { expect, test } from "vitest";
import { type Camera, type CameraOptions, createCamera } from "./camera";

const SIZE = { w: 800, h: 600 };

function camera(more: Partial<CameraOptions> = {}) {
  const heard: string[] = [];
  const made = createCamera({
    getSize: () => SIZE,
    getGrid: () => ({ cell: 40, ox: 10, oy: 0 }),
    getFit: () => 0.5,
    onChange: () => heard.push("change"),
    onLockedAttempt: (kind) => heard.push(kind),
    ...more,
  });
  return { ...made, heard, pan: () => [made.geo().ox - 5 * made.z(), made.geo().oy] };
}

/** A canvas whose top left corner is at (100, 50), and its input. */
function canvas() {
  const target = Object.assign(new EventTarget(), {
    getBoundingClientRect: () => ({ left: 100, top: 50 }),
    setPointerCapture: () => {
      throw new Error("gone");
    },
  });
  const send = (type: string, fields: object) => {
    const event = Object.assign(new Event(type, { cancelable: true }), fields);
    target.dispatchEvent(event);
    return event.defaultPrevented;
  };
  return { canvas: target as unknown as HTMLCanvasElement, send };
}

test("a preview zooms around a point and never shows more than the board", () => {
  const view = camera();
  view.panBy(50, 50);
  view.rescale(2);
  view.zoomBy(0.5);
  expect(view.isFit()).toBe(true);
  expect(view.heard).toEqual([]);
  view.zoomAt(800, 600, 1.25);
  expect([view.z(), ...view.pan()]).toEqual([1.25, -200, -150]);
  expect(view.geo().scale).toBe(0.625);
  view.panBy(-900, 20);
  expect(view.pan()).toEqual([-200, -130]);
  view.rescale(0.5);
  expect(view.pan()).toEqual([-100, -65]);
  for (const k of [0, 1, Number.NaN, -1]) view.rescale(k);
  view.zoomBy(100);
  expect(view.z()).toBe(8);
  const changes = view.heard.length;
  view.zoomBy(2);
  expect(view.heard).toHaveLength(changes);
  view.zoomBy(0.01);
  expect(view.isFit()).toBe(true);
});

test("a wheel zooms with Ctrl held, by a notch at most", () => {
  const cases: [fields: object, zoom: number][] = [
    [{ deltaY: -100 }, 1.25],
    [{ deltaY: -20 }, 1.25 ** 0.2],
    [{ deltaY: -3, deltaMode: 1 }, 1.25 ** 0.99],
    [{ deltaY: -900 }, 1.25],
    [{ deltaY: 0 }, 1],
  ];
  for (const [fields, zoom] of cases) {
    const { canvas: board, send } = canvas();
    const view = camera({ canvas: board });
    const wheel = { deltaMode: 0, clientX: 900, clientY: 650, ...fields };
    expect(send("wheel", wheel)).toBe(false);
    expect(send("wheel", { ...wheel, ctrlKey: true })).toBe(true);
    expect(view.z()).toBeCloseTo(zoom);
    view.dispose();
    expect(send("wheel", { ...wheel, ctrlKey: true })).toBe(false);
  }
});

test("the middle button pans, the left one only where it may, and a locked view says what was refused", () => {
  const { canvas: board, send } = canvas();
  let isLocked = false;
  const view = camera({ canvas: board, isLocked: () => isLocked, canPanFrom: (press) => press.shiftKey });
  const drag = (press: object) => {
    const before = view.pan();
    const taken = send("pointerdown", { clientX: 0, clientY: 0, ...press });
    send("pointermove", { clientX: -10, clientY: -20 });
    send("pointerup", {});
    send("pointermove", { clientX: -90, clientY: -90 });
    const after = view.pan();
    return [taken, after[0]! - before[0]!, after[1]! - before[1]!];
  };
  view.zoomAt(0, 0, 2);
  expect(drag({ button: 1 })).toEqual([true, -10, -20]);
  expect(drag({ button: 0 })).toEqual([false, 0, 0]);
  expect(drag({ button: 0, shiftKey: true })).toEqual([true, -10, -20]);
  expect(drag({ button: 2 })).toEqual([false, 0, 0]);

  isLocked = true;
  view.heard.length = 0;
  expect(drag({ button: 1 })).toEqual([false, 0, 0]);
  send("wheel", { deltaY: -100, deltaMode: 0, ctrlKey: true, clientX: 100, clientY: 50 });
  expect(view.heard).toEqual(["pan", "zoom"]);
  (view as Camera).fit();
  expect(view.isFit()).toBe(true);
});
