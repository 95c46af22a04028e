import { expect, test } from "vitest";
import { endedZones, spellSlug, zoneId, zoneSlug } from "./zones";

test("an area's id tells its character and spell, within 80 characters", () => {
  expect(spellSlug(" Leomund's  Tiny Hut! ")).toBe("leomund-s-tiny-hut");
  const id = zoneId("mira", "Web", true);
  expect([id.startsWith("p:mira:c-web-"), zoneSlug(id)]).toEqual([true, "web"]);
  expect(zoneSlug(zoneId("mira", "!", false))).toBe("area");
  const long = zoneId("mira_of_the_long_name", `Bigby ${"very ".repeat(12)}large hand`, true);
  expect(long.length).toBeLessThanOrEqual(80);
  expect(zoneSlug(long)).toMatch(/^bigby-very-.*[a-z]$/);
});

test("areas end with the concentration on their spell, and no others", () => {
  const fx = [
    ...["p:mira:c-web-a-1", "p:mira:c-wall-of-stinging-th-a-2", "p:mira:fog-cloud-a-3", "p:mirabel:c-web-a-4", "dm"],
  ].map(
    (id) =>
      ({ id, shape: "circle", sizeFt: 5, style: "fog", mode: "zone", scorch: false, rot: 0, gx: 0, gy: 0 }) as const,
  );
  expect(endedZones(fx, "mira", "")).toEqual(["p:mira:c-web-a-1", "p:mira:c-wall-of-stinging-th-a-2"]);
  expect(endedZones(fx, "mira", "Web")).toEqual(["p:mira:c-wall-of-stinging-th-a-2"]);
  expect(endedZones(fx, "mira", "Wall of Stinging Thorns")).toEqual(["p:mira:c-web-a-1"]); // its slug was cut
});
