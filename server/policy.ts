// What a page may load and run. Whatever a guest, a pack or a file brings, the browser asks no stranger for it, and runs only
// scripts that came with the page.
import { createHash } from "node:crypto";

/** The page from which players find a table asks others than its own. */
const ASKS_OTHERS = "connect.html";

const INLINE = /<script>([\s\S]*?)<\/script>/g;

/** A page's Content-Security-Policy, by its file's name and its text. */
export function policyFor(name: string, html: string): string {
  const scripts = [...html.matchAll(INLINE)].map(([, script = ""]) => {
    const digest = createHash("sha256").update(script.replaceAll("\r\n", "\n")).digest("base64"); // as browsers read it
    return `'sha256-${digest}'`;
  });
  const rules = {
    "default-src": ["'self'"],
    "script-src": ["'self'", ...scripts],
    "style-src": ["'self'", "'unsafe-inline'"], // the first paint comes before all style sheets
    "img-src": ["'self'", "data:", "blob:"],
    "media-src": ["'self'", "data:", "blob:"],
    "connect-src": ["'self'", "data:", "blob:", ...(name === ASKS_OTHERS ? ["http:", "https:"] : [])],
    "object-src": ["'none'"],
    "base-uri": ["'none'"],
    "form-action": ["'self'"],
    "frame-ancestors": ["'self'"],
  };
  return Object.entries(rules)
    .map((rule) => rule.flat().join(" "))
    .join("; ");
}
