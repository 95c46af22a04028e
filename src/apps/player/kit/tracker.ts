// The Table Kit, for a group without a DM: its three sections, and the first of them, the initiative tracker.
import { capital } from "../../../core/words";
import "/styles/table.css";
import "/styles/kit.css";
import { fmtMod } from "../../../catalogue/data";
import { CONDITION_TEXT, type ConditionName, conditionHelp } from "../../../core/conditions";
import { roll } from "../../../core/dice/rolls";
import { button, card, el, h, hint, row } from "../../../core/elements";
import { numberField } from "../../../core/fields";
import { clamp } from "../../../core/geo";
import { type Repaint, soon, undisturbed } from "../../../core/repaint";
import { swapped } from "../../../core/taps";
import { feel } from "../../../feel/feel";
import { play } from "../../../feel/tray";
import { readKey, writeKey } from "../app/device";
import { closeSheet, sheet, toast } from "../app/sheets";
import { openStatblock } from "../play/statblock";
import { openAddCharacters, openAddMonster, openAddOther } from "./add";
import { int } from "./common";
import { commit, enc, isDown, type KitEntry, loadEnc, normEnc, onCommit, removeEntry, sorted, step } from "./encounter";
import { dotted } from "./lookup";
import { buildLibrary, buildOracle } from "./oracle";

// ---------------------------------------------------------------- the frame

const SECTIONS = [
  { id: "encounter", label: "Encounter", build: buildEncounter },
  { id: "oracle", label: "Oracle", build: buildOracle },
  { id: "library", label: "Library", build: buildLibrary },
] as const;

/** Adds the Kit below what `host` holds, in place of an earlier one, on the section last shown. Answers its root. May throw. */
export function mountKit(host: HTMLElement): HTMLElement {
  loadEnc();
  host.querySelector(":scope > #kit")?.remove();
  const root = h("div", { id: "kit" });
  const strip = h("div", { class: "seg", role: "tablist", "aria-label": "Table Kit sections" });
  const panes = SECTIONS.map(({ label }) =>
    h("div", { id: `kit${label}`, role: "tabpanel", "aria-labelledby": `kitTab${label}` }),
  );

  const show = (at: number, isMoved = false) => {
    const { id, build } = SECTIONS[at]!;
    writeKey("jwp_kit_tab", id);
    for (const [i, tab] of tabs.entries()) {
      const isOpen = i === at;
      tab.ariaSelected = `${isOpen}`;
      tab.tabIndex = isOpen ? 0 : -1;
      tab.classList.toggle("active", isOpen);
      panes[i]!.hidden = !isOpen;
    }
    document.body.classList.toggle("kit-turns", id === "encounter"); // a toast keeps clear of the next turn's button
    if (isMoved) tabs[at]!.focus();
    if (!panes[at]!.hasChildNodes()) build(panes[at]!);
  };
  const tabs = SECTIONS.map(({ label }, at) => {
    const tab = button(label, () => show(at));
    tab.id = `kitTab${label}`;
    tab.role = "tab";
    tab.setAttribute("aria-controls", `kit${label}`);
    return tab;
  });
  strip.append(...tabs);
  strip.addEventListener("keydown", (event) => {
    const at = tabs.findIndex((tab) => tab.ariaSelected === "true");
    const last = tabs.length - 1;
    const to = new Map([
      ["ArrowLeft", at ? at - 1 : last],
      ["ArrowRight", at === last ? 0 : at + 1],
      ["Home", 0],
      ["End", last],
    ]).get(event.key);
    if (to === undefined) return;
    event.preventDefault();
    show(to, true);
  });

  const head = card("Table Kit", hint("Run a fight, ask the oracle, look things up — no DM or server needed."), strip);
  head.classList.add("kit-head");
  root.append(head, ...panes);
  host.append(root);
  const last = readKey("jwp_kit_tab");
  show(
    Math.max(
      0,
      SECTIONS.findIndex(({ id }) => id === last),
    ),
  );
  return root;
}

// ---------------------------------------------------------------- the encounter

