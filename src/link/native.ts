// Files, sharing and the screen: through the native shell where the page runs in one, else by what the browser offers.
// Nothing here rejects. The error texts begin in lower case and have no final point, so that they fit into a sentence;
// only those of `pickFile` are whole sentences.
import type { DialogOutcome } from "../core/outcome";
import { STORE_ORIGIN } from "../core/settings";
import { handOff } from "./inbox";
import { isNative } from "./native/bridge";
import { type ShareRoad, share, shareFields } from "./native/files";
import { call, type ShareOptions } from "./native/shell";
import { spaceOfPackage, suiteOn } from "./suite";

export { bridge, isNative, type NativeBridge } from "./native/bridge";
export {
  chooseFile,
  copyText,
  download,
  type PickedFile,
  type PickOptions,
  pickFile,
  type ShareRoad,
  saveFile,
  share,
} from "./native/files";
export { screenMode } from "./native/screen";
export {
  call,
  type FileContent,
  type IncomingItem,
  type NativeFields,
  type NativeGains,
  type NativeOp,
  type NativePush,
  type NativeReply,
  type NativeRequest,
  type NativeResult,
  type OutgoingFile,
  onIncoming,
  type ScreenMode,
  type ShareOptions,
} from "./native/shell";

/** Hands something straight to another app, or else shares it. In the whole-suite build this leaves the page. */
export async function sendTo(
  packageId: string,
  opts: ShareOptions,
): Promise<DialogOutcome<{ via: ShareRoad | "app" | "store" }>> {
  const to = suiteOn() ? spaceOfPackage(packageId) : null;
  if (to && opts.file) {
    const handed = await handOff(to, opts.file);
    return handed.ok ? handed : share(opts);
  }
  if (!isNative()) return share(opts);
  return call("sendTo", { package: packageId, ...shareFields(opts) });
}

/** Which of these apps are on the phone; none in a browser or when the shell cannot say. */
export async function installed(packages: readonly string[]): Promise<string[]> {
  if (!isNative()) return [];
  const reply = await call("installed", { packages: [...packages] });
  return reply.ok && Array.isArray(reply.packages) ? reply.packages : [];
}

/** Address of an app's page in the platform's store. */
export function storeUrl(packageId: string): string {
  return `${STORE_ORIGIN}/store/apps/details?id=${encodeURIComponent(packageId)}`;
}

/** Opens an app's page in the platform's store. The key-value store has an operation of the same name. */
export async function openStore(packageId: string): Promise<DialogOutcome<{ via?: "browser" }>> {
  if (isNative()) return call("store", { package: packageId });
  window.open(storeUrl(packageId), "_blank", "noopener");
  return { ok: true, via: "browser" };
}

/** Lets the pages of a joined table use the shell. Only for a table that accepted this device. */
export function trustOrigin(origin: string): Promise<DialogOutcome> {
  return call("trust", { origin });
}
