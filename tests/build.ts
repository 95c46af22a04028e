// Runs before the flows: they are always about the pages as the sources have them now.
import { build } from "vite";

export default async () => {
  await build({ logLevel: "warn" });
};
