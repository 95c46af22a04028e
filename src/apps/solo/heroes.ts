// Choosing who plays, and the three ways to a new hero.
import { PREGENS } from "../../character/pregens";
import type { CharacterRecord } from "../../character/types";
import { button, el, h, way, ways } from "../../core/elements";
import { dropDown, labelled, textField } from "../../core/fields";
import type { Outcome } from "../../core/outcome";
import { openImportSheet } from "../shared/linkui";
import { namedLine } from "../shared/parts";
import { confirmSheet, openSheet, toast } from "../shared/shell";
import { addHero, currentHero, removeHero, S, setCurrentHero } from "./app";
import { derive, readCharacter } from "./hero";
import { heroLine } from "./heroes/line";
import { QUICK_CLASSES, QUICK_RACES, quickHero } from "./quickhero";
import type { HeroSource, SoloHero } from "./store";
import { list, once } from "./ui";

export { heroLine };

const ready = (name: string) => `${name} is ready to play.`;

// ---------------------------------------------------------------- the list

type Picked = (hero: SoloHero) => void;

/** Opens the list of heroes; `onPicked` gets the one chosen or added. */
export function openHeroes(onPicked?: Picked): void {
  openSheet("Heroes", (body, close) => {
    const done = (hero: SoloHero) => {
      close();
      onPicked?.(hero);
    };
    const remove = async (hero: SoloHero) => {
      const { name } = hero.character;
      const question =
        "This removes the hero from Solo on this device. Their sheet in Kestrelon Player is not touched.";
      if (!(await confirmSheet(`Remove ${name}?`, question, { yes: "Remove", danger: true }))) return;
      if (!(await removeHero(hero.id)).ok) return;
      close();
      openHeroes(onPicked);
    };
    const hasHeroes = S.heroes.length > 0;
    const about = hasHeroes
      ? "Choose who plays. A hero keeps what they earn from one adventure to the next."
      : "No heroes yet. Bring one from Kestrelon Player, take a ready-made one, or make a quick hero in three taps.";
    body.classList.add("jw-stack");
    body.append(el("p", null, about));
    if (hasHeroes) {
      body.append(list(S.heroes.map((hero) => heroRow(hero, done, remove))), el("h3", null, "Add a hero"));
    }
    body.append(
      h("div", { class: "jw-stack" }, [
        button("From Kestrelon Player", () => openFromPlayer(done), hasHeroes ? null : "primary"),
        button("A ready-made hero", () => openReadyMade(done)),
        button("A quick hero", () => openQuick(done)),
      ]),
    );
  });
}

function heroRow(hero: SoloHero, done: Picked, remove: (hero: SoloHero) => Promise<void>): HTMLElement {
  const { name } = hero.character;
  const isPlaying = hero === currentHero();
  const pick = () => {
    void setCurrentHero(hero.id);
    done(hero);
  };
  const play = button(isPlaying ? "Playing" : "Play as", pick, isPlaying ? null : "primary");
  play.ariaLabel = `Play as ${name}`;
  const away = button("Remove", () => void remove(hero), "quiet small");
  away.ariaLabel = `Remove ${name}`;
  return namedLine(isPlaying ? `${name} · playing` : name, heroLine(hero), away, play);
}

// ---------------------------------------------------------------- taken

/** Why a character cannot be played; empty when it can. */
async function unplayable(character: CharacterRecord): Promise<string> {
  try {
    await derive(character);
    return "";
  } catch (failure) {
    const reason =
      (failure instanceof Error && failure.message) || "its class or ancestry is not in the SRD rules this app carries";
    return `That character could not be read for play: ${reason.replace(/\.+$/, "")}.`;
  }
}

/** Makes a hero of a received character, once its numbers can be worked out. Asks before it replaces one. */
export async function takeCharacter(
  payload: unknown,
  source: HeroSource,
): Promise<Outcome<{ hero: SoloHero; message: string }>> {
  const read = readCharacter(payload);
  if (!read.ok) return read;
  const { character } = read;
  const error = await unplayable(character);
  if (error) return { ok: false, error };
  const copies = S.heroes.filter((hero) => hero.character.id === character.id);
  const known = copies.find((hero) => hero === currentHero()) ?? copies[0];
  const isUpdate =
    known !== undefined &&
    (await confirmSheet(
      `Update ${character.name}?`,
      `Solo already has ${known.character.name}. Replace that copy with this one, or keep both?`,
      { yes: "Replace", no: "Keep both" },
    ));
  const added = await addHero(character, source, isUpdate ? known.id : undefined);
  if (!added.ok) return { ok: false, error: "The hero could not be saved on this device." };
  return { ok: true, hero: added.hero, message: ready(character.name) };
}

function openFromPlayer(done: Picked): void {
  openImportSheet({
    appId: "solo",
    accepts: ["character"],
    title: "A hero from Kestrelon Player",
    hint: "In Kestrelon Player, open the character, then Send to Kestrelon Solo - or export it and choose the file here, or paste its code.",
    handle: async ({ payload }) => {
      const taken = await takeCharacter(payload, "player");
      if (taken.ok) setTimeout(() => done(taken.hero)); // the import sheet closes first
      return taken;
    },
  });
}

// ---------------------------------------------------------------- ready-made and quick

/** Stores a new hero; closes the sheet that made it and goes on. */
async function keep(character: CharacterRecord, source: HeroSource, close: () => void, done: Picked): Promise<void> {
  const added = await addHero(character, source);
  if (!added.ok) return;
  close();
  toast(ready(character.name), { kind: "ok" });
  done(added.hero);
}

function openReadyMade(done: Picked): void {
  openSheet("Ready-made heroes", (body, close) => {
    body.append(el("p", null, "A finished level-1 character from Kestrelon Player. Play it as it is."));
    const cards = PREGENS.map(({ role, blurb, sheet }) =>
      way(
        sheet.name,
        `${role} · ${blurb}`,
        once(() => keep(structuredClone(sheet), "pregen", close, done)),
      ),
    );
    body.append(ways(...cards));
  });
}

function openQuick(done: Picked): void {
  const picks = { cls: "Fighter", race: "Human" };
  openSheet("A quick hero", (body, close) => {
    const alert = h("p", { class: "jw-alert", role: "alert", hidden: true });
    const name = textField("Name", "", null, { maxlength: 60, autocomplete: "off", placeholder: "Wren Alder" });
    const picker = (label: string, key: keyof typeof picks, table: Readonly<Record<string, { hint: string }>>) => {
      const about = el("small", "hint", table[picks[key]]?.hint);
      const names = Object.keys(table).map((one) => [one, one] as const);
      const field = labelled(
        dropDown(label, names, picks[key], (picked) => {
          picks[key] = picked;
          about.textContent = table[picked]?.hint ?? "";
        }),
      );
      field.append(about);
      return field;
    };
    const make = async () => {
      alert.hidden = true;
      const character = quickHero({ ...picks, name: name.value });
      const error = await unplayable(character);
      if (error) {
        alert.textContent = error;
        alert.hidden = false;
      } else await keep(character, "quick", close, done);
    };
    const how =
      "Pick a class and an ancestry. The rest - scores, skills, gear and spells - is filled in from the SRD at level 1.";
    body.classList.add("jw-stack");
    body.append(
      el("p", null, how),
      labelled(name),
      picker("Class", "cls", QUICK_CLASSES),
      picker("Ancestry", "race", QUICK_RACES),
      button("Make the hero", once(make), "primary block"),
      alert,
    );
  });
}
