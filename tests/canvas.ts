// A drawing surface for unit tests: it draws nothing, and notes every stroke, fill and text with the style it would have.

/** One call that would have left ink. */
export interface Ink {
  call: string; // such as "stroke"
  args: readonly unknown[];
  path: readonly (readonly unknown[])[]; // the current path, each step with its name first
  fillStyle: unknown;
  strokeStyle: unknown;
  lineWidth: number;
  globalAlpha: number;
  dash: readonly number[];
}

const INK = new Set(["stroke", "fill", "fillRect", "strokeRect", "clearRect", "fillText", "strokeText", "drawImage"]);
const STEPS = new Set(["moveTo", "lineTo", "rect", "arc"]);

/** A surface of w by h without a transform. Letters are all 0.6 times as wide as the font size. */
export function notedCanvas(w = 1000, h = 1000): { ctx: CanvasRenderingContext2D; ink: Ink[] } {
  const ink: Ink[] = [];
  let path: unknown[][] = [];
  let state: Record<string, unknown> = { globalAlpha: 1, lineWidth: 1, font: "10px x", dash: [] };
  const saved: (typeof state)[] = [];
  const calls: Record<string, (...args: never[]) => unknown> = {
    beginPath: () => {
      path = [];
    },
    save: () => saved.push({ ...state }),
    restore: () => {
      state = saved.pop() ?? state;
    },
    setLineDash: (dash: number[]) => {
      state.dash = dash;
    },
    getTransform: () => ({ a: 1, d: 1, e: 0, f: 0 }),
    measureText: (text: string) => ({
      width: text.length * 0.6 * Number.parseFloat(String(state.font).split(" ")[1]!),
    }),
    createRadialGradient: () => ({ addColorStop: () => {} }),
    createLinearGradient: () => ({ addColorStop: () => {} }),
  };
  const ctx = new Proxy(Object.create(null), {
    get: (_, name: string) => {
      if (name === "canvas") return { width: w, height: h };
      if (calls[name]) return calls[name];
      if (name in state) return state[name];
      return (...args: unknown[]) => {
        if (STEPS.has(name)) path.push([name, ...args]);
        if (INK.has(name)) ink.push({ ...(state as unknown as Ink), call: name, args, path: [...path] });
      };
    },
    set: (_, name: string, value) => {
      state[name] = value;
      return true;
    },
  });
  return { ctx: ctx as CanvasRenderingContext2D, ink };
}
