// `npm start`: installs what is missing, builds, and starts the table. Plain JavaScript without packages, since it also
// installs them.
import { spawnSync } from "node:child_process";
import { install } from "./install.mjs";

const steps = [
  ["rules data", "npm run --silent data"],
  ["pages", "npx --no-install vite build --logLevel error"],
];

if (process.argv.includes("--help")) {
  console.log("npm start [-- --port 9000]: builds Kestrelon, starts it, and says where it is.");
  process.exit();
}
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
