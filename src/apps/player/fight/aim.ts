// Aiming on the phone's own board: targets, a spell's area, or a move. The drawing also goes to the table, positions only.
import { atZero } from "../../../combat/down";
import { areaStyle } from "../../../combat/effects";
import { destination, oaThreats, reachable } from "../../../combat/move";
import type { Option } from "../../../combat/options";
import { type AreaPose, band, boardShape, distFt, type RangeBand } from "../../../combat/range";
import { areaAround, areaOf, feetLeft, ringsFor, turnFor } from "../../../combat/rules";
import { myTurn } from "../../../combat/seat";
import { provokesOA } from "../../../combat/turn";
import type { FxArea } from "../../../core/board/areas";
import { unfogged } from "../../../core/board/fog";
import { publicName } from "../../../core/board/publicnames";
import { lineBlocked } from "../../../core/board/terrain";
import type { GridPoint, Mini, PixelPoint } from "../../../core/board/types";
import { button, el, h } from "../../../core/elements";
import { check } from "../../../core/fields";
import { findById } from "../../../core/read";
import { keepDrawn } from "../../../core/repaint";
import { type AimOverlay, sanitizeAim } from "../../../table/aim";
import { board, bus, char, onBoard, onChar } from "../app/app";
import { ownToken } from "../app/header/seat";
import { armTemplate, disarmTemplate, getArmedTemplate, hooks, onTemplateChange } from "../app/hooks";
import { backGivesUp, toast } from "../app/sheets";
import { aimChanged, centreOn, setAimControl } from "../table/aiming";

/** One target. The same creature may be picked more than once. */
export interface AimPick {
  id: string; // of its token
  band: Exclude<RangeBand, "out">; // where it stands to the option's range; "long" brings disadvantage
}

/** A tap on the board while something is aimed. */
export interface AimTap extends GridPoint {
  id: string | null; // the token under it
  pointer: boolean; // made by a finger or a mouse on the board
}

/** What draws on the Table tab's board and takes its taps for as long as it is set there. */
export interface AimControl {
  aim: () => AimOverlay | null; // what to draw over the tokens
  tap: (g: AimTap) => void; // a tap that was no drag; an armed area takes its own
  bar: (host: HTMLElement) => void; // fills the bar over the board with words and buttons
}

/** What a move on the board can do. The two offers answer null while there is nothing to offer, and are asked at every paint. */
export interface MoveAim {
  send: (to: PixelPoint, difficult: boolean) => void; // asks for a move to the tapped point, in squares
  dash: () => (() => void) | null; // takes the Dash action
  undo: () => (() => void) | null; // takes the last move back
}

type SendAim = (picks: AimPick[], area: AreaPose | null) => void;

/** What is being aimed. */
type Aim = { charId: string; note: string } & ( // the note stands in place of the bar's usual words
  | { mode: "target"; opt: Option; send: SendAim; picks: AimPick[] } // in the order of the taps
  | { mode: "area"; opt: Option; send: SendAim }
  | { mode: "move"; move: MoveAim; difficult: boolean }
);

type Aiming<Mode extends Aim["mode"]> = Extract<Aim, { mode: Mode }>;

let aim: Aim | null = null;
let drawing: AimOverlay | null = null; // worked out at each change, not at each frame
let shared = ""; // the drawing that the table has; "" for none
let isListening = false;
let isKeyed = false; // begun with a key: the bar takes the focus when it is first painted

// ---------------------------------------------------------------- beginning and ending

/**
 * Aims an option on the Table tab. `send` gets the picks or the area, once; it is not called when the player gives up.
 * False when it could not begin, which it says.
 */
export function startAim(opt: Option, send: SendAim): boolean {
  const mode = areaOf(opt) ? "area" : "target";
  return begin((common) =>
    mode === "area" ? { ...common, mode, opt, send } : { ...common, mode, opt, send, picks: [] },
  );
}

/** Shows where the character can go, until the player is done or the turn is over. False as above. */
export function startMove(move: MoveAim): boolean {
  return begin((common) => ({ ...common, mode: "move", move, difficult: false }));
}

function begin(make: (common: { charId: string; note: string }) => Aim): boolean {
  listen();
  stopAim();
  const own = ownToken();
  if (!char || !own) {
    toast("your token is not on the board - place it on the Table tab first");
    return false;
  }
  aim = make({ charId: char.id, note: "" });
  backGivesUp(giveUp);
  isKeyed = document.activeElement?.matches(":focus-visible") === true;
  hooks.switchTab("table");
  redraw();
  setAimControl({ aim: () => drawing, tap, bar: paintBar });
  const { gx, gy } = aim.mode === "target" ? lookout(aim.opt, own) : own;
  centreOn(gx, gy); // first, since an area begins in the middle of the view
  if (aim.mode === "area") armArea(aim.opt);
  return true;
}

