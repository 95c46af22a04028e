// Random messages for a shared board: most as a window sends them, some broken. For simulations; the same seed gives the
// same traffic.
import { AMB_KEYS, CONDS, FX_STYLE_IDS, LIGHT_KINDS, MARK_PRESETS, SCENES } from "../src/core/board/limits";
import type { BoardCombat, BoardMap, BoardState, ConditionEntry, Fx, Light, Mini } from "../src/core/board/types";
import type { BoardFields, BoardMessage, MiniUpdate } from "../src/core/bus/types";
import { mulberry } from "../src/core/chance";

/** What a broken field may hold. Only what survives JSON, since messages travel as JSON. */
const JUNK = [
  ...[null, true, false, 0, -0.4, 7, 1e300, "", "7", " ", "__proto__", "constructor", "x".repeat(500), "\u0000<b>"],
  ...[[], [[[]]], {}, { toString: 1 }, { length: 9 }, JSON.parse('{"__proto__":{"hidden":true},"hidden":false}')],
];

/** What a broken id may be: still something that every window reads as the same text. */
const JUNK_IDS = [7, true, "constructor", "x".repeat(500), { toString: 1 }];

/**
 * A source of messages that change a board, whole boards among them. `broken` is the share that is damaged. Every record
 * keeps an id, as every sender gives one: without it each window would make its own.
 */
