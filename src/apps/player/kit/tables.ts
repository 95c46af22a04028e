// The words that the oracle and the generators draw from, each as likely as the next. They are code, not data files, so that
// they are there on every device.

/** How likely a yes is, in the order offered. */
export const LIKELY: readonly { label: string; t: number }[] = [
  { label: "Nearly impossible", t: 10 }, // `t` of 100
  { label: "Unlikely", t: 25 },
  { label: "Even odds", t: 50 },
  { label: "Likely", t: 75 },
  { label: "Near certain", t: 90 },
];

/** Eight twists that begin with "and", in lower case with a full stop. */
export const AND_TWISTS: readonly string[] = [
  "and it brings something extra with it.",
  "and someone else noticed too.",
  "and it happens sooner than expected.",
  "and it opens a door nobody was watching.",
  "and an old debt comes due because of it.",
  "and it is louder than anyone wanted.",
  "and a small kindness is owed for it.",
  "and it points to a second secret.",
];

/** Eight twists that begin with "but", in lower case with a full stop. */
export const BUT_TWISTS: readonly string[] = [
  "but it costs more than it should.",
  "but not for long.",
  "but someone is lying about part of it.",
  "but it is not what anyone expected.",
  "but a rival gets there first.",
  "but it leaves a mark that will be seen.",
  "but only halfway.",
  "but there is a condition attached.",
];

// ---------------------------------------------------------------- names

/** Lists of syllables and words. */
export interface NameLists {
  common: TwoNames;
  dwarvish: TwoNames;
  elvish: {
    a: readonly string[]; // openings: 16
    m: readonly string[]; // middles: 12, three of them empty
    b: readonly string[]; // endings: 14
  };
  orcish: {
    a: readonly string[]; // openings: 14
    b: readonly string[]; // endings: 14
    e: readonly string[]; // epithets: 10, with their "the" or hyphen
  };
}

/** A first name and a surname, each of two halves. */
export interface TwoNames {
  a: readonly string[]; // openings: 22 common, 16 dwarvish
  b: readonly string[]; // endings: 14
  s1: readonly string[]; // first halves of surnames: 14 common, 12 dwarvish
  s2: readonly string[]; // second halves: 12 common, 11 dwarvish
}

export type NameStyle = keyof NameLists;

const words = (list: string): readonly string[] => list.split(" ");

/** The lists. Characters get their names from the NAME_PARTS of guide/names. */
export const NAME_PARTS: Readonly<NameLists> = {
  common: {
    a: words("Bran Tess Al Mar Ed Wil Ros Cor Hal Jor Kel Lin Mer Ned Os Per Rod Sel Tam Wen Ger El"),
    b: words("wyn ard ric a in ett on is ley mund eth or an by"),
    s1: words("Barrow Thorn Ash Marsh Stone Hay Cold Fair Mill Black Oaken Rush Wether Long"),
    s2: words("field smith wood ford well brook croft by ridge gate wick more"),
  },
  elvish: {
    a: words("Ae Ara Cae El Fae Il Ia Lae Lu Myr Nae Sae Sy Tha Va Yll"),
    m: ["la", "the", "ri", "", "na", "lo", "", "si", "ve", "mi", "", "dra"],
    b: words("riel thas lin dir nor wen mir lis rion vael nas thil ren sar"),
  },
  dwarvish: {
    a: words("Dor Thra Bal Bor Dag Gim Har Hel Kil Mor Nor Orl Rur Stor Tor Vig"),
    b: words("grim rik din dra gar gret lin na nir run sa vald ek var"),
    s1: words("Iron Anvil Stone Copper Deep Ember Coal Granite Bronze Hammer Slate Silver"),
    s2: words("beard forge hand delve brow helm foot mantle fist vein brace"),
  },
  orcish: {
    a: words("Gru Skar Bra Dro Gha Ka Kro Mo Na Ro Sha U Vo Zu"),
    b: words("g nak k gash dush rg sh mak zga th rak lg ruk bra"),
    e: [
      "the Quiet",
      "Two-Teeth",
      "the Unfed",
      "Bone-Counter",
      "the Late",
      "Mud-Sleeper",
      "the Patient",
      "Rope-Eater",
      "the Polite",
      "Grey-Hand",
    ],
  },
};

// ---------------------------------------------------------------- generators

/** 12 temperaments, with a capital and no full stop. */
export const NPC_TRAIT: readonly string[] = [
  "Blunt to the point of rudeness",
  "Cheerful in the wrong moments",
  "Careful with every word",
  "Tired, and honest because of it",
  "Proud of one small thing",
  "Easily moved to tears",
  "Friendly until money is named",
  "Suspicious of anyone with clean boots",
  "Patient as a heron",
  "Quick to promise, slow to turn up",
  "Certain of everything, right about half",
  "Kind, and ashamed of it",
];

