// What `npm start` runs once everything is built: starts the table and says where it is.
import { join } from "node:path";
import { APPS } from "../src/core/apps";
import type { SpaceId } from "../src/core/settings";
import { space } from "../src/link/suite";
import { networkOrigins } from "./addresses";
import { runLean } from "./lean";
import { startServer } from "./server";

const DEFAULT_PORT = 8137;
const PROJECT = join(import.meta.dirname, "..");

/** The port from `--port 9000`, `--port=9000` or KESTRELON_PORT; null when it is none. */
function portFrom(args: readonly string[], environment: string | undefined): number | null {
  const at = args.findIndex((arg) => arg === "--port" || arg.startsWith("--port="));
  const given =
    at < 0 ? environment : args[at]?.includes("=") ? args[at]?.slice("--port=".length) : (args[at + 1] ?? "");
  if (given === undefined || (given === "" && at < 0)) return DEFAULT_PORT;
  const port = /^\d{1,5}$/.test(given) ? Number(given) : 0;
  return port >= 1 && port <= 65535 ? port : null;
}

function stop(sentence: string): never {
  console.error(`\n${sentence}\n`);
  process.exit(1);
}

runLean();
const port = portFrom(process.argv.slice(2), process.env.KESTRELON_PORT);
if (port === null) stop("The port has to be a number from 1 to 65535, as in: npm start -- --port 9000");

const server = await startServer({ port, dataDir: join(PROJECT, ".table"), host: "" }).catch((failure) => {
  if (failure.code === "EADDRINUSE")
    stop(`Port ${port} is taken: is Kestrelon running already? For another one: npm start -- --port ${port + 1}`);
  if (failure.code === "EACCES" && failure.syscall === "listen")
    stop(`This computer does not let you use port ${port}. For another one: npm start -- --port ${DEFAULT_PORT}`);
  return stop(`The table could not start: ${failure.message}`);
});

const origins = networkOrigins(port);
const list = (heading: string, lines: readonly string[]) => [heading, ...lines.map((line) => `  ${line}`)].join("\n");
/** With the way to the other apps at its top, which the page that a table hands to phones has not. */
const line = (id: SpaceId, origin: string) => `${space(id).short.padEnd(8)}${origin}/${space(id).page}`;
const said = [
  "Kestrelon is running.",
  list(
    "The apps on this computer, without a table",
    APPS.map((id) => line(id, server.url)),
  ),
  list("To lead this computer's table as its DM, here (keep this address to yourself)", [
    `${server.url}/index.html?key=${server.dmKey}`,
  ]),
  // Without the key first: a phone that joins a table finds only what is there, and no hero to start with.
  ...(origins.length
    ? [
        list("The apps on phones and tablets in the same network, without a table", [
          ...origins.flatMap((origin) => [line("player", origin), line("codex", origin)]),
          "The marks at the top lead to the DM, Map and Solo apps. This computer has to stay on meanwhile.",
        ]),
        list(
          "To join this computer's table with a phone",
          origins.map((origin) => `${origin}/?key=${server.playerKey}`),
        ),
      ]
    : ["This computer is in no network, so phones cannot reach it."]),
  // With the players' key: a television that everybody sees should know no more than they do.
  list(
    "To show the board on a screen for everybody",
    [server.url, ...origins].map((origin) => `${origin}/table.html?key=${server.playerKey}`),
  ),
  "Ctrl+C stops it.",
].join("\n\n");
console.log(`\n${said.replace(/^(?=.)/gm, "  ")}\n`);

for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
  process.once(signal, async () => {
    await server.close();
    process.exit(0);
  });
