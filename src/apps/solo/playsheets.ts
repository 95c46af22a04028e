// The sheets behind the tools of the Play tab. Each saves the run before it draws.
import { fmtMod } from "../../catalogue/data";
import { button, el, h, type Telling, telling } from "../../core/elements";
import { labelled, textArea, toggle } from "../../core/fields";
import { own } from "../../rules/tables/namemap";
import { namedLine } from "../shared/parts";
import { openSheet, shell, toast } from "../shared/shell";
import { changed, S } from "./app";
import { log, usables, useItem } from "./engine";
import type { Adventure } from "./format";
import { playState } from "./playstate";
import { arrive } from "./playsteps";
import { canRest, longRest, shortRest, spendHitDie } from "./rests";
import type { RunRecord } from "./run";
import { COPIES, type CopySlot, saveCurrent, saveSlot, slots } from "./runs";
import { loadCopy, sceneTitle } from "./setout";
import { dateText, list, rollLine } from "./ui";

const MAX_NOTE = 4000;

/** Tells one thing above the scene, and draws it; where that has scrolled away, also where the eye is. */
function tellAbove(text: string): void {
  playState.last = { events: [{ t: "effect", text, kind: "gain" }], card: null };
  changed();
  if (shell()?.pane("play")?.scrollTop) toast(text, { kind: "ok" });
}

/** Writes the player's own words into the journal; the Journal tab opens it too. */
export function openNote(): void {
  const { run } = S;
  if (!run) return;
  openSheet("Add a note", (body, close) => {
    const field = textArea("Your note goes into the journal at this point in the story", "", null, {
      rows: 5,
      maxlength: MAX_NOTE,
    });
    const add = async () => {
      const text = field.value.trim();
      if (!text) return close();
      field.value = ""; // a second press adds nothing
      const line = log(run, { t: "note", text, scene: run.scene });
      const saved = await saveCurrent();
      if (!saved.ok) {
        // What stays in the field must not stand in the journal as well.
        run.log.splice(run.log.indexOf(line), 1);
        field.value = text;
        return;
      }
      close();
      changed();
      toast("Noted in the journal.", { kind: "ok" });
    };
    body.classList.add("jw-stack");
    body.append(
      labelled(field),
      button("Add to the journal", () => void add(), "primary"),
    );
  });
}

// ---------------------------------------------------------------- rests

/** Rests as the scene allows. */
export function openRest(): void {
  const { run, adv } = S;
  if (!run || !adv) return;
  openSheet("Rest", (body, close) => {
    const finish = (rest: (run: RunRecord) => void, text: string) => () => {
      rest(run);
      void saveCurrent();
      close();
      tellAbove(text);
    };
    body.classList.add("jw-stack");
    if (canRest(run, adv, "short")) {
      const news = telling();
      const about = el("p", null, shortText(run));
      const spendDie = () => {
        spend(run, news);
        about.textContent = shortText(run);
      };
      body.append(
        h("section", { class: "jw-stack" }, [
          el("h3", null, "Short rest"),
          about,
          ...news.nodes,
          h("div", { class: "jw-row" }, [
            button("Spend a Hit Die", spendDie, "rolls"),
            button("Finish the short rest", finish(shortRest, "You rest for an hour."), "primary"),
          ]),
        ]),
      );
    }
    if (canRest(run, adv, "long")) {
      const what = "Eight hours. Hit points, spell slots and features come back, and half your Hit Dice.";
      body.append(
        h("section", { class: "jw-stack" }, [
          el("h3", null, "Long rest"),
          el("p", null, what),
          button("Take a long rest", finish(longRest, "You sleep, and wake restored."), "primary"),
        ]),
      );
    }
  });
}

function shortText({ stats, hero }: RunRecord): string {
  const die = `${stats.hitDie}${fmtMod(stats.mods.con)}`;
  const left = `${hero.hdLeft} of ${stats.level} and ${hero.hp} of ${stats.maxHp} hit points`;
  return `An hour of quiet. Spend Hit Dice to heal: each is ${die}. You have ${left}.`;
}

