// The sheet that asks how many hit points to give from a pool, such as Lay on Hands.
import type { Option } from "../../../../combat/options";
import { button, hint, row } from "../../../../core/elements";
import { labelled, numberField } from "../../../../core/fields";
import { char } from "../../app/app";
import { closeSheet, sheet, toast } from "../../app/sheets";
import type { RolledAct } from "../actroll";
import type { AimPick } from "../aim";

/** Asks for the amount. Cancelled when the sheet closes without one, and when nothing is left, which it says. */
export function askPool({ name, poolRes }: Option, picks: readonly AimPick[]): Promise<RolledAct> {
  const { res, max } = poolRes!;
  const left = Math.max(0, max - Math.max(0, Number(char?.res?.[res]) || 0));
  if (!left) {
    toast("the pool is empty until a long rest", "warn");
    return Promise.resolve({ did: "cancelled", told: true });
  }
  return new Promise((answer) => {
    const field = numberField("Hit points to spend", Math.min(left, 5), null, { min: 1, max: left });
    const give = () => {
      const n = Math.floor(Number(field.value));
      if (!(n >= 1)) return toast("how many hit points?");
      if (n > left) return toast(`only ${left} left in the pool`, "warn");
      answer({ did: "rolled", roll: { atk: [], dmg: [{ total: n, faces: [] }], src: "digital" }, pool: n });
      closeSheet();
    };
    const isOwn = picks[0]?.id === `pc:${char?.id}`;
    sheet(
      name,
      (body) => {
        body.append(
          hint(`${left} of ${max} hit points left in the pool.`),
          labelled(field),
          row(button("Heal", give, "primary")),
          hint(`${isOwn ? "On yourself. " : ""}The DM applies it; the healed character takes it on their phone.`),
        );
      },
      () => answer({ did: "cancelled" }),
    );
  });
}
