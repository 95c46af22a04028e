// A table in a process of its own, for tests that starve or kill it. Writes its address and keys as a line of JSON.
import { startServer } from "./server";

const [dataDir = ""] = process.argv.slice(2);
const { url, playerKey, dmKey } = await startServer({ port: 0, dataDir, pages: dataDir });
console.log(JSON.stringify({ url, playerKey, dmKey }));