/** 12 wishes in lower case, each beginning with "wants". */
export const NPC_WANT: readonly string[] = [
  "wants to see the sea once",
  "wants a letter carried and not read",
  "wants an apology from a neighbour",
  "wants the well to stop smelling of iron",
  "wants a brother out of the watch-house before market day",
  "wants to sell a horse that is not quite theirs",
  "wants somebody to taste the soup first",
  "wants a name taken off a list",
  "wants to be asked about the war",
  "wants a grave moved ten feet to the left",
  "wants to learn to read before the wedding",
  "wants company on the road as far as the bridge",
];

/** 12 habits in lower case, each beginning with a verb. */
export const NPC_QUIRK: readonly string[] = [
  "answers questions with questions",
  "counts the people in every room",
  "keeps a key that fits nothing",
  "talks to the dog and lets you listen",
  "peels an apple in one long strip",
  "never sits with a window behind them",
  "hums when lying",
  "gives every coin a bite",
  "writes things down on a sleeve",
  "laughs a moment too late",
  "calls everybody cousin",
  "salts the doorstep before going out",
];

/** 16 whole sentences. */
export const COMPLICATIONS: readonly string[] = [
  "The map is wrong about one important thing.",
  "Somebody has already been paid to stop you.",
  "The bridge takes one person at a time.",
  "The person you came for does not want to leave.",
  "The lamp oil will last an hour less than you thought.",
  "A child has followed you since the gate.",
  "The lock is new, and the door around it is rotten.",
  "The guards have changed, and the new ones are afraid.",
  "Two people claim the same thing, and both can prove it.",
  "The only way round leads through somebody's kitchen.",
  "The bell rings, and nobody here expected it.",
  "What you were told to bring back is alive.",
  "An old friend stands on the other side.",
  "The river has risen, and it is still rising.",
  "Your name is on a notice by the door.",
  "The floor is sound everywhere but in the middle.",
];

/** 12 skies, with a capital and no full stop. */
export const WEATHER_SKY: readonly string[] = [
  "Thick fog",
  "Low grey cloud",
  "Thin, cold rain",
  "A hard blue sky",
  "Wind from the north",
  "Heat without a breath of air",
  "Thunder a valley away",
  "Snow in small dry grains",
  "Broken cloud and quick sun",
  "Rain since before dawn",
  "A red and dusty morning",
  "Hail, then sudden quiet",
];

/** 12 things that weather does to a day, in lower case and without a full stop. */
export const WEATHER_DETAIL: readonly string[] = [
  "the roads are slick",
  "voices carry much too far",
  "smoke stays close to the roofs",
  "every track shows until noon",
  "bowstrings will not stay dry",
  "the animals refuse to leave the barn",
  "nobody is out who need not be",
  "the ford is up to a horse's belly",
  "a lantern shows for a mile",
  "the shutters bang all night",
  "tempers are short by midday",
  "the far hills look close enough to touch",
];

/** 18 adjectives with a capital. */
export const TAVERN_ADJ: readonly string[] = words(
  "Crooked Thrice-Burnt Sleeping Salted Honest Drowned Patient Singing Leaning Muddy Gilded Hungry Quiet Borrowed Barefoot Weeping Second Last",
);

/** 18 animals and everyday things, with a capital. */
export const TAVERN_NOUN: readonly string[] = words(
  "Lantern Goose Kettle Otter Anchor Badger Candle Heron Ladle Mule Plough Thimble Wheel Magpie Barrel Hare Bell Boot",
);

/** 20 small odd things in lower case, each beginning with "a". */
export const TRINKETS: readonly string[] = [
  "a die with two sixes",
  "a key carved from a single bone",
  "a button that is always warm",
  "a letter sealed by nobody you know",
  "a tooth too large for any dog",
  "a candle that smells of the sea",
  "a thimble full of grey sand",
  "a coin with the king facing the wrong way",
  "a spoon bent by a strong thumb",
  "a map of a house, with one room too many",
  "a whistle that only geese can hear",
  "a glass eye, the wrong colour for its box",
  "a child's shoe, newly mended",
  "a ribbon tied in a knot that will not come undone",
  "a ferry token for a river that has dried up",
  "a pressed flower that still turns to the light",
  "a list of names, all but one crossed out",
  "a small bell without a clapper",
  "a chess piece that belongs to no set",
  "a jar of honey with a ring at the bottom",
];
