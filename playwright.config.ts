import { defineConfig } from "@playwright/test";
import { findChromium } from "./tools/install.mjs";

export default defineConfig({
  testDir: "tests",
  testMatch: "*.spec.ts",
  outputDir: "test-results/flows",
  globalSetup: "./tests/build.ts",
  fullyParallel: true,
  workers: 3,
  timeout: 60_000,
  reporter: "list",
  use: {
    launchOptions: {
      executablePath: findChromium() ?? undefined,
      args: ["--host-resolver-rules=MAP table.test 127.0.0.1"],
    },
  },
});