/** As many squares a small phone shows beside the middle, and above and below it. */
const IN_VIEW = { gx: 5, gy: 1 };

const isFoe = ({ id, owner }: Mini) => !id.startsWith("pc:") && !owner;

/** The place nearest to the own token from which the next creature to attack is in view, or the next friend to heal. */
function lookout(opt: Option, own: Mini): GridPoint {
  const heals = opt.kind === "heal";
  const isMeant = (mini: Mini) => (heals ? !isFoe(mini) && mini.id !== own.id : isFoe(mini) && !mini.defeated);
  const inRange = unfogged(board.minis, board.fog).filter(
    (mini) => isMeant(mini) && !mini.hidden && !refusal(opt, own, mini),
  );
  const hurt = ({ hp = 1, maxHp = 0 }: Mini) => (heals ? Number(hp < maxHp) + Number(hp <= 0) : 0);
  const first = inRange.sort((a, b) => hurt(b) - hurt(a) || distFt(own, a) - distFt(own, b))[0];
  const next = heals || !isKind(opt) ? first : null;
  const along = (axis: "gx" | "gy", to: GridPoint) => {
    const way = to[axis] - own[axis];
    return own[axis] + Math.sign(way) * Math.max(0, Math.abs(way) - IN_VIEW[axis]);
  };
  return next ? { gx: along("gx", next), gy: along("gy", next) } : own;
}

/** Ends whatever is being aimed. */
export function stopAim(): void {
  const wasArea = aim?.mode === "area";
  if (aim) finish();
  if (wasArea && getArmedTemplate()?.onPlace) disarmTemplate();
}

function finish(): void {
  const charId = aim?.charId;
  aim = null;
  backGivesUp(null);
  setAimControl(null);
  redraw(charId);
}

function listen(): void {
  if (isListening) return;
  isListening = true;
  onTemplateChange((spec) => {
    if (!spec && aim?.mode === "area") finish();
  });
  onChar((c) => {
    if (aim && (c?.id !== aim.charId || (aim.mode === "move" && atZero(c)))) stopAim();
  });
  onBoard(() => {
    if (!aim) return;
    if (!ownToken() || (aim.mode === "move" && !isMyTurn())) {
      stopAim();
      return;
    }
    if (aim.mode === "move") aim.note = "";
    update();
  });
}

const isMyTurn = () => !!char && myTurn(board.combat, char);

/** Feet that the character has left to move. */
const feet = () => feetLeft(turnFor(board.combat, char));

// ---------------------------------------------------------------- the drawing

const squares = keepDrawn<AimOverlay["cells"]>();

function draw(): AimOverlay | null {
  const own = ownToken();
  if (!aim || !own) return null;
  const { gx, gy, cells: side } = own;
  const record = { t: "aim:set", at: { gx, gy, cells: side } };
  if (aim.mode === "move") {
    const { difficult } = aim;
    const terrain = board.map?.terrain;
    const ft = feet();
    const from = [gx, gy, side, ft, difficult, terrain];
    const cells = squares(from, () => reachable(own, ft, difficult, terrain).cells);
    return sanitizeAim({ ...record, cells });
  }
  return sanitizeAim({ ...record, rings: ringsFor(aim.opt), marks: aim.mode === "target" ? marksOf(aim.picks) : [] });
}

function marksOf(picks: readonly AimPick[]): AimOverlay["marks"] {
  const once = new Map(picks.map((pick) => [pick.id, pick]));
  return [...once.values()].flatMap(({ id, band }) => {
    const mini = findById(board.minis, id);
    return mini ? [{ gx: mini.gx, gy: mini.gy, cells: mini.cells, kind: band === "long" ? "long" : "ok" }] : [];
  });
}

/** Works the drawing out anew and shows it to the table, if it is another one. */
function redraw(charId = aim?.charId): void {
  drawing = draw();
  const now = drawing ? JSON.stringify(drawing) : "";
  if (now === shared || !charId) return;
  shared = now;
  if (!drawing) bus.send({ t: "aim:pc", charId, clear: true });
  else {
    const { rings, cells, marks } = drawing;
    bus.send({ t: "aim:pc", charId, rings, cells, marks });
  }
}

function update(): void {
  redraw();
  aimChanged();
}

/** Says something in the bar. */
function tell(note: string): void {
  if (aim) aim.note = note;
  aimChanged();
}

// ---------------------------------------------------------------- taps

