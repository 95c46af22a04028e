// What the DM's window at the table knows and keeps. All of it is plain data, so that a script can make it up.

import type { Edition, MonsterRow, SpellRow } from "../../catalogue/rows";
import type { CharacterRecord } from "../../character/types";
import type { RollMode } from "../../combat/modes";
import type { Option } from "../../combat/options";
import type { AreaPose } from "../../combat/range";
import type { Defences } from "../../combat/resolve";
import type { UseCost } from "../../combat/turn";
import type { BoardState, ConditionId, GridPoint } from "../../core/board/types";
import type { ActRoll, BoardMessage, Bus, DiceTotal, MessageOf, TableView } from "../../core/bus/types";
import type { Sheet } from "../../rules/types";
import type { Desk } from "./desk";

// ---------------------------------------------------------------- what it knows

/** What the rules are asked about. Nothing that takes it changes it. */
export interface Scene {
  board: BoardState; // the table's
  heroes: ReadonlyMap<string, Hero>; // by character id; whose sheet could not be read is missing
  beasts: ReadonlyMap<string, Beast>; // by a token's `monster`
  spell: (name: string, edition?: Edition | "") => SpellRow | null; // as its caster's printing has it
}

/** A character as the table server has it. Its phone owns every number: nothing is written back. */
export interface Hero {
  ch: CharacterRecord; // the stored record
  sheet: Sheet; // what the rules make of it
  options: Option[]; // what it can do, under the ids that its phone uses
}

/** A creature's stat block. */
export interface Beast {
  row: MonsterRow; // from the catalogue
  options: Option[]; // what it can do
  defences: Required<Defences>; // from its printed resistances
  immune: ConditionId[]; // conditions that it cannot have
  reach: number; // feet of its longest melee attack, for opportunity attacks
}

// ---------------------------------------------------------------- something that a creature does

/** An act in hand, a phone's or the DM's. It is saved with each thing that becomes known, so that no die falls twice. */
export interface Act {
  id: string; // of the phone's request, else one of its own
  at: number; // when it began, ms since the epoch
  charId: string | null; // whose phone waits for the answer; null for what the DM plays
  by: string; // token id of who acts
  opt: Option; // what it does, at the slot's level
  cost: UseCost; // what that takes
  state: ActStage; // how far it is
  targets: ActTarget[]; // in the order picked; the same token may come more than once
  area: AreaPose | null; // where it lies, for an option with an area
  unsure?: true; // the DM has still to confirm whom its user chose among those in the area
  dmg?: DiceTotal; // the roll that all targets share, as a save's damage or a heal
  ready?: true; // releases a readied action
  was?: Act; // "struck": how it stood before, with all its dice
  told?: MessageOf<"act:res">; // "struck": what its phone hears once nothing can be changed any more
  line?: string; // "struck": what the DM reads of it, where nothing on the board changed with it
  notes?: string[]; // "struck": ids of the prompts that told players of it
  again?: number; // how often the DM has changed how it was struck
  unseen?: true; // whoever does it was hidden or invisible as it began
  trigger?: string; // what a readied action waits for, in its player's words
}

/**
 * An offer waits for the DM to take it up. Everything is paid in the one step from "begun" to "accepted". A blow or a spell
 * that is "struck" counts, and the DM can still change how, or somebody counter it.
 */
export type ActStage = "offered" | "begun" | "accepted" | "struck" | "final";

/** How a blow is struck, where the board does not tell. */
export interface Stance {
  mode?: RollMode; // in place of the board's
  cover?: Cover; // of its target
}

/** What cover adds to an armour class, and to a Dexterity save. */
export type Cover = 0 | 2 | 5;

/** The cover of several targets, by token id, where the DM says so. */
export type Covers = Readonly<Record<string, Cover>>;

