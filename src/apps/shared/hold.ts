// Draws the switcher's strip for the first frame of a page that was reached by a switch. It acts when the page loads it,
// ahead of everything else, and offers nothing.
import { mountSuite, suiteOn } from "../../link/suite";

/** The event that says a page is about to be seen, with the transition from the page before. */
type PageReveal = Event & { viewTransition?: ViewTransition | null };

if (document.documentElement.classList.contains("jw-nav") && !globalThis.__jwMounted && suiteOn()) {
  const self = globalThis.JW_SPACE ?? "player";
  const strip = document.createElement("div");
  strip.id = "jwSkel";
  strip.className = self === "player" ? "jw-skel jw-skel-player" : "jw-skel";
  strip.setAttribute("aria-hidden", "true");
  const word = document.createElement("span");
  word.className = "jw-skel-word";
  word.textContent = "Kestrelon";
  strip.append(word);
  mountSuite(strip, self);
  document.body.append(strip);
  document.getElementById("jwBoot")?.classList.add("jw-boot-nav");

  addEventListener(
    "pagereveal",
    (event: PageReveal) => {
      const transition = event.viewTransition;
      if (!transition) return;
      globalThis.__jwSwitch = transition;
      const end = () => {
        globalThis.__jwSwitch = null;
      };
      transition.finished.then(end, end);
      transition.ready.catch(end); // a slow page was seen before it could slide in: it simply stands there
    },
    { once: true },
  );
}