function tap(g: AimTap): void {
  const own = ownToken();
  if (!own || (aim?.mode === "move" && !isMyTurn())) stopAim();
  else if (aim?.mode === "target") tapTarget(aim, own, g);
  else if (aim?.mode === "move") tapMove(aim, own, g);
}

const nameOf = (id: string) => {
  const mini = findById(board.minis, id);
  return mini ? publicName(mini) : "that";
};

/** How many targets an option takes. */
const most = ({ targets = 1 }: Option) => Math.max(1, Math.trunc(targets) || 1);

/** Whether an option helps, and so may be meant for the one who uses it. */
const isKind = ({ kind }: Option) => kind === "heal" || kind === "effect";

/** Why a creature cannot be a target, in words; "" when it can. */
function refusal(opt: Option, own: Mini, target: Mini | undefined): string {
  if (!target) return "tap a token";
  if (target.id === own.id && !isKind(opt)) return "not yourself";
  const name = publicName(target);
  if (lineBlocked(board.map?.terrain, own, target)) return `${name} is behind something solid - no clear line`;
  const ft = distFt(own, target);
  return band(opt, ft) === "out" ? `${name} is out of range (${ft} ft)` : "";
}

function tapTarget(on: Aiming<"target">, own: Mini, { id, pointer }: AimTap): void {
  const target = findById(board.minis, id);
  on.note = refusal(on.opt, own, target);
  const reach = band(on.opt, distFt(own, target));
  if (target && !on.note && reach !== "out") on.picks.push({ id: target.id, band: reach });
  if (on.note || on.picks.length < most(on.opt)) {
    update();
    return;
  }
  if (pointer) swallowGhostClick();
  confirm(on);
}

function confirm({ picks, send }: Aiming<"target">): void {
  if (!picks.length) return;
  finish();
  hooks.switchTab("combat");
  send([...picks], null);
}

/** A browser sends the click of a tap this long after the finger has gone, ms at most. */
const GHOST_MS = 400;

/** The last tap on the board opens the Fight tab, and its click would press what then lies under the finger. */
function swallowGhostClick(): void {
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    letGo();
  };
  const letGo = () => {
    clearTimeout(waiting);
    document.removeEventListener("click", swallow, true);
    document.removeEventListener("pointerdown", letGo, true);
  };
  const waiting = setTimeout(letGo, GHOST_MS);
  document.addEventListener("click", swallow, true);
  document.addEventListener("pointerdown", letGo, true); // the next press is meant
}

function tapMove(on: Aiming<"move">, own: Mini, { gx: x, gy: y }: AimTap): void {
  const terrain = board.map?.terrain;
  const to = destination(own, { x, y }, feet(), on.difficult, terrain);
  if (to) {
    if (!to.squares) return;
    tell("moving…");
    on.move.send({ x, y }, on.difficult);
    return;
  }
  const why = terrain ? "can't get there - blocked, or too far" : "too far";
  const double = on.difficult || terrain ? " (difficult terrain costs double)" : "";
  tell(`${why} - ${feet()} ft left${double}`);
}

/** The DM's window answered a move: shows what can be reached from where the token now stands. */
export function moveSettled(): void {
  if (aim?.mode !== "move") return;
  aim.note = "";
  update();
}

// ---------------------------------------------------------------- areas

/** How far from its user an option's area may start, in feet. */
const reachOf = ({ range }: Option) => Math.max(range?.normal ?? 0, range?.reach ?? 0);

function armArea(opt: Option): void {
  const area = areaAround(opt, ownToken());
  if (!area) return;
  const self = opt.range?.self === true;
  armTemplate({
    spell: opt.name,
    shape: boardShape(area.shape),
    sizeFt: area.ft,
    style: areaStyle(opt),
    self,
    conc: false,
    rangeFt: self ? 0 : reachOf(opt),
    how: "The DM resolves who is inside.",
    onPlace: placed,
  });
}

function placed({ gx, gy, rot }: FxArea): void {
  if (aim?.mode !== "area") return;
  const { opt, send } = aim;
  const ft = distFt(ownToken(), { gx: Math.floor(gx) + 0.5, gy: Math.floor(gy) + 0.5 });
  if (!opt.range?.self && band(opt, ft) === "out") {
    toast(`the area must start within ${reachOf(opt)} ft - that spot is ${ft} ft away`);
    armArea(opt);
    return;
  }
  finish();
  hooks.switchTab("combat");
  send([], { gx, gy, rot });
}

// ---------------------------------------------------------------- the bar

function giveUp(): void {
  stopAim();
  hooks.switchTab("combat");
}

