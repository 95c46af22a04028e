import { defineConfig } from "vite";
import { firstScreen } from "./tools/chunks.ts";
import { pages } from "./tools/pages.ts";
import { codeFolder } from "./tools/version.ts";

/** The mode "flows" builds the pages of tests/pages/ instead, to lie beside the suite's own. */
export default defineConfig(({ mode }) => {
  const isFlows = mode === "flows";
  const code = isFlows ? "tests" : codeFolder();
  return {
    appType: "custom",
    publicDir: "assets/icons",
    plugins: [pages(isFlows ? "tests/pages" : "pages")],
    worker: {
      rolldownOptions: { output: { entryFileNames: `${code}/js/[name].js` } },
    },
    build: {
      target: "es2022",
      assetsInlineLimit: 0,
      modulePreload: { polyfill: false },
      rolldownOptions: {
        output: {
          codeSplitting: isFlows || { groups: firstScreen(import.meta.dirname) },
          // Versioned as a whole, by their folder: names with a hash each cost 5 KB of a page's first load.
          entryFileNames: `${code}/[name].js`,
          chunkFileNames: `${code}/js/shared/[name].js`,
          assetFileNames: ({ originalFileNames: [from = ""], names: [name = ""] }) => {
            if (from.startsWith("styles/")) return from.endsWith(".css") ? `${code}/${from}` : from;
            return name.endsWith(".css") ? `${code}/styles/rooms/${name}` : name; // what a module brings along
          },
        },
      },
    },
  };
});
