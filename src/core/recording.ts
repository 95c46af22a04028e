// Whether the session is being recorded, as the table server tells it.
import type { Bus } from "./bus/types";
import { record } from "./read";

/** What is known of the recording. */
export interface Recording {
  words: string; // for the badge; "" while nothing is recorded
  since: string; // tells one recording from another; "" when not told
  isNews: boolean; // the server announces it now; else it was asked for
  notice: boolean; // the announcement says that it begins
}

/** What the badge says in each state; in any other nothing is recorded. */
const WORDS = new Map<unknown, string>([
  ["recording", "● REC"],
  ["paused", "REC paused"],
]);

/**
 * Calls `told` with the recording as it is now, whenever the link is back, and with every announcement. An answer to a question
 * that was asked before the last announcement counts for nothing.
 */
export function followRecording(bus: Pick<Bus, "on" | "onReconnect">, told: (recording: Recording) => void): void {
  let notices = 0;
  const tell = (said: unknown, isNews: boolean) => {
    const { state, since, notice } = record(said);
    told({
      words: WORDS.get(state) ?? "",
      since: typeof since === "string" ? since : "",
      isNews,
      notice: isNews && notice === true,
    });
  };

  const ask = async () => {
    if (globalThis.JW_WEB_PLAYER) return; // a build that asks tables nothing
    const before = notices;
    try {
      const answer = await fetch("/api/recording/status", { cache: "no-store" });
      if (!answer.ok) return; // a server that records nothing
      const status: unknown = await answer.json();
      if (notices === before) tell(status, false);
    } catch {
      // The badge stays as it is; it is asked again when the link is back.
    }
  };

  bus.on((msg) => {
    if (msg.t !== "cc:rec") return;
    notices++;
    tell(msg, true);
  });
  bus.onReconnect(() => void ask());
  void ask();
}
