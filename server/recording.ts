// Whether the DM records the evening, which every player may know. The table itself records nothing.
import { join } from "node:path";
import type { NoticeFields } from "../src/core/bus/types";
import { oneOf, record, text } from "../src/core/read";
import { inTurn, readOrSetAside, writeWhole } from "./disk";

const STATES = ["recording", "paused", "stopped"] as const;

export interface Recording {
  status: () => { state: (typeof STATES)[number]; since?: string };
  /** Answers what to tell everybody; nothing when it is so already, null when it cannot be. */
  set: (state: unknown) => Promise<NoticeFields["cc:rec"] | undefined | null>;
}

export async function openRecording(folder: string, now: () => number = Date.now): Promise<Recording> {
  const path = join(folder, "recording.json");
  const inLine = inTurn();
  const read = (value: unknown) => {
    const { state, since } = record(value);
    const known = oneOf(STATES, state);
    return known ? { state: known, ...(since ? { since: text(since, 40) } : {}) } : null;
  };
  let status: ReturnType<Recording["status"]> = (await readOrSetAside(
    path,
    read,
    "the DM's window says anew whether it records",
  )) ?? { state: "stopped" };

  return {
    status: () => status,
    set: (value) =>
      inLine(async () => {
        const state = oneOf(STATES, value);
        if (!state || (state === "paused" && status.state === "stopped")) return null;
        if (state === status.state) return undefined;
        const begins = status.state === "stopped";
        const since = begins ? new Date(now()).toISOString() : status.since;
        const next = { state, ...(state !== "stopped" && since && { since }) };
        await writeWhole(path, JSON.stringify(next));
        status = next;
        return { ...next, ...(begins && { notice: true as const }) };
      }),
  };
}
