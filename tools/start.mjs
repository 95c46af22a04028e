// `npm start`: installs what is missing, builds, and starts the table. Plain JavaScript without packages, since it also
// installs them.
import { spawnSync } from "node:child_process";
import { install } from "./install.mjs";

const steps = [
  ["rules data", "npm run --silent data"],
  ["pages", "npx --no-install vite build --logLevel error"],
];

install();
for (const [what, command] of steps) {
  console.log(`Building the ${what} …`);
  if (spawnSync(command, { stdio: "inherit", shell: true }).status !== 0) {
    console.error(`\nThe ${what} could not be built.`);
    process.exit(1);
  }
}
const { register } = await import("tsx/esm/api");
register();
await import("../server/start.ts");
