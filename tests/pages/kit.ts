// The Player with the Table Kit behind its Table tab.

import { ROOMS } from "../../src/apps/player/app/tabs/rooms";
import { h } from "../../src/core/elements";

ROOMS.set("table", async () => {
  const { mountKit } = await import("../../src/apps/player/kit/tracker");
  return {
    init(pane) {
      const host = h("div", { id: "tvJoin" });
      pane.append(host);
      mountKit(host);
    },
  };
});

await import("../../src/apps/player/main");