let isSetupOpen = false; // adding and rolling while a fight runs
let openRow: string | null = null; // whose controls a tap opened; those of whose turn it is always are
let fresh: ReadonlySet<string> = new Set(); // joined since the last painting
let shownTurn: string | null = null; // whose turn the last painting showed
let typesFor: string | null = null; // whose row was just opened, to type an amount there
let paint: Repaint = () => {};

/** How long "End encounter" waits for its second tap, ms. */
const ARMED = 3500;

function buildEncounter(pane: HTMLElement): void {
  const adding = row(
    button("Add my characters", openAddCharacters),
    button("Add monster", openAddMonster),
    button("Add other", openAddOther),
  );
  const rolling = row(
    button("Roll initiative", () => void rollInit(false), "rolls"),
    button("Reroll all", () => void rollInit(true), "rolls"),
  );
  const setup = button(
    "",
    () => {
      isSetupOpen = !isSetupOpen;
      paint();
    },
    "kit-more small",
  );
  const now = h("p", { class: "kit-now", role: "status" });
  const prev = button("Prev", () => turn(-1));
  const next = button("", () => turn(1), "primary");
  const foot = el("div", "foot");
  foot.append(prev, next);
  const list = h("ul", { class: "fighters", "aria-label": "Initiative order" });
  const end = endButton();
  const made = card("Encounter", adding, rolling, setup, now, foot, list, end);
  made.classList.add("kit-fight");

  const draw = () => {
    const order = sorted(enc);
    const current = order.find(({ id }) => id === enc.turn);
    if (!current) isSetupOpen = false;
    if (order.length) list.replaceChildren(...order.map((e) => entryRow(e, e === current, fresh.has(e.id))));
    else {
      const way = "No one in the fight yet. Add your characters and the monsters, then roll initiative.";
      list.replaceChildren(el("li", "hint", way));
    }
    now.replaceChildren(...turnLine(current, order));
    next.textContent = current ? "Next turn" : "Start";
    next.disabled = end.disabled = !order.length;
    prev.disabled = !current;
    adding.hidden = rolling.hidden = !!current && !isSetupOpen;
    setup.hidden = !current;
    setup.textContent = isSetupOpen ? "Done adding" : "Add or reroll";
    setup.ariaExpanded = `${isSetupOpen}`;
    fresh = new Set();
    shownTurn = enc.turn;
  };
  const showTurn = () => list.querySelector("[aria-current]")?.scrollIntoView({ block: "nearest" });
  draw();
  paint = soon(
    () => {
      const isMoved = shownTurn !== enc.turn;
      undisturbed(made, draw);
      if (isMoved) showTurn();
      if (typesFor) list.querySelector<HTMLElement>(".fighter-life > .wanted")?.focus();
      typesFor = null;
    },
    { host: made },
  );
  onCommit((joined) => {
    fresh = new Set([...fresh, ...joined]);
    paint();
  });
  pane.append(made);
  showTurn(); // a fight that goes on
}

function turnLine(current: KitEntry | undefined, order: readonly KitEntry[]): (Node | string)[] {
  if (!order.length) return ["No encounter running."];
  if (current) return [`Round ${enc.round} · `, el("b", null, `${current.name}’s turn`)];
  return [
    order.some(({ init }) => init !== null) ? `Round ${enc.round} · ready to start` : "Roll initiative, then start.",
  ];
}

function turn(dir: 1 | -1): void {
  const { moved, say } = step(enc, dir);
  if (say) toast(say);
  if (!moved) return;
  feel(dir > 0 ? "turn" : "tap");
  commit();
}

/** Ends the fight with a second tap. */
function endButton(): HTMLButtonElement {
  const words = "End encounter";
  let armed: ReturnType<typeof setTimeout> | undefined;
  const disarm = () => {
    clearTimeout(armed);
    armed = undefined;
    made.textContent = words;
  };
  const made = button(
    words,
    () => {
      if (!armed) {
        made.textContent = "Tap again to end";
        swapped(); // which has to be read first
        armed = setTimeout(disarm, ARMED);
        return;
      }
      disarm();
      Object.assign(enc, normEnc(null));
      feel("tap");
      commit();
      toast("encounter ended");
    },
    "danger",
  );
  return made;
}

