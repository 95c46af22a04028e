// What the table display does with each message: what only it shows, and which layers a change of the board concerns.
import { sanitizeFx } from "../../core/board/state";
import type { Mini } from "../../core/board/types";
import { sessionNoteRev } from "../../core/bus/session";
import type { BusMessage, MessageMeta, MessageOf } from "../../core/bus/types";
import { gridToPx, makeGeo } from "../../core/geo";
import { fitHandout, handoutCard } from "../../core/handout";
import { showPing } from "../../core/ping";
import { asText } from "../../core/read";
import { type AimOverlay, sanitizeAim } from "../../table/aim";
import { SCENE_NAMES } from "../../table/ambiance";
import { type Authority, type BoardChange, isLead } from "./authority";
import type { Display } from "./display";
import { applyOutputFilter, rememberCalibDpr, toast, updateCalReadout } from "./output";

/** Follows a message. */
export function hear(d: Display, authority: Authority, msg: BusMessage, meta: MessageMeta): void {
  if (msg.t === "ping") ping(d, msg);
  else if (msg.t === "aim:set" || msg.t === "aim:clear") setAim(d, msg.t === "aim:set" ? sanitizeAim(msg) : null);
  else if (msg.t === "handout:show") showHandout(msg);
  else if (msg.t === "handout:clear") shownHandout()?.remove();
  else if (msg.t === "handout:revoke") revokeHandout(msg);
  else if (msg.t === "calib") setCalib(d, msg.v === true);
  else if (msg.t === "session:updated" && !meta.local) void sessionNoteRev(msg.rev, msg.sections);

  if (!meta.catchup) flash(d, msg);
  const change = authority.take(msg, meta);
  if (msg.t === "state:req" && !meta.local) remindOfCalib(d);
  if (!change) return;
  d.changes++;
  mark(d, msg, change);
  if (!meta.catchup) announce(d, msg);
  applyOutputFilter(d);
}

function ping({ state }: Display, { gx, gy }: MessageOf<"ping">): void {
  const { x, y } = gridToPx(makeGeo(state.grid), gx, gy);
  showPing(x, y);
}

// ---- aims

/** Whether only creatures that the players cannot see stand there. */
function isUnseen(minis: readonly Mini[], { gx, gy }: AimOverlay["at"]): boolean {
  const there = minis.filter((mini) => mini.gx === gx && mini.gy === gy);
  return there.length > 0 && there.every((mini) => mini.hidden);
}

function setAim(d: Display, aim: AimOverlay | null): void {
  d.aim = aim && isUnseen(d.state.minis, aim.at) ? null : aim;
  d.fxDirty = true;
}

// ---- handouts

const shownHandout = () => document.querySelector<HTMLElement>(".ho-table");

function showHandout(msg: MessageOf<"handout:show">): void {
  if (msg.to !== "table" && msg.to !== "both") return;
  const before = shownHandout();
  const card = handoutCard(msg, "ho-table");
  // A quiet one corrects what is shown, and puts nothing over the board.
  if (msg.quiet && (!before || before.dataset.hoId !== card.dataset.hoId)) return;
  before?.remove();
  document.body.append(card);
  fitHandout(card);
  const picture = card.querySelector<HTMLImageElement>("img.ho-img");
  if (picture && !picture.complete) picture.addEventListener("load", () => fitHandout(card));
  // The first card is measured in a stand-in's letters, while its own font is on its way.
  void document.fonts.ready.then(() => fitHandout(card));
}

function revokeHandout({ id }: MessageOf<"handout:revoke">): void {
  const card = shownHandout();
  if (card && (card.dataset.hoId ?? "") === asText(id).slice(0, 40)) card.remove();
}

// ---- calibration

function setCalib(d: Display, isOn: boolean): void {
  if (d.calib && !isOn) rememberCalibDpr();
  d.calib = isOn;
  document.body.classList.toggle("calib", isOn);
  d.gridDirty = true;
  updateCalReadout(d);
}

/** Tells a DM's window that comes late that squares are being measured. */
export function remindOfCalib({ bus, calib }: Display): void {
  if (calib && isLead(bus)) bus.send({ t: "calib", v: true });
}

// ---- changes of the board

/** Plays what no board keeps. */
function flash(d: Display, msg: BusMessage): void {
  if (msg.t === "scene" && msg.v === "implosion") d.ambiance.triggerImplosion();
  const burst = msg.t === "fx:add" ? sanitizeFx(msg.fx) : null;
  if (burst?.mode === "burst") d.fx.spawnBurst(burst);
}

/** The map of the board is to be shown. */
export function showMap(d: Display): void {
  d.map.setMap(d.state.map);
  d.mapDirty = true;
}

/** Marks the layers that a change concerns. */
function mark(d: Display, { t }: BusMessage, { tag, sameGround }: BoardChange): void {
  const isAll = tag === "full";
  // The same map again counts only when some of it is missing: then its files are tried once more.
  const isGroundKept = isAll && sameGround && d.map.settled();
  if (!isGroundKept && (isAll || tag === "map")) showMap(d);
  if (!isGroundKept && (isAll || tag === "grid")) Object.assign(d, { gridDirty: true, mapDirty: true });
  if (isAll || tag === "grid") updateCalReadout(d);
  const [kind] = t.split(":");
  const isDark = d.state.scene === "blackout"; // its dark is cut out around the lights
  d.fxDirty ||= isAll || tag === "grid" || kind === "fx" || kind === "mini" || t === "combat:set" || t === "scene";
  d.lightsDirty ||= isAll || tag === "grid" || kind === "light";
  d.ambDirty ||=
    isAll || tag === "map" || ["scene", "doom", "output", "amb:set"].includes(t) || (kind === "light" && isDark);
}

/** Says across the table what the mood has turned to. */
function announce({ state }: Display, { t }: BusMessage): void {
  if (t === "scene") toast(SCENE_NAMES[state.scene]);
  if (t === "doom") toast(`TENSION ${state.doom}`);
}
