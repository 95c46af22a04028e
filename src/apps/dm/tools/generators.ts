// Names, people, shops, treasure, answers and weather at the press of a button.
import { button, el, h } from "../../../core/elements";
import { type Choices, dropDown, labelled, oneOf, textField } from "../../../core/fields";
import { shell } from "../../shared/shell";
import { loadJson } from "../data";
import {
  CLIMATES,
  type ImprovTables,
  LIKELY,
  type LootTables,
  loot,
  magicPools,
  names,
  npc,
  oracle,
  SEASONS,
  type ShopTables,
  shop,
  tavern,
  weather,
} from "../gen";
import { type Result, resultCard } from "./results";

interface Tables {
  improv: ImprovTables;
  shops: ShopTables;
  treasure: LootTables;
}

type Kind = Exclude<Result["kind"], "tavern">;

/** What is chosen, for the page's life. */
const chosen = {
  kind: "npc" as Kind,
  people: "", // any
  tier: "town",
  shop: "general",
  mode: "individual" as Parameters<typeof loot>[1],
  band: "t1" as Parameters<typeof loot>[2],
  likely: "even",
  question: "",
  climate: "temperate",
  season: "Spring",
};

// ---------------------------------------------------------------- the forms

interface Generator {
  label: string;
  form: (tables: Tables) => HTMLElement[];
  roll: (tables: Tables) => Result | Promise<Result>;
}

/** A choice that is written down at once. */
function choice<Key extends keyof typeof chosen>(
  name: string,
  key: Key,
  choices: Choices<(typeof chosen)[Key]>,
  cls = "",
): HTMLElement {
  const made = oneOf(name, choices, chosen[key], (value) => {
    chosen[key] = value;
  });
  if (cls) made.classList.add(...cls.split(" "));
  return made;
}

const list = <Key extends keyof typeof chosen>(name: string, key: Key, choices: Choices<(typeof chosen)[Key]>) =>
  labelled(
    dropDown(name, choices, chosen[key], (value) => {
      chosen[key] = value;
    }),
  );

const people = ({ improv }: Tables) => {
  const flavors = improv.names?.flavors ?? [];
  return [
    choice("People", "people", [["", "Any people"], ...flavors.map((one) => [one.id, one.name] as const)], "dm-kinds"),
  ];
};

const items = () => loadJson("items.json"); // a large file, asked for with the form: the first roll would wait for it
const pools = async () => magicPools(await items());

const NAMES_AT_ONCE = 8;

const GENERATORS: Readonly<Record<Kind, Generator>> = {
  npc: { label: "NPC", form: people, roll: ({ improv }) => npc(improv, chosen.people) },
  names: { label: "Names", form: people, roll: ({ improv }) => names(improv, chosen.people, NAMES_AT_ONCE) },
  shop: {
    label: "Tavern & shop",
    form: ({ improv, shops }) => [
      h("div", { class: "jw-grid2" }, [
        list(
          "Settlement",
          "tier",
          shops.tiers.map(({ id, name, pop }) => [id, pop ? `${name} (${pop})` : name]),
        ),
        list(
          "Shop",
          "shop",
          shops.shopTypes.map(({ id, name }) => [id, name]),
        ),
      ]),
      button("Name a tavern", () => nameTavern(improv)),
    ],
    roll: async ({ shops }) => shop(shops, chosen.tier, chosen.shop, await pools()),
  },
  loot: {
    label: "Treasure",
    form: ({ treasure }) => [
      choice("Kind of treasure", "mode", [
        ["individual", "One creature's pockets"],
        ["hoard", "A hoard"],
      ]),
      list(
        "Challenge rating band",
        "band",
        (treasure.tiers ?? []).map(({ id, name }) => [id, name.replaceAll("–", "-")]),
      ),
    ],
    roll: async ({ treasure }) => loot(treasure, chosen.mode, chosen.band, await pools()),
  },
  oracle: {
    label: "Oracle",
    form: () => [
      labelled(
        textField("Your yes-or-no question (optional)", chosen.question, null, {
          placeholder: "Is the bridge guarded?",
          maxlength: 200,
          oninput: ({ target }) => {
            chosen.question = (target as HTMLInputElement).value;
          },
        }),
      ),
      h("div", { class: "field" }, [
        el("span", null, "How likely is it?"),
        choice(
          "Likelihood",
          "likely",
          LIKELY.map(({ id, label }) => [id, label]),
          "dm-kinds",
        ),
      ]),
    ],
    roll: () => oracle(chosen.likely, chosen.question.trim()),
  },
  weather: {
    label: "Weather",
    form: () => [
      choice(
        "Climate",
        "climate",
        CLIMATES.map(({ id, label }) => [id, label]),
        "dm-kinds four",
      ),
      choice(
        "Season",
        "season",
        SEASONS.map((season) => [season, season]),
        "dm-kinds four",
      ),
    ],
    roll: () => weather(chosen.climate, chosen.season),
  },
};

// ---------------------------------------------------------------- rolling

const made = resultCard();
let rolls = 0;

/** Shows what a generator makes, unless another was asked meanwhile. */
async function roll(tables: Tables): Promise<void> {
  const mine = ++rolls;
  const result = await GENERATORS[chosen.kind].roll(tables);
  if (mine === rolls) made.show(result, () => void roll(tables));
}

function nameTavern(improv: ImprovTables): void {
  rolls++;
  const name = tavern(improv);
  made.show({ kind: "tavern", title: name, lines: ["A tavern."], text: name }, () => nameTavern(improv));
}

// ---------------------------------------------------------------- the view

let tables: Tables | null = null;

async function load(): Promise<Tables | null> {
  const [improv, shops, treasure] = await Promise.all([
    loadJson("dmtools/improv.json"),
    loadJson("dmtools/shops.json"),
    loadJson("dmtools/loot.json"),
  ]);
  return improv && shops && treasure && { improv, shops, treasure };
}

/** The generators with what they made last. The tables come when the view first shows. */
export function generators(): HTMLElement[] {
  if (!tables) {
    const place = el("div");
    void load().then((loaded) => {
      tables = loaded;
      if (loaded) return shell()?.rerender("tools");
      const failure = "The generator tables did not load on this device. Close the app and open it again.";
      place.append(h("p", { class: "jw-alert", role: "alert", text: failure }));
    });
    return [place];
  }

  const known = tables;
  const kinds = Object.entries(GENERATORS).map(([kind, { label }]) => [kind as Kind, label] as const);
  const kind = oneOf("Generator", kinds, chosen.kind, (picked) => {
    chosen.kind = picked;
    rolls++;
    made.forget();
    shell()?.rerender("tools");
  });
  kind.classList.add("dm-kinds");
  if (chosen.kind === "shop" || chosen.kind === "loot") void items();
  made.again(() => void roll(known));
  const form = [...GENERATORS[chosen.kind].form(known), button("Roll", () => void roll(known), "rolls primary block")];
  return [h("div", { class: "jw-columns" }, [h("section", { class: "jw-stack" }, [kind, ...form]), made.node])];
}
