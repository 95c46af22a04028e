// What a simulated phone runs of the project: all of a player's fight, with its cards. Everything around it is made up here.
export {
  act,
  endTurn,
  isUnanswered,
  onRequests,
  requests,
  retry,
  sendMove,
  sendUndoMove,
  withdraw,
} from "../../../src/apps/player/fight/act";
export { initAsks } from "../../../src/apps/player/fight/asks";
export { initHitCard } from "../../../src/apps/player/fight/hitcard";
export { initReactCard } from "../../../src/apps/player/fight/reactcard";
export { initRestCall } from "../../../src/apps/player/fight/restcall";
