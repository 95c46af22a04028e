// Somebody who walks through the guided build and takes what is offered, at random but the same for the same seed.
import type { Scripted } from "./phones";

/**
 * Answers everything that the open build asks for, step by step up to Review, with clicks alone. Answers where it came to a
 * stop, with what was still missing; "" when nothing is.
 */
export function walkBuild(page: Scripted, seed: number): Promise<string> {
  return page.evaluate(async (seed) => {
    let state = seed;
    const random = (n: number) => {
      state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
      return Math.floor((state / 2 ** 32) * n);
    };
    const settle = (ms = 0) => new Promise((done) => setTimeout(done, ms));
    const top = () => [...document.querySelectorAll<HTMLElement>("#sheetHost.open .sheet")].at(-1);
    const title = () => top()?.querySelector("h2")?.textContent ?? "";
    const find = <One extends HTMLElement>(what: string) => [...(top()?.querySelectorAll<One>(what) ?? [])];
    const one = <Item>(list: readonly Item[]) => list[random(list.length)];
    const named = (start: string) =>
      find<HTMLButtonElement>("button").find(({ textContent }) => textContent?.startsWith(start));

    /** Takes from the list that is open. */
    const choose = async () => {
      for (let i = 0; i < 60 && title() !== "Guided build"; i++) {
        const done = named("Done") ?? named("Save");
        if (done && !done.textContent?.includes("still to pick")) done.click();
        else one(find(".tick:not(.barred, [aria-pressed=true])"))?.click();
        await settle(i < 30 ? 0 : 50);
      }
    };

    /** Counts such as "Choose 2 · 1 / 2" that are not full yet. */
    const openCounts = () =>
      find("h4, .lvhead").filter(({ textContent }) => {
        const [, have, need] = /(\d+) \/ (\d+)/.exec(textContent ?? "") ?? [];
        return Number(have) < Number(need);
      });

    /** The next thing to press on this step. */
    const next = (): HTMLElement | undefined => {
      const wasted = find(".choice-card:has(.choice-dup) .held[aria-pressed=true], .skill:has(.tag.quiet):not(.off)");
      const twice = wasted.find((made) => made.matches("button") || made.textContent?.includes("TWICE"));
      const chips = openCounts().flatMap((count) => [
        ...(count.parentElement?.querySelectorAll<HTMLElement>("button[aria-pressed=false]:enabled") ?? []),
      ]);
      const skills = find(".skill:not(.off, .fixed):has([aria-pressed=false])");
      return (
        twice ??
        find("button.unset")[0] ??
        named("Suggest for") ??
        named("Take this equipment") ??
        one(chips) ??
        named("Suggest") ??
        one(skills)
      );
    };

    for (let i = 0; i < 400; i++) {
      await settle();
      if (title() !== "Guided build") {
        await choose();
        continue;
      }
      const missing = find(".missing");
      const on = find(".foot .wiz-next")[0];
      const isLast = !on?.textContent?.includes("›");
      if (isLast) return missing.map(({ textContent }) => textContent).join(" | ");
      if (!missing.length) {
        on?.click();
        continue;
      }
      const select = find<HTMLSelectElement>("select.unset")[0];
      if (select) {
        select.selectedIndex = 1 + random(select.options.length - 1);
        select.dispatchEvent(new Event("change", { bubbles: true }));
        continue;
      }
      const press = next();
      if (!press) break;
      press.click();
      await settle();
    }
    const at = find("[aria-current=step]")[0]?.textContent;
    return `stuck on ${at}: ${find(".missing")
      .map(({ textContent }) => textContent)
      .join(" | ")}`;
  }, seed);
}
