// Runs many seeds of the simulated table on all cores: `npx tsx tests/simulation/many.ts 100000`, or of the simulated fight:
// `npx tsx tests/simulation/many.ts fight 100000`. A second number is the first seed.
import { spawn } from "node:child_process";
import { availableParallelism } from "node:os";

const isFight = process.argv.includes("fight");
const STEPS = isFight ? 80 : 150;
const [count = 1000, first = 1, ...rest] = process.argv.slice(2).map(Number).filter(Boolean);

if (rest.length) {
  const { simulate } = await (isFight ? import("./fight/run") : import("./run"));
  for (let seed = first; seed < first + count; seed++) {
    const faults = await simulate(seed, STEPS);
    if (!faults.length) continue;
    console.log(`seed ${seed}: ${faults.join("\n  ")}`);
    process.exitCode = 1;
  }
} else {
  const cores = availableParallelism();
  const share = Math.ceil(count / cores);
  const runs = Array.from(
    { length: cores },
    (_, i) =>
      new Promise<number | null>((done) => {
        const args = [
          "--no-install",
          "tsx",
          import.meta.filename,
          String(share),
          String(first + i * share),
          "1",
          isFight ? "fight" : "",
        ];
        spawn("npx", args, { stdio: "inherit" }).on("exit", done);
      }),
  );
  const codes = await Promise.all(runs);
  const isClean = codes.every((code) => code === 0);
  console.log(`${share * cores} seeds from ${first}: ${isClean ? "nothing found" : "faults found"}`);
  process.exitCode = isClean ? 0 : 1;
}
