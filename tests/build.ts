// Runs before the flows: they are always about the pages and rules as the sources have them now, with the pages of
// tests/pages/ beside.
import { execSync } from "node:child_process";
import { build } from "vite";
import { SITE } from "./table";

export default async () => {
  execSync("npm run --silent data", { stdio: ["ignore", "ignore", "inherit"] });
  await build({ logLevel: "warn", build: { outDir: SITE, emptyOutDir: true } });
  await build({ logLevel: "warn", mode: "flows", build: { outDir: SITE, emptyOutDir: false } });
};
