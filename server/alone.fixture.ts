// A table in a process of its own, for tests that starve or kill it. Writes its address and keys as a line of JSON, and when
// asked the longest that its guests have waited since: in milliseconds of its processor's time, which other programs leave alone.
import { startServer } from "./server";

const [dataDir = ""] = process.argv.slice(2);
const { url, playerKey, dmKey } = await startServer({ port: 0, dataDir, pages: dataDir });
console.log(JSON.stringify({ url, playerKey, dmKey }));

const used = () => process.cpuUsage().user / 1000 + process.cpuUsage().system / 1000;
let [last, longest] = [used(), 0];
setInterval(() => {
  const now = used();
  longest = Math.max(longest, now - last);
  last = now;
}, 5);
process.stdin.on("data", () => {
  console.log(longest);
  longest = 0;
});