/** Rolls initiative for everyone, or for those who have none. */
async function rollInit(all: boolean): Promise<void> {
  const rolling = enc.entries.filter(({ init }) => all || init === null);
  if (!rolling.length) {
    toast(enc.entries.length ? "everyone has an initiative - Reroll all to roll again" : "add someone first");
    return;
  }
  const rolled = new Set<KitEntry>();
  const faces: number[] = [];
  for (const e of rolling) {
    const res = roll(`1d20${e.initBonus ? fmtMod(e.initBonus) : ""}`);
    if (!res) continue; // a bonus that no dice take
    e.init = res.total;
    rolled.add(e);
    faces.push(...res.rolls);
  }
  commit();
  const line = sorted(enc)
    .filter((e) => rolled.has(e))
    .map(({ name, init }) => `${name} ${init}`)
    .join(", ");
  if (faces.length) await play({ expr: `${faces.length}d20`, rolls: faces }, "roll");
  feel("success");
  toast(`Initiative: ${line}`);
}

// ---------------------------------------------------------------- one in the order

const KIND_WORD = { pc: "character", monster: "monster", other: "other" } as const;

function entryRow(e: KitEntry, isCurrent: boolean, isFresh: boolean): HTMLElement {
  const isOpen = isCurrent || openRow === e.id;
  const made = el("li", "fighter");
  if (isCurrent) made.ariaCurrent = "true";
  made.classList.toggle("open", isOpen);
  made.classList.toggle("down", isDown(e));
  made.classList.toggle("fresh", isFresh);
  made.classList.toggle("moved", isCurrent && shownTurn !== e.id);

  const { mon } = e;
  const name = el("div", "fighter-name");
  const called = mon ? button(e.name, () => void openStatblock(mon)) : el("b", null, e.name);
  if (mon) called.ariaLabel = `${e.name} - open the statblock`;
  name.append(
    called,
    el("span", "hint", dotted(KIND_WORD[e.kind], `init ${fmtMod(e.initBonus)}`, isDown(e) && "down")),
  );
  const remove = button(
    "×",
    () => {
      removeEntry(enc, e.id);
      commit();
    },
    "fighter-out glyph",
  );
  remove.ariaLabel = `Remove ${e.name}`;
  const top = el("div", "fighter-top");
  top.append(initButton(e), name, el("span", "fighter-ac num", `AC ${e.ac ?? "—"}`), remove);
  top.addEventListener("click", ({ target }) => {
    if (target instanceof Element && target.closest("button, input")) return;
    openRow = openRow === e.id ? null : e.id;
    if (openRow && !isCurrent) typesFor = openRow;
    paint();
  });

  made.append(top, lifeLine(e, isOpen));
  const conds = condLine(e, isOpen);
  if (conds.hasChildNodes()) made.append(conds);
  return made;
}

/** The initiative, which a tap makes a field. */
function initButton({ id, name, init }: KitEntry): HTMLElement {
  const made = button(`${init ?? "—"}`, edit, "fighter-init");
  made.ariaLabel = `Initiative for ${name}: ${init ?? "not rolled"}. Tap to change`;
  function edit() {
    const field = numberField(`Initiative for ${name}`, init, null, { min: -10, max: 50, class: "fighter-init" });
    let isDone = false; // taking the field away is one more way of leaving it
    const leave = (keeps: boolean) => {
      if (isDone) return;
      isDone = true;
      const e = enc.entries.find((one) => one.id === id);
      if (!keeps || !e) return paint();
      e.init = field.value.trim() ? clamp(int(field.value, 0), -10, 50) : null;
      commit();
    };
    field.addEventListener("keydown", ({ key }) => {
      if (key === "Enter") leave(true);
      else if (key === "Escape") leave(false);
    });
    field.addEventListener("blur", () => leave(true));
    made.replaceWith(field);
    field.focus();
    field.select();
  }
  return made;
}

