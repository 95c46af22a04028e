// How a character comes to be, and how it gets its name and its lasting id. Where it is stored is settled as it is saved.

import { characterFile } from "../../../character/file";
import type { Pregen } from "../../../character/pregens";
import { PROVISIONAL_RE } from "../../../character/record";
import type { CharacterRecord } from "../../../character/types";
import { button, el, hint, ways } from "../../../core/elements";
import { loadLate } from "../../../core/late";
import { moment } from "../../../feel/moments";
import { char, playerMode } from "./app";
import { renewRules } from "./derived";
import { deviceCopyOf, unsentIds } from "./devicecopy";
import { importCharacterText } from "./files/bring";
import { hooks } from "./hooks";
import { placeAtTable } from "./join/upload";
import { copyOf, isBlank } from "./merge";
import { dropEdits, markDirty, openNew, saveNow } from "./save";
import { closeSheet, confirmSheet, sheet, toast } from "./sheets";

function create(): void {
  openNew();
  build();
}

function build(): void {
  closeSheet();
  hooks.switchTab("character");
  hooks.openBuild?.(null);
}

/** What there is of a character so far, in words; "" for nothing. */
const begun = ({ race, cls, background }: CharacterRecord): string =>
  [race, cls, background].filter(Boolean).join(", ");

/** A character without a name that a new one would push out of sight. On the device it stays in the list. */
function unfinished(): CharacterRecord | null {
  if (playerMode() !== "hosted") return null;
  const kept = [...unsentIds()].map((id) => deviceCopyOf(id)?.data);
  const isIt = (c: CharacterRecord | null | undefined) =>
    !!c && PROVISIONAL_RE.test(c.id) && !c.name?.trim() && begun(c) !== "";
  return [char, ...kept].find(isIt) ?? null;
}

/** Starts an empty character in the guided build, after asking about an unfinished one that would be lost. */
export function startLocalCharacter(): void {
  void renewRules();
  const old = unfinished();
  if (old) askAbout(old);
  else if (char && isBlank(char)) build();
  else create();
}

function askAbout(old: CharacterRecord): void {
  confirmSheet(
    {
      title: "Start a new character?",
      text: `You have an unfinished character (${begun(old)}) with no name yet. Starting a new one discards it.`,
      yes: "Discard and start new",
      no: "Keep building",
      danger: true,
    },
    () => {
      dropEdits(old.id);
      create();
    },
    async () => {
      if (char?.id !== old.id) await hooks.loadCharacter?.(old.id);
      if (char?.id === old.id) build();
    },
  );
}

// ---------------------------------------------------------------- ready-made heroes

/** Opens the list of ready-made heroes, each to be copied onto this device. */
export async function openPregens(): Promise<void> {
  void renewRules(); // on their way while the player chooses
  const loaded = await loadLate(() => import("../../../character/pregens"), "PREGENS").catch((failure) => {
    console.error("[player] the ready-made heroes failed to load", failure);
    return null;
  });
  if (!loaded) return toast("the heroes could not be loaded - try again once the connection is back", "bad");
  const later = hooks.levelUp && hooks.openBuild ? " Rename, level up or rebuild it any time." : "";
  sheet("Ready-made heroes", (body) => {
    const where = playerMode() === "hosted" ? "kept at this table" : "saved on this device";
    body.append(hint(`A finished level-1 character, ${where}.${later}`), ways(...loaded.PREGENS.map(heroButton)));
  });
}

function heroButton(hero: Pregen): HTMLButtonElement {
  const { name, race, cls, background, level } = hero.sheet;
  const made = button("", () => void takeHero(hero), "way");
  const head = el("span", "line-head");
  head.append(el("b", null, name), ` ${hero.role}`);
  const what = [race, cls, background].filter(Boolean).join(" · ");
  made.append(head, el("span", "hint", `${what} · level ${level ?? 1}`), el("span", "hint", hero.blurb));
  return made;
}

async function takeHero({ sheet: hero }: Pregen): Promise<void> {
  const taken =
    playerMode() === "hosted"
      ? await placeAtTable(copyOf(hero))
      : await importCharacterText(characterFile(copyOf(hero)).text, { onCollision: "copy" });
  if (!taken.ok) return toast(taken.error ?? "could not add that hero", "bad");
  closeSheet();
  await hooks.loadCharacter?.(taken.data.id);
  if (char?.id !== taken.data.id) return; // it is in the list; why it did not open has been said
  hooks.switchTab("character");
  await moment(hero.name, "Ready to play - tap any number to roll it");
}

// ---------------------------------------------------------------- naming

/**
 * Names the open character. An unnamed one also gets a free id made from the name and is stored under it before the old
 * record goes; answers whether the id changed. It never writes over another character. Screens call `hooks.nameCharacter`.
 */
export async function nameCharacter(value: string): Promise<boolean> {
  const name = value.trim();
  const named = char;
  if (!named || !name) return false;
  const { id } = named;
  named.name = name;
  hooks.refreshHeader();
  markDirty();
  await saveNow();
  return named.id !== id;
}
