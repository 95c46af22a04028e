// Searching what the DM shares. The table server does the looking.
import { isRecord } from "../../../character/values";
import type { SearchAnswer, SearchRequest, SearchResult } from "../../../core/bus/answers";
import { ask } from "../../../core/bus/ask";
import { el, h, hint, way, ways } from "../../../core/elements";

/** What the section needs of its tab. */
export interface SearchTab {
  isLive: () => boolean; // the table answers
  repaint: () => void;
  openItem: (id: string) => void;
  openRecap: (recap: { id?: string; session?: string }) => void; // by its id, else by its session
}

const LIMIT = 50;
const RETRIES = 10;
const RETRY = 1000; // ms
const SLOW = 500; // ms until the player is told that it takes a while
const OFFLINE = "Search needs a connection to the DM's table.";

let query = "";
let results: SearchResult[] = [];
let note = "";
let asked = 0; // searches begun: a late answer to an older one counts for nothing

/** Forgets what was found, as another campaign is on. */
export function forget(): void {
  asked += 1;
  results = [];
  note = "";
}

/** Fills the section. */
export function drawSearch(tab: SearchTab): HTMLElement[] {
  const field = h("input", {
    id: "storyQuery",
    type: "search",
    placeholder: "Search what the DM shared",
    "aria-label": "Search the campaign",
    enterkeyhint: "search",
  });
  field.value = query;
  const form = h(
    "form",
    {
      class: "asking",
      onsubmit: (event) => {
        event.preventDefault();
        query = field.value.trim();
        field.blur(); // so that the phone's keyboard makes room
        void run(tab);
      },
    },
    [field, h("button", { type: "submit", text: "Search" })],
  );
  const found = results.map((result) => resultRow(result, tab));
  return [form, ...(note ? [hint(note)] : []), ...(found.length ? [ways(...found)] : [])];
}

function resultRow({ title, snippet, open }: SearchResult, { openItem, openRecap }: SearchTab): HTMLElement {
  const made = way(title ?? "", "", () => {
    if (open?.kind === "note") openRecap(open);
    else if (open?.id) openItem(open.id);
  });
  const pieces = (Array.isArray(snippet) ? snippet : []).filter(isRecord) as NonNullable<SearchResult["snippet"]>;
  const line = el("span", "hint");
  line.append(...pieces.map(({ t, m }) => (m ? el("mark", null, t) : `${t ?? ""}`)));
  made.append(line);
  return made;
}

async function run(tab: SearchTab): Promise<void> {
  const mine = ++asked;
  const tell = (said: string, found: SearchResult[] = []) => {
    if (mine !== asked) return;
    note = said;
    results = found;
    tab.repaint();
  };
  if (!query) return tell("");
  for (let retries = 0; mine === asked; retries++) {
    if (!tab.isLive()) return tell(OFFLINE);
    const isSlow = setTimeout(tell, SLOW, "Searching...");
    const request: SearchRequest = { q: query, limit: LIMIT };
    const answer = await ask<SearchAnswer>("/api/search", request);
    clearTimeout(isSlow);
    if (!answer.ok) return tell(answer.status ? answer.words || "Search failed." : OFFLINE);
    const { building, updating, results: all } = answer.said;
    if (!building && !updating) {
      const found = (Array.isArray(all) ? all : []).filter(isRecord) as SearchResult[];
      return tell(found.length ? "" : "Nothing shared matches.", found);
    }
    tell("Getting search ready...");
    if (retries === RETRIES) return;
    await new Promise((later) => setTimeout(later, RETRY));
  }
}