function lifeLine(e: KitEntry, isOpen: boolean): HTMLElement {
  const made = el("div", "fighter-life");
  const { hp, maxHp, name } = e;
  const life = el("span", maxHp ? "fighter-hp life" : "fighter-hp none");
  if (maxHp) {
    life.classList.toggle("low", hp <= maxHp / 4);
    life.classList.toggle("out", !hp);
    life.style.setProperty("--hp", `${clamp(hp / maxHp, 0, 1)}`);
    life.append(el("b", null, hp), ` / ${maxHp} HP`);
  } else life.append("HP not tracked");
  made.append(life);
  if (!isOpen) {
    const edit = button(
      "Edit",
      () => {
        openRow = e.id;
        typesFor = e.id;
        paint();
      },
      "fighter-edit",
    );
    edit.ariaLabel = `Change hit points or conditions for ${name}`;
    made.append(condButton(e, "fighter-cond"), edit);
  } else if (maxHp) {
    const amount = numberField(`Damage or healing for ${name}`, null, null, { max: 999, placeholder: "0" });
    amount.classList.toggle("wanted", typesFor === e.id);
    const hurt = () => {
      if (changeHp(e, -1, amount)) damage.focus(); // which puts a phone's keyboard away, off the next turn's button
    };
    const damage = button("Damage", hurt, "danger");
    const heal = button("Heal", () => {
      if (changeHp(e, 1, amount)) heal.focus();
    });
    amount.addEventListener("keydown", ({ key }) => {
      if (key === "Enter") hurt();
    });
    made.append(amount, damage, heal);
  }
  return made;
}

/** Damage or healing by what the field says. Answers whether it changed anything. */
function changeHp(e: KitEntry, sign: 1 | -1, field: HTMLInputElement): boolean {
  const amount = int(field.value, 0);
  if (amount <= 0) {
    toast("type an amount first");
    field.focus();
    return false;
  }
  const hp = clamp(e.hp + sign * amount, 0, e.maxHp);
  if (hp === e.hp) {
    toast(sign > 0 ? `${e.name} is at full HP` : `${e.name} is already at 0`);
    return false;
  }
  e.hp = hp;
  field.value = ""; // for the next blow
  feel(sign > 0 ? "heal" : "damage");
  if (!hp) toast(e.kind === "monster" ? `${e.name} is down` : `${e.name} drops to 0 HP`);
  commit();
  return true;
}

// ---------------------------------------------------------------- conditions

function condLine(e: KitEntry, isOpen: boolean): HTMLElement {
  const made = el("div", "fighter-conds");
  for (const id of e.conds) {
    const chip = button(capital(id), () => toast(conditionHelp(id) || id), "cond-chip");
    chip.classList.toggle("conc", id === "concentrating");
    chip.ariaLabel = `${id} - what it does`;
    made.append(chip);
  }
  if (isOpen) made.append(condButton(e, "small"));
  return made;
}

function condButton({ id, name, conds }: KitEntry, looks: string): HTMLElement {
  const made = button(conds.length ? "Conditions" : "+ Condition", () => openConditions(id), looks);
  made.ariaLabel = `Conditions on ${name}`;
  return made;
}

function openConditions(id: string): void {
  const entry = () => enc.entries.find((one) => one.id === id);
  const named = entry();
  if (!named) return;
  sheet(`Conditions · ${named.name}`, (body) => {
    body.closest(".sheet")?.classList.add("tall");
    const list = el("ul", "kit-holds");
    for (const [cond, text] of Object.entries(CONDITION_TEXT) as [ConditionName, string][]) {
      const flip = button(capital(cond), () => {
        const e = entry();
        if (!e) return;
        const isOn = !e.conds.includes(cond);
        e.conds = isOn ? [...e.conds, cond] : e.conds.filter((one) => one !== cond);
        flip.ariaPressed = `${isOn}`;
        feel("tap");
        commit();
      });
      flip.ariaPressed = `${entry()?.conds.includes(cond) === true}`;
      const line = el("li");
      line.append(flip, el("span", "hint", text));
      list.append(line);
    }
    const foot = el("div", "foot"); // at the thumb
    foot.append(button("Done", closeSheet));
    body.append(list, foot);
  });
}