export function boardTraffic(seed: number, broken = 0.2): () => BoardMessage {
  const random = mulberry(seed);
  const upTo = (n: number) => Math.floor(random() * n);
  const pick = <T>(list: readonly T[]): T => list[upTo(list.length)] as T;
  const coin = (chance = 0.5) => random() < chance;
  const some = <T>(most: number, make: () => T): T[] => Array.from({ length: upTo(most + 1) }, make);
  const id = () => pick(["pc:mira", "pc:tobin", "__proto__", `t${upTo(30)}`, `t${upTo(30)}`]);
  const at = () => ({ gx: upTo(80) / 2 - 5, gy: upTo(80) / 2 - 5 });

  const condition = (): ConditionEntry => ({
    id: pick(CONDS),
    rounds: coin() ? upTo(12) : null,
    save: coin() ? { abil: "CON", dc: upTo(25) } : null,
    ...(coin() && { by: id(), esc: 14, cby: `${id()}|hex`, note: "until dawn " }),
    // biome-ignore lint/suspicious/noThenProperty: the field's name in every message
    ...(coin() && { then: { id: pick(CONDS), rounds: upTo(3) } }),
  });
  /** What an update may change, as much of it as chance says. */
  const details = (): Omit<MiniUpdate, "id"> => {
    const marks = some(3, () => pick(MARK_PRESETS));
    const all: Omit<MiniUpdate, "id"> = {
      name: pick(["Ogre", " Mira ", "Goblin of the long and winding northern road"]),
      color: pick(["#e53935", "teal", "#12"]),
      cells: pick([1, 2, 3, 4]),
      ...at(),
      hp: upTo(60),
      maxHp: upTo(60),
      temp: upTo(9),
      tag: upTo(9),
      hidden: coin(),
      nameShown: coin(),
      defeated: coin(),
      ko: coin(),
      react: coin(),
      conc: coin(),
      concOn: pick(["", "Hex"]),
      conds: some(3, condition),
      marks,
      markBy: coin() ? Object.fromEntries(marks.map((mark) => [mark.toUpperCase(), id()])) : null,
      spent: some(2, () => "Fire Breath|5"),
      uses: coin() ? { la: upTo(3), day: { Fly: upTo(3), ...JSON.parse('{"__proto__":2}') } } : null,
      ds: coin() ? { s: upTo(4), f: upTo(4) } : null,
      exh: upTo(7),
      note: pick(["", "flees at half\n"]),
      sneakAt: pick(["", "2:1"]),
    };
    return Object.fromEntries(Object.entries(all).filter(() => coin(0.3)));
  };
  const mini = (): Mini =>
    ({ ...details(), id: id(), name: "Wolf", cells: pick([1, 2]), color: "#fff", ...at() }) as Mini;
  const fx = (): Fx => ({
    id: id(),
    shape: pick(["circle", "cone", "line", "cube"]),
    sizeFt: pick([5, 20, 60]),
    style: pick(FX_STYLE_IDS),
    mode: coin(0.8) ? "zone" : "burst",
    scorch: coin(),
    ...at(),
    rot: upTo(720) - 360,
  });
  const light = (): Light => ({ id: id(), kind: pick(LIGHT_KINDS), ...at(), color: "#8affc0" });
  const combat = (): BoardCombat | null =>
    coin(0.2)
      ? null
      : {
          active: coin(0.9),
          round: 1 + upTo(5),
          turnIdx: upTo(6),
          order: some(8, () => ({
            miniId: coin(0.8) ? id() : null,
            name: "Wolf",
            init: upTo(25),
            ...(coin(0.3) && { charId: pick(["mira", "tobin"]) }),
          })),
          ...(coin(0.8) && { rev: upTo(200) }),
          ticked: some(3, () => `${upTo(9)}:${id()}`),
          pcUse: { mira: { "slot:1": upTo(3) }, ...JSON.parse('{"__proto__":{"constructor":1}}') },
        };
  const map = (): BoardMap | null =>
    coin(0.2)
      ? null
      : {
          v: 2,
          name: "Cave",
          base: null,
          props: some(3, () => ({ id: id(), path: "assets/barrel.webp", ...at(), wCells: 1, rot: upTo(400) })),
          terrain: { d: some(9, () => [upTo(9), upTo(9)]), s: some(9, () => [upTo(9), upTo(9)]) },
        };
  const fog = () => ({
    on: coin(),
    ops: some(5, () => ({ m: pick(["r", "c"] as const), x: upTo(9), y: upTo(9), w: upTo(9), h: upTo(9) })),
  });
  /** No window adds an id twice, so no whole board holds one twice. */
  const distinct = <T extends { id: string }>(list: T[]) => [
    ...new Map(list.map((thing) => [thing.id, thing])).values(),
  ];
  const full = (): BoardState => ({
    v: 1,
    scene: pick(SCENES),
    doom: upTo(9),
    brightness: 1,
    saturation: random() * 3,
    motion: 1,
    mapTint: 0.3,
    turnStrip: coin(),
    fog: fog(),
    tableShows: "board",
    ambiance: { dapple: coin(), motes: coin(), breath: coin() },
    grid: { on: true, cell: 40, ox: upTo(40), oy: 0, lw: 2, alpha: 0.9, color: "#ffffff" },
    fx: distinct(some(9, fx)),
    minis: distinct(some(20, mini)),
    lights: distinct(some(9, light)),
    map: map(),
    combat: combat(),
    ...(coin() && { combatRev: upTo(200) }),
  });

  const fields: { [T in keyof BoardFields]: () => BoardFields[T] } = {
    scene: () => ({ v: pick(SCENES) }),
    doom: () => ({ v: upTo(10) }),
    output: () => (coin(0.8) ? { k: pick(["brightness", "mapTint"]), v: random() * 3 } : { k: "turnStrip", v: coin() }),
    "amb:set": () => ({ k: pick(AMB_KEYS), v: coin() }),
    grid: () => ({ g: { cell: upTo(200), on: coin() } }),
    "fog:set": () => ({ fog: fog() }),
    tableshow: () => ({ v: pick(["board", "world"]) }),
    "fx:add": () => ({ fx: fx(), owner: "mira" }),
    "fx:move": () => ({ id: id(), ...at() }),
    "fx:rot": () => ({ id: id(), rot: upTo(900) - 450 }),
    "fx:del": () => ({ id: id() }),
    "fx:clear": () => ({}),
    "mini:add": () => ({ mini: mini() }),
    "mini:update": () => {
      const shown = mini();
      return coin(0.1) ? { id: shown.id, hidden: false, reveal: shown } : { id: id(), ...details() };
    },
    "mini:move": () => ({ id: id(), ...at() }),
    "mini:del": () => ({ id: id() }),
    "mini:clear": () => ({}),
    "light:add": () => ({ light: light() }),
    "light:move": () => ({ id: id(), ...at() }),
    "light:update": () => ({ id: id(), color: pick(["#123", "red"]) }),
    "light:del": () => ({ id: id() }),
    "light:clear": () => ({}),
    "combat:set": () => ({ combat: combat(), ...(coin() && { rev: upTo(200) }) }),
    "map:set": () => ({ map: map() }),
  };
  const types = Object.keys(fields) as (keyof BoardFields)[];
  /** Common things happen often, so that boards fill up before something clears them. */
  const frequent = ["mini:add", "mini:add", "mini:update", "mini:update", "mini:move", "fx:add", "light:add"] as const;

  /** Damages one field somewhere in the message, an id only into another id. */
  const damage = (part: object, isWholeBoard: boolean): void => {
    const keys = Object.keys(part).filter((key) => key !== "t" && !(isWholeBoard && key === "id"));
    if (!keys.length) return;
    const key = pick(keys);
    const inner = Reflect.get(part, key);
    if (typeof inner === "object" && inner !== null && coin(0.7)) {
      damage(inner, isWholeBoard);
      return;
    }
    const junk = pick<unknown>(key === "id" ? JUNK_IDS : JUNK);
    Object.defineProperty(part, key, { value: junk, enumerable: true });
  };

  return () => {
    const rare = coin(0.01);
    const t = coin(0.6) ? pick(frequent) : pick(types);
    const isClear = t.endsWith(":clear") && coin(0.9);
    const message = rare
      ? { t: "state:full", s: full() }
      : isClear
        ? { t: "scene", v: "plain" }
        : { t, ...fields[t]() };
    if (coin(broken)) damage(message, rare);
    return JSON.parse(JSON.stringify(message)) as BoardMessage;
  };
}
