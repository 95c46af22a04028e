import { availableParallelism } from "node:os";
import { defineConfig } from "@playwright/test";
import { findChromium } from "./tools/install.mjs";

export default defineConfig({
  testDir: "tests",
  testMatch: "*.spec.ts",
  outputDir: "test-results/flows",
  globalSetup: "./tests/build.ts",
  fullyParallel: true,
  workers: Math.max(2, Math.floor(availableParallelism() / 2)),
  timeout: 120_000,
  retries: 2, // real browsers against the clock: what a busy machine disturbed is tried again, and listed as flaky
  reporter: "list",
  use: {
    launchOptions: {
      executablePath: findChromium() ?? undefined,
      args: [
        "--host-resolver-rules=MAP table.test 127.0.0.1",
        "--disable-site-isolation-trials", // a page more is a process more, and each costs a second to start
        "--disable-gpu-rasterization", // there is no graphics card: the processor would play one
      ],
    },
  },
});
