// Session prep on its way out and in.
import { button, el, h } from "../../core/elements";
import { oneOf, textArea } from "../../core/fields";
import { cleanList, isRecord, text } from "../../core/read";
import { packageOf } from "../../core/settings";
import { counted } from "../../core/words";
import { fileStem, type LinkEnvelope, makeLink } from "../../link/link";
import { share } from "../../link/native";
import { type Handled, openSendSheet, saveText } from "../shared/linkui";
import { openSheet, shell, toast } from "../shared/shell";
import { notebookMarkdown, sessionMarkdown } from "./markdown";
import { findByName, KINDS } from "./notebook";
import { entriesNamed } from "./notebook/names";
import { openPrep } from "./prep/side";
import { type Clash, mergePrep } from "./prepio/merge";
import { cleanEncounter, cleanNote, cleanSession } from "./records";
import { campaign, S, save } from "./store";
import type { PrepPayload, PrepSession } from "./types";

type Target = PrepSession | "notebook" | "all";

const campaignName = () => campaign()?.name ?? "";

// ---------------------------------------------------------------- out

/** The text, and what its file is called. */
function markdownOf(what: Target): { name: string; words: string } {
  const stem = (title: string) => `${fileStem(title) || "prep"}.md`;
  if (what === "notebook") return { name: stem(`${campaignName()} notebook`), words: notebookMarkdown(S.notes) };
  if (what !== "all") return { name: stem(what.title), words: sessionMarkdown(what, S.encounters) };
  const sessions = S.sessions.map((session) => `${sessionMarkdown(session, S.encounters)}\n\n---\n\n`);
  return { name: stem(`${campaignName()} prep`), words: sessions.join("") + notebookMarkdown(S.notes) };
}

/** A link with all that another device needs to use what is sent. */
function prepLink(what: Target): LinkEnvelope {
  const one = typeof what === "string" ? null : what;
  const sessions = one ? [one] : what === "all" ? S.sessions : [];
  const tools = new Set(sessions.flatMap(({ sections }) => sections.toolbox));
  const payload: PrepPayload = {
    campaign: campaignName(),
    sessions,
    notes: one ? entriesNamed(one, findByName) : S.notes,
    encounters: what === "all" ? S.encounters : S.encounters.filter(({ id }) => tools.has(id)),
  };
  const title = one ? one.title : `${campaignName()} ${what === "all" ? "prep" : "notebook"}`;
  return makeLink("prep", payload, { from: packageOf("dm"), title });
}

const PREVIEW = 4000;

/** Offers a session, the notebook or everything as Markdown or as a link. */
export function exportSheet(what: Target): void {
  const { name, words } = markdownOf(what);
  const noun = what === "notebook" ? "the notebook" : what === "all" ? "all the prep" : `"${what.title}"`;
  const mime = "text/markdown";
  openSheet(
    `Export ${noun}`,
    (body, close) => {
      const saveIt = async () => {
        if (await saveText(name, words, mime)) close();
      };
      const shareIt = async () => {
        const shared = await share({ title: name, file: { name, text: words, mime } });
        if (shared.ok) {
          close();
          if (shared.via === "download") toast(`Saved ${name}.`, { kind: "ok" });
        } else if (!shared.cancelled) toast(shared.error || "That did not share.", { kind: "warn" });
      };
      const send = () => {
        close();
        openSendSheet(prepLink(what), { appId: "dm", to: ["dm"] });
      };
      const preview = words.length > PREVIEW ? `${words.slice(0, PREVIEW)}\n...` : words;
      body.classList.add("jw-stack");
      body.append(
        el(
          "p",
          "jw-prose",
          "Markdown keeps [[wikilinks]], so the file drops into an Obsidian vault as notes that link. A Kestrelon file opens in Kestrelon DM on another device.",
        ),
        button("Save as Markdown", () => void saveIt(), "primary"),
        button("Share the Markdown", () => void shareIt()),
        button("Send as a Kestrelon file", send),
        textArea("Preview of the Markdown", preview, null, { class: "jw-num", rows: 10, readonly: true }),
      );
    },
    { wide: true },
  );
}

