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
} from "../../../src/player/fight/act";
export { initAsks } from "../../../src/player/fight/asks";
export { initHitCard } from "../../../src/player/fight/hitcard";
export { initReactCard } from "../../../src/player/fight/reactcard";
export { initRestCall } from "../../../src/player/fight/restcall";
