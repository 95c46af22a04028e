// What the DM hands to one character: things, coins, inspiration, and the character itself to another phone.

import { loadFailed, loadItems, preferNewest } from "../../../catalogue/data";
import type { ItemRow } from "../../../catalogue/rows";
import type { CharacterRow, GiftRequest } from "../../../core/bus/answers";
import { newId } from "../../../core/chance";
import { COIN_KINDS, type CoinMap, coinWords } from "../../../core/coins";
import { button, el, h, hint } from "../../../core/elements";
import { dropDown, labelled, numberField } from "../../../core/fields";
import { findItems } from "../../../gear/itemsearch";
import { snapshot } from "../../../rules/tables/items";
import { stepper } from "../../shared/parts";
import { two, who } from "../parts";
import { assign, give, removeCharacter } from "../requests";
import { phoneOf, phoneWords, readRoster, roster } from "../roster";
import type { Cockpit } from "../types";

const FOUND = 6;

/** What is being given to whom. */
interface Form {
  to: string; // character id
  gid: string; // the same until it has arrived, so that a lost answer gives nothing twice
  item: string; // as typed
  qty: number;
  coins: CoinMap;
  isBusy: boolean;
}

let form: Form | null = null;
let items: ItemRow[] = []; // one of each name; empty until somebody searches

const blank = (to: string): Form => ({ to, gid: newId(), item: "", qty: 1, coins: {}, isBusy: false });

/** Opens the form for a character; null closes it. */
export function openGive(w: Cockpit, to: string | null): void {
  form = to === null ? null : blank(to);
  w.paint();
}

async function loadAll(w: Cockpit): Promise<void> {
  const byName = new Map<string, ItemRow[]>();
  for (const one of await loadItems()) byName.set(one.name, [...(byName.get(one.name) ?? []), one]);
  items = [...byName.values()].flatMap((list) => preferNewest(list) ?? []);
  if (!items.length && loadFailed("items.json"))
    w.say("The items did not load. A name alone can be given all the same");
  w.paint();
}

const found = (typed: string): ItemRow[] =>
  findItems(items, typed)
    .found.filter(({ name }) => name !== typed)
    .slice(0, FOUND);

async function send(w: Cockpit, on: Form, gift: Pick<GiftRequest, "item" | "qty" | "custom" | "coins">, words: string) {
  if (on.isBusy) return;
  on.isBusy = true;
  w.paint();
  const answer = await give({ to: on.to, gid: on.gid, ...gift });
  on.isBusy = false;
  w.say(answer.ok ? words : `Not given: ${answer.error}`);
  if (answer.ok) Object.assign(on, blank(on.to));
  w.paint();
}

/** The open form; null when there is none. */
export function givePart(w: Cockpit): HTMLElement[] | null {
  const on = form;
  const name = roster.characters.find(({ id }) => id === on?.to)?.name;
  if (!on || name === undefined) return null;
  const typed = on.item.trim();
  const row = items.find((one) => one.name.toLowerCase() === typed.toLowerCase());
  const search = h("input", {
    type: "search",
    "aria-label": "Item",
    placeholder: "Potion of Healing",
    autocomplete: "off",
    oninput: () => {
      on.item = search.value;
      if (!items.length) void loadAll(w);
      w.paint();
    },
  });
  search.value = on.item;
  const hits = found(typed).map((one) =>
    button(
      one.name,
      () => {
        on.item = one.name;
        w.paint();
      },
      "small",
    ),
  );
  const giveItem = () => {
    const item = { ...(row && snapshot(row)), name: row?.name ?? typed };
    void send(w, on, { item, qty: on.qty, ...(!row && { custom: true as const }) }, `${name} has ${typed} ×${on.qty}`);
  };
  const giveIt = button("Give it", giveItem, "primary");
  giveIt.disabled = !typed || on.isBusy;

  const coins = COIN_KINDS.map((kind) =>
    labelled(
      numberField(
        kind,
        on.coins[kind] ?? 0,
        (n) => {
          on.coins[kind] = n;
        },
        { max: 999_999 },
      ),
    ),
  );
  const move = (sign: 1 | -1) => () => {
    const some = Object.entries(on.coins).filter(([, n]) => n > 0);
    if (!some.length) return w.say("Say first how many coins");
    const changes = Object.fromEntries(some.map(([kind, n]) => [kind, sign * n])) as CoinMap;
    const words = coinWords(Object.fromEntries(some));
    void send(w, on, { coins: changes }, sign > 0 ? `${name} has ${words} more` : `${name} has ${words} less`);
  };
  const inspire = () => {
    w.bus.send({ t: "insp:give", charId: on.to });
    w.say(`${name} has inspiration`);
  };
  return [
    who(
      `Give to ${name}`,
      "It is in the Pack at once.",
      button("Back", () => openGive(w, null), "small"),
    ),
    el("h3", null, "An item"),
    h("label", null, [search]),
    ...(hits.length ? [h("div", { class: "row" }, hits)] : []),
    ...(hits.length && !row ? [hint(`"${typed}" alone is a thing of your own, without rules.`)] : []),
    two(
      stepper(
        ["Fewer", "More"],
        on.qty,
        () => {
          on.qty = Math.max(1, on.qty - 1);
          w.paint();
        },
        () => {
          on.qty = Math.min(99, on.qty + 1);
          w.paint();
        },
      ),
      giveIt,
    ),
    el("h3", null, "Coins"),
    h("div", { class: "ck-coins" }, coins),
    two(button("Take coins", move(-1)), button("Give coins", move(1))),
    el("h3", null, name),
    h("div", { class: "row" }, [button("Inspiration", inspire, "small")]),
    ...handOver(w, on.to, name),
  ];
}

/** Gives a character to a phone, or with null to whoever claims it. */
export async function handTo(w: Cockpit, { id, name }: Pick<CharacterRow, "id" | "name">, device: string | null) {
  const answer = await assign(id, device);
  const phone = roster.phones.find((one) => one.device === device)?.name || "a phone";
  const words = device === null ? `${name} is free: whoever claims it plays it` : `${name} is on the phone of ${phone}`;
  w.say(answer.ok ? words : `Not handed over: ${answer.error}`);
  await readRoster(w.paint);
}

/** Hands a character to a phone, or takes it back. */
export function handOver(w: Cockpit, id: string, name: string): HTMLElement[] {
  const holder = phoneOf(id);
  const remove = async () => {
    const answer = await removeCharacter(id);
    w.say(answer.ok ? `${name} has left the table` : `${name} stays: ${answer.error}`);
    form = null;
    await readRoster(w.paint);
    w.paint();
  };
  const phones = roster.phones.map((phone) => [phone.device, phoneWords(phone)] as const);
  const choice = dropDown<string | null>(
    "Who plays it",
    [[null, "Nobody: whoever claims it"], ...phones],
    holder?.device ?? null,
    (device) => void handTo(w, { id, name }, device),
  );
  return [
    labelled(choice),
    ...(holder
      ? []
      : [h("div", { class: "row" }, [button("Take it off the table", () => void remove(), "small danger")])]),
  ];
}
