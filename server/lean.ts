// The table runs for hours beside a game, often on a small computer: memory counts more here than speed.
import { setFlagsFromString } from "node:v8";

/** Call it before the server starts. */
export function runLean(): void {
  setFlagsFromString("--optimize-for-size");
  setFlagsFromString("--max-lazy");
  setFlagsFromString("--semi-space-growth-factor=1");
}
