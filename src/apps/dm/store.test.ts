import { beforeEach, expect, test, vi } from "vitest";
import { device } from "./device.fixture";
import { addHeroes, byId, current, damage, newFight, next, start, undo } from "./fight";
import { cleanCard } from "./records";
import * as dm from "./store";
import type { FightRecord, HeroCard } from "./types";

vi.mock("../shared/store", () => import("./device.fixture"));

let told: string[];
dm.onError((sentence) => told.push(sentence));

const ASHFEN = { id: "c1", name: "Ashfen", created: "" };
const mira = { ...cleanCard({ id: "h1", name: "Mira" }), updated: "" } as HeroCard;

/** Opens the app on what the device has. */
async function open(kept: Record<string, unknown>, unreadable: readonly string[] = []): Promise<void> {
  Object.assign(device, { kept: new Map(Object.entries(kept)), unreadable: new Set(unreadable) });
  device.refuses = () => false;
  told = [];
  await dm.init();
}

beforeEach(() => open({ campaigns: [ASHFEN], active: "c1", "party:c1": [mira] }));

test("an empty device gets a first campaign, and one whose list cannot be read gets none", async () => {
  await open({});
  expect(device.kept.get("campaigns")).toMatchObject([{ id: dm.S.active, name: "My campaign" }]);
  await open({ campaigns: [ASHFEN], "party:c1": [mira] }, ["campaigns"]);
  expect([dm.campaign(), told]).toEqual([null, ["refused"]]);
  expect(await dm.addCampaign("Another")).toBe(false);
  expect((await dm.dumpAll()).unread).toContain("campaigns");
  expect(device.kept.get("campaigns")).toEqual([ASHFEN]);
});

test("a part that could not be read is never written over, and a backup names it", async () => {
  await open({ campaigns: [ASHFEN], "party:c1": [mira], "notes:c1": [{ name: "The Bell" }] }, ["notes:c1"]);
  device.unreadable.clear(); // it could be now, but the page holds none of it
  dm.S.party.push({ ...mira, id: "h2", name: "Tam" });
  dm.save("party");
  dm.save("notes");
  const { data } = await dm.dumpAll();
  expect(data).toMatchObject({ "party:c1": [{ name: "Mira" }, { name: "Tam" }], "notes:c1": [{ name: "The Bell" }] });
  expect(device.kept.get("notes:c1")).toEqual([{ name: "The Bell" }]);
  device.unreadable.add("notes:c1");
  expect((await dm.dumpAll()).unread).toEqual(["notes:c1"]);
});

test("a deleted campaign takes what still waited with it", async () => {
  dm.S.party.pop();
  dm.save("party");
  expect(await dm.deleteCampaign("c1")).toBe(true);
  await dm.dumpAll();
  expect([...device.kept.keys()].filter((key) => key.endsWith(":c1"))).toEqual([]);
  expect(dm.campaign()).toMatchObject({ name: "My campaign" });
});

test("a backup takes everything's place, or nothing's", async () => {
  const backup = { campaigns: [{ ...ASHFEN, name: "From the file" }], "party:c1": [], "party:c2": [mira] };
  const before = new Map(device.kept);
  for (const full of Object.keys(backup)) {
    device.refuses = (key) => key === full;
    expect(await dm.restoreAll(backup)).toBe(false);
    expect(new Map(device.kept)).toEqual(before);
  }
  expect([dm.S.party[0]?.name, told]).toEqual(["Mira", ["refused", "refused", "refused"]]);
  device.refuses = () => false;
  expect(await dm.restoreAll(backup)).toBe(true);
  expect(new Set(device.kept.keys())).toEqual(new Set(Object.keys(backup)));
  expect([dm.campaign()?.name, dm.S.party]).toEqual(["From the file", []]);
});

test("what another window has stored meanwhile stays, beside what is edited here", async () => {
  const tam = { ...mira, id: "h2", name: "Tam" };
  const fight = newFight();
  addHeroes(fight, [mira, tam]);
  start(fight);
  const [acting, other] = fight.combatants.map(({ id }) => id) as [string, string];
  await open({ campaigns: [ASHFEN], "party:c1": [mira, tam], "fight:c1": fight });
  const held = dm.S.party[0]!;

  const theirs = structuredClone(fight);
  damage(theirs, [acting], 3);
  next(theirs);
  device.kept.set("fight:c1", theirs);
  device.kept.set("party:c1", [
    { ...tam, ac: 18 },
    { ...mira, notes: "Owes Tam" },
  ]);
  device.kept.set("campaigns", [ASHFEN, { ...ASHFEN, id: "c2", name: "Elsewhere" }]);

  const mine = dm.S.fight!;
  damage(mine, [other], 2);
  dm.save("fight");
  held.ac = 12;
  dm.S.party.push({ ...mira, id: "h3", name: "Ulla" });
  dm.save("party");
  await dm.renameCampaign("c1", "Ashfen again");

  const { data } = await dm.dumpAll();
  expect(data["party:c1"]).toMatchObject([{ ac: 18 }, { ac: 12, notes: "Owes Tam" }, { name: "Ulla" }]);
  expect(dm.S.party[1]).toBe(held); // a sheet may show it
  expect(data.campaigns).toMatchObject([{ name: "Ashfen again" }, { name: "Elsewhere" }]);
  const wounds = (f: FightRecord) =>
    [acting, other].map((id) => (byId(f, id)?.hp.max ?? 0) - (byId(f, id)?.hp.cur ?? 0));
  expect([wounds(mine), current(mine)?.id, mine.log.length]).toEqual([[3, 2], other, theirs.log.length + 1]);
  undo(mine);
  expect([wounds(mine), current(mine)?.id, mine.log]).toEqual([[3, 0], other, theirs.log]);
});
