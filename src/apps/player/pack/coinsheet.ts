// The coin card of the Pack tab, with its sheet for adding, spending and giving coins.
import { COIN_MAX } from "../../../character/gear";
import { newId } from "../../../core/chance";
import {
  COIN_KINDS,
  type CoinKind,
  type CoinMap,
  coinWords,
  fmtCp,
  type Payment,
  type Purse,
  payFrom,
  purseDelta,
  toCp,
  tradeUp,
} from "../../../core/coins";
import { button, card, el, hint, row, tile } from "../../../core/elements";
import { numberField } from "../../../core/fields";
import { fmtGp, within } from "../../../gear/purse";
import { char } from "../app/app";
import { edit } from "../app/edit";
import { closeSheet, sheet, toast } from "../app/sheets";
import { canGive, chosenTarget, giveButton, targetPicker } from "./give";

/** The open character's purse and what can be done with it. */
export function coinCard(): HTMLElement {
  const coins = char?.coins;
  const cells = el("div", "tiles");
  cells.append(...COIN_KINDS.map((kind) => tile(coins?.[kind] ?? 0, kind.toUpperCase())));
  const ways = row(
    el("span", null, `worth ${fmtGp(toCp(coins) / 100)}`),
    button("Add coin", () => coinSheet("add")),
    button("Spend", () => coinSheet("spend")),
    ...(canGive() ? [button("Give", () => coinSheet("give"))] : []),
  );
  const made = card("Coin purse", cells, ways);
  made.classList.add("purse");
  if (coins && (coins.cp >= 10 || coins.sp >= 10)) {
    const trade = button("Trade up small coins", tradeSmall);
    trade.title = "every 10 cp becomes 1 sp and every 10 sp 1 gp";
    made.append(row(trade));
  }
  return made;
}

function tradeSmall(): void {
  const before = { ...char?.coins };
  const c = edit(({ coins }) => {
    Object.assign(coins, within(tradeUp(coins)));
  });
  if (c) toast(`traded up: ${coinWords(purseDelta(before, c.coins)).replaceAll(", ", " / ")}`);
}

// ---------------------------------------------------------------- adding, spending, giving

type Deed = "add" | "spend" | "give";

const WORDS = {
  add: { title: "Add coin", go: "Add to purse" },
  spend: { title: "Spend coin", go: "Take from purse" },
  give: { title: "Give coin", go: "Give" },
} as const;

const upper = (kinds: readonly CoinKind[]): string => kinds.map((kind) => kind.toUpperCase()).join(", ");

/** What the fields ask for; null, and the player told, when that cannot be. `short`: kinds of which the purse has too few. */
function readCoins(
  fields: ReadonlyMap<CoinKind, HTMLInputElement>,
  deed: Deed,
): { wanted: CoinMap; short: CoinKind[] } | null {
  const typed = [...fields].map(([kind, field]) => ({ kind, n: Number(field.value), held: char?.coins[kind] ?? 0 }));
  const counts = typed.filter(({ n }) => Number.isFinite(n) && n > 0);
  const kindsOf = (list: typeof counts) => list.map(({ kind }) => kind);
  const broken = counts.filter(({ n }) => !Number.isInteger(n));
  const whole = counts.filter(({ n }) => Number.isInteger(n));
  const large = whole.filter(({ n, held }) => n > COIN_MAX || (deed === "add" && held + n > COIN_MAX));
  if (broken.length) {
    const kinds = upper(kindsOf(broken));
    toast(`whole coins only in ${kinds} - use the smaller coin for the rest; nothing was changed`, "bad");
  } else if (large.length) {
    toast(`too many ${upper(kindsOf(large))} - a purse holds up to ${COIN_MAX.toLocaleString()} of each`, "bad");
  } else if (!whole.length) toast("how many coins?");
  else {
    return {
      wanted: Object.fromEntries(whole.map(({ kind, n }) => [kind, n])),
      short: kindsOf(whole.filter(({ n, held }) => deed !== "add" && n > held)),
    };
  }
  return null;
}

function coinSheet(deed: Deed): void {
  const { title, go } = WORDS[deed];
  const id = newId(); // of the one gift that this sheet makes, however often it has to ask
  sheet(title, (body) => {
    const to = deed === "give" ? targetPicker(body) : null;
    const fields = new Map<CoinKind, HTMLInputElement>();
    for (const kind of COIN_KINDS) {
      const field = numberField(kind.toUpperCase(), 0, null, { min: 0, step: 1 });
      field.classList.add("short");
      fields.set(kind, field);
      const line = el("label", "line coin");
      line.append(el("span", null, kind.toUpperCase()), hint(`have ${char?.coins[kind] ?? 0}`), field);
      body.append(line);
    }
    const answer = el("div", "stack");
    answer.setAttribute("role", "status");

    /** Offers to pay with other coins, when the purse is worth enough. */
    const offer = (wanted: CoinMap, short: readonly CoinKind[], accept: HTMLElement) => {
      const cost = toCp(wanted);
      const payment = payFrom(char?.coins, cost);
      if (!payment) {
        const worth = fmtCp(toCp(char?.coins));
        toast(`not enough coin - ${fmtCp(cost)} wanted, your purse is worth ${worth}; nothing was taken`, "bad");
        return;
      }
      const handed = `you hand over ${paidWords(payment, (change) => ` and get ${change} back`)}`;
      const why = `You have too few ${upper(short)}. Pay ${fmtCp(cost)} from your purse instead: ${handed}.`;
      answer.replaceChildren(hint(why), accept);
      accept.scrollIntoView({ block: "nearest" });
    };

    const failed = (why: string) => `could not give the coins: ${why}`;
    const giving = () => {
      const target = to && chosenTarget(to);
      const read = target ? readCoins(fields, deed) : null;
      if (!target || !read) return null;
      const plan = { to: target, coins: read.wanted, change: read.short.length > 0 };
      if (!plan.change) return plan;
      offer(
        read.wanted,
        read.short,
        giveButton("Give it, with change", () => plan, failed, { id }),
      );
      return null;
    };

    const taking = () => {
      const read = readCoins(fields, deed);
      if (!read) return;
      const { wanted, short } = read;
      if (short.length) {
        offer(
          wanted,
          short,
          button("Pay it, with change", () => payWithChange(toCp(wanted)), "primary"),
        );
        return;
      }
      const sign = deed === "add" ? 1 : -1;
      settle(deed === "add" ? "coin added" : "coin spent", (coins) => {
        for (const [kind, n] of Object.entries(wanted) as [CoinKind, number][]) coins[kind] += sign * n;
      });
    };

    body.append(
      to ? giveButton(go, giving, failed, { id }) : button(go, taking, "primary"),
      answer,
      hint("Coins weigh 1 lb per 50, all denominations — that is counted in the load below."),
    );
  });
}

const paidWords = ({ paid, change }: Payment, back: (change: string) => string): string =>
  coinWords(paid) + (Object.keys(change).length ? back(coinWords(change)) : "");

/** Pays from whatever the purse holds at this moment. */
function payWithChange(cost: number): void {
  const payment = payFrom(char?.coins, cost);
  if (!payment) {
    toast("not enough coin any more - nothing was taken", "bad");
    return;
  }
  const handed = paidWords(payment, (change) => `, got ${change} back`);
  settle(`paid ${fmtCp(cost)} - handed over ${handed}`, (coins) => {
    Object.assign(coins, within(payment.purse));
  });
}

function settle(told: string, change: (coins: Purse) => void): void {
  edit(({ coins }) => change(coins));
  closeSheet();
  toast(told);
}
