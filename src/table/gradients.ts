// Gradients are dear to build and most frames need the same ones again.

/** Keeps the gradients of each surface until it is gone. */
export interface GradientCache<Gradient> {
  take: (ctx: CanvasRenderingContext2D, key: string, build: () => Gradient) => Gradient; // the kept one, or else a new one
  clear: () => void; // forgets all of them
}

/** A cache that empties a surface's gradients when there are more than `max`: those of old sizes go, the others are built again. */
export function createGradientCache<Gradient = CanvasGradient>(max: number): GradientCache<Gradient> {
  let surfaces = new WeakMap<CanvasRenderingContext2D, Map<string, Gradient>>();
  return {
    take: (ctx, key, build) => {
      const kept = surfaces.get(ctx) ?? new Map<string, Gradient>();
      surfaces.set(ctx, kept);
      const known = kept.get(key);
      if (known !== undefined) return known;
      if (kept.size >= max) kept.clear();
      const made = build();
      kept.set(key, made);
      return made;
    },
    clear: () => {
      surfaces = new WeakMap();
    },
  };
}
