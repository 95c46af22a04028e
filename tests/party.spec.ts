// A party of the ninth level against the dead, by the book: what phones and the DM's window show is what a referee would say.
import type { Page } from "@playwright/test";
import { setClassEntries } from "../src/character/charmodel";
import { blankCharacter } from "../src/character/record";
import type { CharacterRecord } from "../src/character/types";
import type { Mini } from "../src/core/board/types";
import { fixDice, openCockpit } from "./cockpit";
import { dice, expect, test } from "./page";
import { button, endTurn, openCharacter, playAtTable, sitAsDm, use } from "./phones";

/** A hero of the 2024 rules, human, of level 9. */
function heroOf(name: string, cls: string, subclass: string, base: number[], more: Partial<CharacterRecord> = {}) {
  const [str = 10, dex = 10, con = 10, int = 10, wis = 10, cha = 10] = base;
  const ch: CharacterRecord = { ...blankCharacter(name), edition: "one", scoreMode: "manual", race: "Human", ...more };
  ch.base = { str, dex, con, int, wis, cha };
  return setClassEntries(ch, [{ cls, subclass, level: 9, source: null }]);
}

const spells = (...prepared: string[]) => ({ cantrips: [], known: [], prepared }) as never;

const PARTY = [
  heroOf("Ada", "Cleric", "Life Domain", [10, 10, 14, 10, 18, 10], {
    spells: spells("Spiritual Weapon", "Mass Cure Wounds"),
  }),
  heroOf("Bea", "Bard", "College of Lore", [10, 14, 14, 10, 10, 18], { spells: spells("Vicious Mockery") }),
  heroOf("Cai", "Monk", "Warrior of the Open Hand", [10, 18, 14, 10, 16, 10]),
  heroOf("Dov", "Sorcerer", "Draconic Sorcery", [10, 14, 14, 10, 10, 18], {
    spells: spells("Fireball", "Fire Bolt"),
    choices: { "class:optfeat:sorcerer:mm": ["Quickened Spell", "Twinned Spell"] },
  }),
];

/** Where each hero stands. */
const PLACES = new Map<string, [number, number]>([
  ["Ada", [10.5, 12.5]],
  ["Bea", [9.5, 13.5]],
  ["Cai", [12.5, 12.5]],
  ["Dov", [9.5, 11.5]],
]);
const WIGHTS = [13.5, 14.5, 15.5].flatMap((x) => [9.5, 10.5].map((y) => [x, y] as const));

