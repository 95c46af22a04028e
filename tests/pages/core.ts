import { drawFog } from "../../src/core/board/fog";
import { parseDiceExpr } from "../../src/core/dice";
import { button, el } from "../../src/core/elements";
import { textField } from "../../src/core/fields";
import { icon } from "../../src/core/icons";
import { wireFields } from "../../src/core/keyboard";
import { type DiceFaces, type FaceOptions, getFacesEach, setPhysical } from "../../src/core/physdice";
import { painted } from "../../src/core/repaint";

const rolled: (DiceFaces[] | null)[] = [];

/** Rolls as a player with real dice does, one expression after another. */
function roll(exprs: string[], opts: FaceOptions = {}) {
  setPhysical(true);
  document.getElementById("roll")?.focus();
  const items = exprs.map((expr) => ({ parsed: parseDiceExpr(expr) ?? [], opts: { expr, ...opts } }));
  void getFacesEach(items).then((got) => rolled.push(got));
}

wireFields(document.getElementById("fields"));

/** What the card shows, and how often it was drawn. */
const shown = { taps: 0, name: "Mira", paints: 0 };

/** A card in use: whatever is in it is made anew by every paint. */
function openCard(): () => void {
  const host = el("div");
  document.body.prepend(host);
  const tap = () => {
    shown.taps += 1;
    repaint();
    repaint();
  };
  const rename = (name: string) => {
    shown.name = name;
    repaint();
  };
  const repaint = painted(host, () => {
    shown.paints += 1;
    const more = el("details");
    more.append(el("summary", null, "Rules"), "Roll high.");
    return [button(`Tapped ${shown.taps}`, tap), textField("Character", shown.name, rename), more];
  });
  return repaint;
}

const kit = { drawFog, icon, openCard, roll, rolled, shown };
export type CoreKit = typeof kit;
Object.assign(globalThis, { kit });
