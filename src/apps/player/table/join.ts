// The Table tab of a phone that plays without a table: the Table Kit, and the way to a DM's table.
import { button, card, el, h, hint } from "../../../core/elements";
import { loadLate } from "../../../core/late";
import { goConnect, openJoinSheet } from "../app/join";

const NO_BOARD =
  "This tab is a live mirror of the DM's board. You are playing on this device, with no DM, so there is no board to mirror — and Kestrelon will not draw you an imaginary one.";

const JOINING = [
  "Four things come from a DM and only from a DM: the board itself, whose turn it is, the effects the DM pushes to the table, and your rolls landing in the DM's log. Joining a table turns on all four.",
  "Everything else already works here without one — your sheet, your dice, spells, items and the rules.",
  "Joining opens the characters kept on the DM's server instead. The characters on this device are kept; nothing here is moved or deleted.",
  "You can bring a character with you. Uploading one is a copy, not a move, and the table's own rules decide whether it lands.",
];

/** Fills the tab's pane. The way to a table is there even when the Kit is not. */
export async function mountJoin(pane: HTMLElement): Promise<void> {
  const box = h("div", { id: "tvJoin" }, [hint("loading…")]);
  pane.replaceChildren(box);
  try {
    const { mountKit } = await loadLate(() => import("../kit/tracker"), "mountKit");
    box.replaceChildren();
    mountKit(box);
  } catch (failure) {
    console.error("[player] no Table Kit", failure);
    box.replaceChildren(card("No board to mirror", el("p", null, NO_BOARD)));
  }
  const join = button("Join a table", () => goConnect() || openJoinSheet());
  box.append(card("Join a DM's table", ...JOINING.map((text) => el("p", null, text)), join));
}
