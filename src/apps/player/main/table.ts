// What the DM's table does to this phone's character.

import type { ItemGrant, MessageHandler } from "../../../core/bus/types";
import { loadLate } from "../../../core/late";
import { condId } from "../../../core/read";
import { buzz } from "../../../feel/feel";
import { board, bus, char, listCharactersStrict, playerMode } from "../app/app";
import { ownToken } from "../app/header/seat";
import { loadCharacter, markDirty } from "../app/save";
import { catchUp } from "../app/save/refresh";
import { open as openLife } from "../app/save/state";
import { closeSheet, toast } from "../app/sheets";
import { refreshTabs, showOpened } from "../app/tabs";
import { openChooser } from "./later";

/** Hears every message, before the board does. */
export const hearTable: MessageHandler = (msg, meta) => {
  if (msg.t === "item:grant") void take(msg);
  else if (msg.t === "insp:give" && !meta.local) inspire(msg.charId);
  else if (msg.t === "char:assigned" && isId(msg.char)) void openAssigned(msg.char);
  else if (msg.t === "char:moved" && isId(msg.char) && msg.char === char?.id) {
    letGo("was moved to another device by the DM");
  }
};

/** What puts gifts into the Pack. A joined phone has it before the first one comes. */
export const grants = () => loadLate(() => import("../pack/grants"), "applyGrant");

async function take(msg: ItemGrant): Promise<void> {
  try {
    (await grants()).applyGrant(msg);
  } catch (failure) {
    console.error("[player] a gift comes with the stored sheet", failure);
    void catchUp(openLife());
  }
}

const isId = (id: unknown): id is string => typeof id === "string" && id !== "";

function inspire(id: unknown): void {
  if (!char || id !== char.id) return;
  const word = char.edition === "one" ? "Heroic Inspiration" : "Inspiration";
  const isNews = !char.inspiration;
  if (isNews) {
    char.inspiration = true;
    markDirty();
  }
  toast(`the DM gave you ${word} - ${isNews ? "it is on your Sheet tab" : "you already have it"}`);
}

/** The DM handed this phone a character. */
async function openAssigned(id: string): Promise<void> {
  if (char?.id === id) return toast(`The DM gave you ${char.name || "this character"}`);
  await loadCharacter(id); // says itself why it could not
  if (char?.id !== id) return;
  closeSheet();
  showOpened();
  toast(`The DM gave you ${char.name || "a character"}`);
}

/** Closes the open character, which lives on another device now. */
function letGo(how: string): void {
  const id = char?.id;
  openChooser((s) => char && char.id === id && s.movedAway(char.name, how));
}

/** A phone that was away may have missed that its character went to another one. */
async function checkStillHere(): Promise<void> {
  const id = char?.id;
  if (playerMode() !== "hosted" || !id || typeof char?._rev !== "number") return;
  const list = await listCharactersStrict();
  if (!list?.elsewhere || char?.id !== id || list.some((row) => row.id === id)) return;
  letGo("is now on another device - ask the DM if that is a mistake");
}

bus.onReconnect(() => void checkStillHere());

// ---------------------------------------------------------------- conditions come and go

let held = "";

/** Draws the open tab again when the DM changed the character's conditions, since it tells what they do to its rolls. */
export function noticeConditions(): void {
  const now = (ownToken()?.conds ?? []).map(condId).join();
  if (now === held) return;
  held = now;
  refreshTabs();
}

// ---------------------------------------------------------------- a fight begins

let wasFighting: boolean | null = null; // null until the board is known: a running fight is no news

/** Says that a fight has started, when it is at its first round. */
export function noticeFight(): void {
  const isFighting = board.combat?.active === true;
  if (wasFighting === false && isFighting && char && (board.combat?.round || 1) === 1) {
    toast("A fight has started");
    buzz([90, 60, 90]);
  }
  wasFighting = isFighting;
}
