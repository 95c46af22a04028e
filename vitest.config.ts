import { defineConfig } from "vitest/config";
import { unbuilt } from "./tools/unbuilt.mjs";

export default defineConfig({
  plugins: [unbuilt],
  test: {
    include: ["{src,server,tools,tests}/**/*.test.ts"],
    environment: "node",
    testTimeout: 120_000, // for simulations on a busy machine
  },
});
