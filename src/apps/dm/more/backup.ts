// One file that holds every campaign.
import { button, el } from "../../../core/elements";
import type { Outcome } from "../../../core/outcome";
import { cleanList, isRecord, scrub, text } from "../../../core/read";
import { counted } from "../../../core/words";
import { pickFile, saveFile } from "../../../link/native";
import { confirmSheet, openSheet, toast } from "../../shared/shell";
import { cleanCampaign, today } from "../records";
import { dumpAll, PARTS, restoreAll, S } from "../store";
import type { Campaign, DmBackup } from "../types";

/** Years of prep fit; more than this is another kind of file. */
const LARGEST = 512 * 2 ** 20; // bytes

const warn = (sentence: string) => toast(sentence, { kind: "warn" });

/** Offers to save a backup file or to restore one. */
export function backupSheet(): void {
  openSheet("Backup and restore", (body, close) => {
    body.classList.add("jw-stack");
    body.append(
      el(
        "p",
        null,
        "One file holds every campaign: parties, fights, encounters, sessions and notebooks. Keep it somewhere safe; restore it on this device or a new one.",
      ),
      button("Save a backup file", () => void save(close), "primary block"),
      button("Restore from a backup file", () => void restore(close), "block"),
    );
  });
}

// ---------------------------------------------------------------- out

async function save(close: () => void): Promise<void> {
  const { data, unread } = await dumpAll();
  if (!data.campaigns) return warn("The campaigns on this device could not be read, so there is no backup of them.");
  const backup: DmBackup = { kestrelon: "dm-backup", v: 1, created: new Date().toISOString(), data };
  const name = `Kestrelon-DM-backup-${today()}.json`;
  const saved = await saveFile(name, JSON.stringify(backup));
  if (!saved.ok) return saved.cancelled ? undefined : warn(saved.error || "The backup was not saved.");
  close();
  if (unread.length) warn(`Saved ${name}, but without what could not be read: ${unread.map(nameOf).join(", ")}.`);
  else toast(`Saved ${name}.`, { kind: "ok" });
}

/** What a key holds, as its owner would say: "the notes of Ashfen". */
function nameOf(key: string): string {
  const [part, id] = key.split(":");
  const owner = S.campaigns.find((one) => one.id === id);
  return owner ? `the ${part} of ${owner.name}` : key;
}

// ---------------------------------------------------------------- in

/** What a backup file holds that can be restored. */
interface Backup {
  data: Record<string, unknown>;
  campaigns: Campaign[];
  created: string; // "" when it does not say
}

const PLAIN_KEYS = ["campaigns", "active", "desktop", "rulesEd"];
const CAMPAIGN_KEY = new RegExp(`^(?:${PARTS.join("|")}):\\w{1,40}$`);
const isKnown = (key: string) => PLAIN_KEYS.includes(key) || CAMPAIGN_KEY.test(key);

/** Reads a backup file. */
export function readBackup(file: string): Outcome<Backup> {
  const refuse = (error: string) => ({ ok: false, error }) as const;
  let read: unknown;
  try {
    read = scrub(JSON.parse(file));
  } catch {
    // As any other file.
  }
  if (!isRecord(read) || read.kestrelon !== "dm-backup" || !isRecord(read.data)) {
    return refuse("That is not a Kestrelon DM backup file.");
  }
  if (Number(read.v) > 1) {
    return refuse("That backup was made by a newer Kestrelon DM. Update the app, then restore it.");
  }
  const campaigns = cleanList(read.data.campaigns, Number.POSITIVE_INFINITY, cleanCampaign);
  if (!campaigns.length) return refuse("That backup holds no campaigns.");
  const data = Object.fromEntries(Object.entries(read.data).filter(([key]) => isKnown(key)));
  return { ok: true, data: { ...data, campaigns }, campaigns, created: text(read.created, 40) };
}

async function restore(close: () => void): Promise<void> {
  const file = await pickFile({ accept: ".json,application/json", maxBytes: LARGEST });
  if (!file.ok) return file.cancelled ? undefined : warn(file.error || "That file could not be read.");
  const backup = readBackup(file.text ?? "");
  if (!backup.ok) return warn(backup.error);
  close();
  const { data, campaigns, created } = backup;
  const isSure = await confirmSheet("Replace everything with this backup?", question(campaigns, created), {
    yes: "Replace and restore",
    danger: true,
  });
  if (isSure && (await restoreAll(data))) {
    toast(`Restored ${counted(campaigns.length, "campaign")}.`, { kind: "ok" });
  }
}

function question(campaigns: readonly Campaign[], created: string): string {
  const list = (some: readonly Campaign[]) =>
    `${counted(some.length, "campaign")}: ${some.map(({ name }) => name).join(", ")}`;
  const from = created && ` from ${created.slice(0, 10)}`;
  return `The backup${from} holds ${list(campaigns)}. Restoring it replaces what is on this device now - ${list(S.campaigns)}, with their parties, fights, encounters, sessions and notebooks.`;
}
