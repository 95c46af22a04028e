// `npm test`: every check in turn; the first failure ends the run. Without Chromium all but the browser flows run, and the run
// counts as failed. Plain JavaScript without packages, since it also installs them.
import { spawnSync } from "node:child_process";
import { install } from "./install.mjs";

const steps = [
  ["Types", "tsc -p tsconfig.json"],
  ["Types of tests, tools and server", "tsc -p tsconfig.node.json"],
  ["Lint and format", "biome check --error-on-warnings ."],
  ["Floor plan: who may import whom", "tsx tools/floorplan.ts"],
  ["Rules data", "tsx tools/data.ts --strict"],
  ["Unit tests", "vitest run"],
  ["Pages", "vite build --logLevel warn"],
  ["Flows in a browser", "playwright test"],
];

const hasBrowser = install({ browser: true });
for (const [title, command] of steps) {
  if (!hasBrowser && command.startsWith("playwright")) {
    console.error(`\nNot run: ${title}. There is no Chromium on this machine.`);
    process.exit(1);
  }
  console.log(`\n── ${title}`);
  const [tool, ...args] = command.split(" ");
  const done = spawnSync("npx", ["--no-install", tool, ...args], { stdio: "inherit" });
  if (done.status !== 0) {
    console.error(`\nFailed: ${title}. Run it alone with: npx ${command}`);
    process.exit(done.status || 1);
  }
}
