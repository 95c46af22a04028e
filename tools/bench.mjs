// `npm run bench`: prints the figures that the budgets are about. Every file in tools/bench/ prints its own line or lines.
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { install } from "./install.mjs";

if (!install({ browser: true })) process.exit(1);
const data = spawnSync("npm", ["run", "--silent", "data"], { stdio: ["ignore", "ignore", "inherit"] });
if (data.status !== 0) process.exit(1); // it has said why
const folder = join(dirname(fileURLToPath(import.meta.url)), "bench");
const files = existsSync(folder) ? readdirSync(folder).filter((file) => file.endsWith(".ts")) : [];
let failed = 0;
for (const file of files.sort()) {
  const done = spawnSync("npx", ["--no-install", "tsx", join(folder, file)], { stdio: "inherit" });
  if (done.status !== 0) failed += 1;
}
process.exit(failed ? 1 : 0);