test("a party fights the dead for three rounds, and every number is right", async ({ open, table, request }) => {
  test.setTimeout(240_000); // it takes half a minute where nobody else needs the machine
  const hand = await sitAsDm(request, table);
  const expects = [/falls back to polling/]; // on a busy one
  const phones = await Promise.all(PARTY.map((hero) => playAtTable(open, table, hero, { expects })));
  const [ada, bea, cai, dov] = phones.map((phone) => phone.page) as [Page, Page, Page, Page];
  const dm = await openCockpit(open, table, { expects });
  const { page, pane } = dm;
  const place = (id: string, name: string, [gx, gy]: readonly [number, number], more: Partial<Mini>) =>
    hand.say({ t: "mini:add", mini: { id, name, gx, gy, cells: 1, color: "#888888", ...more } });
  for (const [i, { id }] of phones.entries()) {
    const { name } = PARTY[i]!;
    await place(`pc:${id}`, name, PLACES.get(name)!, { owner: id });
  }
  for (const [i, at] of WIGHTS.entries()) {
    await place(`wight${i + 1}`, `Wight ${i + 1}`, at, { monster: "Wight", hp: 45, maxHp: 45 });
  }
  await place("ogre", "Ogre", [14, 13], { monster: "Ogre", hp: 59, maxHp: 59, cells: 2 });

  const token = (id: string) => table.board.minis.find((mini) => mini.id === id)!;
  const expectHp = (id: string, hp: number) => expect.poll(() => token(id).hp).toBe(hp);
  const expectWights = (...hp: number[]) =>
    expect.poll(() => WIGHTS.map((_, i) => token(`wight${i + 1}`).hp)).toEqual(hp);
  const turnOf = (name: string) => expect(page.locator(".ck-one.now b")).toHaveText(name);
  const fightTab = (phone: Page) => phone.locator("#pane-combat");
  const option = (phone: Page, name: RegExp) => fightTab(phone).getByRole("button", { name }).first();
  /** Opens what a phone folds away, unless it stands open. */
  const unfold = (phone: Page, name: RegExp) =>
    expect(async () => {
      const more = fightTab(phone).getByText(/^More actions/);
      if (!(await option(phone, name).isVisible())) await more.tap({ timeout: 3000 });
      await option(phone, name).waitFor({ timeout: 3000 });
    }).toPass();
  /** What a phone says last of what its player did. */
  const told = (phone: Page) => fightTab(phone).getByRole("status").first().getByRole("listitem").first();
  const deed = (name: string | RegExp) => pane.getByRole("button", { name }).first().click();
  const passTo = async (...names: string[]) => {
    for (const name of names) {
      await dm.press(/^End turn/);
      await turnOf(name);
    }
  };

  await page.getByRole("button", { name: "Fight", exact: true }).click();
  await fixDice(page, 1);
  await dm.press("Start the fight");
  for (const [phone, face] of [
    [bea, 20],
    [ada, 20],
    [cai, 12],
    [dov, 9],
  ] as const) {
    await button(phone, /^Roll$/).waitFor();
    await dice(phone, [face, 20]);
    await button(phone, /^Roll$/).tap();
    await button(phone, "Done").tap();
  }

  // The first round. Bea inspires Cai, which everybody sees, and mocks the ogre: 2d6 at level 9.
  await turnOf("Bea");
  await use(bea, /^Bardic Inspiration/, token(`pc:${phones[2]!.id}`));
  await expect(pane).toContainText("has Bardic Inspiration d8");
  await use(bea, /^Vicious Mockery/, token("ogre"));
  await expect(told(bea)).toContainText(/failed its save — 10 psychic - (the DM applied it|damage sent to the DM)/);
  await expectHp("ogre", 59 - 10);
  await endTurn(bea);

  // Ada's floating weapon from a third-level slot: 2d8 + 4.
  await turnOf("Ada");
  await use(ada, /^Spiritual Weapon/, token("wight1"), { level: 3 });
  await expect(told(ada)).toContainText(/Hit! — 16 force - (the DM applied it|damage sent to the DM)/);
  await expectHp("wight1", 45 - 16);
  await endTurn(ada);

  // Cai's fist: 1d8 + 4.
  await turnOf("Cai");
  await use(cai, /^Unarmed Strike/, token("ogre"));
  await expect(told(cai)).toContainText(/Hit! — 10 bludgeoning - (the DM applied it|damage sent to the DM)/);
  await expectHp("ogre", 49 - 10);
  await endTurn(cai);

  // Innate Sorcery raises Dov's DC to 17. The wights save with a 20, and take half of 8d6.
  await turnOf("Dov");
  await option(dov, /^Innate Sorcery/).tap();
  await expect(option(dov, /^Fireball/)).toContainText("DC 17 DEX");
  await fixDice(page, 20);
  await use(dov, /^Fireball/, { gx: 15, gy: 8 }, { level: 3, draws: 14 });
  await expect(told(dov)).toContainText("saved — 20 fire (half)");
  await expectWights(9, 25, 25, 25, 25, 25);
  await endTurn(dov);

  // A wight shoots at Dov: 1d8 + 2. Cai turns the ogre's blow aside, by 1d10 + 13 of 2d8 + 4.
  await turnOf("Wight 1");
  await fixDice(page, 14);
  await deed(/^Longbow/);
  await deed("Pick Dov");
  await deed(/^Roll d20/);
  await button(dov, "Take 8 damage").tap();
  await passTo("Wight 2", "Wight 3", "Wight 4", "Wight 5", "Wight 6", "Ogre");
  await deed(/^Greatclub/);
  await deed(/^Roll d20/);
  const card = cai.locator(".call"); // the Fight tab lists the reaction, too
  await card.getByRole("button", { name: /^Deflect Attacks/ }).tap();
  await expect(pane).toContainText("hits Cai, 17 taken off by a reaction, bludgeoning 0");
  await passTo("Bea");
  await endTurn(bea);

  // The second round. The weapon strikes again without a slot, and 5d8 + 11 heal the party, but none of its foes.
  await turnOf("Ada");
  await use(ada, /^Spiritual Weapon \(strike again\)/, token("wight2"));
  await expect(told(ada)).toContainText(/Hit! — 16 force - (the DM applied it|damage sent to the DM)/);
  await expectHp("wight2", 9);
  await use(ada, /^Mass Cure Wounds/, { gx: 11, gy: 12 }, { draws: 12 });
  await expect(pane).toContainText("on Ada, Bea, Cai, Dov");
  await deed("Go on");
  for (const phone of [ada, bea, cai, dov]) await button(phone, "Take 41 healing").tap();
  expect((await openCharacter(ada))?.slots.slice(0, 5)).toEqual([0, 0, 1, 0, 1]);
  await expectHp("ogre", 39);
  await endTurn(ada);

  // Cai stuns the ogre, once a turn.
  await turnOf("Cai");
  await fixDice(page, 1);
  await use(cai, /^Unarmed Strike/, token("ogre"));
  await expectHp("ogre", 29);
  await unfold(cai, /^Stunning Strike/);
  await use(cai, /^Stunning Strike/, token("ogre"));
  await expect(told(cai)).toContainText("failed its save");
  await expect(option(cai, /^Stunning Strike/)).toContainText("already used this turn");
  await endTurn(cai);

  // Dov's quickened bolt takes the bonus action alone: 2d10.
  await turnOf("Dov");
  await option(dov, /^Quickened Spell/).tap();
  await expect(told(dov)).toContainText("Quickened Spell");
  await use(dov, /^Fire Bolt/, token("ogre"), { draws: 8 });
  await expect(told(dov)).toContainText(/Hit! — 16 fire - (the DM applied it|damage sent to the DM)/);
  await expectHp("ogre", 13);
  await expect(dov.locator("#turnBar")).toContainText("Action ● Bonus ○");
  await endTurn(dov);
  await turnOf("Wight 1");
  await passTo("Wight 2", "Wight 3", "Wight 4", "Wight 5", "Wight 6", "Ogre", "Bea");
  await endTurn(bea);

  // The third round. Ada turns the dead and sears them with 4d8; no friend of hers is asked for a save.
  await turnOf("Ada");
  await unfold(ada, /^Turn Undead/);
  await use(ada, /^Turn Undead/, token("wight1"), { draws: 10 });
  await expect(told(ada)).toContainText("failed its save — 24 radiant");
  await expectWights(0, 0, 1, 1, 1, 1);
  expect(token("wight6").conds?.map(({ id }) => id)).toEqual(["frightened", "incapacitated"]);
  await endTurn(ada);

  // Two blows of one Attack action bring the ogre down.
  await turnOf("Cai");
  await use(cai, /^Unarmed Strike/, token("ogre"));
  await expectHp("ogre", 3);
  await use(cai, /^Unarmed Strike/, token("ogre"));
  await expectHp("ogre", 0);
  await endTurn(cai);
  await turnOf("Dov");
  await endTurn(dov);
  await turnOf("Wight 3"); // the dead are passed over
  for (const phone of [ada, bea, cai, dov]) await expect(phone.locator("#hdrHP")).toHaveText(/^6[56]\D*6[56]/);
});
