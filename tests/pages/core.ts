import { drawFog } from "../../src/core/board/fog";
import { parseDiceExpr } from "../../src/core/dice";
import { icon } from "../../src/core/icons";
import { wireFields } from "../../src/core/keyboard";
import { type DiceFaces, type FaceOptions, getFacesEach, setPhysical } from "../../src/core/physdice";

const rolled: (DiceFaces[] | null)[] = [];

/** Rolls as a player with real dice does, one expression after another. */
function roll(exprs: string[], opts: FaceOptions = {}) {
  setPhysical(true);
  document.getElementById("roll")?.focus();
  const items = exprs.map((expr) => ({ parsed: parseDiceExpr(expr) ?? [], opts: { expr, ...opts } }));
  void getFacesEach(items).then((got) => rolled.push(got));
}

wireFields(document.getElementById("fields"));

const kit = { drawFog, icon, roll, rolled };
export type CoreKit = typeof kit;
Object.assign(globalThis, { kit });
