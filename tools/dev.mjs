// `npm run dev`: serves the pages from their sources and reloads them after a change. A table runs behind them, with the
// data folder that `npm start` uses; start it anew after changing server/.
import { existsSync } from "node:fs";
import { install } from "./install.mjs";

install();
const { register } = await import("tsx/esm/api");
register();
const { startServer } = await import("../server/server.ts");
const { createServer } = await import("vite");

const table = await startServer({ port: 0, dataDir: ".table" });
/** What lies in the project is served from there, the table's own pictures by the table. */
const bypass = ({ url }) => (existsSync(`.${url.replace(/[?#].*/, "")}`) ? url : undefined);
const server = await createServer({
  server: {
    host: true,
    proxy: {
      "^/api/": table.url,
      "^/(tokens|worldmap)/": table.url,
      "^/assets/": { target: table.url, bypass },
      "^/[^?]*[?](.*&)?key=": table.url,
    },
  },
});
await server.listen();
server.printUrls();
console.log(`  ➜  Join the table by adding this to an address: ?key=${table.playerKey}`);