function spend(run: RunRecord, news: Telling): void {
  const spent = spendHitDie(run);
  if (!spent.ok) {
    news.say(spent.reason);
    return;
  }
  void saveCurrent();
  changed();
  const { roll, healed } = spent;
  const con = run.stats.mods.con;
  const rolled = rollLine({ ...roll, mod: con, total: Math.max(0, roll.total + con) });
  news.say(`Rolled ${rolled}: you regain ${healed} hit points (${run.hero.hp} of ${run.stats.maxHp}).`);
}

// ---------------------------------------------------------------- things that heal

/** Uses something that heals. */
export function openItems(): void {
  const { run, adv } = S;
  if (!run || !adv) return;
  openSheet("Use an item", (body, close) => {
    const held = usables(run, adv).map(({ key, name, qty, heal }) =>
      button(`${name} (${qty}) - regain ${heal} hit points`, () => use(run, adv, key, close)),
    );
    body.classList.add("jw-stack");
    body.append(...(held.length ? held : [el("p", null, "You carry nothing you can use right now.")]));
  });
}

function use(run: RunRecord, adv: Adventure, key: string, close: () => void): void {
  if (run.hero.hp >= run.stats.maxHp) {
    toast("You are at full hit points.");
    return;
  }
  const used = useItem(run, adv, key);
  if (!used.ok) {
    toast(used.reason, { kind: "warn" });
    return;
  }
  void saveCurrent();
  close();
  tellAbove(`You use the ${used.name} (${rollLine(used.roll)}) and regain ${used.healed} hit points.`);
}

// ---------------------------------------------------------------- saves

/** Keeps copies of the run and goes on from them. */
export function openSaves(): void {
  const { run, adv } = S;
  if (!run || !adv) return;
  openSheet("Save slots", (body, close) => {
    const box = el("div");
    body.classList.add("jw-stack");
    body.append(
      el(
        "p",
        null,
        "Solo saves by itself at every scene. Keep up to three extra saves of this adventure to come back to.",
      ),
      box,
    );
    const save = async (slot: CopySlot) => {
      const saved = await saveSlot(slot);
      if (!saved.ok) return;
      close();
      toast(`Saved in slot ${slot}.`, { kind: "ok" });
    };
    const load = async (slot: CopySlot) => {
      if (!(await loadCopy(run.advId, slot))) return;
      close();
      arrive();
    };
    void slots(run.advId).then((found) => {
      if (!found.ok) return box.append(el("p", "told warn", found.error));
      box.append(list(COPIES.map((slot, at) => slotLine(slot, found.runs[at] ?? null, adv, save, load))));
    });
  });
}

type OnSlot = (slot: CopySlot) => Promise<void>;

function slotLine(slot: CopySlot, kept: RunRecord | null, adv: Adventure, save: OnSlot, load: OnSlot): HTMLElement {
  const press = (label: string, name: string, onTap: OnSlot, cls?: string) => {
    const made = button(label, () => void onTap(slot), cls);
    made.ariaLabel = name;
    return made;
  };
  if (!kept) return namedLine(`Slot ${slot}`, "Empty", press("Save here", `Save in slot ${slot}`, save, "primary"));
  return namedLine(
    `Slot ${slot}`,
    `${sceneTitle(kept, adv)} · ${dateText(kept.savedAt || kept.updated)}`,
    press("Load", `Load slot ${slot}`, load),
    press("Overwrite", `Overwrite slot ${slot}`, save),
  );
}

// ---------------------------------------------------------------- flags

/** Sets and clears the adventure's flags in a playtest. */
export function openFlags(): void {
  const { run, adv } = S;
  if (!run || !adv) return;
  openSheet("Flags", (body) => {
    const flags = Object.entries(adv.flags);
    const switches = flags.map(([name, what]) =>
      toggle(
        name,
        own(run.flags, name) === true,
        (isOn) => {
          if (isOn) run.flags[name] = true;
          else delete run.flags[name];
          changed();
        },
        what,
      ),
    );
    body.append(...(switches.length ? switches : [el("p", null, "This adventure has no flags.")]));
  });
}
