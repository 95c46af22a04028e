// Runs before the flows: they are always about the pages as the sources have them now, with those of tests/pages/ beside.
import { build } from "vite";
import { SITE } from "./table";

export default async () => {
  await build({ logLevel: "warn", build: { outDir: SITE, emptyOutDir: true } });
  await build({ logLevel: "warn", mode: "flows", build: { outDir: SITE, emptyOutDir: false } });
};
