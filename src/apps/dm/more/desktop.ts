// The way from this app to the DM's window of a table that runs on a computer.
import { button, el, h } from "../../../core/elements";
import { labelled, textField } from "../../../core/fields";
import { resolveJoinLink } from "../../../link/join";
import { isNative, trustOrigin } from "../../../link/native";
import { openSheet } from "../../shared/shell";
import { getKey, setKey } from "../store";
import { cockpitUrl, type DesktopTarget, resolveDesktop } from "./address";

const NO_KEY =
  "Add the DM key: the cockpit will not open without it. It is in Kestrelon's Share panel on the computer.";

/** How long the shell may take to say that it trusts the table. */
const TRUST_WAIT = 1500; // ms

/** Asks for a table's address and goes to its DM's page; a join code is looked up first. The address is remembered, the key is not. */
export async function desktopSheet(): Promise<void> {
  const last = await getKey("desktop");
  openSheet("Open the desktop table", (body, close) => {
    const address = textField("Address or DM link", typeof last === "string" ? last : "", null, {
      inputmode: "url",
      maxlength: 400,
      placeholder: "192.168.1.42:8137",
      autocapitalize: "off",
      autocomplete: "off",
      spellcheck: "false",
    });
    const key = textField("DM key (if the link does not carry it)", "", null, {
      maxlength: 120,
      autocapitalize: "off",
      autocomplete: "off",
      spellcheck: "false",
    });
    const alert = h("p", { class: "jw-alert", role: "alert", hidden: true });
    const hint = h("p", { class: "jw-meta", "aria-live": "polite" });
    const say = (error: string) => {
      alert.textContent = error;
      alert.hidden = !error;
    };
    const tellTarget = () => {
      const target = resolveDesktop(address.value, key.value);
      hint.textContent = target.ok ? `Will open ${target.display}${keyNote(target)}.` : "";
    };
    address.addEventListener("input", tellTarget);
    tellTarget();

    const go = button("Open the cockpit", () => void open(), "primary");
    const open = async () => {
      say("");
      const target = resolveDesktop(address.value, key.value);
      if (!target.ok) return say(target.error);
      go.disabled = true; // a lookup takes a while
      const found = await lookUp(target, key.value.trim());
      if (found.ok) {
        await setKey("desktop", target.join ? (target.url.split("?")[0] ?? "") : target.origin);
        await trust(found.url);
        // The cockpit does not fade in, and the browser reports an error when only one of two pages asks for it.
        document.getElementById("jwFade")?.remove();
        void document.documentElement.offsetWidth; // the browser takes note
        location.href = found.url;
      } else say(found.error);
      go.disabled = false; // whoever comes back by the browser's Back finds the sheet as it was left
    };

    body.classList.add("jw-stack");
    body.append(
      el(
        "p",
        "jw-prose",
        "When the game runs on Kestrelon on a computer, this opens its DM cockpit on this device. Use the address and the DM key from Kestrelon's Share panel, or paste the DM link. Back returns here.",
      ),
      labelled(address),
      labelled(key),
      alert,
      hint,
      h("div", { class: "jw-row jw-row-end" }, [button("Cancel", close), go]),
    );
  });
}

const keyNote = ({ join, key }: Extract<DesktopTarget, { ok: true }>) =>
  join ? "" : key ? " with the key" : " (no key yet)";

/** Where to go. Only the native shell can ask where a code leads; a browser has to follow it, to the players' page. */
async function lookUp(
  target: Extract<DesktopTarget, { ok: true }>,
  key: string,
): Promise<{ ok: true; url: string } | { ok: false; error: string }> {
  if (!target.join) return target.key ? target : { ok: false, error: NO_KEY };
  if (!globalThis.KestrelonHttp) return target;
  if (!key) return { ok: false, error: NO_KEY };
  const found = await resolveJoinLink(target.url);
  if (found.ok) return { ok: true, url: cockpitUrl(found.origin, key) };
  const isUnknown = found.reason === "unregistered";
  return {
    ok: false,
    error: isUnknown
      ? "That code is not registered, or the table is offline. Use the address from Kestrelon's Share panel instead."
      : "The join-code service could not be reached. You can still enter the table's address.",
  };
}

/** Lets the table's page use the native shell, if that says so soon enough. */
async function trust(url: string): Promise<void> {
  if (!isNative()) return;
  await Promise.race([trustOrigin(new URL(url).origin), new Promise((resolve) => setTimeout(resolve, TRUST_WAIT))]);
}
