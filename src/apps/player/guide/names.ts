// Names for characters, made of syllables. Pure.

/** The name tables, in order. Of those whose key is in a species' name the last is used, "human" where there is none. */
export type SpeciesNames = "dwarf" | "elf" | "halfling" | "gnome" | "orc" | "dragonborn" | "tiefling" | "human";

export interface NameTable {
  start: readonly string[]; // beginnings of first names: 10
  end: readonly string[]; // their endings: 7 or 8
  family: readonly string[]; // 6; with an empty one the first name stands alone
}

/** The tables. The Table Kit's NAME_PARTS are for anyone whom the table meets. */
export const NAME_PARTS: Readonly<Record<SpeciesNames, NameTable>> = {
  dwarf: {
    start: ["Bor", "Dag", "Hel", "Kar", "Mar", "Nor", "Rur", "Thra", "Ulf", "Var"],
    end: ["dis", "din", "gar", "grim", "ka", "li", "na", "rik"],
    family: ["Ashanvil", "Coppervein", "Deepgate", "Flintbrow", "Ironkettle", "Stonewake"],
  },
  elf: {
    start: ["Ae", "Cae", "Ela", "Fae", "Ili", "Lia", "Nae", "Sha", "Thae", "Ve"],
    end: ["dril", "las", "lith", "nor", "rian", "riel", "thas", "wyn"],
    family: ["Dawnwillow", "Fernshade", "Mistbrook", "Nightbough", "Silverleaf", "Starmere"],
  },
  halfling: {
    start: ["Bel", "Cor", "Del", "Fin", "Jil", "Mer", "Pip", "Ros", "Tam", "Wil"],
    end: ["by", "da", "do", "la", "lo", "nan", "ric", "wen"],
    family: ["Applebarrow", "Barleyfoot", "Goodkettle", "Hedgewick", "Quickbread", "Underbank"],
  },
  gnome: {
    start: ["Bim", "Dor", "Fiz", "Jeb", "Kel", "Nim", "Pog", "Quil", "Tink", "Zan"],
    end: ["bert", "bin", "ble", "ka", "kin", "na", "wick"],
    family: ["Bellowspring", "Cogwhistle", "Glimmerpot", "Nettlespark", "Ticklock", "Wobblecap"],
  },
  orc: {
    start: ["Bru", "Dra", "Gha", "Gro", "Kra", "Mog", "Ruk", "Sha", "Ura", "Vor"],
    end: ["ga", "gan", "kash", "ma", "nak", "rok", "zug"],
    family: ["Blackmaw", "Bonebreaker", "Embertusk", "Grimhide", "Stormfist", "Wolfjaw"],
  },
  dragonborn: {
    start: ["Arja", "Bala", "Dona", "Gha", "Kriv", "Meda", "Nala", "Rho", "Sora", "Tor"],
    end: ["kesh", "liss", "nar", "rash", "thar", "vax", "zar"],
    family: ["Clan Ashwing", "Clan Emberscale", "Clan Thundermaw", "Drakkenvar", "Kerrhalon", "Verthisathur"],
  },
  tiefling: {
    start: ["Aka", "Dama", "Kai", "Leu", "Mala", "Ner", "Ori", "Ria", "Ska", "Zeph"],
    end: ["cis", "dius", "kas", "lia", "mos", "ris", "thea"],
    family: ["", "", "Cinderlane", "Duskmantle", "Nightingale", "Vesperhorn"],
  },
  human: {
    start: ["Al", "Bren", "Cat", "Ed", "Gar", "Hal", "Is", "Jor", "Mar", "Ro"],
    end: ["an", "da", "den", "ia", "ic", "in", "ra", "win"],
    family: ["Ashford", "Brightwater", "Carrow", "Hollis", "Marlowe", "Thorne"],
  },
};

const KEYS = Object.keys(NAME_PARTS) as SpeciesNames[];

/** Species of the same kind as orcs whose names do not say so. */
const LIKE_ORCS = /half-?orc|goliath|goblin|bugbear/i;

/** A name for one of the species. `random` gives numbers from 0 up to 1. */
export function suggestName(race: string, random: () => number = Math.random): string {
  const said = `${race ?? ""}`.toLowerCase();
  const key = LIKE_ORCS.test(said) ? "orc" : (KEYS.findLast((one) => said.includes(one)) ?? "human");
  const { start, end, family } = NAME_PARTS[key];
  const draw = (list: readonly string[]) => list[Math.floor(random() * list.length)] ?? "";
  const [first, last] = [draw(start) + draw(end), draw(family)];
  return last ? `${first} ${last}` : first;
}
