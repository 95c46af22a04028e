// A day's weather, with what the rules make of it.
import { pick } from "../../../core/chance";
import { capital } from "../../../core/words";
import type { GeneratorResult } from "../gen";

type Climate = "temperate" | "cold" | "hot" | "wet";
type Season = "Spring" | "Summer" | "Autumn" | "Winter";

/** The climates to choose from. */
export const CLIMATES: readonly { id: Climate; label: string }[] = [
  { id: "temperate", label: "Temperate" },
  { id: "cold", label: "Cold" },
  { id: "hot", label: "Hot and dry" },
  { id: "wet", label: "Warm and wet" },
];

/** The seasons, each by its own name. */
export const SEASONS: readonly Season[] = ["Spring", "Summer", "Autumn", "Winter"];

/** Temperatures, each as likely as the others. */
const WARMTH: Readonly<Record<Climate, Readonly<Record<Season, readonly string[]>>>> = {
  temperate: {
    Spring: ["cool", "mild", "mild", "warm"],
    Summer: ["mild", "warm", "warm", "hot"],
    Autumn: ["cold", "cool", "mild", "mild"],
    Winter: ["freezing", "cold", "cold", "cool"],
  },
  cold: {
    Spring: ["freezing", "cold", "cold", "cool"],
    Summer: ["cool", "cool", "mild", "mild"],
    Autumn: ["freezing", "cold", "cold", "cool"],
    Winter: ["bitter", "freezing", "freezing", "cold"],
  },
  hot: {
    Spring: ["mild", "warm", "hot", "hot"],
    Summer: ["hot", "hot", "scorching", "scorching"],
    Autumn: ["mild", "warm", "hot", "hot"],
    Winter: ["cool", "mild", "mild", "warm"],
  },
  wet: {
    Spring: ["mild", "warm", "warm", "warm"],
    Summer: ["warm", "hot", "hot", "humid and hot"],
    Autumn: ["mild", "warm", "warm", "warm"],
    Winter: ["cool", "mild", "mild", "warm"],
  },
};

const SKIES: Readonly<Record<Climate, readonly string[]>> = {
  temperate: [
    "clear",
    "clear",
    "scattered cloud",
    "overcast",
    "light rain",
    "steady rain",
    "fog at dawn",
    "a storm by evening",
  ],
  cold: [
    "clear and sharp",
    "grey cloud",
    "light snow",
    "heavy snow",
    "freezing fog",
    "a blizzard rolling in",
    "clear",
    "sleet",
  ],
  hot: [
    "cloudless",
    "cloudless",
    "hazy",
    "a hot wind",
    "a dust storm on the horizon",
    "clear",
    "thin high cloud",
    "a rare cloudburst",
  ],
  wet: [
    "muggy and grey",
    "a downpour in the afternoon",
    "steady rain",
    "mist",
    "clear after rain",
    "a thunderstorm",
    "drizzle",
    "overcast",
  ],
};

const WINDS = ["still air", "a light breeze", "a light breeze", "a steady wind", "gusts", "a strong wind"];

/** What a sky or a temperature means for the rules. */
const EFFECTS = new Map([
  ["heavy snow", "Heavy snow: the area is lightly obscured and travel is at half speed."],
  [
    "a blizzard rolling in",
    "A blizzard: heavily obscured beyond 30 feet; Wisdom (Perception) checks that rely on sight have disadvantage.",
  ],
  ["freezing fog", "Fog: the area beyond 30 feet is heavily obscured."],
  ["fog at dawn", "Fog until mid-morning: lightly obscured."],
  ["steady rain", "Rain: lightly obscured; open flames sputter."],
  ["a downpour in the afternoon", "A downpour: lightly obscured, and hearing-based Perception has disadvantage."],
  ["a dust storm on the horizon", "If it arrives: heavily obscured, and travel stops."],
  ["a thunderstorm", "A thunderstorm: lightly obscured; ranged attacks at long range have disadvantage."],
  ["a storm by evening", "Rain and gusts after dark: lightly obscured."],
  [
    "bitter",
    "Extreme cold: without cold-weather gear, a Constitution save (DC 10) each hour or a level of exhaustion.",
  ],
  [
    "scorching",
    "Extreme heat: without water, a Constitution save each hour (DC 5, rising by 1 each hour) or a level of exhaustion.",
  ],
]);

/** A day's weather; a temperate spring for what it does not know. */
export function weather(climate: string, season: string): GeneratorResult {
  const { id, label } = CLIMATES.find((known) => known.id === climate) ?? CLIMATES[0]!;
  const time = SEASONS.find((known) => known === season) ?? "Spring";
  const warmth = pick(WARMTH[id][time]) ?? "";
  const drawn = pick(SKIES[id]) ?? "";
  const isFrost = warmth === "freezing" || warmth === "bitter";
  const sky = isFrost && (drawn === "light rain" || drawn === "steady rain") ? "light snow" : drawn;
  const title = `Weather - ${label} ${time.toLowerCase()}`;
  const lines = [
    `${capital(warmth)}, ${sky}, ${pick(WINDS)}.`,
    ...[sky, warmth].flatMap((what) => EFFECTS.get(what) ?? []),
  ];
  return { kind: "weather", title, lines, text: [title, ...lines].join("\n") };
}
