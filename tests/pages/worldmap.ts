import { createBus } from "../../src/core/bus/bus";

// On demand, as every window loads it: its style sheet comes with it.
const { initWorldMapDM, initWorldMapPlayer, initWorldMapTable } = await import("../../src/worldmap/worldmap");

const MOUNTS = { dm: initWorldMapDM, player: initWorldMapPlayer, table: initWorldMapTable };
const role = (new URLSearchParams(location.search).get("role") ?? "dm") as keyof typeof MOUNTS;
const mount = document.getElementById("map")!;
const kit = { map: MOUNTS[role](mount, createBus(role)) };
export type WorldMapKit = typeof kit;
Object.assign(globalThis, { kit });
