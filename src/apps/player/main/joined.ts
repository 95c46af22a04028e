// What only a phone at a DM's table has beside its tabs. It comes after the first screen, and whoever waits for this phone hears
// of it once all is there to listen.
import { isStranger } from "../../../core/bus/stranger";
import { $, el } from "../../../core/elements";
import { bus, char, onBus, onChar } from "../app/app";
import { syncTopbarHeight } from "../app/header";
import { hooks } from "../app/hooks";
import { closeSheet, sheet, toast } from "../app/sheets";
import { openCombat } from "../app/tabs";
import { initAsks } from "../fight/asks";
import { initHitCard } from "../fight/hitcard";
import { initReactCard } from "../fight/reactcard";
import { initRestCall } from "../fight/restcall";
import { initTurnBar } from "../fight/turnbar";
import { boot as bootStory } from "../story/campaign";
import { initInbox, onHandout, seedInbox } from "../story/inbox";
import type { InboxStore } from "../story/inboxlist";
import { mount as mountRecBadge } from "../story/recbadge";
import { watchConcentration } from "../table/concentration";

/** The device's storage, or null where it may not be touched. */
function storage(): InboxStore | null {
  try {
    return localStorage;
  } catch {
    return null; // cards still show
  }
}

/** Starts everything, once a page. */
export function startAtTable(): void {
  const inbox = initInbox({
    host: $("charHead"),
    store: storage(),
    getChar: () => char,
    el,
    sheet,
    closeSheet,
    onChange: syncTopbarHeight,
  });
  hooks.inboxGrant = inbox.grant;
  onBus(onHandout);
  onChar(() => {
    inbox.refresh();
    void seedInbox(false);
  });
  bus.onReconnect(() => void seedInbox(true));
  void seedInbox(false);

  const badge = $("ccRecBadge");
  if (badge) mountRecBadge(badge, bus);
  bootStory(bus);

  watchConcentration();
  initAsks();
  initReactCard();
  initHitCard();
  const tab = document.querySelector<HTMLElement>('#tabs > [data-tab="combat"]');
  initTurnBar({ host: $("turnBar"), tab, open: openCombat, onPaint: syncTopbarHeight });
  initRestCall({ onBus, getChar: () => char, sheet, closeSheet, el, toast });

  bus.send({ t: "hello", role: "player" });
  // A page that opens with an old key is at no table, and its player would never hear why.
  if (!bus.joined()) void isStranger().then((isOne) => isOne && bus.markRefused());
}