/** One target, with what is known of it. Absent means not known, or not asked. */
export interface ActTarget {
  id: string; // of its token
  mode?: RollMode; // how the attack is rolled, by what the board showed when the act began
  other?: ActRoll["dmg"][number]; // as `dmg`, for a critical hit where that is for none, or the other way round
  second?: true; // another d20 fell when the DM changed the mode
  cover?: Cover; // against the attack or the save; none when absent
  d20?: DiceTotal; // of the attack, of this target's save, or of a check
  hit?: boolean; // the attack hits; the save failed
  crit?: boolean; // a critical hit
  dmg?: ActRoll["dmg"][number]; // of an attack
  save?: DiceTotal; // of the save that a hit asks for
  failed?: boolean; // that save failed
  riders?: (boolean | null)[]; // which of the option's riders count; null where the rules tell
  extra?: DiceTotal; // damage of riders that its player did not roll
  alt?: number; // index of the damage chosen instead; -1 for none
  cond?: ConditionId; // the one chosen, where the option leaves a choice
  type?: string; // of the damage, likewise
  special?: boolean; // a defence counts that only the DM can judge
  resisted?: boolean; // a legendary resistance turned the failure; false: the DM let it fail
  reacted?: string | null; // option id of its player's reaction; null for none
  less?: DiceTotal; // what that reaction takes off the damage
  asked?: string; // id of the prompt that its player has
  out?: true; // the DM left it out
  done?: true; // what it suffers stands on the board or has gone to its player
}

/** What becomes known of a target. */
export type Known = Partial<Omit<ActTarget, "id" | "mode" | "cover" | "second" | "other" | "asked" | "done">> & {
  whom?: string[]; // token ids of those in the area whom the act takes
};

/** Something that an act waits for. */
export interface Need {
  at: number; // index of the target; -1 for the roll that all share
  what: Exclude<keyof Known, "out">; // the field that is missing
  from: "dice" | "dm" | "player"; // the window's dice or those that the DM types, the DM's word, the target's player
  expr?: string; // what to roll
  mode?: RollMode; // how
  options?: string[]; // to choose from: ids of reactions, conditions, words for damage; "" where nothing is asked
  why: string; // in words for the DM
}

/** What follows from a decision. All of it is written down first and then sent: see `commit` in desk. Absent means none. */
export interface Deed {
  text?: string; // a line for the DM
  board?: BoardMessage[]; // changes of the board, with absolute values, so that a repeated one is harmless
  answers?: MessageOf<"act:res">[]; // to phones
  acts?: Act[]; // as they stand now, those that begin by it included; final ones leave the ledger
  prompts?: Prompt[]; // as they stand now; new ones go out, and what is over sends its end
  mover?: string; // token id of a character whose player may take this move back
  undoes?: string; // id of the step that this takes back
}

// ---------------------------------------------------------------- what players are asked and told

/** A message that waits for a player. */
export type PromptMessage = MessageOf<"roll:ask" | "hit:note" | "react:ask" | "rest:call">;

/** What ends a prompt on the phone; of a hit a miss under the same id. */
export type PromptEnd = MessageOf<"roll:ask-verdict" | "roll:ask-cancel" | "act:res" | "hit:note">;

/** A prompt from asking to done. */
export interface Prompt {
  id: string; // of its message
  at: number; // when it first went out, ms since the epoch
  msg: PromptMessage; // send copies of it, never this one
  dc?: number; // what a roll has to reach; no phone hears it
  act?: { id: string; at: number; what: Need["what"] }; // the act that waits, the index of its target, and for what
  ends?: ConditionId; // the condition that a successful save ends
  waits: string[]; // character ids that have not answered
  took?: number; // what the phone took of a hit or heal; 0 for "Not now", which a later amount replaces
  lost?: { hp: number; temp: number }; // of it, the hit points, and the temporary ones that there were if any went
  after?: string; // id of the hit that endangers the concentration which this asks for
  total?: number; // of the roll that was asked for
  over?: { at: number; by: PromptEnd | null }; // when and how it ended; kept ten minutes to repeat a lost end
}

// ---------------------------------------------------------------- what it keeps

