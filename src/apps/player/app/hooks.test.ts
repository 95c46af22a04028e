import { expect, it, vi } from "vitest";
import type { AreaTemplate } from "../spells/cast";
import type { ArmedSummon } from "../spells/summons";
import * as hooks from "./hooks";

const wolf: ArmedSummon = { name: "Wolf", monster: "Wolf", cells: 1, color: "#8AAECD", left: 2 };
const web: AreaTemplate = {
  spell: "Web",
  shape: "cube",
  sizeFt: 20,
  style: "",
  self: false,
  conc: true,
  how: "Tap a corner.",
};

it("holds one thing at a time, and tells of each change in order", () => {
  const heard: string[] = [];
  const stop = [
    hooks.onArmChange((spec) => heard.push(`creature ${spec?.name}`)),
    hooks.onTemplateChange((spec) => heard.push(`area ${spec?.spell}`)),
  ];
  hooks.armSummon(wolf);
  expect(hooks.getArmedSummon()).toBe(wolf); // the Table tab counts in it
  hooks.armTemplate(web);
  expect(hooks.getArmedSummon()).toBe(null);
  hooks.armTemplate(undefined);
  hooks.armTemplate("Web" as never);
  expect(hooks.getArmedTemplate()).toBe(web);
  hooks.armSummon(wolf);
  hooks.disarmSummon();
  hooks.disarmSummon();
  expect(heard).toEqual([
    "creature Wolf",
    "creature undefined",
    "area Web",
    "area undefined",
    "creature Wolf",
    "creature undefined",
    "creature undefined",
  ]);
  for (const end of stop) end();
  hooks.armSummon(wolf);
  expect(heard).toHaveLength(7);
  hooks.disarmSummon();
});

it("reaches every listener, whatever another one does", () => {
  const logged = vi.spyOn(console, "error").mockReturnValue();
  const heard: (string | undefined)[] = [];
  const hear = (spec: ArmedSummon | null) => heard.push(spec?.name);
  const ends = [
    hooks.onArmChange(() => {
      throw new Error("broken");
    }),
    hooks.onArmChange((spec) => spec && hooks.disarmSummon()),
    hooks.onArmChange(hear),
    hooks.onArmChange(hear),
  ];
  hooks.armSummon(wolf);
  expect(heard).toEqual([undefined, undefined, undefined, undefined]); // never a creature that is gone
  expect(logged).toHaveBeenCalledTimes(2);
  ends[3]?.();
  ends[3]?.();
  hooks.disarmSummon();
  expect(heard).toHaveLength(5);
  for (const end of ends) end();
  logged.mockRestore();
});
