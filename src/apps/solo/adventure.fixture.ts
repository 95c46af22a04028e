// Small adventures for tests.

/** One that uses every form of the dialect. */
export const EVERYTHING = `# The Probe
id: probe | level: 1-2 | author: A. Tester | version: 2.1 | start: gate | hideDC: yes | rest: anywhere
licence: CC-BY-4.0 | with thanks

One hero, one gate. The rest is weather.

A second paragraph.

## @items
- brass-key: Brass key | Opens the gate.
- salve: Salve | Smells of pine. {use: heal 2d4+2}

## @flags
- bell: The bell has rung

## @monster Reed Eater
stats: size Small | type Beast | ac 13 | hp 11 (2d8+2) | speed 30 ft., swim 20 ft. | cr 1/2
abilities: str 12 | dex 14 | con 12 | int 2 | wis 10 | cha 5
saves: dex +4, con +2 | resist: cold, fire | immune: poison
- multiattack: 2
- attack: Bite | +4 | 1d6+2 piercing + 1d4 poison
- attack: Spit | +4 | 1d4 acid | range 20/60
- save: Wail (Recharge 5-6) | con DC 11 | 2d6 thunder | half
- trait: Patient. It waits, always.

## gate: The gate
{rest: short}
> effect: flag +bell; hp -1d4 (cold water)

Wet iron.

Nobody here.

- [Climb](#yard) {check: Strength (Athletics) DC 12, fail: #gate, adv: no, effects: xp +10}
- [Unlock](#yard) {requires: (item brass-key or gold 5) & !flag bell, why: It is locked, hide: yes, effects: item -brass-key}
- [Fight](#yard) {fight: Reed Eater x2 + Wolf x1, lose: #gate, flee: #yard, xp: 0}
- [Take the key](#gate) {requires: skill Sleight of Hand 2, effects: item +brass-key; item +salve; cond -prone}

## yard: The yard
{end: victory, rest: long}

Grass.
`;

/** Everything that an adventure can ask, in two scenes. */
export const PROBE = `# Probe
id: probe | level: 1 | author: T | start: a
## @monster Dummy
stats: size Medium | type Construct | ac 12 | hp 11 | speed 0 ft. | cr 1/4
abilities: str 10 | dex 10 | con 10 | int 10 | wis 10 | cha 10
- attack: Slam | +3 | 1d4 bludgeoning
## a: Start
{rest: short}
Text.
- [Look](#a) {check: Perception DC 12, fail: #a}
- [Hit](#a) {fight: Dummy, effects: gold +25}
- [Fall](#z)
## z: End
{end: victory}
> effect: hp -12 (cold)
Text.
`;
