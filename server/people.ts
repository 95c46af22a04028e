// The devices that sit at the table: what their players call themselves, and which are there right now.
import { join } from "node:path";
import { isRecord, text } from "../src/core/read";
import { inTurn, readOrSetAside, writeWhole } from "./disk";

/** A phone whose pings stay away for this long is gone. It sends one every 5 seconds. */
const GONE_MS = 15_000;
const NAME_MAX = 32;

/** Devices that the table remembers; of more, those that came first, are not there and have no seat give way. */
const DEVICES_MAX = 300;

/** One device as the DM sees it. */
export interface Person {
  device: string;
  name: string; // "" until the player gave one
  online: boolean;
  visible: boolean; // the page is on screen
}

export interface People {
  rename: (device: string, name: unknown) => Promise<boolean>;
  ping: (device: string, visible: boolean) => void;
  list: () => Person[];
}

export async function openPeople(
  folder: string,
  seated: () => ReadonlySet<string>,
  now: () => number = Date.now,
): Promise<People> {
  const path = join(folder, "players.json");
  const kept = await readOrSetAside(
    path,
    (value) => (isRecord(value) ? value : null),
    "the phones tell their names again",
  );
  let names = new Map(Object.entries(kept ?? {}).map(([device, name]) => [device, text(name, NAME_MAX)]));
  const pings = new Map<string, { at: number; visible: boolean }>();
  const write = inTurn();
  const isThere = (device: string) => now() - (pings.get(device)?.at ?? 0) < GONE_MS;
  const makeRoom = (devices: Map<string, unknown>) => {
    for (const device of devices.keys()) {
      if (devices.size <= DEVICES_MAX) return;
      if (!isThere(device) && !seated().has(device)) devices.delete(device);
    }
  };

  return {
    rename: async (device, name) => {
      const clean = text(name, 200).replace(/\s+/g, " ").trim().slice(0, NAME_MAX);
      if (!clean) return false;
      if (names.get(device) === clean) return true;
      await write(async () => {
        const next = new Map(names).set(device, clean);
        makeRoom(next);
        await writeWhole(path, JSON.stringify(Object.fromEntries(next)));
        names = next;
      });
      return true;
    },
    ping: (device, visible) => {
      pings.set(device, { at: now(), visible });
      makeRoom(pings);
    },
    list: () =>
      [...new Set([...names.keys(), ...pings.keys()])].map((device) => {
        const ping = pings.get(device);
        const online = isThere(device);
        return { device, name: names.get(device) ?? "", online, visible: online && ping?.visible === true };
      }),
  };
}
