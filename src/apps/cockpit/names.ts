// Names as the order of the fight shows them.
import { asText } from "../../core/read";

/** Names short enough for narrow labels that still tell the party's members apart, in the given order. */
export function shortNames(names: readonly unknown[]): string[] {
  const entries = names.map((name) => {
    const whole = asText(name).trim();
    const [first = "", second] = whole.split(/\s+/);
    return { whole, first, initialled: second && `${first} ${Array.from(second)[0]?.toUpperCase()}.` };
  });
  const count = (key: "first" | "initialled", label: string) =>
    entries.filter((entry) => entry[key]?.toLowerCase() === label.toLowerCase()).length;
  return entries.map(({ whole, first, initialled }) => {
    if (!initialled) return whole;
    if (count("first", first) === 1) return first;
    return count("initialled", initialled) === 1 ? initialled : whole;
  });
}
