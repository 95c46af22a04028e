// Installs what the project needs and this machine lacks: the packages, and Chromium for the browser flows.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

const ROOT = join(dirname(fileURLToPath(import.meta.url)), "..");
const MARK = join(ROOT, "node_modules", ".installed-lock");
// The shell without a window comes first: a page costs it half the processor time.
const CHROMIUMS = ["chromium-headless-shell", "chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

const run = (command, args) => spawnSync(command, args, { cwd: ROOT, stdio: "inherit" }).status === 0;

/** The path of a Chromium on this machine, or null. KESTRELON_CHROMIUM names one that is not on the path. */
export function findChromium() {
  const named = process.env.KESTRELON_CHROMIUM;
  if (named) return existsSync(named) ? named : null;
  for (const name of CHROMIUMS) {
    const found = spawnSync("sh", ["-c", `command -v ${name}`], { encoding: "utf8" });
    if (found.status === 0) return found.stdout.trim();
  }
  return null;
}

function installPackages() {
  const lock = readFileSync(join(ROOT, "package-lock.json"), "utf8");
  if (existsSync(MARK) && readFileSync(MARK, "utf8") === lock) return;
  console.log("Installing packages …");
  if (!run("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"])) {
    console.error("The packages could not be installed. Is the npm registry within reach?");
    process.exit(1);
  }
  writeFileSync(MARK, lock);
}

function installChromium() {
  if (findChromium()) return true;
  const isRoot = process.getuid?.() === 0;
  const hasApt = spawnSync("sh", ["-c", "command -v apt-get"]).status === 0;
  if (isRoot && hasApt) {
    console.log("Installing Chromium …");
    run("apt-get", ["update", "-qq"]);
    for (const name of ["chromium-headless-shell", "chromium"])
      if (!findChromium()) run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", name]);
  }
  if (findChromium()) return true;
  console.error(
    "The browser flows need Chromium. Install it (Debian and Ubuntu: sudo apt-get install chromium-headless-shell, or chromium), or name one in KESTRELON_CHROMIUM.",
  );
  return false;
}

/**
 * Makes the machine ready; ends the process with a sentence when the packages cannot be had. False when a browser was asked
 * for and there is none, which it has said.
 */
export function install({ browser = false } = {}) {
  installPackages();
  return !browser || installChromium();
}
