import { defineConfig } from "vite";
import { pages } from "./tools/pages.ts";
import { unbuilt } from "./tools/unbuilt.mjs";

/** The mode "flows" builds the pages of tests/pages/ instead, to lie beside the suite's own. */
export default defineConfig(({ mode }) => {
  const isFlows = mode === "flows";
  const scripts = isFlows ? "tests/" : "";
  return {
    appType: "custom",
    publicDir: "assets/icons",
    plugins: [unbuilt, pages(isFlows ? "tests/pages" : "pages")],
    worker: {
      plugins: () => [unbuilt],
      rolldownOptions: { output: { entryFileNames: "js/[name].js" } },
    },
    build: {
      target: "es2022",
      assetsInlineLimit: 0,
      modulePreload: { polyfill: false },
      rolldownOptions: {
        output: {
          // Without hashes: the offline copy versions the files as a whole, and the server answers with entity tags.
          entryFileNames: `${scripts}[name].js`,
          chunkFileNames: `${scripts}js/shared/[name].js`,
          assetFileNames: ({ originalFileNames: [from = ""], names: [name = ""] }) => {
            if (from.startsWith("styles/")) return from;
            return name.endsWith(".css") ? `styles/rooms/${name}` : name; // what a module brings along
          },
        },
      },
    },
  };
});
