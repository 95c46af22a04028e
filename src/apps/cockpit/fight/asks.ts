// What waits for the DM's word, each with the fewest taps that answer it.

import { optDetail } from "../../../combat/rules";
import { button, el, h } from "../../../core/elements";
import { numberField, textField } from "../../../core/fields";
import { findById } from "../../../core/read";
import { namedLine } from "../../shared/parts";
import { who } from "../parts";
import type { Act, Cockpit, Known, Need } from "../types";

/** An act that waits for the DM, with the first thing that it waits for; without one it is an offer. */
export interface Asked {
  act: Act;
  need: Need | null;
}

/** Everything that waits for the DM, oldest first. */
export function askedOf({ desk }: Cockpit): Asked[] {
  return desk.pending().flatMap(({ act, needs }): Asked[] => {
    if (act.state === "offered") return [{ act, need: null }];
    const need = needs.find(({ from }) => from === "dm");
    return need ? [{ act, need }] : [];
  });
}

/** Who acts and how, for a heading and for the line that shows in every room. */
export function headOf(w: Cockpit, { act }: Asked): string {
  const by = findById(w.desk.board.minis, act.by)?.name ?? "Somebody";
  return `${by}: ${act.opt.name}`;
}

const yesNo = (yes: Known, no: Known): [string, Known][] => [
  ["Yes", yes],
  ["No", no],
];

let chosen: { act: string; whom: string[] } | null = null; // those in an area, as the DM has changed them

/** Whom an act takes, as things stand. */
const whomOf = ({ id, targets }: Act): string[] =>
  chosen?.act === id ? chosen.whom : targets.flatMap((target) => (target.out ? [] : target.id));

/** The answers to choose from, by what is missing. The first is the usual one. */
const CHOICES: Readonly<Partial<Record<Need["what"], (need: Need, act: Act) => [words: string, known: Known][]>>> = {
  whom: (_, act) => [["Go on", { whom: whomOf(act) }]],
  hit: () => yesNo({ hit: true }, { hit: false }),
  special: () => yesNo({ special: true }, { special: false }),
  failed: () => yesNo({ failed: true }, { failed: false }),
  resisted: () => [
    ["Let it fail", { resisted: false }],
    ["Use a legendary resistance", { resisted: true }],
  ],
  alt: ({ options = [] }) => [
    ["As usual", { alt: -1 }],
    ...options.map((words, alt): [string, Known] => [words, { alt }]),
  ],
  cond: ({ options = [] }) => options.map((cond) => [cond, { cond } as Known]),
  type: ({ options = [] }) => options.map((type) => [type, { type }]),
  riders: ({ options = [] }) => {
    const given = (on: (at: number) => boolean): Known => ({
      riders: options.map((words, at) => (words ? on(at) : null)),
    });
    const each = options.flatMap((words, at): [string, Known][] =>
      words ? [[words, given((one) => one === at)]] : [],
    );
    const all: [string, Known][] = each.length > 1 ? [["All of it", given(() => true)]] : [];
    return [...each, ...all, ["No more", given(() => false)]];
  },
};

/** Who is in an act's area and who is left out, each with a tap to change it. */
function whomPart(w: Cockpit, act: Act): HTMLElement[] {
  const whom = whomOf(act);
  return act.targets.flatMap(({ id }) => {
    const mini = findById(w.desk.board.minis, id);
    if (!mini) return [];
    const isIn = whom.includes(id);
    const change = () => {
      chosen = { act: act.id, whom: isIn ? whom.filter((one) => one !== id) : [...whom, id] };
      w.paint();
    };
    const made = button(isIn ? "Leave out" : "Take in", change, "small");
    made.ariaLabel = `${made.textContent} ${mini.name}`;
    return [namedLine(mini.name, isIn ? "is taken" : "is left out", made)];
  });
}

let refusing: string | null = null; // act whose refusal is being worded

/** The DM's decision, as the panel's first part. */
export function askPage(w: Cockpit, asked: Asked): HTMLElement[] {
  const { desk } = w;
  const { act, need } = asked;
  const whom = need?.what === "whom" ? whomOf(act) : act.targets.flatMap(({ id, out }) => (out ? [] : id));
  const names = whom.flatMap((id) => findById(desk.board.minis, id)?.name ?? []);
  const head = who(headOf(w, asked), names.length ? `on ${[...new Set(names)].join(", ")}` : "");
  if (!need)
    return [
      head,
      el("p", "hint", `${names[0] ?? "It"} leaves its reach. ${optDetail(act.opt)}`),
      h("div", { class: "ck-choice" }, [
        button("Strike with its reaction", () => w.say(desk.takeUp(act.id)), "primary rolls"),
        button("Let it go", () => w.say(desk.refuse(act.id, ""))),
      ]),
    ];
  const choices = CHOICES[need.what]?.(need, act) ?? [];
  const tell = (known: Known) => w.say(desk.fill(act.id, need.at, known));
  const buttons = choices.map(([words, known], i) =>
    button(words[0]!.toUpperCase() + words.slice(1), () => tell(known), i ? "" : "primary"),
  );
  return [
    head,
    h("div", { class: "ck-sum" }, [h("p", null, [need.why])]),
    h("div", { class: "ck-choice" }, [
      ...(need.what === "dmg" ? [share(w, act, need)] : buttons),
      ...(act.charId ? [refusal(w, act)] : [button("Take it back", () => w.say(desk.refuse(act.id, "")), "quiet")]),
    ]),
    ...(need.what === "whom" ? whomPart(w, act) : []), // a list as long as a battle, so it comes last
  ];
}

/** Hit points to share out. */
function share(w: Cockpit, act: Act, need: Need): HTMLElement {
  const field = numberField("Hit points", null, null, { max: 999 });
  const give = () => {
    const total = Math.max(0, Math.floor(Number(field.value)) || 0);
    w.say(w.desk.fill(act.id, need.at, { dmg: { total, faces: [] } }));
  };
  return h("div", { class: "ck-two" }, [field, button("Give them", give, "primary")]);
}

/** A no goes to the player's phone with a reason, if the DM has one. */
function refusal(w: Cockpit, act: Act): HTMLElement {
  if (refusing !== act.id)
    return button(
      "Refuse, and say why",
      () => {
        refusing = act.id;
        w.paint();
      },
      "quiet",
    );
  const words = textField("Why not", "", null, { placeholder: "Why not", maxlength: 120 });
  const send = () => {
    refusing = null;
    w.say(w.desk.refuse(act.id, words.value.trim() || "the DM says no"));
    w.paint();
  };
  words.addEventListener("keydown", ({ key }) => key === "Enter" && send());
  return h("div", { class: "ck-two" }, [words, button("Refuse", send, "danger")]);
}