function paintBar(host: HTMLElement): void {
  if (aim?.mode === "move") moveBar(host, aim);
  else if (aim?.mode === "target") targetBar(host, aim);
  if (isKeyed) queueMicrotask(() => host.querySelector("button")?.focus());
  isKeyed = false;
}

/** For whoever has neither finger nor mouse: in sight only while it has the focus. */
const keyButton = (label: string, at: GridPoint, id: string | null) =>
  button(label, () => tap({ gx: at.gx, gy: at.gy, id, pointer: false }), "small by-key");

const STEPS = { Left: [-1, 0], Up: [0, -1], Down: [0, 1], Right: [1, 0] } as const;

function stepButtons(): HTMLElement[] {
  const own = ownToken();
  return Object.entries(STEPS).flatMap(([way, [x, y]]) =>
    own ? [keyButton(way, { gx: own.gx + x, gy: own.gy + y }, null)] : [],
  );
}

/** Whom an option can be used on from here. */
const inReach = (opt: Option, own: Mini): Mini[] =>
  unfogged(board.minis, board.fog, ({ id }) => id === own.id).filter(
    (mini) => !mini.hidden && (isKind(opt) || !mini.defeated) && !refusal(opt, own, mini),
  );

function targetButtons({ opt }: Aiming<"target">): HTMLElement[] {
  const own = ownToken();
  if (!own) return [];
  const isMeant = (mini: Mini) => isFoe(mini) !== isKind(opt); // no friend is the first to be attacked
  return inReach(opt, own)
    .sort((a, b) => Number(isMeant(b)) - Number(isMeant(a)) || distFt(own, a) - distFt(own, b))
    .map((mini) => keyButton(`${publicName(mini)}, ${distFt(own, mini)} ft`, mini, mini.id));
}

/** A creature's usual reach, in feet: the players do not know its own. */
const REACH = 5;

/** Warns of whoever may strike a character that walks away. */
function riskWords(): string {
  const own = ownToken();
  if (!own) return "";
  const away = { ...own, gx: own.gx + 1000 };
  const seen = unfogged(board.minis, board.fog).filter(({ hidden }) => !hidden);
  const isSafe = !provokesOA(turnFor(board.combat, char));
  const names = oaThreats(own, own, away, seen, () => REACH, isSafe).map(({ id }) => nameOf(id));
  return names.length ? `${names.join(", ")} may strike if you walk away. Disengage prevents it.` : "";
}

function moveBar(host: HTMLElement, on: Aiming<"move">): void {
  const ground = check("Difficult terrain", on.difficult, (isOn) => {
    on.difficult = isOn;
    update();
  });
  const dash = on.move.dash();
  const undo = on.move.undo();
  const takeBack = () => {
    tell("taking it back…");
    undo?.();
  };
  const note = on.note || riskWords();
  host.append(
    h("span", { role: "status" }, [
      el("b", null, "Move"),
      " ",
      el("span", "num", `${feet()} ft`),
      ` left${note && ` - ${note}`}`,
    ]),
    ...stepButtons(),
    ground,
    ...(dash ? [button("Dash", dash, "small")] : []),
    ...(undo ? [button("Undo move", takeBack, "small")] : []),
    button("Done", giveUp, "small primary"),
  );
}

function targetBar(host: HTMLElement, on: Aiming<"target">): void {
  const { opt, picks } = on;
  host.append(
    h("span", { role: "status" }, [
      el("b", null, opt.name),
      " ",
      on.note || targetWords(on),
      picks.length > 0 && picks.length === most(opt) - 1 && el("span", "hint", " The next tap sends it."),
    ]),
    ...targetButtons(on),
  );
  if (most(opt) > 1) {
    const takeBack = () => {
      picks.pop();
      on.note = "";
      update();
    };
    if (picks.length) host.append(button("Take back", takeBack, "small"));
    const done = button("Confirm", () => confirm(on), "small primary");
    done.disabled = !picks.length;
    host.append(done);
  }
  host.append(button("Cancel", giveUp, "small"));
}

function targetWords({ opt, picks }: Aiming<"target">): string {
  const own = ownToken();
  if (picks.length) {
    const remark = { in: "", long: " (disadvantage)", unknown: " (range unknown)" };
    const names = picks.map(({ id, band }) => nameOf(id) + remark[band]);
    return `Targets ${picks.length}/${most(opt)}: ${names.join(", ")}`;
  }
  const isAlone = !board.minis.some(({ id, hidden }) => id !== own?.id && !hidden);
  if (isAlone && !isKind(opt)) return "No creature is visible to you on the board. Ask the DM.";
  return own && !inReach(opt, own).length
    ? "Nobody is in reach from here. Cancel, then move closer or use something that reaches farther."
    : "Tap a target on the board.";
}
