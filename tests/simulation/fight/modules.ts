// What a simulated fight runs of the project, bundled once and given its own time and chance by each run: the table server
// without its disk, the pages' end of the wire, and the DM's desk.
export { openBoard } from "../../../server/board";
export { openCharacters } from "../../../server/characters";
export { openPost } from "../../../server/post";
export { openRelay } from "../../../server/relay";
export { openSession } from "../../../server/session";
export { createDesk } from "../../../src/apps/cockpit/desk";
export { mergeLedgers } from "../../../src/apps/cockpit/ledger";
export { createSheets } from "../../../src/apps/cockpit/sheets";
export { createLink } from "../../../src/core/bus/bridge/link";
export { newClientId } from "../../../src/core/bus/bridge/world";
export { openBus } from "../../../src/core/bus/bus";
export { createSession } from "../../../src/core/bus/session/client";
export { createMirror } from "../../../src/core/bus/session/mirror";
