// Says on the table's screen that its server is away: nothing moves there until it is back.
import { onCutOff } from "../../../core/bus/cutoff";
import type { Bus } from "../../../core/bus/types";
import { h } from "../../../core/elements";

export function sayWhenCutOff(bus: Bus): void {
  const words = "The table's server does not answer. This is how the board last was.";
  const plate = h("div", { id: "linkWarn", role: "status", hidden: true }, [words]);
  document.body.append(plate);
  onCutOff(bus, (isCutOff) => {
    plate.hidden = !isCutOff;
  });
}