// ---------------------------------------------------------------- in

/** Takes prep from another DM device and offers to add it. */
export function receivePrep({ payload }: LinkEnvelope): Handled {
  if (!isRecord(payload)) return { ok: false, error: "That prep link is damaged: it carries nothing." };
  const prep: PrepPayload = {
    campaign: text(payload.campaign, 80),
    sessions: cleanList(payload.sessions, 100, cleanSession),
    notes: cleanList(payload.notes, 2000, cleanNote),
    encounters: cleanList(payload.encounters, 200, cleanEncounter),
  };
  if (!prep.sessions.length && !prep.notes.length && !prep.encounters.length) {
    return { ok: false, error: "That prep link holds no sessions, notes or encounters." };
  }
  setTimeout(review, 0, prep); // once the sheet that brought it has closed
  return { ok: true };
}

/** Takes notebook entries from another DM device and offers to add them. */
export function receiveNote({ payload }: LinkEnvelope): Handled {
  const sent = isRecord(payload) && Array.isArray(payload.notes) ? payload.notes : [payload];
  const notes = cleanList(sent, 500, cleanNote);
  if (!notes.length) return { ok: false, error: "That note has no name, so it cannot go in the notebook." };
  setTimeout(review, 0, { campaign: "", sessions: [], notes, encounters: [] });
  return { ok: true };
}

const LISTED = 30;
const NAMED = 6;

/** Shows what arrived. Nothing is added before the DM says so. */
function review(prep: PrepPayload): void {
  const { sessions, notes, encounters } = prep;
  const counts = [
    sessions.length && counted(sessions.length, "session"),
    notes.length && counted(notes.length, "notebook entry", "notebook entries"),
    encounters.length && counted(encounters.length, "encounter"),
  ].filter(Boolean);
  const from = prep.campaign ? `From "${prep.campaign}": ` : "";
  const label = (type: string) => KINDS.find(({ id }) => id === type)?.label ?? "Note";
  const lines = [
    ...sessions.map(({ title }) => `Session: ${title}`),
    ...encounters.map(({ name }) => `Encounter: ${name}`),
    ...notes.slice(0, LISTED).map(({ type, name }) => `${label(type)}: ${name}`),
    ...(notes.length > LISTED ? [`and ${notes.length - LISTED} more entries`] : []),
  ];
  const doubles = notes.filter(({ name }) => findByName(name)).map(({ name }) => name);
  let clash: Clash = "both";

  openSheet(
    "Add this prep?",
    (body, close) => {
      const add = () => {
        mergePrep(S, prep, clash);
        for (const part of ["sessions", "encounters", "notes"] as const) save(part);
        close();
        shell()?.rerender("build");
        openPrep(sessions.length ? "sessions" : "notebook");
        toast(`Added to "${campaignName()}".`, { kind: "ok" });
      };
      body.classList.add("jw-stack");
      body.append(
        el("p", "jw-prose", `${from}${counts.join(", ")}. It goes into "${campaignName()}".`),
        h(
          "ul",
          { class: "dm-bullets" },
          lines.map((line) => el("li", null, line)),
        ),
      );
      if (doubles.length) {
        const names = doubles.slice(0, NAMED).join(", ") + (doubles.length > NAMED ? "..." : "");
        const choices = [
          ["both", "Keep both"],
          ["replace", "Replace mine"],
          ["skip", "Skip those"],
        ] as const;
        body.append(
          el(
            "p",
            "told warn",
            `${counted(doubles.length, "entry", "entries")} already in the notebook by name: ${names}.`,
          ),
          oneOf<Clash>("Entries already here", choices, clash, (picked) => {
            clash = picked;
          }),
        );
      }
      body.append(h("div", { class: "jw-row jw-row-end" }, [button("Cancel", close), button("Add", add, "primary")]));
    },
    { wide: true },
  );
}
