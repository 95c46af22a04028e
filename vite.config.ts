import { defineConfig } from "vite";
import { pages } from "./tools/pages.ts";
import { unbuilt } from "./tools/unbuilt.mjs";

export default defineConfig({
  appType: "custom",
  publicDir: "assets/icons",
  plugins: [unbuilt, pages()],
  build: {
    target: "es2022",
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    rolldownOptions: {
      output: {
        // Without hashes: the offline copy versions the files as a whole, and the server answers with entity tags.
        entryFileNames: "[name].js",
        chunkFileNames: "js/shared/[name].js",
        assetFileNames: ({ originalFileNames: [from = ""], names: [name = ""] }) =>
          from.startsWith("styles/") ? from : name,
      },
    },
  },
});
