// The phone's badge: the DM records the session.
import type { Bus } from "../../../core/bus/types";
import { button, el as element, h } from "../../../core/elements";
import { followRecording } from "../../../core/recording";
import { readKey, writeKey } from "../app/device";

/** Where the device keeps which recording its player has been told of. */
const ACK = "jw_rec_ack";

/**
 * The phone's badge: shows in `el` that the DM records the session, and tells the player once for each recording. An answer
 * to a question that was asked before the last notice counts for nothing.
 */
export function mount(el: HTMLElement, bus: Pick<Bus, "on" | "onReconnect">): void {
  let since = ""; // of the recording that the notice is about
  let isTold = false; // on this page: all there is to go by when a recording has no name
  const pill = h("span", { id: "ccRecPill" });
  const notice = h("div", { id: "ccRecNotice" }, [element("span", null, "The DM is recording this session.")]);
  const ok = button("OK", () => {
    writeKey(ACK, since);
    isTold = true;
    notice.hidden = true;
  });
  ok.id = "ccRecNoticeOk";
  notice.append(ok);
  notice.hidden = true;
  el.hidden = true;
  el.append(pill, notice);

  followRecording(bus, (recording) => {
    const { words, isNews } = recording;
    el.hidden = !words;
    pill.textContent = words;
    const isKnown = recording.since ? readKey(ACK) === recording.since : isTold;
    if (!words || (isNews && !recording.notice) || isKnown) return;
    since = recording.since;
    notice.hidden = false;
  });
}
