import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["{src,server,tools,tests}/**/*.test.ts"],
    environment: "node",
    testTimeout: 120_000, // for simulations on a busy machine
    hookTimeout: 120_000,
  },
});
