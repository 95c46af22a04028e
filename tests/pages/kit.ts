// The Player with the Table Kit behind its Table tab.

import { h } from "../../src/core/elements";
import { ROOMS } from "../../src/player/app/tabs/rooms";

ROOMS.set("table", async () => {
  const { mountKit } = await import("../../src/player/kit/tracker");
  return {
    init(pane) {
      const host = h("div", { id: "tvJoin" });
      pane.append(host);
      mountKit(host);
    },
  };
});

await import("../../src/player/app/boot");