/** The session's section "cockpit". Lists are oldest first, and two copies are merged by id. */
export interface Ledger {
  v: 1; // version of the format
  rev: number; // grows with every decision
  lead: Lead | null; // the window that decides; null before the first one
  acts: Act[]; // not final yet
  prompts: Prompt[]; // pending, put off with "Not now", and over for less than ten minutes
  answers: Answer[]; // the last 300
  steps: Step[]; // what Undo can take back, and what a reload may have cut off; the last 40
  said: (MessageOf<"note:dm"> & { at: number })[]; // messages from players, the last 100; `at` in ms since the epoch
  rolls: OwnRoll[]; // what players rolled unasked, the last 50
  closed: string[]; // ids of acts and prompts that have left the ledger, the last 300, so that no older copy brings them back
}

/** A roll that nobody asked for, such as a check from the sheet. */
export interface OwnRoll {
  id: string; // of its message
  at: number; // ms since the epoch
  who: string; // the character's name
  words: string; // what it was, and its total
}

/** Which window of the DM decides. It alone gives that away, so that there are never two. */
export interface Lead {
  win: string; // the window, by the name that it keeps through a reload
  term: number; // grows each time that another one takes over
}

/** The last answer to a request. */
export interface Answer {
  id: string; // of the request
  at: number; // when it was given, ms since the epoch
  msg: MessageOf<"act:res">; // what the phone was told
}

/** One change of the board as the DM sees it. */
export interface Step {
  id: string;
  at: number; // ms since the epoch
  text: string; // its line under "Just now"; "" for what follows from a sheet, which nobody takes back
  did: BoardMessage[]; // what was sent
  back: BoardMessage[]; // what takes it back
  by?: string; // token id of who moved, for the phone's "Undo move"
  acts?: string[]; // ids of acts that it left in hand
  told?: MessageOf<"hit:note">[]; // what players were told with it
  undone?: true; // it was taken back, or took something back
}

// ---------------------------------------------------------------- between windows of the DM

/** The fields of "dm:here", which every window says each 20 s. The one that leads answers. */
export interface DmHere {
  win: string; // the window
  idle: number; // ms since the DM last used it, so that no two clocks are compared
  wants: boolean; // it asks for the lead
  lead: Lead | null; // who leads, as far as it knows
  ledger?: Ledger; // handed over with the lead, since the session's copy may come later
}

// ---------------------------------------------------------------- the page

/** The tools of the board. */
export type BoardTool = "tokens" | "fog" | "ground" | "areas" | "lights" | "map" | "point";

/** The panels beside it. */
export type Panel = "fight" | "players" | "story" | "screen";

/** What the next tap on the board does. */
export type InHand =
  // Puts this there, and stays in hand unless it is a character, whose picture is still made: `whole` has it.
  | { does: "place"; msg: MessageOf<"mini:add">; whole?: Promise<MessageOf<"mini:add">> }
  | {
      does: "aim";
      by: string;
      opt: Option;
      picks: string[];
      area: AreaPose | null;
      ticks?: number[];
      how?: Stance;
      covers?: Covers;
    } // picks targets, or places the area
  | { does: "gather"; newcomers: Promise<MessageOf<"mini:add">[]> } // sets the party down, with those who are not there yet
  | { does: "deploy"; name: string; creatures: Promise<MessageOf<"mini:add">[]> } // sets an encounter down
  | { does: "walk"; by: string; to: GridPoint | null }; // moves a token; `to`: where the rules do not let it go

/** The window that its rooms share: the last argument of each. What they decide goes through the desk. */
export interface Cockpit {
  desk: Desk; // answers the table
  bus: Bus; // for what the desk does not keep: pointing, aiming, handouts, inspiration
  view: TableView; // the table display's size, as it last told
  tool: BoardTool; // this and the next three outlive no reload
  panel: Panel;
  selected: string | null; // id of a token, or of an area or light with their tools
  hand: InHand | null; // what the next tap does
  onTable: string | null; // title of the handout that lies on the table display
  paint: () => void; // asks for one repaint of everything
  say: (text: string) => void; // shows a line; nothing for ""
  cover: (page: HTMLElement | null) => void; // shows a page in the board's place; null shows the board
}
