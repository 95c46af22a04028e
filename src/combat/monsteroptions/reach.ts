// How far an action reaches that is no attack, and the area that it fills. Its text names other distances too: how far
// somebody runs, jumps or is thrown.
import { type AreaSpec, parseRange, type RangeSpec } from "../range";
import { oneLine } from "../text";

const STRAY = /\b(?:prone|of its choice) within \d+ feet\b|\b\d+-foot cube of\b/gi;
const OWN_SPACE = /^[^.]* in the [^.]*['’]s space\b/i;
const STATED = /\b(?:within|range) \d|^\d/i;
const AT_A_POINT = /\ba point\b[^.]*?\bwithin (\d+) feet\b/i;
const AROUND_IT = /\bwithin (\d+) feet of (?:that|the)\b|\b(\d+) feet in radius\b/i;

/** Range and area of an action that is no attack. */
export function reachOf(text: string): { range: RangeSpec | null; area?: AreaSpec } {
  const t = oneLine(text).replace(STRAY, " ").trim();
  const jump = /\bteleports?\b[^.]*? up to (\d+ (?:feet|miles?))\b/i.exec(t)?.[1];
  if (jump) return { range: parseRange(jump) };
  const point = AT_A_POINT.exec(t);
  if (point) {
    const behind = t.slice(point.index + point[0].length);
    const ft = AROUND_IT.exec(behind)?.slice(1).find(Boolean);
    const area = parseRange(behind)?.area ?? (ft ? { shape: "radius" as const, ft: Number(ft) } : null);
    const far = Number(point[1]);
    return { range: { normal: far, long: far }, ...(area && { area }) };
  }
  if (OWN_SPACE.test(t)) return { range: null };
  const range = parseRange(t);
  return { range: range?.normal && !STATED.test(t) ? null : range };
}
