// `npm run dev`: serves the pages from their sources and reloads them after a change.
import { install } from "./install.mjs";

install();
const { createServer } = await import("vite");
const server = await createServer();
await server.listen();
server.printUrls();
